#include "Fennix/object/LitNavigationMap.h"

#include "platform/Texts.h"

#include <QGuiApplication>

#include <span>

namespace {

struct Name {
    std::int32_t code;
    const char* text;
    /// 0: shown as the text stands.
    int displayId;
};

constexpr Name kModifiers[] = {
    {CLitNavigationMap::LIT_KEY_NONE, "None", 10114},
    {CLitNavigationMap::LIT_KEY_SHIFT, "Shift", 10115},
    {CLitNavigationMap::LIT_KEY_CTRL, "Ctrl", 0},
    {CLitNavigationMap::LIT_KEY_ALT, "Alt", 0},
};

constexpr Name kActions[] = {
    {CLitNavigationMap::LIT_NAVIGATE_NONE, "None", 10113},
    {CLitNavigationMap::LIT_NAVIGATE_PAN, "Pan", 10110},
    {CLitNavigationMap::LIT_NAVIGATE_ZOOM, "Zoom", 10111},
    {CLitNavigationMap::LIT_NAVIGATE_ROTATE_MODEL, "RotateModel", 10112},
    {CLitNavigationMap::LIT_NAVIGATE_ROTATE_ROLL, "RotateRoll", 10108},
    {CLitNavigationMap::LIT_NAVIGATE_ROTATE_VIEWPOINT, "RotateViewpoint", 10107},
    {CLitNavigationMap::LIT_NAVIGATE_ROTATE_FREE, "RotateFree", 10109},
    {CLitNavigationMap::LIT_NAVIGATE_PAN_PAPER, "PanPaper", 10140},
    {CLitNavigationMap::LIT_NAVIGATE_ZOOM_PAPER, "ZoomPaper", 10141},
};

const Name* find(std::span<const Name> names, std::int32_t code) {
    for (const Name& name : names)
        if (name.code == code) return &name;
    return nullptr;
}

const Name* find(std::span<const Name> names, QStringView word) {
    for (const Name& name : names)
        if (word.compare(QLatin1String(name.text), Qt::CaseInsensitive) == 0) return &name;
    return nullptr;
}

QString textOf(const Name* name) { return name ? QString::fromLatin1(name->text) : QString(); }

QString displayNameOf(const Name* name) {
    return name && name->displayId ? platform::text(name->displayId) : textOf(name);
}

bool isHeld(std::int32_t modifier) {
    const Qt::KeyboardModifiers held = QGuiApplication::keyboardModifiers();
    switch (modifier) {
    case CLitNavigationMap::LIT_KEY_SHIFT:
        return held & Qt::ShiftModifier;
    case CLitNavigationMap::LIT_KEY_CTRL:
        return held & Qt::ControlModifier;
    case CLitNavigationMap::LIT_KEY_ALT:
        return held & Qt::AltModifier;
    default:
        return false;
    }
}

} // namespace

void CLitNavigationMap::SetRotatePreset() {
    m_Actions = {{LIT_KEY_NONE, LIT_NAVIGATE_ROTATE_MODEL},
                 {LIT_KEY_SHIFT, LIT_NAVIGATE_ROTATE_VIEWPOINT},
                 {LIT_KEY_CTRL, LIT_NAVIGATE_ROTATE_FREE},
                 {LIT_KEY_ALT, LIT_NAVIGATE_ROTATE_ROLL}};
}

void CLitNavigationMap::SetPanPreset() {
    m_Actions = {{LIT_KEY_NONE, LIT_NAVIGATE_PAN},
                 {LIT_KEY_SHIFT, LIT_NAVIGATE_PAN},
                 {LIT_KEY_CTRL, LIT_NAVIGATE_PAN_PAPER},
                 {LIT_KEY_ALT, LIT_NAVIGATE_PAN}};
}

void CLitNavigationMap::SetMixedPreset() {
    m_Actions = {{LIT_KEY_NONE, LIT_NAVIGATE_ROTATE_MODEL},
                 {LIT_KEY_SHIFT, LIT_NAVIGATE_ZOOM},
                 {LIT_KEY_CTRL, LIT_NAVIGATE_PAN},
                 {LIT_KEY_ALT, LIT_NAVIGATE_ROTATE_ROLL}};
}

void CLitNavigationMap::SetNonePreset() {
    m_Actions = {{LIT_KEY_NONE, LIT_NAVIGATE_NONE},
                 {LIT_KEY_SHIFT, LIT_NAVIGATE_NONE},
                 {LIT_KEY_CTRL, LIT_NAVIGATE_NONE},
                 {LIT_KEY_ALT, LIT_NAVIGATE_NONE}};
}

std::int32_t CLitNavigationMap::GetCurrentAction() {
    for (const auto& [modifier, action] : m_Actions)
        if (isHeld(modifier)) return action;
    return m_Actions[LIT_KEY_NONE];
}

QString CLitNavigationMap::ToText() const {
    QString text;
    for (const auto& [modifier, action] : m_Actions)
        text += u'(' + GetModifierText(modifier) + u',' + GetActionText(action) + u')';
    return text;
}

bool CLitNavigationMap::FromText(const QString& text) {
    const QStringView view(text);
    for (qsizetype end = 0;;) {
        const qsizetype begin = view.indexOf(u'(', end);
        if (begin < 0) return true;
        const qsizetype comma = view.indexOf(u',', begin);
        end = view.indexOf(u')', begin);
        if (comma < 0 || end < 0) return false;
        if (comma > end) continue;
        const Name* modifier =
            find(kModifiers, view.sliced(begin + 1, comma - begin - 1).trimmed());
        const Name* action = find(kActions, view.sliced(comma + 1, end - comma - 1).trimmed());
        if (modifier && action) Set(modifier->code, action->code);
    }
}

QString CLitNavigationMap::GetModifierText(std::int32_t modifier) {
    return textOf(find(kModifiers, modifier));
}

QString CLitNavigationMap::GetActionText(std::int32_t action) {
    return textOf(find(kActions, action));
}

QString CLitNavigationMap::GetModifierDisplayName(std::int32_t modifier) {
    return displayNameOf(find(kModifiers, modifier));
}

QString CLitNavigationMap::GetActionDisplayName(std::int32_t action) {
    return displayNameOf(find(kActions, action));
}
