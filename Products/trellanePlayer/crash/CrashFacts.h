#pragma once

#include <array>
#include <csignal>
#include <string>

#include <ucontext.h>

/// What a report says of the program and the machine, found out while that is still safe. Texts are
/// UTF-8.
struct CrashFacts {
    std::string m_program;
    std::string m_user;
    std::string m_system;
    std::string m_systemVersion;
    std::array<int, 3> m_kernelVersion{};
    std::string m_company;
    std::string m_product;
    std::array<int, 4> m_version{};
    int m_nProcessors = 0;
    /// Seconds by which local time is ahead.
    int m_nUtcOffset = 0;

    std::string m_errorLog;
    std::string m_dump;
    std::string m_xmlLog;
    int m_nXmlLogDescriptor = -1;
    /// Where the message finds the XML log, until the next crash.
    std::string m_keptXmlLog;
    std::string m_reportFolder;
    /// Empty when it isn't there or isn't wanted.
    std::string m_reportProgram;
};

/// What the system hands to the handler of a signal.
struct CrashEvent {
    const siginfo_t& m_signal;
    const ucontext_t& m_context;
};
