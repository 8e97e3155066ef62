/*
 * Ties a label to the part that holds its target anchor, or to a group above it, and decides which
 * text shows. The link is stored in the text as a property name and a level; Relink copies it to
 * the drawable, so whatever changes the name, the level or the editing flag has to end with it.
 * Editing shows the label's own string for a while without touching the stored link. Loading
 * remembers what was shown at the last save, and saving writes it out, so that a label still reads
 * the same once its part is gone.
 */
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/selection/LitPropertyManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertyCaption.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Texts.h"

#include <algorithm>

// Labels that show a property of their part, and the editing of what they show.

namespace {

enum LinkingText {
    TEXT_LINK_LEVEL = 10597,
    TEXT_LINKED_PROPERTY = 11344,
    TEXT_LINK_PROPERTIES = 11392,
    TEXT_LINK_META_PROPERTIES = 11393,
    TEXT_PARENT_LEVEL = 11484,
    TEXT_SELECTED_PART = 73411
};

/// Beside the label's own string.
constexpr QStringView SHOWN_TEXT = u"Studio.Text.Value";

QString MakeLevelCaption(const QString& name, int level) {
    return QStringLiteral("%1 (%2 %3)")
        .arg(name, platform::text(TEXT_LINK_LEVEL), QString::number(level));
}

/// The part's properties under their two headings. The present choice is always among them.
std::vector<CLitNode<QString>> ListLinkChoices(const CLitModifiable* part, const QString& present) {
    std::vector<QString> captions;
    if (part) {
        part->AppendPropertyCaptions(captions);
        for (const auto& [id, property] : LitGetMetaProperties(*part))
            captions.push_back(property->GetLabelAndName());
    }
    const auto isPresent = [&](const QString& caption) { return IsCaptionOf(caption, present); };
    if (present != LIT_OWN_TEXT && std::ranges::none_of(captions, isPresent))
        captions.push_back(QStringLiteral("%1 (%1)").arg(present));
    std::ranges::sort(captions);
    // std::unique drops equal neighbours only, so the captions have to be sorted first.
    captions.erase(std::unique(captions.begin(), captions.end()), captions.end());

    std::vector<CLitNode<QString>> choices{{LIT_OWN_TEXT.toString(), {}}};
    if (captions.empty()) return choices;
    // The loop below addresses the headings by index: own text is 0, properties 1, meta properties
    // 2. Their order here must match.
    choices.push_back({platform::text(TEXT_LINK_PROPERTIES), {}, true});
    choices.push_back({platform::text(TEXT_LINK_META_PROPERTIES), {}, true});
    for (const QString& caption : captions)
        choices[CLitModifiable::IsMetaPropertyName(GetCaptionKey(caption)) ? 2 : 1]
            .children.push_back({caption, {}});
    return choices;
}

/// Older documents name the level above the part instead, behind a blank: its name is shown.
QString ReadLinkedPropertyName(const QString& name) {
    // A name such as "word 2" passes this test and becomes "Actor.Name"; the caller reads the 2
    // from the original string. Own text and meta property names are exempt, as a blank in them
    // says nothing about a level.
    const bool isLevel =
        name.contains(u' ') && name != LIT_OWN_TEXT && !CLitModifiable::IsMetaPropertyName(name);
    return isLevel ? QStringLiteral("Actor.Name") : name;
}

LitRef<CLitPropString> MakeTextValue(QStringView key, const QString& value) {
    const auto property = LitMake<CLitPropString>(key);
    property->SetValue(value);
    return property;
}

} // namespace

CLitAssyNode* CLitText::GetAnchorPart() const {
    const CLitAnchor* const target = FindAnchor(LIT_ANCHOR_TARGET);
    return target ? dynamic_cast<CLitAssyNode*>(target->GetOwner()) : nullptr;
}

// The result is null for a label that may not show properties of its part, whatever name and level
// are stored.
CLitModifiable* CLitText::FindLinkedObject() const {
    return m_bLinkToAnchorPart
               ? FindLinked(GetAnchorPart(), m_nLinkedParentLevel, m_strLinkedPropertyName)
               : nullptr;
}

