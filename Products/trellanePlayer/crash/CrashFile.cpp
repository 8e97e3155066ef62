/*
 * Writes a file through a buffer inside the object and plain system calls, without using the heap.
 * Bytes gather until the buffer is full or Flush is called, and texts become UTF-16 on their way
 * there. After a failure nothing more is written, so callers can go on and ask Flush once at the
 * end.
 */
#include "Products/trellanePlayer/crash/CrashFile.h"

#include <bit>
#include <charconv>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// An old file would keep its permissions, and a link would be followed.
int CreatePrivateFile(const char* path) {
    unlink(path);
    return open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
}

} // namespace

CrashFile::CrashFile(const char* path) : m_nFile(CreatePrivateFile(path)), m_bFailed(m_nFile < 0) {}

CrashFile::~CrashFile() {
    Flush();
    if (m_nFile >= 0) close(m_nFile);
}

bool CrashFile::Flush() {
    if (!m_bFailed) m_bFailed = write(m_nFile, m_pending.data(), m_nPending) != ssize_t(m_nPending);
    // Emptied after a failure too, so that WriteBytes has room again and can't run past the
    // buffer.
    m_nPending = 0;
    return !m_bFailed;
}

void CrashFile::WriteBytes(const void* bytes, std::size_t size) {
    m_nSize += std::uint32_t(size);
    for (const char byte : std::string_view(static_cast<const char*>(bytes), size)) {
        if (m_nPending == m_pending.size()) Flush();
        m_pending[m_nPending++] = byte;
    }
}

void CrashFile::Overwrite(std::uint32_t offset, const void* bytes, std::size_t size) {
    // The bytes to replace may still be pending, hence Flush first. pwrite leaves the file
    // position at the end for what follows.
    if (Flush()) m_bFailed = pwrite(m_nFile, bytes, size, offset) != ssize_t(size);
}

void CrashFile::WriteUnit(std::uint32_t unit) {
    const char bytes[] = {char(unit), char(unit >> 8)};
    WriteBytes(bytes, sizeof bytes);
}

CrashFile& CrashFile::operator<<(std::string_view text) {
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = std::uint8_t(text[i++]);
        // The leading ones give the length of the sequence, 0 for ASCII. E2 82 AC has three: the
        // lead leaves 2, and two steps of six bits make 0x20AC.
        const int length = std::countl_one(lead);
        std::uint32_t code = lead & (0x7F >> length);
        for (int more = length - 1; more > 0 && i < text.size(); --more)
            code = code << 6 | (text[i++] & 0x3F);
        // Beyond 16 bits a pair of units is needed: 0x1F600 becomes D83D and DE00.
        if (code > 0xFFFF) {
            WriteUnit(0xD800 + ((code - 0x10000) >> 10));
            code = 0xDC00 + (code & 0x3FF);
        }
        WriteUnit(code);
    }
    return *this;
}

CrashFile& CrashFile::operator<<(const Number& number) {
    char digits[24];
    const char* const end =
        std::to_chars(digits, digits + sizeof digits, number.m_nValue, number.m_nBase).ptr;
    for (auto count = end - digits; count < number.m_nDigits; ++count)
        *this << "0";
    return *this << std::string_view(digits, end);
}
