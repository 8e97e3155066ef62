#include "Products/trellanePlayer/crash/CrashReporter.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitXmlLog.h"
#include "gui/controls/frame/LitStyle.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "Products/trellanePlayer/crash/CrashedProcess.h"
#include "Products/trellanePlayer/crash/CrashLog.h"
#include "Products/trellanePlayer/crash/MiniDump.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QSysInfo>
#include <QThread>
#include <QVersionNumber>

#include <algorithm>
#include <array>
#include <atomic>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include <pwd.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

#ifdef __SANITIZE_ADDRESS__
constexpr bool REPORTS_CRASHES = false;
#else
constexpr bool REPORTS_CRASHES = true;
#endif

/// An uncaught exception arrives as SIGABRT.
constexpr int FATAL_SIGNALS[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};

/// Followed by an outcome, the file with the rescued work, which may be empty, and the paths of
/// error log, dump and XML log.
constexpr char CRASH_SWITCH[] = "--crash-message";
constexpr char ALL_WRITTEN[] = "written", NO_DUMP[] = "no-dump", NO_LOG[] = "no-log";

// Never deleted: a crash may come while the program ends, or while new facts are made.
std::atomic<const CrashFacts*> g_crashFacts;
// The thread that is writing the report; 0 before.
std::atomic<pid_t> g_reportingThread;
int g_crashSignal;
const char* g_outcome = NO_LOG;

constexpr unsigned RESCUE_SECONDS = 30;
std::function<QString()> g_rescue;
pid_t g_rescuingThread;
std::array<char, PATH_MAX> g_rescuedFile;

std::string ToBytes(const QString& text) { return QFile::encodeName(text).toStdString(); }

bool WantsReportProgram() {
    const auto setting = LitMake<CLitProp<bool>>(u"SupportEmailDump");
    return !setting->LoadFromRegistry(CLitPreferences::GetRegistryKey()) || setting->GetValue();
}

/// The user's folder: once the XML log is open, the report lies beside it.
QString ChooseReportFolder(const QString& programFolder) {
    const QString log = CLitXmlLog::Instance().GetPath();
    for (const QString& folder :
         {log.isEmpty() ? QString() : CLitIO::GetFolder(log), CLitIO::GetSpecialFolder()})
        if (!folder.isEmpty() && CLitIO::FolderExists(folder)) return QDir::cleanPath(folder);
    return programFolder;
}

CrashFacts* GatherFacts() {
    auto* const facts = new CrashFacts;
    const QFileInfo program(QFile::symLinkTarget(QStringLiteral("/proc/self/exe")));
    const passwd* const user = getpwuid(getuid());
    const QVersionNumber kernel = QVersionNumber::fromString(QSysInfo::kernelVersion());
    const QVersionNumber own = QVersionNumber::fromString(CLitAppInfo::Instance().GetVersion());
    facts->m_program = ToBytes(program.filePath());
    facts->m_user = user ? user->pw_name : "Unknown";
    facts->m_system = QSysInfo::prettyProductName().toStdString();
    facts->m_systemVersion = kernel.toString().toStdString();
    facts->m_kernelVersion = {kernel.segmentAt(0), kernel.segmentAt(1), kernel.segmentAt(2)};
    facts->m_company = "Quillon Merquel";
    facts->m_product = CLitAppInfo::Instance().GetProductName().toStdString();
    facts->m_version = {own.segmentAt(0), own.segmentAt(1), own.segmentAt(2), own.segmentAt(3)};
    facts->m_nProcessors = QThread::idealThreadCount();
    facts->m_nUtcOffset = QDateTime::currentDateTime().offsetFromUtc();

    const QString folder = ChooseReportFolder(program.path());
    const QString stem = folder + u'/' + program.completeBaseName();
    const QString xmlLog = CLitXmlLog::Instance().GetPath();
    facts->m_reportFolder = ToBytes(folder);
    facts->m_errorLog = ToBytes(stem + QStringLiteral("ERRORLOG.TXT"));
    facts->m_dump = ToBytes(stem + QStringLiteral("CRASH.DMP"));
    facts->m_xmlLog = ToBytes(xmlLog.isEmpty() ? stem + QStringLiteral("Log.xml") : xmlLog);
    facts->m_nXmlLogDescriptor = CLitXmlLog::Instance().GetDescriptor();
    facts->m_keptXmlLog = ToBytes(stem + QStringLiteral("CRASHLog.xml"));
    if (const QFileInfo reporter(program.dir(), QStringLiteral("KavroCrashReport"));
        reporter.isExecutable() && WantsReportProgram())
        facts->m_reportProgram = ToBytes(reporter.filePath());
    return facts;
}

bool IsBeingDebugged() {
    constexpr std::string_view FIELD = "TracerPid:\t";
    std::array<char, 1024> buffer;
    const std::string_view status = CrashedProcess::ReadFile("/proc/self/status", buffer);
    const std::size_t place = status.find(FIELD);
    return place != status.npos && !status.substr(place + FIELD.size()).starts_with('0');
}

