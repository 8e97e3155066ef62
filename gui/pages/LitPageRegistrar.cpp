/*
 * Keeps the pages of the preferences and of the document properties in two separate tables.
 * Constructing a CLitPageRegistrar enters a page's factory, and the two Add functions later run
 * the factories to fill a sheet.
 */
#include "gui/pages/LitPageRegistrar.h"

#include <cassert>
#include <map>

namespace {

struct RegisteredPage {
    LitPageKey m_key;
    CLitPageRegistrar::Factory m_factory;
};

template <class Place>
std::map<Place, RegisteredPage>& GetRegisteredPages() {
    // Created on first use, so registrars that are static objects in different files may run in
    // any order.
    static std::map<Place, RegisteredPage> pages;
    return pages;
}

template <class Place>
void RegisterPage(Place place, const RegisteredPage& page) {
    // Each place takes one page; emplace wouldn't replace an earlier one.
    assert(!GetRegisteredPages<Place>().contains(place));
    GetRegisteredPages<Place>().emplace(place, page);
}

template <class Place>
void AddRegisteredPages(CLitTreePropSheetCtrl& sheet, const LitPageRequest& request) {
    // The map is sorted by place, so pages appear in the order of the enumeration, however they
    // were registered.
    for (const auto& [place, page] : GetRegisteredPages<Place>())
        sheet.AddPage(page.m_factory(request), page.m_key);
}

} // namespace

CLitPageRegistrar::CLitPageRegistrar(LitPreferencesPlace place, LitPageKey key, Factory factory) {
    RegisterPage(place, {key, factory});
}

CLitPageRegistrar::CLitPageRegistrar(LitPropertiesPlace place, LitPageKey key, Factory factory) {
    RegisterPage(place, {key, factory});
}

void CLitPageRegistrar::AddPreferencesPages(CLitTreePropSheetCtrl& sheet,
                                            const LitPageRequest& request) {
    AddRegisteredPages<LitPreferencesPlace>(sheet, request);
}

void CLitPageRegistrar::AddPropertiesPages(CLitTreePropSheetCtrl& sheet,
                                           const LitPageRequest& request) {
    AddRegisteredPages<LitPropertiesPlace>(sheet, request);
}
