#pragma once

#include "gui/controls/inputs/LitComboBox.h"

/// A list of the installed languages by their own names. They are known by their codes.
class CLitLanguageSelect : public CLitComboBox {
public:
    /// `sameAsApplication` begins it with an item whose code is empty.
    explicit CLitLanguageSelect(bool sameAsApplication = false, QWidget* parent = nullptr);

    /// English for one that isn't listed.
    void SelectLanguage(const QString& code);
    QString GetSelectedLanguage() const { return currentData().toString(); }

private:
    void FillLanguages();
};

/// What stands in brackets in the name, behind all names without any.
QString GetLanguageSortKey(const QString& name);
