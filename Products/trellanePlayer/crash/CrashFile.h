#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <string_view>

/// A new file that the handler of a signal can write. Only its owner may read it: a stack can hold
/// the password of a package.
class CrashFile {
public:
    explicit CrashFile(const char* path);
    ~CrashFile();
    CrashFile(const CrashFile&) = delete;
    CrashFile& operator=(const CrashFile&) = delete;

    /// Writes what is pending; false when anything has failed so far.
    bool Flush();
    /// Bytes so far.
    std::uint32_t GetSize() const { return m_nSize; }

    void WriteBytes(const void* bytes, std::size_t size);
    /// Replaces bytes that were written before.
    void Overwrite(std::uint32_t offset, const void* bytes, std::size_t size);

    /// A number with at least so many digits.
    struct Number {
        std::uint64_t m_nValue;
        int m_nBase;
        int m_nDigits;
    };
    /// Texts come as UTF-8 and are written as UTF-16, low byte first.
    /// @{
    CrashFile& operator<<(std::string_view text);
    CrashFile& operator<<(const Number& number);
    CrashFile& operator<<(std::integral auto number) {
        return *this << Number{std::uint64_t(number), 10, 1};
    }
    /// @}

private:
    void WriteUnit(std::uint32_t unit);

    const int m_nFile;
    bool m_bFailed;
    std::uint32_t m_nSize = 0;
    std::array<char, 4096> m_pending;
    std::size_t m_nPending = 0;
};
