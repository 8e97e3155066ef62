#pragma once

#include "gui/pages/LitPageVornic.h"

#include <gtest/gtest.h>

#include <memory>

/// Every page has a row in this table, in a file beside it:
///
///     INSTANTIATE_TEST_SUITE_P(Saving, PageTable, testing::Values(PageCase{...}), nameOfCase);
///
/// The page is put into a real dialog and changed by real input: after OK the settings have the new
/// values, after Cancel the old ones; locked, nothing can be changed; and nothing on it is cut off.

struct PageEdit {
    int control = 0;
    /// See enterInto.
    QVariant input;
    /// Null for an edit that only opens the way for the next one.
    const char* key = nullptr;
    /// The setting afterwards, which differs from what it was; without one, the input.
    QVariant stored = {};
    /// Where the document keeps it. Without this a page of document properties is asked, and for
    /// other pages the key is looked up in the preferences.
    std::function<QVariant(CLitVornic&)> read = {};
};

struct PageCase {
    const char* name = nullptr;
    std::function<std::unique_ptr<CLitPageVornic>()> make;
    std::vector<PageEdit> edits;
    std::vector<LitPageContext> contexts = {LitPageContext::Document};
    /// Gets a document with an empty scene, before the dialog opens. What it returns, such as a 3D
    /// view, lives until the dialog has been checked.
    std::function<std::shared_ptr<void>(CLitVornic&)> prepare = {};
};

template <class Page, auto... arguments>
std::unique_ptr<CLitPageVornic> makePage() {
    return std::make_unique<Page>(arguments...);
}

inline const std::vector<LitPageContext> DOCUMENT_AND_DEFAULTS = {LitPageContext::Document,
                                                                  LitPageContext::Defaults};

inline constexpr auto nameOfCase = [](const auto& info) { return std::string(info.param.name); };
inline void PrintTo(const PageCase& page, std::ostream* out) { *out << page.name; }

class PageTable : public testing::TestWithParam<PageCase> {};
