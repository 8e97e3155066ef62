/*
 * Chooses the rights word that holds for a document and computes the check value of its signature.
 */
#include "engine/storage/io/LitDocumentRecord.h"

#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitCrc32.h"

#include <QtEndian>

std::uint32_t GetLoadSaveFlags(const LitDocumentRecord& record, int source, bool adjust) {
    const bool isOwn = source == 0 || (source == 2 && CLitAppInfo::Instance().IsPlayerProgram());
    if (!isOwn || (adjust && !record.m_bHasRights)) return LIT_RIGHTS_DEFAULT;
    return record.m_nRights;
}

std::uint32_t ComputeSignatureCheck(const LitSignature& signature) {
    if (!signature.m_bOn) return 0;
    QString text = QStringLiteral("1|") + signature.m_picturePath + '|' + signature.m_text + '|' +
                   QString::number(signature.m_nMode);
    // The bytes must be the same on every machine. Path a.png, text Hi and mode 1 make
    // 1|a.png|Hi|1, which is 12 units or 24 bytes.
    for (QChar& unit : text)
        unit = QChar(qToLittleEndian(unit.unicode()));
    return Crc32Compute(text.constData(), text.size() * sizeof(QChar));
}
