#pragma once

#include <QString>

class QFileDevice;
class QSaveFile;

/// The file that a link stands for, also before there is one; other paths stay as they are.
QString FollowLink(const QString& path);
/// A file or a folder that isn't to be changed. Whoever may write in the folder could still replace
/// the file, and the administrator may do anything: both are held to the permissions here.
bool IsWriteProtected(const QString& path);
/// Brings what was written to the disk itself. False when the disk has no room for it; a file
/// system that can't do it is no failure.
bool FlushToDisk(QFileDevice& file);
/// Lets the disk begin with what was written so far, so that the flush at the end has little to do.
void StartFlush(QFileDevice& file);
/// Ends a file that replaces another one as a whole; it may have been written under another name in
/// the same folder.
bool CommitFile(QSaveFile& file, const QString& path);
/// Puts a complete file in the place of another, or where there is none yet: whatever happens, one
/// of the two stands there whole. A write-protected file stays.
bool ReplaceFile(const QString& newFile, const QString& file);
