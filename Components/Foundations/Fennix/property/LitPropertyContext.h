#pragma once

#include "Fennix/object/LitRef.h"

#include <QString>

class CLitLoadContext;
class CLitObject;
class CLitProperty;

/// Makes properties by their dotted names: the document's object server.
class CLitIPropertyFactory {
public:
    /// Null for a name it makes no property for.
    virtual LitRef<CLitProperty> CreatePropertyForKey(const QString& name) = 0;

protected:
    ~CLitIPropertyFactory() = default;
};

/// What surrounds a property while a document is read. Everything is null outside one.
struct CLitPropertyContext {
    CLitIPropertyFactory* m_pServer = nullptr;
    /// The object whose property is read.
    CLitObject* m_pOwner = nullptr;
    CLitLoadContext* m_pLoad = nullptr;
};