void CLitText::Relink() {
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    label->SetTextContext(GetAnchorPart());
    // Read before SetLinkedObject replaces it, so that the table is invalidated only when the
    // object really changes.
    const CLitModifiable* const formerObject = label->GetLinkedObject();
    label->SetLinkedObject(FindLinkedObject());
    // The table on the sheet may list only what callouts point at.
    if (CLitKBOMManager* const bom = m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
        bom && IsCallout() && label->GetLinkedObject() != formerObject)
        bom->InvalidateTable();
    // What is typed shows at once.
    const bool showsString = label->m_bEditing && !FindPartOfEditedBomId();
    // FindPartOfEditedBomId asks the drawable for its linked object, so this has to come after
    // SetLinkedObject. Only the drawable's copy of the name switches to own text;
    // m_strLinkedPropertyName stays, and the Relink in EndEditing brings it back.
    label->m_strLinkedProperty = showsString ? LIT_OWN_TEXT.toString() : m_strLinkedPropertyName;
}

void CLitText::SetLinkedParentLevel(std::int32_t level) {
    // Negative levels count as 0, the part itself.
    m_nLinkedParentLevel = std::max(level, 0);
    Relink();
}

void CLitText::SetLinkedPropertyName(const QString& name) {
    m_strLinkedPropertyName = ReadLinkedPropertyName(name);
    // The names differ only if an old level name was converted. For "word 2" the last blank is at
    // index 4, and the slice from there yields level 2. Other names leave the level as it was.
    if (m_strLinkedPropertyName != name)
        m_nLinkedParentLevel =
            std::max(ReadLeadingInteger(QStringView(name).sliced(name.lastIndexOf(u' '))), 0);
    Relink();
}

// Documents and animations know the name only.
void CLitText::SetLinkedProperty(CLitPropEnum* property) {
    if (!property || !GetDrawText()) return;
    // Item 0 is the label's own text; the key of any other item is taken out of its caption.
    QString name = property->GetValue() == 0 ? LIT_OWN_TEXT.toString()
                                             : GetCaptionKey(property->GetValueLabelText());
    if (name.isEmpty()) name = QStringLiteral("Actor.ToolTip");
    // Picking the present property again, even if spelled in another case, changes nothing.
    if (name.compare(m_strLinkedPropertyName, Qt::CaseInsensitive) != 0)
        ChangeProperty(MakeTextValue(u"Text.LinkedPropertyName", name), false);
}

LitRef<CLitIModifier> CLitText::MakeLinkedParentLevelModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropEnum>(
        u"Text.LinkedParentLevel", {TEXT_PARENT_LEVEL, LIT_GROUP_TEXT, 17});
    const auto levels = CopyWithValue(s_prototype, std::uint32_t(m_nLinkedParentLevel));
    levels->SetDynamicItems(true);
    levels->SetVisible(m_strLinkedPropertyName != LIT_OWN_TEXT);
    int level = 0;
    // Climbs from the part, which is level 0, to the root. With three nodes and a stored level of
    // 5, the items get the values 0, 1 and 5, while the root's caption still says 2. Without that
    // the stored level would match no item.
    for (const CLitAssyNode* node = GetAnchorPart(); node; node = node->GetParent(), ++level) {
        // The root stands for all levels beyond it, too.
        const int value = node->GetParent() ? level : std::max(level, m_nLinkedParentLevel);
        levels->AddItem(std::uint32_t(value), MakeLevelCaption(node->GetDisplayName(), level));
    }
    // Without an anchor part the list would be empty, so it gets a single entry for level 0.
    if (level == 0) levels->AddItem(0, MakeLevelCaption(platform::text(TEXT_SELECTED_PART), 0));
    constexpr auto set = [](CLitText& text, CLitPropEnum* property) {
        text.SetLinkedParentLevel(std::int32_t(property->GetValue()));
    };
    return LitBind<set>(this, levels);
}

