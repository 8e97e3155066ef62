#pragma once

#include "Products/trellaneAcrobat/LitPDPage.h"

#include <map>

/// The pages of an open PDF document that have had players.
class CLitPDDoc {
public:
    /// Made when missing.
    CLitPDPage& AddPage(platform::pdf::Page* page) { return m_pages[page]; }
    /// Null when the page never had a player.
    CLitPDPage* FindPage(platform::pdf::Page* page);

    void HidePlayers();
    void DeletePlayers();

private:
    std::map<platform::pdf::Page*, CLitPDPage> m_pages;
};
