#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

/// A program or library in memory.
struct CrashModule {
    std::uintptr_t m_nBase = 0;
    std::uintptr_t m_nEnd = 0;
    /// Followed by a NUL.
    std::string_view m_path;
};

/// Looks at the process from within the handler of a signal: allocates nothing, takes no lock, and
/// never faults on an address. Too large for a stack.
class CrashedProcess {
public:
    /// Reads the map of the address space as it is now.
    void Inspect();

    /// Returns how many bytes could be read.
    std::size_t Read(std::uintptr_t address, void* buffer, std::size_t size) const;

    std::span<const CrashModule> GetModules() const { return {m_modules.data(), m_nModules}; }
    /// Null for an address outside all.
    const CrashModule* FindModule(std::uintptr_t address) const;
    /// The linker's identifier of the module; empty without one.
    std::span<const char> ReadBuildId(const CrashModule& module, std::span<char> buffer) const;
    /// The text of /proc/self/maps.
    std::string_view GetMap() const { return {m_map.data(), m_nMapSize}; }

    struct Range {
        std::uintptr_t m_nBegin = 0;
        std::size_t m_nSize = 0;
    };
    /// The readable memory from the stack pointer upward; after an overflow it begins a little
    /// above.
    Range FindStack(std::uintptr_t stackPointer, std::size_t maxSize) const;

    /// Fills the buffer from a file, as far as it goes, and returns that text.
    static std::string_view ReadFile(const char* path, std::span<char> buffer);

private:
    void AddToModules(std::uintptr_t begin, std::uintptr_t end, std::string_view path);

    int m_nMemory = 0;
    std::array<char, 1 << 20> m_map{};
    std::size_t m_nMapSize = 0;
    std::array<CrashModule, 1024> m_modules{};
    std::size_t m_nModules = 0;
    std::array<char, 1 << 17> m_paths{};
    std::size_t m_nPathsSize = 0;
};
