/*
 * Joins the two halves of a CAD view, the entry in the list of views and the node in the assembly
 * tree. Saving from the tree starts at the node, crosses over to the view half, and there the
 * values of the group are added to the view's own element. Copying and renaming likewise have to
 * reach both halves, or list and tree would disagree.
 */
#include "engine/views/LitCADView.h"

#include "engine/geometry/LitNewId.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"

platform::XmlElement CLitCADViewState::SaveXML(const platform::XmlElement& parent,
                                               CLitSaveContext* context) {
    const platform::XmlElement element = CLitView::SaveXML(parent, context);
    if (!element) return element;
    CLitModifierList modifiers;
    // This half can't name the complete class, so the list is asked for through a virtual call
    // that ends in CLitCADView::GetModifiers. A cast of a reference throws std::bad_cast when it
    // fails, rather than giving null.
    dynamic_cast<CLitModifiable&>(*this).GetModifiers(modifiers, true);
    const platform::XmlElement neutral = XmlAppendElement(element, "Neutral");
    for (const LitRef<CLitIModifier>& modifier : modifiers) {
        // The view's own element has the name.
        if (modifier->GetProperty()->GetName() == u"Actor.Name") continue;
        modifier->GetProperty()->SetChanged(true);
        modifier->GetProperty()->WriteXml(neutral);
    }
    return element;
}

void CLitCADViewNode::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // The cast goes sideways to the other base of the same object. Its element is already placed
    // under the parent, so the result isn't needed.
    dynamic_cast<CLitView&>(*this).SaveXML(parent, context);
}

CLitCADView::CLitCADView(CLitVornic* core, std::int32_t type)
    : CLitCADViewState(core, type), CLitCADViewNode(core) {}

CLitCADView* CLitCADView::Clone() const {
    auto* const copy = new CLitCADView(GetVornic(), GetType());
    copy->CLitView::Assign(*this);
    copy->CopyFrom(*this);
    // Set after both halves are copied, so that the new identifier is what remains.
    copy->CLitAssyNode::SetName(NewIdString());
    copy->SetDisplayName(GetDisplayName());
    copy->m_bAppliedToPMIOnly = m_bAppliedToPMIOnly;
    return copy;
}

void CLitCADView::SetDisplayName(const QString& name) {
    CLitView::SetDisplayName(name);
    CLitKAssyGroup::SetDisplayName(name);
}

void CLitCADView::SetAppliedToPMIOnly(CLitProp<bool>* property) {
    if (property) m_bAppliedToPMIOnly = property->GetValue();
}

void CLitCADView::GetModifiers(CLitModifierList& list, bool) {
    constexpr std::int32_t GROUP_DEBUG = 99;
    // Built once and shared by all CAD views; each call puts the present value into a copy, so the
    // prototype itself stays unchanged.
    static const auto prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"CADView.AppliedToPMIOnly", {.m_nGroup = GROUP_DEBUG, .m_nOff = LIT_PROP_VISIBLE});
    list.push_back(MakeNameModifier());
    list.push_back(MakeTreeOrderModifier());
    list.push_back(LitBind<&CLitCADView::SetAppliedToPMIOnly>(
        this, CopyWithValue(prototype, m_bAppliedToPMIOnly)));
}
