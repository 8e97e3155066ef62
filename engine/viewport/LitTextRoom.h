#pragma once

#include <QMarginsF>
#include <QRectF>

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

/// Texts keep their size on the screen and may stand beside a hidden sheet, where windows of
/// different shapes have different room. One that was whole when it came to its place in the
/// picture stays whole in a window of any size: where need be, the model gets smaller.
class LitTextRoom {
public:
    /// Before the window's size changes.
    void Note(const CLitViewport& viewport);
    /// All texts that are to be seen are to be whole, but for those far away from the sheet.
    void TakeInAll(const CLitViewport& viewport);
    /// With the sheet and these texts as large as the window allows.
    LitSheetPart Fit(const CLitViewport& viewport) const;

    /// What the window shows now.
    LitSheetPart m_shown;

private:
    struct Place {
        /// The text with the sheet at that scale, in pixels from the middle of the sheet.
        QRectF GetBox(double scale) const;
        bool IsLike(const Place& other, double scale) const;

        /// What moves and grows with the picture, in paper units from the middle of the sheet.
        QRectF m_anchor;
        /// What the text takes around that, in pixels.
        QMarginsF m_margins;
        bool m_bWhole;
    };

    std::unordered_map<const CLitActor*, Place> m_texts; // some may be gone
};
