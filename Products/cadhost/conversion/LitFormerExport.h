#pragma once

#include "engine/storage/readers/LitFormerNodes.h"

class CLitIOManager;

/// The document that an export replaces. The new one is a later state of it, whose parts have the
/// same identifiers: what others have made of it finds them again.
class LitFormerExport {
public:
    /// Holds nothing when there is no document at the path, or one that can't be read.
    LitFormerExport(const QString& path, const QString& password);

    /// Gives the new document the identifier and the history of this one.
    void TakeHistory(CLitIOManager& io) const;
    /// The identifier of the view with this name; empty when there was none.
    QString FindView(const QString& name) const;
    /// Which nodes below the root were there before.
    LitFoundNodes FindNodes(CLitAssyGroup& root) const;

private:
    platform::XmlDocument m_document;
};
