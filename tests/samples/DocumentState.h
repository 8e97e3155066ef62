/*
 * Turns an open document into a sorted map from places, described in words, to texts or copies of
 * values, so that two moments can be compared after the document has moved on. The constructor
 * does all the reading: it walks nodes, hot spots, viewport, markers, groups and views and sends
 * each finding through AddText or AddValue. ListDifferences then works on the two maps alone. A
 * place is the identity of an entry, so its wording has to come out the same in both states.
 */
#pragma once

#include "engine/annotations/labels/LitTextAlignment.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Xml.h"
#include "tests/engine/storage/SameDocument.h"

#include <map>

/// What there is to see and to ask of an open document, to be compared with what there is later.
class DocumentState {
public:
    explicit DocumentState(CLitVornic& core) {
        // The result is dropped; the call is made for its effect on the scene before values are
        // read.
        core.GetSceneManager()->GetSceneRoot();
        for (CLitAssyNode* const node : same::ListNodes(core)) {
            const QString ident = node->GetIdent();
            AddText(ident + " name", node->GetDisplayName());
            AddText(ident + " visibility",
                    QString::number(node->AsGroup()->GetVisibilityState()) + ' ' +
                        QString::number(node->AsKGroup()->GetVisibilityMode()));
            // A node that only changes its place among others shows up here; the first one has an
            // empty text.
            AddText(ident + " comes after",
                    node->GetPrevious() ? node->GetPrevious()->GetIdent() : QString());
            AddObject(ident, *node);
        }
        for (const auto& hotSpot : core.GetHotSpotManager()->GetHotSpots())
            AddObject("hot spot " + hotSpot->GetName(), *hotSpot);
        if (CLitViewport* const viewport = core.GetCurrentViewport())
            AddObject("viewport", *viewport);
        for (const auto& [time, marker] : core.GetKeyframer()->GetMarkers())
            AddText(QString("marker %1").arg(time), marker->GetLabel());
        // Membership lies in the place itself and the text stays empty, so a lost member is listed
        // as gone, not as changed.
        for (const LitRef<CLitSelection>& group : core.GetSelectionManager()->GetGroups())
            for (const LitRef<CLitModifiable>& member : group->GetObjects())
                AddText("group " + group->GetName() + ' ' + member->GetIdent(), {});
        for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
            for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews(kind))
                AddView(*view);
    }

    /// A line for each difference; empty when there is none.
    std::string ListDifferences(const DocumentState& later) const {
        // The first pass finds what is gone or changed, the second only what is new. From a = 1, b
        // = 2 to b = 3, c = 4 come "gone: a = 1", "b = 3 instead of 2" and "new: c = 4".
        QString text;
        for (const auto& [place, item] : m_items)
            if (const auto other = later.m_items.find(place); other == later.m_items.end())
                text += "gone: " + place + " = " + ToText(item) + '\n';
            else if (!IsSame(item, other->second))
                text +=
                    place + " = " + ToText(other->second) + " instead of " + ToText(item) + '\n';
        for (const auto& [place, item] : later.m_items)
            if (!m_items.contains(place)) text += "new: " + place + " = " + ToText(item) + '\n';
        return text.toStdString();
    }

private:
    // Holds either a text or a value: the text counts only while m_value is null.
    struct Item {
        QString m_text;
        LitRef<CLitProperty> m_value;
    };

    /// Each picture tells where labels in space are seen, and places in space those that are seen
    /// in a place of their own. The depth of a cutting plane is its share of what is in sight.
    static bool FollowsFromPicture(QStringView name, const CLitPropertySet& values) {
        if (name == u"Text.Callout2D" || name == u"CuttingPlane.Depth") return true;
        const auto* const alignment = values.Find<CLitPropEnum>(u"Text.CalloutAlignment");
        return name == u"Text.Position" && alignment &&
               std::int32_t(alignment->GetValue()) != LIT_ALIGN_FREE_3D;
    }

    void AddText(const QString& place, const QString& text) { m_items[place] = {text, nullptr}; }
    void AddValue(const QString& place, const CLitProperty& value) {
        // Its owner may go with the document.
        if (const auto* const property = dynamic_cast<const CLitPropAnchor*>(&value)) {
            // Anchors are compared as text. The 1e-3 is added before rounding to two decimals, so
            // -0.0004 gives 0.00 rather than -0.00, and 0.00499 and 0.00501 both give 0.01.
            const CLitAnchor3D& anchor = property->GetValue();
            const sglVec3f origin = anchor.GetOrigin();
            return AddText(place, same::GetOwnerIdent(anchor) +
                                      QString::asprintf(" %.2f %.2f %.2f", origin.x + 1e-3,
                                                        origin.y + 1e-3, origin.z + 1e-3));
        }
        m_items[place] = {{}, LitClone(value)};
    }
    void AddView(const CLitView& view) {
        const QString name = "view " + view.GetName();
        AddText(name, view.GetDisplayName());
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            for (const auto& object : view.GetActorState(state).m_objects.GetAll())
                AddText(QString("%1 in state %2: %3").arg(name).arg(state).arg(object->GetIdent()),
                        {});
        std::vector<CLitProperty*> values;
        for (const auto& [object, set] : view.GetPropertyMap().GetObjectSets()) {
            values.clear();
            // An object may be listed without a set; it then adds nothing.
            if (set) set->GetProperties(values);
            for (const CLitProperty* const value : values)
                AddValue(name + " records " + object->GetIdent() + ' ' + value->GetName(), *value);
        }
    }
    // Records three layers of an object: its present values, those at rest and those of its keys.
    // Only the present ones are filtered by FollowsFromPicture.
    void AddObject(const QString& name, CLitModifiable& object) {
        std::vector<CLitProperty*> values;
        const LitRef<CLitPropertySet> set = object.CreatePropertySet();
        set->GetProperties(values);
        for (const CLitProperty* const value : values)
            if (!FollowsFromPicture(value->GetName(), *set))
                AddValue(name + ' ' + value->GetName(), *value);
        // Without this, an object that has no neutral set would record its present values again as
        // those at rest.
        values.clear();
        if (object.GetNeutralSet()) object.GetNeutralSet()->GetProperties(values);
        for (const CLitProperty* const value : values)
            AddValue(name + " at rest " + value->GetName(), *value);
        for (const auto& [id, track] : object.GetTracks())
            if (track->GetKeyMap())
                for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                    AddValue(
                        QString("%1 at %2 %3").arg(name).arg(time).arg(key->GetValue()->GetName()),
                        *key->GetValue());
    }

    // A text never equals a value; values may differ by the tolerance of 1e-3.
    static bool IsSame(const Item& a, const Item& b) {
        if (bool(a.m_value) != bool(b.m_value)) return false;
        return a.m_value ? same::IsSameValue(*a.m_value, *b.m_value, 1e-3f) : a.m_text == b.m_text;
    }
    static QString ToText(const Item& item) {
        if (!item.m_value) return item.m_text;
        const LitRef<CLitProperty> copy = LitClone(*item.m_value);
        // Set on a copy, so that the recorded value keeps its own switch.
        copy->SetSave(true);
        platform::XmlDocument document;
        document.parse(QByteArray("<Value/>"));
        copy->WriteXml(document.documentElement());
        // The cut shortens only the message: IsSame compares whole values.
        return document.toText().simplified().left(160);
    }

    std::map<QString, Item> m_items;
};
