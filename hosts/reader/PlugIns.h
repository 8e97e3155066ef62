#pragma once

#include "platform/ReaderInterface.h"

#include <qpdf/QPDFObjectHandle.hh>

#include <QString>

#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace platform::pdf {

struct Object {
    QPDFObjectHandle handle;
    std::string text;
};

struct Text {
    QString value;
};

} // namespace platform::pdf

/// The plug-ins that are loaded, and what they have registered.
class PlugIns {
public:
    static PlugIns& instance();

    /// False when there is no such library, or the plug-in and this reader don't fit.
    bool load(const QString& path);
    void unload();

    /// Null when no plug-in knows annotations of its type.
    const platform::pdf::AnnotationHandler* handlerOf(QPDFObjectHandle annotation) const;

    /// Everything that calls a plug-in goes through here: the objects that it is given end with the
    /// outermost call.
    template <class Procedure, class... Arguments>
    auto call(Procedure* procedure, Arguments... arguments) {
        const Call call(*this);
        return procedure(arguments...);
    }
    template <class Subject>
    void notify(const std::vector<void (*)(Subject*)>& procedures, Subject* subject) {
        for (const auto procedure : procedures)
            call(procedure, subject);
    }

    /// Null for the null object.
    platform::pdf::Object* lend(QPDFObjectHandle object);

    std::vector<void (*)(platform::pdf::PageView*)> pageViewChanging;
    std::vector<void (*)(platform::pdf::Document*)> documentOpened;
    std::vector<void (*)(platform::pdf::Document*)> documentClosing;
    std::vector<const platform::pdf::AnnotationHandler*> handlers;

private:
    class Call {
    public:
        explicit Call(PlugIns& plugIns) : m_plugIns(plugIns) { ++m_plugIns.m_depth; }
        ~Call();

    private:
        PlugIns& m_plugIns;
    };

    std::vector<platform::pdf::PlugIn> m_loaded;
    std::deque<platform::pdf::Object> m_lent;
    int m_depth = 0;
};

/// The reader's functions for plug-ins.
const platform::pdf::Core& coreTable();
