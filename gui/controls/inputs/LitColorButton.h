#pragma once

#include "gui/controls/inputs/LitStateCtrlEx.h"

#include <QPushButton>

#include <functional>

/// Shows a colour and opens a palette to choose another. An invalid colour means "automatic".
class CLitColorButton : public QPushButton {
public:
    explicit CLitColorButton(QWidget* parent = nullptr);

    const QColor& GetColour() const { return m_colour; }
    void SetColour(const QColor& colour);
    /// What is shown for the automatic colour.
    void SetDefaultColour(const QColor& colour);
    /// Whether the palette offers the automatic colour; it does at first.
    void OfferAutomatic(bool offer) { m_bOffersAutomatic = offer; }

    QSize sizeHint() const override;

    /// The user has chosen a colour other than the one shown.
    std::function<void(const QColor& colour)> m_onChanged;

protected:
    /// The user has confirmed a colour, also the one shown.
    virtual void OnSelectionEnded(const QColor& colour);
    /// Runs the dialog with all colours.
    virtual void AskForOthers();
    virtual bool ShowsColour() const { return isEnabled(); }

    void paintEvent(QPaintEvent* event) override;

private:
    void FillPalette();
    QWidget* CreateSwatches();

    QColor m_colour;
    QColor m_default;
    bool m_bOffersAutomatic = true;
};

/// A colour button that is empty while it is indeterminate.
class CLitColorButtonState : public CLitColorButton, public CLitStateCtrlEx {
public:
    using CLitColorButton::CLitColorButton;

    void SetDeterminate(bool determinate) override;
    void SetColourDeterminate(const QColor& colour);

protected:
    /// After the user has confirmed a colour.
    virtual void OnColourChosen() {}

    void OnSelectionEnded(const QColor& colour) override;
    bool ShowsColour() const override { return isEnabled() && IsDeterminate(); }
};
