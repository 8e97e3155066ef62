#pragma once

#include <QStringList>

#include <map>
#include <vector>

class CLitActor;
class CLitQuotation;
class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Returns those of the
/// actors' readings that were taken at something that their parts no longer have in its place:
/// these come from files that change. A document that is saved then keeps that they have been told,
/// until the parts change again.
QStringList FindFormerSizes(const CLitVornic& core, const std::vector<CLitActor*>& actors);

/// By the measurement's identifier: the shape of its parts when somebody was told that its reading
/// belongs to former ones.
using LitToldSizes = std::map<QString, double>;

/// Those of the document that its reader doesn't know yet. What the reader was `told`, also without
/// saving the document, is brought up to date.
QStringList FindFormerSizes(const CLitVornic& core, LitToldSizes& told);

/// The document keeps what somebody has been told; the user's profile keeps what this user has been
/// told and has then saved. Everybody else is told, too, and this user of what has changed since.
/// @{
void RememberToldSizes(const CLitVornic& core, const QString& path);
void ForgetSizesToldToOthers(const CLitVornic& core, const QString& path);
/// @}

/// Which points of a measurement are corners, centres, edges or faces of parts as they are, so that
/// it can be told later that these have gone. Older documents don't know: as long as the parts have
/// them there, it can be seen.
void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement);

/// The same for an overall dimension: of the part that it hangs on, or of all or some parts of the
/// group or document.
void NoteMeasuredBox(const CLitVornic& core, CLitQuotation& dimension);

/// Once its part is out of reach, an overall dimension has nothing to be compared with. Others keep
/// what they know.
void ForgetMeasuredBox(CLitQuotation& measurement);
