/*
 * Writes the readable log of a crash while the signal is being handled. WriteCrashLog makes one
 * writer, whose sections go one after the other into the same CrashFile: machine, memory, fault,
 * calls, instruction, stack and modules. Code bytes and stack words are read through
 * CrashedProcess, so unreadable memory leaves a mark in the log instead of a second fault. Only
 * the walk over the calls touches the stack directly, and it brings its own way out.
 */
#include "Products/trellanePlayer/crash/CrashLog.h"

#include "Products/trellanePlayer/crash/CrashedProcess.h"
#include "Products/trellanePlayer/crash/CrashFile.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <csetjmp>
#include <cstring>

#include <sys/stat.h>
#include <sys/sysinfo.h>
#include <unistd.h>
#include <unwind.h>

namespace {

constexpr std::size_t LOGGED_STACK = 8 * 1024;
constexpr std::uint64_t MEBIBYTE = 1 << 20;

CrashFile::Number Hex(std::uint64_t value, int digits = 8) { return {value, 16, digits}; }

/// The return addresses above the faulting instruction. Walking a damaged stack may fault again,
/// which only ends the walk.
class CallStack {
public:
    explicit CallStack(std::uintptr_t instruction) : m_addresses{instruction} {
        struct sigaction escape {};
        struct sigaction former[2];
        // The handler gets no pointer to the object, so the way back is static and only one walk
        // may run at a time.
        escape.sa_handler = [](int) { siglongjmp(s_walkEnd, 1); };
        // After a stack overflow the thread's own stack has no room left for a handler.
        escape.sa_flags = SA_ONSTACK;
        sigaction(SIGSEGV, &escape, &former[0]);
        sigaction(SIGBUS, &escape, &former[1]);
        // A fault during the walk returns here with a value other than 0, and the addresses found
        // so far stay. Saving the signal mask lets the jump restore it, since the signal is
        // blocked while its handler runs.
        if (sigsetjmp(s_walkEnd, true) == 0) _Unwind_Backtrace(&AddFrame, this);
        sigaction(SIGSEGV, &former[0], nullptr);
        sigaction(SIGBUS, &former[1], nullptr);
    }

    std::span<const std::uintptr_t> Get() const { return {m_addresses.data(), m_nCount}; }

private:
    static _Unwind_Reason_Code AddFrame(_Unwind_Context* frame, void* self) {
        CallStack& calls = *static_cast<CallStack*>(self);
        const std::uintptr_t address = _Unwind_GetIP(frame);
        // The walk starts in the handler itself. Its frames are skipped until the faulting
        // instruction turns up, which is already entry 0; if it never does, that entry is the only
        // one.
        if (calls.m_bPastHandler && address) calls.m_addresses[calls.m_nCount++] = address;
        calls.m_bPastHandler |= address == calls.m_addresses[0];
        // Stops the walk once all 64 places are taken, before AddFrame could write behind them.
        return calls.m_nCount < calls.m_addresses.size() ? _URC_NO_REASON : _URC_END_OF_STACK;
    }

    static inline sigjmp_buf s_walkEnd;

    std::array<std::uintptr_t, 64> m_addresses;
    std::size_t m_nCount = 1;
    bool m_bPastHandler = false;
};

class CrashLogWriter {
public:
    CrashLogWriter(const CrashFacts& facts, const CrashEvent& event, const CrashedProcess& process)
        : m_facts(facts), m_event(event), m_process(process), m_out(facts.m_errorLog.c_str()) {}

    bool Write() {
        WriteMachine();
        WriteMemory();
        WriteFault();
        WriteCalls();
        WriteInstruction();
        WriteStack();
        for (int number = 0; const CrashModule& module : m_process.GetModules())
            WriteModule(++number, module);
        const std::string_view path = m_facts.m_errorLog;
        // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole path is taken as
        // the name.
        m_out << "\r\n===== [end of " << path.substr(path.rfind('/') + 1) << "] =====\r\n";
        // Also false when the file could not be created or an earlier section failed.
        return m_out.Flush();
    }

private:
    std::uintptr_t GetRegister(int which) const {
        return std::uintptr_t(m_event.m_context.uc_mcontext.gregs[which]);
    }

