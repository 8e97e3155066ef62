/*
 * Runs each PageCase through a real dialog: ShownPage builds a document, puts the page into a
 * sheet and shows it, then Edit enters the inputs and Close presses a button. List turns the
 * stored settings into text lines, which the tests compare before and after. Where a setting is
 * read depends on the case and on whether the page edits a document or the defaults.
 */
#include "tests/gui/pages/PageTable.h"

#include "engine/settings/document/LitVornicProperties.h"
#include "gui/controls/sheets/LitPropertyValue.h"
#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/pages/LitPagePropertiesBase.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QColor>

namespace {

// A sheet control that can report its page as disabled: the list it returns when locked contains
// General, the key under which ShownPage adds the page.
class LockingSheetCtrl : public CLitTreePropSheetCtrl {
public:
    explicit LockingSheetCtrl(bool locked) : m_bLocked(locked) {
        m_strHeaderTitle = "Settings";
        SetTreeWidth(200);
    }

protected:
    QString GetDisabledPageKeys() const override { return m_bLocked ? "nothing;;General" : ""; }

private:
    bool m_bLocked;
};

/// One page in its dialog, on the screen.
class ShownPage {
public:
    ShownPage(const PageCase& page, LitPageContext context, bool locked = false)
        : m_case(page), m_context(context) {
        // The scene has to exist before prepare runs, because a case may build on it, and both
        // come before the page is made and shown.
        m_core->GetSceneManager()->CreateScene();
        if (page.prepare) m_prepared = page.prepare(*m_core);
        auto control = std::make_unique<LockingSheetCtrl>(locked);
        std::unique_ptr<CLitPageVornic> made = Make();
        // The control takes over the page, so only a plain pointer is kept for finding controls
        // and reading values.
        m_pPage = made.get();
        control->AddPage(std::move(made), LitPageKey::General);
        m_sheet.SetPageCtrl(std::move(control));
        EXPECT_TRUE(showActive(m_sheet));
        runEvents();
    }

    QWidget* GetControl(int id) const { return FindControl(*m_pPage, id); }

    // The edits run in the order of the table, as an earlier one may enable the control of the
    // next. A missing or disabled control ends the remaining edits.
    void Edit() {
        for (const PageEdit& edit : m_case.edits) {
            QWidget* const control = GetControl(edit.control);
            ASSERT_TRUE(control && control->isEnabled()) << edit.control;
            enterInto(*control, edit.input);
        }
    }
    void Close(int button) {
        clickOn(*FindControl(m_sheet, button));
        // If the dialog stays open, the texts of the prompts shown so far are printed, which
        // usually tell why.
        EXPECT_TRUE(waitFor([this] { return !m_sheet.isVisible(); }))
            << qPrintable(m_prompts.texts.join(u'\n'));
    }

    /// "key = value" of what is stored now, and of what the edits lead to.
    std::vector<std::string> List(bool expected = false) const {
        std::vector<std::string> lines;
        for (const PageEdit& edit : m_case.edits) {
            if (!edit.key) continue;
            // For the input "0,025 cm" with the stored value 0.25, the expected line ends in "=
            // 0.25"; for the input true without a stored value, it ends in "= true".
            const QVariant value = !expected               ? Read(edit)
                                   : edit.stored.isValid() ? edit.stored
                                                           : edit.input;
            const bool real =
                value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float;
            // Floating-point values are written with six significant digits, so that float and
            // double forms of the same number give equal lines.
            const QString text = real ? QString::number(value.toDouble()) : value.toString();
            lines.push_back(edit.key + (" = " + text).toStdString());
        }
        return lines;
    }

private:
    std::unique_ptr<CLitPageVornic> Make() const {
        std::unique_ptr<CLitPageVornic> page = m_case.make();
        page->SetVornic(m_core.get());
        page->SetContext(m_context);
        return page;
    }

    QVariant Read(const PageEdit& edit) const {
        const QString key = edit.key;
        auto* const page = dynamic_cast<CLitPagePropertiesBase*>(m_pPage);
        // A case's own reader looks into the document, so it is passed over when the page edits
        // the defaults; these are looked up by key below.
        if (edit.read && !(page && page->EditsDefaults())) return edit.read(*m_core);
        if (!page) return GetPageValue(CLitPreferences::GetInstance().FindPropertyByName(key));
        if (page->EditsDefaults())
            return GetPageValue(CLitVornicPreferences::GetInstance().FindPropertyByName(key));
        // For a document, the page itself fills an empty property set, from which the key is then
        // read.
        const auto set = LitMake<CLitVornicProperties>();
        page->ReadFromDocument(*set);
        return GetPageValue(set->FindPropertyByName(key));
    }

    const PageCase& m_case;
    LitPageContext m_context;
    OwnSettings m_settings;
    ScriptedPrompts m_prompts;
    const LitRef<CLitVornic> m_core = MakeDocument();
    std::shared_ptr<void> m_prepared;
    CLitPageVornic* m_pPage = nullptr;

public:
    // Declared last and therefore destroyed first: the page inside was given a plain pointer to
    // the document, and what prepare returned must also still exist. The settings are put back
    // after all of these are gone.
    CLitTreePropSheet m_sheet{13632};
};

} // namespace

TEST_P(PageTable, ok_stores_what_was_entered) {
    for (const LitPageContext context : GetParam().contexts) {
        SCOPED_TRACE(int(context));
        ShownPage page(GetParam(), context);
        // Both lists are made before anything is entered. Comparing them line by line makes sure
        // that each keyed edit really changes its setting; otherwise the test would pass even if
        // OK stored nothing.
        const std::vector<std::string> before = page.List(), expected = page.List(true);
        for (std::size_t line = 0; line < before.size(); ++line)
            EXPECT_NE(before[line], expected[line]) << "this edit changes nothing";
        page.Edit();
        EXPECT_EQ(findLayoutFaults(page.m_sheet).join(u'\n').toStdString(), "");
        savePicture(page.m_sheet, GetParam().name + QString::number(int(context)));
        page.Close(LIT_ID_OK);
        EXPECT_EQ(page.List(), expected);
    }
}

TEST_P(PageTable, cancel_stores_nothing) {
    ShownPage page(GetParam(), GetParam().contexts.front());
    const std::vector<std::string> before = page.List();
    page.Edit();
    page.Close(LIT_ID_CANCEL);
    EXPECT_EQ(page.List(), before);
}

TEST_P(PageTable, a_locked_page_takes_no_input) {
    ShownPage page(GetParam(), GetParam().contexts.front(), true);
    // Also covers edits without a key, since each control of the case has to be disabled.
    for (const PageEdit& edit : GetParam().edits)
        EXPECT_FALSE(page.GetControl(edit.control)->isEnabled()) << edit.control;
}
