/*
 * Builds text styles and applies them to objects. A new style takes its values from a temporary
 * label, filtered by BelongsToStyle; applying one looks up a matching modifier on the object for
 * each value. The default style for an object is found from its family through the preferences,
 * then applied and noted on the object by name.
 */
#include "engine/annotations/styles/LitStyleManager.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitFamily.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/property/LitModifier.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <array>

namespace {

constexpr int TEXT_STYLES = 10606;

/// Not what a label is called, says or leads to, nor where it stands.
bool BelongsToStyle(const CLitProperty& property) {
    // These are compared as prefixes, so "Link" also keeps out a property called "Link.Target",
    // and "Actor.Name" one called "Actor.NameColor".
    static constexpr std::array<QStringView, 8> INDIVIDUAL{
        u"Actor.Name",   u"Actor.ToolTip", u"Actor.Location", u"Actor.Style",
        u"Actor.Linked", u"Link",          u"Text.String",    u"Text.Linked"};
    const QString name = property.GetName();
    return property.IsVisible() && property.ShouldSave() &&
           std::ranges::none_of(INDIVIDUAL, [&](QStringView key) { return name.startsWith(key); });
}

} // namespace

// Values for which the object has no modifier are skipped, so a style made from a label also fits
// objects with fewer properties. Passing true finds modifiers even where updates are disabled.
void CLitStyleProperties::ApplyTo(CLitModifiable& object) const {
    std::vector<CLitProperty*> values;
    GetProperties(values);
    for (CLitProperty* const value : values)
        if (const LitRef<CLitIModifier> modifier = object.FindModifier(value->GetID(), true)) {
            modifier->Apply(value);
            object.AddNeutralProperty(value->GetID());
        }
}

// The label exists only to be asked for its properties, and needs a geode with a text drawable for
// that. The values are cloned so that the style has its own.
LitRef<CLitProfileProperties> CLitStyleManager::NewSet() const {
    const auto label = LitMake<CLitText>(nullptr);
    label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawText>().get()).get());
    CLitModifierList modifiers;
    label->GetModifiers(modifiers, true);
    const auto style = LitMake<CLitStyleProperties>();
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        if (const CLitProperty* const value = modifier ? modifier->GetProperty() : nullptr;
            value && BelongsToStyle(*value))
            style->SetProperty(LitClone(*value));
    return style;
}

// If a group type occurs twice, the later entry wins.
void FillStyleNameMap(const CLitFamilyStyleList& list, std::map<std::int32_t, QString>& names) {
    for (const auto& entry : list)
        names[entry->m_nGroupType] = entry->m_strStyleName;
}

CLitKStyleManager::CLitKStyleManager()
    : CLitProfileManager(TEXT_STYLES, QStringLiteral(".vrkStyleSet")),
      CLitKProfileManager(LIT_PATH_STYLE) {}

// An entry for the family itself goes before the one for ANY_FAMILY. `name` is set as soon as an
// entry is found, so it can be filled although the result is null, when no style profile has that
// name.
CLitStyleProperties* CLitKStyleManager::FindFamilyDefaultStyle(std::int32_t family, QString& name) {
    std::map<std::int32_t, QString> names;
    FillStyleNameMap(CLitPreferences::GetInstance().GetFamiliesDefaultStyle(), names);
    auto found = names.find(family);
    if (found == names.end()) found = names.find(ANY_FAMILY);
    if (found == names.end()) return nullptr;
    name = found->second;
    return dynamic_cast<CLitStyleProperties*>(FindProfile(name));
}

// The family comes from the object, not from the unnamed argument. Objects that aren't actors, or
// have no family or style, stay unchanged. The name is set separately because BelongsToStyle keeps
// "Actor.Style" out of new styles.
void CLitKStyleManager::ApplyFamilyDefaultStyle(CLitModifiable& object, std::int32_t) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&object);
    const std::optional<LitFamilyKind> family = actor ? GetFamilyKind(*actor) : std::nullopt;
    QString name;
    const CLitStyleProperties* const style =
        family ? FindFamilyDefaultStyle(*family, name) : nullptr;
    if (!style) return;
    style->ApplyTo(object);
    object.SetStyle(name);
}