    /// Month first; seconds are even.
    void WriteTime(std::time_t time) {
        using namespace std::chrono;
        // The offset was found out beforehand and is simply added, so no time zone data has to be
        // loaded during the crash.
        const sys_seconds local(seconds(time + m_facts.m_nUtcOffset));
        const year_month_day date(floor<days>(local));
        const hh_mm_ss clock(local - floor<days>(local));
        const auto twoDigits = [](std::int64_t value) {
            return CrashFile::Number{std::uint64_t(value), 10, 2};
        };
        m_out << unsigned(date.month()) << "/" << unsigned(date.day()) << "/" << int(date.year())
              << " " << twoDigits(clock.hours().count()) << ":"
              << twoDigits(clock.minutes().count()) << ":"
              << twoDigits(clock.seconds().count() & ~1);
    }

    void WriteMachine() {
        constexpr int PROCESSOR_TYPE = 8664;
        m_out << "Exception handler called in ExceptionAttacher - AfxWinMain.\r\n"
              << "Error occurred at ";
        WriteTime(time(nullptr));
        m_out << ".\r\n"
              << m_facts.m_program << ", run by " << m_facts.m_user << ".\r\n"
              << "Operating system:  " << m_facts.m_system << " (" << m_facts.m_systemVersion
              << ").\r\n"
              << m_facts.m_nProcessors << " processor(s), type " << PROCESSOR_TYPE << ".\r\n";
    }

    void WriteMemory() {
        constexpr std::uint64_t ADDRESS_SPACE = std::uint64_t(1) << 47;
        constexpr std::uint64_t PAGE = 4096;
        struct sysinfo memory {};
        sysinfo(&memory);
        std::array<char, 64> buffer;
        const std::string_view sizes = CrashedProcess::ReadFile("/proc/self/statm", buffer);
        std::uint64_t pages = 0;
        // The first number in statm is the size of the address space in pages, and reading stops
        // at the blank behind it. If the file can't be read, pages stays 0.
        std::from_chars(sizes.data(), sizes.data() + sizes.size(), pages);

        const auto writeSize = [this](std::uint64_t bytes, std::string_view what) {
            // Rounds up: a single byte counts as 1 MByte, and one byte more than 1 MByte as 2.
            m_out << (bytes + MEBIBYTE - 1) / MEBIBYTE << " MBytes " << what << ".\r\n";
        };
        const std::uint64_t unit = memory.mem_unit;
        // Both values have the same unit, so it cancels out: 4 free of 16 give 75%. The lower
        // limit of 1 avoids a division by zero if sysinfo fails.
        m_out << 100 - memory.freeram * 100 / std::max(memory.totalram, 1ul)
              << "% memory in use.\r\n";
        writeSize(memory.totalram * unit, "physical memory");
        writeSize(memory.freeram * unit, "physical memory free");
        writeSize(memory.totalswap * unit, "paging file");
        writeSize(memory.freeswap * unit, "paging file free");
        writeSize(ADDRESS_SPACE, "user address space");
        writeSize(ADDRESS_SPACE - pages * PAGE, "user address space free");
    }

    void WriteFault() {
        // In the processor's error code of a page fault.
        constexpr std::uintptr_t WRITE_ACCESS = 2;
        const siginfo_t& signal = m_event.m_signal;
        // A positive si_code means that the kernel raised the signal. One sent by a process has no
        // faulting address to tell of.
        if (signal.si_signo == SIGSEGV && signal.si_code > 0)
            m_out << (GetRegister(REG_ERR) & WRITE_ACCESS ? "Write to" : "Read from")
                  << " location " << Hex(std::uintptr_t(signal.si_addr))
                  << " caused an access violation.\r\n";
        m_out << "\r\nContext:\r\nSignal " << signal.si_signo << " (SIG"
              << sigabbrev_np(signal.si_signo) << ")\r\n";
    }

    void WriteCalls() {
        // Puts the sections so far into the file, in case the walk over a damaged stack ends the
        // process after all.
        m_out.Flush();
        const CallStack calls(GetRegister(REG_RIP));
        for (int depth = 0; const std::uintptr_t address : calls.Get()) {
            m_out << "#" << depth++ << " 0x" << Hex(address);
            // The offset from the module's base stays the same wherever the module is loaded:
            // 0x7f0000001234 with base 0x7f0000000000 gives +0x1234. An address outside the known
            // modules stands alone.
            if (const CrashModule* const module = m_process.FindModule(address))
                m_out << " " << module->m_path << "+0x" << Hex(address - module->m_nBase, 1);
            m_out << "\r\n";
        }
    }

