#pragma once

#include <ostream>
#include <string>

/// One message of the library's log, written like any stream and ended by std::endl:
/// `sglOStream(SGL_WARNING) << "sglGroup::addChild error: " << reason << std::endl;`
class sglOStream {
public:
    explicit sglOStream(int severity);

    template <typename T>
    const sglOStream& operator<<(const T& value) const {
        m_stream << value;
        return *this;
    }
    const sglOStream& operator<<(std::ostream& (*manipulator)(std::ostream&)) const {
        manipulator(m_stream);
        return *this;
    }

private:
    std::ostream& m_stream;
};

/// A message appears when the notify level is at least its severity.
enum sglSeverity : int {
    SGL_WARNING = 1, ///< warnings and errors
    SGL_INFORMATION = 2,
};

namespace sgl {

/// Where messages go; null, as at start, drops them all. The stream must outlive its use.
void setNotifyStream(std::ostream* stream);
void setNotifyLevel(int level);

/// The system's text for an error code, "Unkown error" when it has none.
std::string getSystemErrorText(int code);

/// Has the C library read and write numbers as model files hold them, with a point, whatever the
/// user's locale. Answers the locale to go back to.
std::string switchLocaleForReading();
void restoreLocale(const std::string& saved);

} // namespace sgl
