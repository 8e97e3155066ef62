#pragma once

#include "sgl/nodes/sglPath.h"

#include <map>
#include <mutex>
#include <string>

/// Functions of one kind by the extension of the files that they are for, in any case.
template <typename Function>
class sglFormatTable {
public:
    sglFormatTable(std::initializer_list<std::pair<const std::string, Function>> builtIn = {})
        : m_functions(builtIn) {}

    /// Null takes the extension out.
    void set(const std::string& extension, Function function) {
        const std::lock_guard lock(m_mutex);
        if (function)
            m_functions[sgl::toLower(extension)] = function;
        else
            m_functions.erase(sgl::toLower(extension));
    }
    Function find(const std::string& extension) const {
        const std::lock_guard lock(m_mutex);
        const auto found = m_functions.find(sgl::toLower(extension));
        return found == m_functions.end() ? nullptr : found->second;
    }

private:
    mutable std::mutex m_mutex; // guards m_functions
    std::map<std::string, Function> m_functions;
};
