/*
 * Sends log messages to a chosen stream or to one that swallows them, words system errors, and
 * switches the C library's number format. An sglOStream picks its target when it is constructed,
 * so a later change of stream or level doesn't affect it. The string from switchLocaleForReading
 * must be kept and handed to restoreLocale.
 */
#include "sgl/base/sglOStream.h"

#include <array>
#include <clocale>
#include <streambuf>
#include <system_error>

namespace {

/// Takes everything and keeps nothing.
class sglNullStreamBuf : public std::streambuf {
public:
    sglNullStreamBuf() { rewind(); }

protected:
    // Runs when the buffer is full. Rewinding first makes room, so sputc stores the character
    // without coming back here, and the result is never end-of-file, which would put the stream in
    // an error state.
    int_type overflow(int_type character) override {
        rewind();
        if (!traits_type::eq_int_type(character, traits_type::eof()))
            sputc(traits_type::to_char_type(character));
        return traits_type::not_eof(character);
    }
    int sync() override {
        rewind();
        return 0;
    }

private:
    void rewind() { setp(m_characters.data(), m_characters.data() + m_characters.size()); }

    std::array<char, 256> m_characters;
};

std::ostream& nullStream() {
    static sglNullStreamBuf buffer;
    static std::ostream stream(&buffer);
    return stream;
}

std::ostream* s_notifyStream = nullptr;
int s_notifyLevel = SGL_WARNING;

} // namespace

sglOStream::sglOStream(int severity)
    : m_stream(s_notifyStream && s_notifyLevel >= severity ? *s_notifyStream : nullStream()) {}

void sgl::setNotifyStream(std::ostream* stream) { s_notifyStream = stream; }

void sgl::setNotifyLevel(int level) { s_notifyLevel = level; }

std::string sgl::getSystemErrorText(int code) {
    const std::error_condition condition(code, std::generic_category());
    const std::string text = condition.message();
    // Some C libraries add the number to this text, so the comparison looks only at its beginning.
    return text.empty() || text.starts_with("Unknown error") ? "Unkown error" : text;
}

std::string sgl::switchLocaleForReading() {
    const char* numeric = std::setlocale(LC_NUMERIC, nullptr);
    // Copied at once, because the next call of setlocale may overwrite the string behind the
    // pointer.
    std::string saved = numeric ? numeric : "C";
    std::setlocale(LC_NUMERIC, "C");
    return saved;
}

void sgl::restoreLocale(const std::string& saved) { std::setlocale(LC_NUMERIC, saved.c_str()); }
