/*
 * Leads from a document or page of the reader to its players: the manager maps documents to their
 * CLitPDDoc, which maps pages to CLitPDPage. The Find methods give null instead of adding an
 * entry, so asking about a page leaves no record behind.
 */
#include "Products/trellaneAcrobat/LitPDDocManager.h"

#include "Products/trellaneAcrobat/LitHostTables.h"

namespace pdf = platform::pdf;

CLitPDPage* CLitPDDoc::FindPage(pdf::Page* page) {
    const auto found = m_pages.find(page);
    return found == m_pages.end() ? nullptr : &found->second;
}

void CLitPDDoc::HidePlayers() {
    for (auto& [page, players] : m_pages)
        players.HidePlayers();
}

void CLitPDDoc::DeletePlayers() {
    for (auto& [page, players] : m_pages)
        players.DeletePlayers();
}

CLitPDDocManager& CLitPDDocManager::Instance() {
    static CLitPDDocManager manager;
    return manager;
}

// An entry that exists already is kept with its pages and players.
bool CLitPDDocManager::AddDoc(pdf::Document* document) {
    return m_documents.try_emplace(document).second;
}

// Drops the page records but not the player windows, so DeletePlayers has to run before it.
bool CLitPDDocManager::RemoveDoc(pdf::Document* document) {
    return m_documents.erase(document) > 0;
}

CLitPDDoc* CLitPDDocManager::FindDoc(pdf::Document* document) {
    const auto found = m_documents.find(document);
    return found == m_documents.end() ? nullptr : &found->second;
}

CLitPDPage* CLitPDDocManager::FindPage(pdf::Page* page) {
    CLitPDDoc* document = FindDoc(Host().model->documentOf(page));
    return document ? document->FindPage(page) : nullptr;
}
