#pragma once

#include <QString>

#include <cstdint>
#include <map>

/// What dragging with one mouse button does to the view, for each modifier key held when it starts.
class CLitNavigationMap {
public:
    enum Modifier : std::int32_t {
        LIT_KEY_NONE = 0,
        LIT_KEY_SHIFT = 16,
        LIT_KEY_CTRL = 17,
        LIT_KEY_ALT = 18,
    };
    enum Action : std::int32_t {
        LIT_NAVIGATE_NONE = 0,
        LIT_NAVIGATE_PAN = 1,
        LIT_NAVIGATE_ZOOM = 2,
        LIT_NAVIGATE_ROTATE_MODEL = 7,
        LIT_NAVIGATE_ROTATE_ROLL = 8,
        LIT_NAVIGATE_ROTATE_VIEWPOINT = 9,
        LIT_NAVIGATE_ROTATE_FREE = 10,
        LIT_NAVIGATE_PAN_PAPER = 14,
        LIT_NAVIGATE_ZOOM_PAPER = 15,
    };

    void Set(std::int32_t modifier, std::int32_t action) { m_Actions[modifier] = action; }
    /// These replace the whole map.
    void SetRotatePreset();
    void SetPanPreset();
    void SetMixedPreset();
    void SetNonePreset();

    /// For the keys held now; of several the first in the order above.
    std::int32_t GetCurrentAction();

    /// "(None,Pan)(Shift,Zoom)", as the preferences keep it.
    QString ToText() const;
    /// Takes over the pairs that it knows and leaves the other keys alone; false at a pair that
    /// isn't closed.
    bool FromText(const QString& text);

    static QString GetModifierText(std::int32_t modifier);
    static QString GetActionText(std::int32_t action);
    /// Names of the modifier keys for the user.
    static QString GetModifierDisplayName(std::int32_t modifier);
    static QString GetActionDisplayName(std::int32_t action);

    bool operator==(const CLitNavigationMap&) const = default;

private:
    std::map<std::int32_t, std::int32_t> m_Actions;
};
