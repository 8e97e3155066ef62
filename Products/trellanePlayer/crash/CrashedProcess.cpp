/*
 * Lets a signal handler look at its own process through files in /proc. Inspect has to come first:
 * it opens the memory file and keeps the text of the map, from which it builds the table of
 * modules. FindStack goes through that text again, while FindModule searches the table. Memory is
 * fetched with pread on the open file rather than through a pointer, so a bad address gives a
 * short count and no second fault.
 */
#include "Products/trellanePlayer/crash/CrashedProcess.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include <elf.h>
#include <fcntl.h>
#include <unistd.h>

namespace {

struct Mapping {
    std::uintptr_t m_nBegin = 0;
    std::uintptr_t m_nEnd = 0;
    bool m_bReadable = false;
    std::string_view m_path;
};

/// Takes the first line off the text: "begin-end rwxp offset device inode path".
Mapping TakeMapping(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its newline; the limit then leaves an empty text, which ends the
    // callers' loops.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const char* const end = line.data() + line.size();
    Mapping mapping;
    const char* next = std::from_chars(line.data(), end, mapping.m_nBegin, 16).ptr;
    if (next != end) next = std::from_chars(next + 1, end, mapping.m_nEnd, 16).ptr;
    // Both numbers are read, so next stands on the blank before the permissions: in "1000-2000
    // r-xp" next[1] is the 'r'.
    mapping.m_bReadable = end - next > 1 && next[1] == 'r';
    // No field before the path contains a slash; anonymous memory and names such as [stack] keep
    // an empty path.
    if (const std::size_t slash = line.find('/'); slash != line.npos)
        mapping.m_path = line.substr(slash);
    return mapping;
}

} // namespace

std::string_view CrashedProcess::ReadFile(const char* path, std::span<char> buffer) {
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    std::size_t size = 0;
    // One read may return only part of a /proc file, so this goes on until the end, an error or a
    // full buffer. If open failed, read fails too and the text is empty.
    for (ssize_t count; (count = read(file, buffer.data() + size, buffer.size() - size)) > 0;)
        size += std::size_t(count);
    close(file);
    return {buffer.data(), size};
}

void CrashedProcess::Inspect() {
    m_nMemory = open("/proc/self/mem", O_RDONLY | O_CLOEXEC);
    m_nMapSize = ReadFile("/proc/self/maps", m_map).size();
    for (std::string_view text = GetMap(); !text.empty();)
        if (const Mapping mapping = TakeMapping(text);
            !mapping.m_path.empty() && !mapping.m_path.starts_with("/dev/"))
            AddToModules(mapping.m_nBegin, mapping.m_nEnd, mapping.m_path);
}

void CrashedProcess::AddToModules(std::uintptr_t begin, std::uintptr_t end, std::string_view path) {
    // A file is usually mapped in several pieces. Pieces at 1000-2000 and 2000-5000 become one
    // module 1000-5000, whose base stays that of the first.
    if (m_nModules > 0 && m_modules[m_nModules - 1].m_path == path) {
        m_modules[m_nModules - 1].m_nEnd = end;
        return;
    }
    // Zeros can't match the ELF signature, so a failed read rejects the mapping.
    char magic[SELFMAG] = {};
    Read(begin, magic, sizeof magic);
    if (std::memcmp(magic, ELFMAG, SELFMAG) != 0 || m_nModules == m_modules.size() ||
        path.size() >= m_paths.size() - m_nPathsSize)
        return;
    char* const copy = m_paths.data() + m_nPathsSize;
    // The array starts zeroed, so the byte skipped by the extra one is the NUL after the path. The
    // size check above keeps room for it.
    m_nPathsSize += path.copy(copy, path.size()) + 1;
    m_modules[m_nModules++] = {begin, end, {copy, path.size()}};
}

std::size_t CrashedProcess::Read(std::uintptr_t address, void* buffer, std::size_t size) const {
    return std::size_t(std::max<ssize_t>(pread(m_nMemory, buffer, size, off_t(address)), 0));
}

const CrashModule* CrashedProcess::FindModule(std::uintptr_t address) const {
    for (const CrashModule& module : GetModules())
        if (module.m_nBase <= address && address < module.m_nEnd) return &module;
    return nullptr;
}

CrashedProcess::Range CrashedProcess::FindStack(std::uintptr_t stackPointer,
                                                std::size_t maxSize) const {
    constexpr std::uintptr_t LARGEST_FRAME = 1 << 20;
    for (std::string_view text = GetMap(); !text.empty();) {
        const Mapping mapping = TakeMapping(text);
        // Lines ascend by address, so the first one to pass is the nearest readable memory at or
        // above the pointer. An unreadable guard area is stepped over here.
        if (!mapping.m_bReadable || mapping.m_nEnd <= stackPointer) continue;
        const std::uintptr_t begin = std::max(mapping.m_nBegin, stackPointer);
        if (begin - stackPointer > LARGEST_FRAME) break;
        return {begin, std::min<std::size_t>(mapping.m_nEnd - begin, maxSize)};
    }
    return {};
}

std::span<const char> CrashedProcess::ReadBuildId(const CrashModule& module,
                                                  std::span<char> buffer) const {
    const auto padded = [](std::uintptr_t size) { return (size + 3) & ~std::uintptr_t(3); };
    Elf64_Ehdr header{};
    Read(module.m_nBase, &header, sizeof header);
    // A program linked to a fixed address has absolute addresses in its segments; others count
    // from where they were loaded.
    const std::uintptr_t origin = header.e_type == ET_EXEC ? 0 : module.m_nBase;
    for (std::size_t i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr segment{};
        Read(module.m_nBase + header.e_phoff + i * sizeof segment, &segment, sizeof segment);
        if (segment.p_type != PT_NOTE) continue;
        std::uintptr_t at = origin + segment.p_vaddr;
        const std::uintptr_t end = at + segment.p_memsz;
        for (Elf64_Nhdr note{}; at < end && Read(at, &note, sizeof note) == sizeof note;) {
            // Name and content are each padded to four bytes: a name of 5 takes 8. Now at is the
            // start of the content.
            at += sizeof note + padded(note.n_namesz);
            if (note.n_type == NT_GNU_BUILD_ID && note.n_descsz <= buffer.size())
                return buffer.first(Read(at, buffer.data(), note.n_descsz));
            at += padded(note.n_descsz);
        }
    }
    return {};
}
