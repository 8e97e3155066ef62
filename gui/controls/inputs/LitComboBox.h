#pragma once

#include <QComboBox>

#include <cstdint>
#include <functional>

/// A combo box whose keys to open and close the list run no shortcuts of the window.
class CLitDropDownBox : public QComboBox {
public:
    using QComboBox::QComboBox;

    void showPopup() override;

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
};

/// A drop-down list whose items may be captions of groups, show a line pattern, or be there only
/// for the program to select. Items get their text, picture and data as in any combo box.
class CLitComboBox : public CLitDropDownBox {
public:
    explicit CLitComboBox(QWidget* parent = nullptr);

    /// A caption can't be chosen; one without text is a line.
    void SetItemCaption(int index, bool caption = true);
    void SetItemSelectable(int index, bool selectable);
    bool IsItemSelectable(int index) const;
    /// Each of the 16 bits, the lowest first, is a bar or a gap of `step` pixels.
    void SetItemLinePattern(int index, std::uint16_t mask, int step);
    /// A picture of the resources, by its number.
    void SetItemImage(int index, int picture);
    /// Appends a caption and returns its index.
    int AddCaption(const QString& text);

    /// False, and nothing changes, when no item has this data.
    bool SelectByItemData(const QVariant& data);
    /// Moves a selection that the user could not have chosen back to the last one that they could,
    /// else to the first such item. False when it had to.
    bool ValidateSelection();
    /// The open list is as wide as its widest item, up to this many pixels.
    void FitDroppedWidth(int maximum);
    /// Shows a frame only under the mouse and with the focus.
    void SetFlat(bool flat);

    /// The user has chosen another item.
    std::function<void(int index)> m_onChoice;
    /// The user has pressed Return.
    std::function<void()> m_onCommit;

    void showPopup() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    int m_nLastValid = -1;
    /// The selection that the owner knows of.
    int m_nSelAtDropDown = -1;
    bool m_bFlat = false;
};

/// A list of the texts used last, the newest first.
class CLitHistoryCombo : public CLitDropDownBox {
public:
    static constexpr int MAX_ENTRIES = 10;

    using CLitDropDownBox::CLitDropDownBox;

    /// From the program's settings: the values of a section that are named `prefix` and a number.
    void LoadHistory(const QString& section, const QString& prefix);
    /// What the settings have in addition, as when they were away before, joins the list's end.
    void SaveHistory();
    /// An entry that is there already moves to the top.
    void AddToHistory(const QString& text);

    /// The user has pressed Return.
    std::function<void()> m_onCommit;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString m_section;
    QString m_prefix;
};
