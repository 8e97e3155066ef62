#pragma once

#include "engine/paper/text/LitDraw2dWidgetText.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"

/// What a text adds to a panel of either kind. Its drawable is a CLitDraw2dWidgetTextPaperSpace.
template <class Panel>
class CLitTextPanel : public Panel {
public:
    using Panel::Panel;

    /// May be null.
    CLitDraw2dWidgetTextPaperSpace* GetTextDrawable() const;
    void SetGeode(sglNode* node) override;
    void CopyFrom(const CLitModifiable& source) override;

    /// The text as typed, with placeholders.
    const QString& GetText() const { return m_strText; }
    void SetText(const QString& text);
    void DrawContent(CLitDC* dc) override;

    /// Editing in place
    /// @{
    void StartEditing() override;
    bool IsEditing() const override;
    void EndEditing() override;
    void AppendTextModifiers(CLitModifierList& list) override;
    /// @}

    void GetFramedComponents(std::vector<FramedComponent>& list) override;

protected:
    bool IsResizable() const override;
    /// Text as the drawable shows it.
    virtual QString GetShownText() const { return m_strText; }
    /// Background and rectangle; the keys that the panel lists there besides come between them.
    void AppendLayoutModifiers(CLitModifierList& list, bool all,
                               std::initializer_list<QStringView> panelKeys);
    /// The text, its look and the border.
    void AppendContentModifiers(CLitModifierList& list, bool all);

private:
    struct Properties;

    QString m_strText;
};

extern template class CLitTextPanel<CLit2dWidgetPanel>;
extern template class CLitTextPanel<CLit2dWidgetPanelPaperSpace>;

/// A block of text in a panel on the screen.
class CLit2dWidgetText : public CLitTextPanel<CLit2dWidgetPanel> {
public:
    using CLitTextPanel::CLitTextPanel;

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetText); }
    CLit2dWidgetText* Clone() const override { return CloneAs<CLit2dWidgetText>(); }

    void GetModifiers(CLitModifierList& list, bool all) override;
};

/// A block of text in a panel on the sheet. It shows the values of its placeholders.
class CLit2dWidgetTextPaperSpace : public CLitTextPanel<CLit2dWidgetPanelPaperSpace> {
public:
    using CLitTextPanel::CLitTextPanel;

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetTextPaperSpace); }
    CLit2dWidgetTextPaperSpace* Clone() const override {
        return CloneAs<CLit2dWidgetTextPaperSpace>();
    }

    /// A new drawable gets the document's font size.
    void SetGeode(sglNode* node) override;
    bool IsPublished() const override { return true; }
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    QString GetShownText() const override;
};
