/*
 * Implements what scene-graph objects share: an optional name, attached user data, a description
 * for logs and a check on destruction. print writes the object's own lines and then lets the user
 * data add theirs. copyTo works through the setters, so an empty name is stored as null in the
 * destination too.
 */
#include "sgl/base/sglObject.h"

#include "sgl/base/sglOStream.h"

#include <cstdlib>
#include <memory>
#include <sstream>
#include <typeinfo>

#if defined(__GNUG__)
#include <cxxabi.h>
#endif

void sglUserData::print(std::ostream&, const std::string&) const {}

sglObject::~sglObject() {
    // Zero is the usual case: release lowers the count before it deletes, and sglValue drops its
    // own reference first.
    if (getRefCount() == 0) return;
    std::ostringstream dump;
    // The derived parts are already destroyed here, so the dump gives sglObject as the type,
    // whatever the object was.
    sglObject::print(dump, " ");
    sglOStream(SGL_WARNING) << "~sgl warning: deleting sglObject at "
                            << static_cast<const void*>(this) << " with count = " << getRefCount()
                            << "\n<\n"
                            << dump.str() << ">" << std::endl;
}

const std::string& sglObject::getName() const {
    // One shared empty string lets the method return a reference even for objects without a name.
    static const std::string none;
    return m_name ? *m_name : none;
}

void sglObject::setName(std::string name) {
    m_name = name.empty() ? nullptr : std::make_unique<const std::string>(std::move(name));
}

std::string sglObject::getClassName() const {
    const char* raw = typeid(*this).name();
#if defined(__GNUG__)
    int status = 0;
    // The demangled name is allocated with malloc, so it must go back through free. If demangling
    // fails the pointer is null and the raw name is used.
    const std::unique_ptr<char, decltype(&std::free)> readable(
        abi::__cxa_demangle(raw, nullptr, nullptr, &status), &std::free);
    if (readable) return readable.get();
#endif
    return raw;
}

void sglObject::print(std::ostream& stream, const std::string& indent) const {
    stream << indent << "Type: " << getClassName() << '\n'
           << indent << "Node address: " << static_cast<const void*>(this) << '\n'
           << indent << "Reference count = " << getRefCount() << '\n'
           << indent << "name = " << getName() << '\n'
           << indent << "user_data = " << static_cast<const void*>(m_userData.get()) << '\n';
    if (m_userData) m_userData->print(stream, indent);
}

void sglObject::copyTo(sglObject& destination, unsigned mode) const {
    if (&destination == this) return;
    // A source without a name clears the destination's name, while user data is left alone unless
    // the mode asks for it.
    destination.setName(getName());
    if (mode & SGL_COPY_USER_DATA) destination.setUserData(m_userData);
}
