/*
 * Shows and edits the actions of one mouse button in a navigation map owned by the caller. One
 * list holds the action without a modifier, another the action for the modifier chosen beside it.
 * A choice in either action list is written to the map at once and then reported through the
 * callback. ShowMap() goes the other way and sets both lists from the map.
 */
#include "gui/pages/application/LitMouseButtonCtrl.h"

#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/sheets/LitPageLayout.h"
#include "platform/Texts.h"

#include <QGridLayout>
#include <QLabel>

namespace {

using MouseMap = CLitNavigationMap;

constexpr int TEXT_NO_MODIFIER = 76106, TEXT_DEFAULT_ACTION = 76107, TEXT_EXTENDED_ACTION = 76108;
constexpr int MOUSE_PICTURE_SIZE = 48, MOUSE_GAP = 8;

constexpr int MOUSE_MODIFIERS[] = {MouseMap::LIT_KEY_CTRL, MouseMap::LIT_KEY_ALT,
                                   MouseMap::LIT_KEY_SHIFT};
constexpr int MOUSE_ACTIONS[] = {
    MouseMap::LIT_NAVIGATE_NONE,        MouseMap::LIT_NAVIGATE_ZOOM,
    MouseMap::LIT_NAVIGATE_ZOOM_PAPER,  MouseMap::LIT_NAVIGATE_PAN,
    MouseMap::LIT_NAVIGATE_PAN_PAPER,   MouseMap::LIT_NAVIGATE_ROTATE_MODEL,
    MouseMap::LIT_NAVIGATE_ROTATE_ROLL, MouseMap::LIT_NAVIGATE_ROTATE_VIEWPOINT,
    MouseMap::LIT_NAVIGATE_ROTATE_FREE};

/// The action that the modifier has, which is the one whose assignment changes nothing.
int FindMouseAction(const MouseMap& map, int modifier) {
    for (const int action : MOUSE_ACTIONS) {
        // Each trial starts from a fresh copy, so the caller's map stays unchanged and earlier
        // trials leave no trace. If the modifier already zooms, assigning zoom gives an equal map,
        // and zoom is returned.
        MouseMap assigned = map;
        assigned.Set(modifier, action);
        if (assigned == map) return action;
    }
    // Reached when the map holds an action outside the table. The list then shows "none", while
    // the map keeps its value until the user chooses something.
    return MouseMap::LIT_NAVIGATE_NONE;
}

CLitComboBox* CreateActionList(int id) {
    auto* const list = NewControl<CLitComboBox>(id);
    for (const int action : MOUSE_ACTIONS)
        list->addItem(MouseMap::GetActionDisplayName(action), action);
    return list;
}

} // namespace

QWidget* CLitMouseButtonCtrl::CreatePicture(int picture) {
    // The label has no parent yet. It belongs to the caller until a layout or a parent widget
    // takes it.
    auto* const label = new QLabel;
    label->setPixmap(GetCommandIcon(picture).pixmap(MOUSE_PICTURE_SIZE));
    return label;
}

CLitMouseButtonCtrl::CLitMouseButtonCtrl(const Look& look, CLitNavigationMap& map,
                                         std::function<void()> onChanged)
    : m_map(map),
      m_pDefault(CreateActionList(look.m_nDefaultId)),
      m_pModifier(NewControl<CLitComboBox>(look.m_nModifierId)),
      m_pExtended(CreateActionList(look.m_nExtendedId)) {
    for (const int modifier : MOUSE_MODIFIERS)
        m_pModifier->addItem(MouseMap::GetModifierDisplayName(modifier), modifier);
    // Must come before ShowMap() at the end, which reads the chosen modifier to find the extended
    // action.
    m_pModifier->SelectByItemData(int(MouseMap::LIT_KEY_SHIFT));
    // Choosing a modifier changes no assignment, so onChanged isn't called. It only shows the
    // action that this key has.
    m_pModifier->m_onChoice = [this](int) { ShowMap(); };
    m_pDefault->m_onChoice = [this, onChanged](int) {
        // The map is held by reference, so the caller sees the new action before onChanged runs.
        m_map.Set(MouseMap::LIT_KEY_NONE, m_pDefault->currentData().toInt());
        onChanged();
    };
    m_pExtended->m_onChoice = [this, onChanged](int) {
        // The action goes to the modifier that is chosen at this moment.
        m_map.Set(m_pModifier->currentData().toInt(), m_pExtended->currentData().toInt());
        onChanged();
    };

    // The layout is installed on this widget, so adding the lists and labels makes them its
    // children, and they are deleted with it.
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins(0, MOUSE_GAP, 0, MOUSE_GAP);
    grid->setSpacing(MOUSE_GAP);
    // The picture spans both lines of controls.
    grid->addWidget(CreatePicture(look.m_nPicture), 0, 0, 2, 1);
    const auto addLine = [grid](int line, QWidget* modifier, QWidget* action, int remark) {
        grid->addWidget(new QLabel(QStringLiteral("+")), line, 1);
        grid->addWidget(modifier, line, 2);
        grid->addWidget(action, line, 3);
        grid->addWidget(new QLabel(platform::text(remark)), line, 4);
    };
    addLine(0, new QLabel(platform::text(TEXT_NO_MODIFIER)), m_pDefault, TEXT_DEFAULT_ACTION);
    addLine(1, m_pModifier, m_pExtended, TEXT_EXTENDED_ACTION);

    const QString name = platform::text(look.m_nText), space = QStringLiteral(" ");
    // Both action lists offer the same entries, so the name joins the button's text with the
    // remark to tell them apart.
    NameControl(*m_pDefault, name + space + platform::text(TEXT_DEFAULT_ACTION));
    NameControl(*m_pModifier, name);
    NameControl(*m_pExtended, name + space + platform::text(TEXT_EXTENDED_ACTION));
    ShowMap();
}

void CLitMouseButtonCtrl::ShowMap() {
    m_pDefault->SelectByItemData(FindMouseAction(m_map, MouseMap::LIT_KEY_NONE));
    // Depends on the modifier list, so it has to run again after each choice there.
    m_pExtended->SelectByItemData(FindMouseAction(m_map, m_pModifier->currentData().toInt()));
}
