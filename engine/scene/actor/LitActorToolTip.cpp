#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitActorSurface.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertyCaption.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <set>

namespace {

/// Texts of the string table.
enum Text {
    TEXT_LEVEL = 10597,
    TEXT_PROPERTIES = 11392,
    TEXT_META_PROPERTIES = 11393,
    TEXT_PARENT_NAMES = 11394,
    TEXT_TOOL_TIP = 11395,
    TEXT_AREA = 11166,
    TEXT_VOLUME = 11167,
    TEXT_BBOX_VOLUME = 11481
};

// The tool tip shows its own text. Documents hold the word, so it isn't translated.
const QString OWN_TEXT = QStringLiteral("Label String");
const QString NAME = QStringLiteral("Actor.Name");

std::int32_t Id(QStringView key) { return CLitPropIDServer::Instance().GetID(key); }

/// What the stored name of a linked property says: "word 2" stands for the name of the second group
/// above.
struct LinkedName {
    explicit LinkedName(const QString& name) : m_key(name) {
        const qsizetype space = name.lastIndexOf(u' ');
        if (space < 0 || name == OWN_TEXT || CLitModifiable::IsMetaPropertyName(name)) return;
        m_nLevel = QStringView(name).mid(space + 1).toInt();
        m_key = NAME;
    }

    QString m_key;
    int m_nLevel = 0;
};

/// "word 2", in the language of the program. Documents may have it in another one.
QString NameLevel(int level) { return platform::text(TEXT_LEVEL) + u' ' + QString::number(level); }

QString Caption(int label, QStringView key) {
    return QStringLiteral("%1 (%2)").arg(platform::text(label), key);
}

LitRef<CLitPropEnum> MakeChoices() {
    const auto choices = LitMake<CLitPropEnum>(u"Actor.LinkedToolTipProperty");
    choices->SetLabelId(TEXT_TOOL_TIP);
    choices->SetOrder(1);
    choices->SetSave(false);
    return choices;
}

LitRef<CLitPropString> MakeLinkedName(const QString& name) {
    static const LitRef<CLitPropString> s_prototype = [] {
        const auto property = LitMake<CLitPropString>(u"Actor.LinkedToolTipPropertyName");
        property->SetAnimatable(false);
        property->SetVisible(false);
        property->SetOrder(2);
        return property;
    }();
    const auto property = LitClone(*s_prototype);
    property->SetValue(name);
    return property;
}

/// The own text of a tool tip, which its property doesn't tell while it shows something else.
class ToolTipText final : public LitUntold {
public:
    explicit ToolTipText(CLitActor& actor) : m_actor(actor), m_text(actor.GetToolTipText()) {}

    bool IsPresent() const override { return m_text == m_actor.GetToolTipText(); }
    void Restore() override {
        // Setting the text may have the tool tip show it.
        const auto shown = MakeLinkedName(m_actor.GetLinkedToolTipPropertyName());
        m_actor.SetToolTipText(m_text);
        m_actor.SetLinkedToolTipPropertyName(shown.get());
    }
    std::size_t GetMemoryUsage() const override { return sizeof(ToolTipText); }

private:
    CLitActor& m_actor;
    const QString m_text;
};

} // namespace

void CLitActor::AppendUntold(LitUntoldList& list) {
    CLitKAssyGroup::AppendUntold(list);
    list.push_back(std::make_unique<ToolTipText>(*this));
    if (!m_drawables.empty()) list.push_back(std::make_unique<Surface>(*this));
}

static bool HasOneText(const CLitTrack* track) {
    std::set<QString> texts;
    if (const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr)
        for (const auto& [time, key] : keys->GetKeys())
            if (const auto* const text = dynamic_cast<const CLitPropString*>(key->GetValue()))
                texts.insert(text->GetValue());
    return texts.size() < 2;
}

