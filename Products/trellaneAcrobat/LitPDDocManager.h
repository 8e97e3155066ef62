#pragma once

#include "Products/trellaneAcrobat/LitPDDoc.h"

#include <map>

/// The documents that the reader has open.
class CLitPDDocManager {
public:
    static CLitPDDocManager& Instance();

    /// False when it is there already.
    bool AddDoc(platform::pdf::Document* document);
    /// False when there is no such document.
    bool RemoveDoc(platform::pdf::Document* document);

    /// Null when there is no such document, or the page never had a player.
    /// @{
    CLitPDDoc* FindDoc(platform::pdf::Document* document);
    CLitPDPage* FindPage(platform::pdf::Page* page);
    /// @}

private:
    std::map<platform::pdf::Document*, CLitPDDoc> m_documents;
};
