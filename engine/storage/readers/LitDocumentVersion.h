#pragma once

#include "platform/Xml.h"

class CLitVornic;

/// Format version of the documents that are written.
inline constexpr double LIT_DOCUMENT_VERSION = 6.9;

/// While it lives, values are read as the file's version wants it.
class LitDocumentVersionScope {
public:
    /// Takes the version from the root element. A core stands for the document that reads the file.
    explicit LitDocumentVersionScope(const platform::XmlElement& root, CLitVornic* core = nullptr);
    ~LitDocumentVersionScope();
    LitDocumentVersionScope(const LitDocumentVersionScope&) = delete;
    LitDocumentVersionScope& operator=(const LitDocumentVersionScope&) = delete;

    /// The file is the document that was opened: the core keeps its version.
    void Keep() { m_pCore = nullptr; }

private:
    CLitVornic* m_pCore;
    double m_dFormer;
    double m_dFormerOfCore = 0;
};

/// Below the root: notes of the parts that have gone from the CAD model. Only its next export reads
/// them, and whoever saves the document until then keeps them.
inline constexpr char LIT_REMOVED_NODES[] = "RemovedNodes";

/// Gives a root the version that is written, and the program's.
void LitWriteDocumentVersion(const platform::XmlElement& root);
/// The root element of a new document, below the declaration that all have.
platform::XmlElement LitMakeDocumentRoot(const platform::XmlDocument& document, const char* name);
