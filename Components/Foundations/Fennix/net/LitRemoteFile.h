#pragma once

#include <QString>

class CLitURI;

enum class LitResourceState {
    ABSENT,
    PRESENT,
    /// Its server requires a login that isn't known.
    LOCKED,
    /// Its server lets everybody wait, now or within the last minute.
    UNKNOWN
};
/// Looks for a local file or remote resource. Blocks until the server answers, for 15 seconds at
/// most.
LitResourceState LitFindResource(const CLitURI& address);

/// How a resource is reported whose server requires a login that isn't known.
enum class LitLockedResource { ABSENT, PRESENT };

/// Whether it is there, by the same search. What is unknown isn't.
/// @{
bool CheckURLExists(const CLitURI& address, LitLockedResource locked = LitLockedResource::ABSENT);
bool CheckURLExists(const QString& text);
/// @}

/// What is left of a name that a server gives, so that it can't lead out of a folder; may be empty.
QString LitMakeBareFileName(const QString& name);

/// Under which its copy is saved, unless the server says another one: the address may have none.
QString LitGetLocalName(const CLitURI& address);

/// Where the copy of a remote file lies below the cache folder. Files of one remote folder share a
/// local one.
QString LitGetCachePath(const QString& cacheFolder, const CLitURI& address);
