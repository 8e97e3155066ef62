#pragma once

#include "Fennix/object/LitList.h"

class CLitSaveContext;

/// A list of a document's objects, each of which decides by the context whether it is written.
template <class T>
class CLitFList : public CLitList<T> {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitFList); }

    /// Appends the same element as WriteXml.
    virtual void SaveXml(const platform::XmlElement& parent, CLitSaveContext* context) const {
        const platform::XmlElement element = parent.appendElement("Server");
        element.setAttribute("Type", "CLitList");
        for (const LitRef<T>& item : *this)
            item->SaveXml(element, context);
    }
};