LitRef<CLitIModifier> CLitText::MakeLinkedPropertyModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropEnum>(
        u"Text.LinkedProperty", {TEXT_LINKED_PROPERTY, LIT_GROUP_TEXT, 18, LIT_PROP_SAVE});
    const auto choices = CopyWithValue(s_prototype, 0);
    choices->SetDynamicItems(true);
    // The properties offered are those of the ancestor at the linked level, not of the anchor part
    // itself.
    choices->AddItemsFromTree(ListLinkChoices(
        FindLinkedAncestor(GetAnchorPart(), m_nLinkedParentLevel), m_strLinkedPropertyName));
    // The value is looked up among the items, so it can be set only after they have been added;
    // the 0 above is a placeholder until then.
    choices->SetValue(FindCaptionItem(*choices, m_strLinkedPropertyName));
    return LitBind<&CLitText::SetLinkedProperty>(this, choices);
}

// Editing in place

void CLitText::StartEditing() {
    CLitDrawText* const label = GetDrawText();
    if (!label || !GetViewport()) return;
    // The flag alone doesn't change what the drawable shows: Relink reads it and picks the string.
    label->m_bEditing = true;
    Relink();
}

bool CLitText::IsEditing() const {
    const CLitDrawText* const label = GetDrawText();
    return label && label->m_bEditing;
}

void CLitText::EndEditing() {
    if (CLitDrawText* const label = GetDrawText()) label->m_bEditing = false;
    Relink();
}

// Goes by the object that the last Relink gave to the drawable, so it is null without a drawable,
// and for special actors.
CLitKAssyGroup* CLitText::FindPartOfEditedBomId() const {
    const CLitDrawText* const label = GetDrawText();
    auto* const part = dynamic_cast<CLitKAssyGroup*>(label ? label->GetLinkedObject() : nullptr);
    return part && !part->IsSpecialActor() && m_strLinkedPropertyName == u"Actor.BomId" ? part
                                                                                        : nullptr;
}

QString CLitText::GetPlainText() const {
    const CLitDrawText* const label = GetDrawText();
    // The drawable's text counts if it is linked or stands in for a missing part. Otherwise the
    // placeholders in the own string are expanded, with no context if there is no drawable.
    if (label && (label->IsLinked() || GetTextOfMissingPart())) return label->GetDisplayedText();
    return ExpandPlaceholders(m_pVornic, label ? label->GetTextContext() : nullptr, m_strText);
}

const QString* CLitText::FindSavedText(const CLitAnchor& target) const {
    // A new string or another linked property since the save makes the saved text obsolete, even
    // while the owner is still missing.
    const bool isSame =
        m_savedString == m_strText && m_savedLinkedPropertyName == m_strLinkedPropertyName;
    return isSame && !m_savedText.isEmpty() && LacksOwner(target) ? &m_savedText : nullptr;
}

const QString* CLitText::GetTextOfMissingPart() const {
    const CLitAnchor* const target = FindAnchor(LIT_ANCHOR_TARGET);
    return target ? FindSavedText(*target) : nullptr;
}

void CLitText::LoadNeutral(const platform::XmlElement& element,
                           const CLitPropertyContext& context) {
    CLitActorComposite::LoadNeutral(element, context);
    if (IsMeasurement() || !GetNeutralSet()) return;
    const auto getSaved = [this](QStringView key, const QString& present) {
        const auto* const value = GetNeutralSet()->Find<CLitPropString>(key);
        return value ? value->GetValue() : present;
    };
    // A value that the neutral set lacks is taken from the present one, so that it doesn't count
    // as a change in FindSavedText.
    m_savedString = getSaved(u"Text.String", m_strText);
    // Converted just as the setter does. Otherwise a saved "word 2" would never equal the stored
    // "Actor.Name", and the saved text would be dropped.
    m_savedLinkedPropertyName =
        ReadLinkedPropertyName(getSaved(u"Text.LinkedPropertyName", m_strLinkedPropertyName));
    CLitPropString shown(SHOWN_TEXT);
    // If nothing was saved the text is empty, which FindSavedText treats as none.
    m_savedText = shown.ReadXml(element.child("Neutral"), {}) ? shown.GetValue() : QString();
}

