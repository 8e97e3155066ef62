#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

class QString;

/// Makes commands by the names of their classes, which are the elements that they write.
class CLitCommandInstanceFactory {
public:
    virtual ~CLitCommandInstanceFactory() = default;
    /// Null for a name it doesn't know; this one knows none.
    virtual LitRef<CLitCommand> Create(const QString& className) const;
};
