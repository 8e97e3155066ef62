#pragma once

#include <QMarginsF>
#include <QRectF>
#include <QSize>
#include <QString>

#include <array>
#include <unordered_map>

class CLitActor;
class CLitViewport;

/// What a window shows of the plane of its sheet, beginning with all of the sheet in the middle.
struct LitSheetPart {
    bool operator==(const LitSheetPart&) const = default;

    /// How many times as much as the sheet needs.
    float m_fZoom = 1;
    /// In paper units.
    std::array<float, 2> m_pan{};
};

/// In a window of one size. Cameras keep it, so that their texts are whole in every window.
struct LitWindowRoom {
    bool operator==(const LitWindowRoom&) const = default;

    /// As documents have it, so that screens with more pixels for the same size agree.
    /// @{
    QString ToText(double pixelRatio) const;
    /// Without a window where the text says nothing.
    static LitWindowRoom FromText(const QString& text, double pixelRatio);
    /// @}

    QSize m_window;
    LitSheetPart m_shown;
};

/// Texts keep their size on the screen and may stand beside a hidden sheet, where windows of
/// different shapes have different room. One that was whole when it came to its place in the
/// picture stays whole in a window of any size: where need be, the model gets smaller.
class LitTextRoom {
public:
    /// Before the window's size changes.
    void Note(const CLitViewport& viewport);
    /// The same for a picture that comes from a window of another size.
    void NoteAsIn(const LitWindowRoom& former, const CLitViewport& viewport);
    /// Room for all texts that are to be seen, but for those that weren't whole and are far away
    /// from the sheet.
    LitSheetPart TakeInAll(const CLitViewport& viewport);
    /// Once the camera has moved, the same texts are to be whole.
    void Follow(const CLitViewport& viewport);
    /// With the sheet and these texts as large as the window allows.
    LitSheetPart Fit(const CLitViewport& viewport) const;

    /// What the window shows now.
    LitSheetPart m_shown;
    /// Where the present picture comes from. Empty once its texts have got their room here.
    LitWindowRoom m_former;

private:
    struct Place {
        /// The text with the sheet at that scale, in pixels from the middle of the sheet.
        QRectF GetBox(double scale) const;
        bool IsLike(const Place& other, double scale) const;

        /// What moves and grows with the picture, in paper units from the middle of the sheet.
        QRectF m_anchor;
        /// What the text takes around that, in pixels.
        QMarginsF m_margins;
        bool m_bWhole = false;
    };

    /// Of all texts. `judge` is told where each is now and, if it was seen, where it was.
    template <class Judge>
    void Update(const CLitViewport& viewport, const Judge& judge);
    LitSheetPart Fit(const CLitViewport& viewport, double mostRoom) const;

    /// Null stands for the model. Some may be gone.
    std::unordered_map<const CLitActor*, Place> m_texts;
};