void CLitText::KeepTextOfPart(const platform::XmlElement& neutral) const {
    // A key or a view may attach the label to something else at the moment.
    const std::int32_t id = CLitPropAnchor::GetIDOf(LIT_ANCHOR_TARGET);
    const platform::XmlElement target = neutral.child(CLitPropIDServer::GetXmlName(id));
    const auto* const atRest =
        GetNeutralSet() ? GetNeutralSet()->Find<CLitPropAnchor>(id) : nullptr;
    if (!atRest || !target) return;
    auto* const part = dynamic_cast<CLitAssyNode*>(atRest->GetValue().GetOwner());
    // What shows now is the default. It is replaced below if the resting owner is missing, or if
    // the anchor is on another part at the moment.
    QString text = GetPlainText();
    if (const QString* const saved = FindSavedText(atRest->GetValue())) {
        text = *saved;
    } else if (part != GetAnchorPart()) {
        // The drawable follows the present part, so the text for the resting one is worked out
        // here from the stored name and level.
        const CLitModifiable* const linked =
            m_bLinkToAnchorPart && m_strLinkedPropertyName != LIT_OWN_TEXT
                ? FindLinked(part, m_nLinkedParentLevel, m_strLinkedPropertyName)
                : nullptr;
        text = linked ? CLitPropertyManager::GetLinkedPropertyText(
                            linked, m_strLinkedPropertyName,
                            m_pVornic ? m_pVornic->GetUnitManager() : nullptr)
                      : m_strText;
        // Placeholders are resolved against the linked object, or against the resting part if
        // nothing is linked.
        text = ExpandPlaceholders(m_pVornic, linked ? linked : part, text);
    }
    // The anchor has an owner, but its element carries no AttachId. The text is then written as
    // the label's own string, along with own text as the property, so that the loaded label
    // doesn't look for a part.
    if (part && XmlGetAttribute(target, "AttachId").isEmpty()) {
        for (const auto& value :
             {MakeTextValue(u"Text.String", text),
              MakeTextValue(u"Text.LinkedPropertyName", LIT_OWN_TEXT.toString())}) {
            // The former element goes first, or the parent would hold two values of the same name.
            if (const platform::XmlElement former = neutral.child(value->GetXmlName()))
                former.remove();
            value->WriteXml(neutral);
        }
    } else if (text != m_strText && !IsMeasurement()) {
        // Exports and the clipboard have it already.
        const LitRef<CLitPropString> shown = MakeTextValue(SHOWN_TEXT, text);
        if (!neutral.child(shown->GetXmlName())) shown->WriteXml(neutral);
    }
}

void CLitText::GetEditModifiers(CLitModifierList& list) {
    const CLitDrawText* const label = GetDrawText();
    if (!label || !m_pVornic) return;
    // Here the typed text belongs to the part: its BOM id modifier is the only one in the list,
    // and the label's string and link stay as they are.
    if (CLitKAssyGroup* const part = FindPartOfEditedBomId())
        return list.push_back(part->MakeBomIdModifier());
    list.push_back(MakeOwnModifier(u"Text.String"));
    // Its own string goes on quoting values when the words around them change.
    if (!label->IsLinked() && !GetTextOfMissingPart()) return;
    // The editor starts with what is shown instead of the stored string. The second modifier sets
    // the property to own text; without it the label would go on showing the linked property after
    // the new string is applied.
    static_cast<CLitPropString*>(list.back()->GetProperty())->SetValue(label->GetDisplayedText());
    list.push_back(MakeOwnModifier(u"Text.LinkedPropertyName"));
    static_cast<CLitPropString*>(list.back()->GetProperty())->SetValue(LIT_OWN_TEXT.toString());
}