void CLitActor::SetName(CLitPropString* property) {
    if (!property || property->GetValue() == GetDisplayName()) return;
    static const std::int32_t s_nName = Id(NAME);
    static const std::int32_t s_nToolTip = Id(u"Actor.ToolTip");
    // Documents take a tool tip that isn't the name for a text of its own: one that repeats the
    // name has to follow it.
    const auto* const toolTip = dynamic_cast<const CLitPropString*>(GetNeutralProperty(s_nToolTip));
    const bool follows = !toolTip || (toolTip->GetValue() == GetDisplayName() &&
                                      GetLinkedToolTipPropertyName() == NAME);
    // A key may have given it a former name.
    if (follows && (m_toolTipText == GetDisplayName() || (toolTip && GetTrack(s_nToolTip))))
        m_toolTipText = property->GetValue();
    SetDisplayName(property->GetValue());
    const auto keep = [this](std::int32_t id, const QString& text, std::int32_t lastTime) {
        AddNeutralProperty(id);
        const CLitTrack* const track = GetTrack(id);
        CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
        if (!keys) return;
        for (const auto& [time, key] : keys->GetKeys()) {
            const auto* const former = dynamic_cast<const CLitPropString*>(key->GetValue());
            if (time > lastTime || !former) return;
            // A new value: commands and the keys of other objects may hold the former one.
            const auto value = LitClone(*former);
            value->SetValue(text);
            keys->AddKeyValue(time, value);
        }
    };
    keep(s_nName, property->GetValue(), 0);
    // An edit gives the name its other keys, but not the tool tip. That of an annotation has its
    // first one where the annotation was made. One that changes in the animation is no name.
    if (follows) keep(s_nToolTip, m_toolTipText, HasOneText(GetTrack(s_nToolTip)) ? INT32_MAX : 0);
}

void CLitActor::SetDisplayName(const QString& name) {
    CLitKAssyGroup::SetDisplayName(name);
    // An own text may be empty on purpose.
    if (m_toolTipText.isEmpty() && GetLinkedToolTipPropertyName() != OWN_TEXT) m_toolTipText = name;
    if (sglGeode* const geode = GetGeometryGeode()) geode->setName(name.toStdString());
}

void CLitActor::SetToolTip(CLitPropString* property) {
    if (!property) return;
    SetToolTipText(property->GetValue());
    if (property->GetValue() == GetDisplayName() || GetLinkedToolTipPropertyName() != NAME ||
        !m_pVornic || !LitIsEditing(*m_pVornic))
        return;
    // It would go on showing the name.
    static const std::int32_t s_nLink = Id(u"Actor.LinkedToolTipPropertyName");
    NeedExtras().m_linkedToolTipPropertyName = OWN_TEXT;
    if (HasNeutralProperty(s_nLink)) AddNeutralProperty(s_nLink);
}

void CLitActor::SetToolTipText(const QString& text) {
    m_toolTipText = text;
    if (GetDisplayName().isEmpty()) return SetDisplayName(text);
    // Documents say it this way that their tool tip isn't the name.
    static const std::int32_t s_nText = Id(u"Actor.ToolTip"),
                              s_nLink = Id(u"Actor.LinkedToolTipPropertyName");
    const auto* const stored = dynamic_cast<const CLitPropString*>(GetNeutralProperty(s_nText));
    if (text != GetDisplayName() && !HasNeutralProperty(s_nLink) &&
        (GetTrack(s_nText) || (stored && stored->GetValue() == text)))
        NeedExtras().m_linkedToolTipPropertyName = OWN_TEXT;
}

QString CLitActor::GetLinkedToolTipPropertyName() const {
    return m_extras ? m_extras->m_linkedToolTipPropertyName : NAME;
}

void CLitActor::SetLinkedToolTipPropertyName(CLitPropString* property) {
    if (property && property->GetValue() != GetLinkedToolTipPropertyName())
        NeedExtras().m_linkedToolTipPropertyName = property->GetValue();
}

CLitModifiable* CLitActor::GetToolTipSource() const {
    auto* source = const_cast<CLitActor*>(this);
    CLitAssyNode* node = source;
    for (int level = LinkedName(GetLinkedToolTipPropertyName()).m_nLevel; level > 0 && node;
         --level)
        node = node->GetParent();
    return node && !node->AsRoot() ? node : nullptr;
}

QString CLitActor::GetLabelText() {
    const QString name = GetLinkedToolTipPropertyName();
    // An object whose label links back to this one gets the text.
    if (name == OWN_TEXT || m_bLabelTextBusy) return m_toolTipText;
    const CLitModifiable* source = GetToolTipSource();
    if (!source) source = GetAssyRoot();
    if (!source) return {};
    const QString key = LinkedName(name).m_key;
    if (key == NAME) return source->GetDisplayName();
    m_bLabelTextBusy = true;
    const QString text = CLitPropertyManager::GetLinkedPropertyText(
        source, key, m_pVornic ? m_pVornic->GetUnitManager() : nullptr);
    m_bLabelTextBusy = false;
    return text;
}