    void WriteInstruction() {
        m_out << "\r\nBytes at CS:EIP:\r\n";
        for (std::uintptr_t i = 0; i < 16; ++i)
            if (std::uint8_t byte; m_process.Read(GetRegister(REG_RIP) + i, &byte, 1))
                m_out << Hex(byte, 2) << " ";
            else
                m_out << "?? ";
    }

    void WriteStack() {
        m_out << "\r\n\r\nStack:\r\n";
        const auto [begin, size] = m_process.FindStack(GetRegister(REG_RSP), LOGGED_STACK);
        std::array<std::uint32_t, 4> words;
        for (std::size_t done = 0; done + sizeof words[0] <= size; done += sizeof words) {
            // The last row may be shorter: of 40 bytes the third row has 8, hence two words and
            // two blank columns, which keep the text on the right in line. A rest of less than one
            // word is left out.
            const std::size_t count = std::min(sizeof words, size - done) / sizeof words[0];
            const std::size_t bytes = count * sizeof words[0];
            if (m_process.Read(begin + done, words.data(), bytes) != bytes) {
                m_out << "Exception encountered during stack dump.\r\n";
                break;
            }
            m_out << "0x" << Hex(begin + done) << ": ";
            for (std::size_t i = 0; i < words.size(); ++i)
                i < count ? m_out << Hex(words[i]) << " " : m_out << "         ";
            // Only printable ASCII is shown. Other bytes would be decoded as UTF-8 by the file and
            // could swallow their neighbours.
            for (const char& c : std::string_view(reinterpret_cast<char*>(words.data()), bytes))
                m_out << (c < ' ' || c > '~' ? "." : std::string_view(&c, 1));
            m_out << "\r\n";
        }
        m_out << "\r\n";
    }

    void WriteModule(int number, const CrashModule& module) {
        constexpr std::uint32_t SIZE_COLUMN = 10;
        struct stat file {};
        // stat reads up to a terminating zero, so the path must have one. If it fails, the zeroed
        // structure gives size and time stamp 0, and the file time stays blank.
        const bool isThere = stat(module.m_path.data(), &file) == 0;
        m_out << "Module " << number << "\r\n"
              << module.m_path << "\r\n"
              << "Image Base: 0x" << Hex(module.m_nBase) << "  Image Size: 0x"
              << Hex(module.m_nEnd - module.m_nBase) << "\r\n"
              << "Checksum:   0x00000000  Time Stamp: 0x" << Hex(std::uint32_t(file.st_mtime))
              << "\r\nFile Size:  ";
        // GetSize counts bytes, and each character here takes two. A size of 12345 fills 10 of the
        // 20 bytes, so five blanks follow.
        const std::uint32_t columnEnd = m_out.GetSize() + SIZE_COLUMN * sizeof(char16_t);
        for (m_out << file.st_size; m_out.GetSize() < columnEnd;)
            m_out << " ";
        m_out << "  File Time:  ";
        if (isThere) WriteTime(file.st_mtime);

        // Files of this system carry no version: only the program knows its own.
        const bool isOurs = module.m_path == m_facts.m_program;
        const std::string_view company = isOurs ? m_facts.m_company : std::string_view();
        const std::string_view product = isOurs ? m_facts.m_product : std::string_view();
        m_out << "\r\nVersion Information:\r\n   Company:    " << company
              << "\r\n   Product:    " << product << "\r\n   FileDesc:   " << product << "\r\n";
        const auto version = isOurs ? m_facts.m_version : std::array<int, 4>();
        for (const std::string_view label : {"   FileVer:    ", "   ProdVer:    "})
            m_out << label << version[0] << "." << version[1] << "." << version[2] << "."
                  << version[3] << "\r\n";
        m_out << "\r\n";
    }

    const CrashFacts& m_facts;
    const CrashEvent& m_event;
    const CrashedProcess& m_process;
    CrashFile m_out;
};

} // namespace

// The writer lives only for this statement, so the file is closed when the function returns.
bool WriteCrashLog(const CrashFacts& facts, const CrashEvent& event,
                   const CrashedProcess& process) {
    return CrashLogWriter(facts, event, process).Write();
}
