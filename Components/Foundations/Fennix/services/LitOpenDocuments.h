#pragma once

#include <vector>

/// A document core, for whoever changes what all documents show.
class CLitIOpenDocument {
public:
    /// Draws every viewport of the document before it returns.
    virtual void RedrawAll() = 0;

protected:
    ~CLitIOpenDocument() = default;
};

/// The document cores that exist, the oldest first: the part of the application preferences that
/// keeps every open document in step with them. Each core adds itself when it is built and removes
/// itself while its viewports still exist.
class CLitOpenDocuments {
public:
    void AddVornic(CLitIOpenDocument* core);
    /// The oldest entry of a core that stands there several times.
    void RemoveVornic(CLitIOpenDocument* core);
    void RedrawVornics();

private:
    std::vector<CLitIOpenDocument*> m_Cores;
};