/// Starts the report program, else the player for its message, and doesn't wait.
void TellUser() {
    const CrashFacts& facts = *g_crashFacts;
    // Unlike fork, this runs no handlers, which could wait for a lock.
    if (_Fork() != 0) return;
    setsid();
    const char* const program = facts.m_program.c_str();
    const char* const reporter = facts.m_reportProgram.c_str();
    const bool isReported = *reporter && std::string_view(g_outcome) != NO_LOG;
    // The next start of the player begins its log anew, unless somebody still has this one open.
    if (isReported) dup2(facts.m_nXmlLogDescriptor, STDIN_FILENO);
    // The windows of the crashed program must not live on through its connection.
    close_range(STDERR_FILENO + 1, ~0u, 0);
    if (isReported)
        execl(reporter, reporter, program + facts.m_program.rfind('/') + 1,
              facts.m_reportFolder.c_str(), nullptr);
    // The message only names the log, which has to outlive it.
    const bool isKept = rename(facts.m_xmlLog.c_str(), facts.m_keptXmlLog.c_str()) == 0;
    execl(program, program, CRASH_SWITCH, g_outcome, g_rescuedFile.data(), facts.m_errorLog.c_str(),
          facts.m_dump.c_str(), (isKept ? facts.m_keptXmlLog : facts.m_xmlLog).c_str(), nullptr);
    _exit(EXIT_FAILURE);
}

void ReportCrash(const CrashEvent& event) {
    static constinit CrashedProcess process;
    const CrashFacts& facts = *g_crashFacts;
    process.Inspect();
    g_outcome = !WriteCrashLog(facts, event, process)  ? NO_LOG
                : WriteMiniDump(facts, event, process) ? ALL_WRITTEN
                                                       : NO_DUMP;
}

void EndCrashed(int) {
    static std::atomic_flag isTold;
    if (!isTold.test_and_set() && !IsBeingDebugged()) TellUser();
    signal(g_crashSignal, SIG_DFL);
    raise(g_crashSignal);
}

/// Unlike the report, this does all that mustn't be done here. Mostly it works, and otherwise there
/// is nothing left to lose.
void RescueWork() {
    static std::atomic_flag isRescuing;
    if (isRescuing.test_and_set()) return;
    signal(SIGALRM, &EndCrashed);
    // Nobody gets memory any more when the crash came while some was being given.
    alarm(1);
    void* const volatile memory = std::malloc(1 << 16);
    std::free(memory);
    alarm(RESCUE_SECONDS);
    const QByteArray file = QFile::encodeName(g_rescue());
    if (std::size_t(file.size()) < g_rescuedFile.size())
        std::ranges::copy(file, g_rescuedFile.data());
}

void OnFatalSignal(int number, siginfo_t* details, void* context) {
    constexpr unsigned REPORT_SECONDS = 10;
    static std::atomic<bool> isReported;
    const bool canRescue = g_rescue && g_rescuingThread == gettid();
    pid_t reporting = 0;
    if (g_reportingThread.compare_exchange_strong(reporting, gettid())) {
        g_crashSignal = number;
        ReportCrash({*details, *static_cast<ucontext_t*>(context)});
        isReported = true;
        if (canRescue) {
            RescueWork();
        } else if (g_rescue) {
            // That thread ends the process, too.
            tgkill(getpid(), g_rescuingThread, number);
            sleep(RESCUE_SECONDS);
        }
    } else if (canRescue && isReported) {
        RescueWork();
    } else if (reporting != gettid()) {
        sleep(REPORT_SECONDS);
    }
    EndCrashed(number);
}

} // namespace

void InstallCrashReporter() {
    if (!REPORTS_CRASHES) return;
    g_crashFacts = GatherFacts();

    // The thread's own stack may be what is exhausted. A rescue takes as much as any other save.
    constexpr std::size_t STACK_SIZE = 8 * 1024 * 1024, GUARD_SIZE = 64 * 1024;
    static void* const stack = mmap(nullptr, STACK_SIZE, PROT_READ | PROT_WRITE,
                                    MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (stack != MAP_FAILED) {
        mprotect(stack, GUARD_SIZE, PROT_NONE);
        const stack_t place{stack, 0, STACK_SIZE};
        sigaltstack(&place, nullptr);
    }
    struct sigaction action {};
    action.sa_sigaction = &OnFatalSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int number : FATAL_SIGNALS)
        sigaction(number, &action, nullptr);
}

void SetCrashRescue(std::function<QString()> rescue) {
    g_rescuingThread = gettid();
    g_rescue = std::move(rescue);
}

bool ShowCrashMessage(const QStringList& arguments) {
    enum { TEXT_CAPTION = 77230, TEXT_CRASHED, TEXT_NO_LOG, TEXT_NO_DUMP };
    constexpr int TEXT_RESCUED = 70025;
    if (arguments.size() != 6 || arguments[0] != QLatin1String(CRASH_SWITCH)) return false;
    CLitStyle::Install();
    const auto tell = [](const QString& text) {
        platform::ask({.text = text,
                       .icon = platform::PromptIcon::Error,
                       .title = platform::text(TEXT_CAPTION)});
    };
    const QString& outcome = arguments[1];
    QStringList files = arguments.mid(3);
    const QString rescued =
        arguments[2].isEmpty() ? QString() : platform::text(TEXT_RESCUED, {arguments[2]});
    if (outcome == QLatin1String(NO_LOG)) {
        tell(platform::text(TEXT_NO_LOG, {files[0]}) + rescued);
        return true;
    }
    if (outcome == QLatin1String(NO_DUMP)) tell(platform::text(TEXT_NO_DUMP, {files.takeAt(1)}));
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    tell(platform::text(TEXT_CRASHED, {program}) + files.join(u'\n') + rescued);
    return true;
}
