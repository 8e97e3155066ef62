#pragma once

#include "sgl/nodes/sglNode.h"

#include <memory>
#include <string>

namespace platform {
class XmlDocument;
}

/// Result of a model loader: the graph it built and the document that goes with it.
class CLitDBRoot {
public:
    CLitDBRoot();
    virtual ~CLitDBRoot();

    sglNode* GetRoot() const { return m_pRoot.get(); }
    void SetRoot(sglRef<sglNode> root) { m_pRoot = std::move(root); }

    /// The tree of the document, when the loader made one in memory.
    std::shared_ptr<platform::XmlDocument> m_pDocument;
    /// UTF-8.
    std::string m_strDocumentPath;

private:
    sglRef<sglNode> m_pRoot;
};