LitRef<CLitIModifier> CLitActor::MakeLinkedToolTipPropertyNameModifier() {
    return LitBind<&CLitActor::SetLinkedToolTipPropertyName>(
        this, MakeLinkedName(GetLinkedToolTipPropertyName()));
}

void CLitActor::SetLinkedToolTipProperty(CLitPropEnum* property) {
    if (!property) return;
    // The first item shows the tool tip's own text, whatever else changes with the choice.
    const QString text = m_toolTipText;
    if (property->GetValue() == 0) SetToolTipText(text);
    const QString key = GetCaptionKey(property->GetValueLabelText());
    const auto name = MakeLinkedName(key.isEmpty() ? NAME : key);
    ChangeProperty(name, false);
    m_toolTipText = text;
}

LitRef<CLitIModifier> CLitActor::MakeLinkedToolTipPropertyModifier() {
    static const std::int32_t s_nID = Id(u"Actor.LinkedToolTipProperty");
    // Groups above and meta-properties change without the actor's hearing of it.
    ClearLabelProperties();
    const CLitPropertyIdMap& labels = GetLabelProperties();
    if (labels.empty()) return {};
    const auto place = labels.find(s_nID);
    LitRef<CLitPropEnum> choices =
        place == labels.end() ? nullptr : dynamic_cast<CLitPropEnum*>(place->second.get());
    ClearLabelProperties();
    if (!choices) {
        choices = MakeChoices();
        choices->AddItem(0, OWN_TEXT);
    }
    return LitBind<&CLitActor::SetLinkedToolTipProperty>(this, choices);
}

void CLitActor::CreateLabelPropertySet(CLitPropertyIdMap& labels) {
    static const std::vector<std::int32_t> s_ids = [] {
        const auto [first, last] = std::minmax({Id(NAME), Id(u"Actor.Alpha")});
        return std::vector{first, last};
    }();
    std::vector<CLitNode<QString>> properties, metaProperties, parents;
    LitVisitModifiers(*this, s_ids, true, [&](const CLitIModifier& modifier) {
        if (const CLitProperty* property = modifier.GetProperty(); property->IsVisible())
            properties.push_back({property->GetLabelAndName(), {}});
    });
    for (const auto& [id, property] : LitGetMetaProperties(*this))
        if (property->IsVisible()) metaProperties.push_back({property->GetLabelAndName(), {}});
    const auto byName = [](const auto& a, const auto& b) { return a.name < b.name; };
    std::sort(properties.begin(), properties.end(), byName);
    std::sort(metaProperties.begin(), metaProperties.end(), byName);
    int level = 0;
    for (const CLitAssyNode* node = GetParent(); node; node = node->GetParent())
        parents.push_back(
            {QStringLiteral("%1 (%2)").arg(node->GetDisplayName(), NameLevel(++level)), {}});

    const LitRef<CLitPropEnum> choices = MakeChoices();
    choices->AddItemsFromTree({{OWN_TEXT, {}},
                               {platform::text(TEXT_PROPERTIES), properties, true},
                               {platform::text(TEXT_META_PROPERTIES), metaProperties, true},
                               {platform::text(TEXT_PARENT_NAMES), parents, true}});
    const LinkedName shown(GetLinkedToolTipPropertyName());
    choices->SetValue(
        FindCaptionItem(*choices, shown.m_nLevel ? NameLevel(shown.m_nLevel) : shown.m_key));
    labels[choices->GetID()] = choices;
}

void CLitActor::AppendPropertyCaptions(std::vector<QString>& captions) const {
    CLitKAssyGroup::AppendPropertyCaptions(captions);
    captions.push_back(Caption(TEXT_TOOL_TIP, u"Actor.ToolTip"));
    captions.push_back(Caption(TEXT_AREA, u"Actor.Prop.Area"));
    captions.push_back(Caption(TEXT_VOLUME, u"Actor.Prop.Volume"));
    captions.push_back(Caption(TEXT_BBOX_VOLUME, u"Actor.Prop.BboxVolume"));
}
