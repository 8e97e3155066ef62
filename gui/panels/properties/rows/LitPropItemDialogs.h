#pragma once

#include "gui/panels/properties/rows/LitPropItem.h"

class LitPropField;
class QToolButton;

/// A value in a text field, with a button "..." that opens a dialog for it.
class CLitPropItemDialog : public CLitPropItem {
public:
    /// That of a string property.
    QString FormatValue() const override;
    void OnButtonClick() override;

protected:
    QWidget* CreateControl() override;
    void UpdateControl() override;

    virtual void RunDialog() = 0;
    /// The user has typed another text, or chosen it in the dialog.
    virtual void SendText(const QString& text);
    virtual bool CanBeTyped() const { return true; }
    /// The dialog also opens for a value that can't be changed, and only shows it then.
    virtual bool HasReadOnlyDialog() const { return false; }

private:
    // Parts of the control.
    LitPropField* m_pField = nullptr;
    QToolButton* m_pButton = nullptr;
};

class CLitPropItemFile : public CLitPropItemDialog {
protected:
    void RunDialog() override;
    void SendText(const QString& text) override;

private:
    /// Keeps the present picture when the other one can't be shown.
    void SendPath(QString path);
};

class CLitPropItemFont : public CLitPropItemDialog {
public:
    /// "Arial (10)"
    QString FormatValue() const override;

protected:
    void RunDialog() override;
    bool CanBeTyped() const override { return false; }
};

/// Links to views are shown with the view's name.
class CLitPropItemLink : public CLitPropItemDialog {
public:
    QString FormatValue() const override;

protected:
    void RunDialog() override;
    void SendText(const QString& text) override;
};

/// A text of several lines.
class CLitPropItemMultiString : public CLitPropItemDialog {
protected:
    void RunDialog() override;
    bool HasReadOnlyDialog() const override { return true; }
};

/// Its button shows and hides the frame's linked-text dialog, which edits the text itself.
class CLitPropItemMultiLinkedText : public CLitPropItemMultiString {
protected:
    void RunDialog() override;
};
