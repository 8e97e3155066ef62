/*
 * Turns the exception being handled into a fixed log line and a message for the user, then lets
 * the user choose between going on and aborting. It has to be called while a catch block is
 * active, because the exception isn't passed in but thrown again to learn its type.
 */
#include "engine/interaction/clipboard/LitCopyFailure.h"

#include "Fennix/services/LitXmlLog.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <cstdlib>
#include <exception>
#include <ios>
#include <new>
#include <stdexcept>
#include <typeinfo>

namespace {

enum CopyFailureText {
    TEXT_WRITING_FAILED = 11097,
    TEXT_UNSTABLE = 78303,
    TEXT_STREAM_FAILURE = 78304,
    TEXT_OVERFLOW = 78305,
    TEXT_BAD_CAST = 78306,
    TEXT_OUT_OF_MEMORY = 78307,
    TEXT_BAD_EXCEPTION = 78308
};

// The logged text points to a string literal, so it outlives the exception; the shown one is a
// number that platform::text looks up.
struct CopyFailure {
    const char* m_pLogged;
    CopyFailureText m_nShown;
};

CopyFailure DescribeCurrentException() {
    try {
        // Without a current exception this statement would end the program through std::terminate.
        throw;
    } catch (const std::ios_base::failure&) {
        return {"*** ERROR ios_base::failure ***", TEXT_STREAM_FAILURE};
    } catch (const std::overflow_error&) {
        return {"*** ERROR EXCEPTION OVERFLOW ***", TEXT_OVERFLOW};
    } catch (const std::bad_cast&) {
        return {"*** ERROR EXCEPTION BAD CAST ***", TEXT_BAD_CAST};
    } catch (const std::bad_alloc&) {
        return {"*** ERROR EXCEPTION BAD ALLOC ***", TEXT_OUT_OF_MEMORY};
    } catch (const std::bad_exception&) {
        return {"*** ERROR EXCEPTION BAD EXCEPTION ***", TEXT_BAD_EXCEPTION};
    } catch (...) {
        // Takes what no handler above matches, other standard exceptions included.
        return {"*** ERROR EXCEPTION catched during Save ***", TEXT_WRITING_FAILED};
    }
}

} // namespace

void ReportCopyFailure() {
    const CopyFailure failure = DescribeCurrentException();
    CLitXmlLog& log = CLitXmlLog::Instance();
    log.OpenBlock(QLatin1String(failure.m_pLogged), QStringLiteral("LitCopyPasteManager"),
                  __LINE__);
    // The block is closed before the question, since std::abort runs no destructors that could
    // still finish it.
    log.CloseBlock(QString(), __LINE__);

    const platform::Prompt question{platform::text(failure.m_nShown) + u'\n' +
                                        platform::text(TEXT_UNSTABLE),
                                    platform::PromptButtons::YesNo, platform::PromptIcon::Error};
    // The crash reporter takes over at the signal.
    if (platform::ask(question) == platform::PromptAnswer::Yes) std::abort();
}
