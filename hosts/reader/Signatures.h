#pragma once

#include <qpdf/QPDF.hh>

#include <QByteArray>

namespace platform::pdf {

/// Signatures hold for the bytes that they were made for: a signed file may only get longer.
bool isSigned(QPDF& file);

/// Whether annotations may be added and removed where the author has certified the file, and with
/// it what others may change. True for other files.
bool doesCertificateAllowAnnotations(QPDF& file);

/// The file as it was, with the objects behind it that are new or have changed since. It must not
/// be encrypted.
QByteArray appendChanges(const QByteArray& file, QPDF& objects);

} // namespace platform::pdf
