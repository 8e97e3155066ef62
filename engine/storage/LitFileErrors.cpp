/*
 * Makes one text from the error number and its arguments, then logs it and sends it to the
 * document's observers. The log gets just the text's last line, after the first argument; without
 * a document, logging is all that happens.
 */
#include "engine/storage/LitFileErrors.h"

#include "engine/document/LitVornic.h"
#include "Fennix/LitError.h"
#include "Fennix/LitXmlLog.h"
#include "platform/Texts.h"

void LitReportFileError(CLitVornic* core, LitFileError error, const QStringList& arguments) {
    const QString text = platform::text(error, arguments);
    CLitXmlLog::Instance().WriteMessage(
        (error == LIT_FILE_NOT_SAVED ? QStringLiteral("*** ERROR *** saving ")
                                     : QStringLiteral("*** ERROR *** loading ")) +
        arguments.value(0) + QStringLiteral(": ") + text.section(u'\n', -1));
    if (core)
        core->Send(&CLitIObsError::OnError, core,
                   LitMake<CLitError>(CLitError::LIT_FILE_FAILED, text).get());
}
