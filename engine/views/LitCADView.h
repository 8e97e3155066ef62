#pragma once

#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/views/LitView.h"

/// The half of a CAD view that is a view. It is a class of its own because views and groups both
/// have a SaveXML, with different results.
class CLitCADViewState : public CLitView {
public:
    using CLitView::CLitView;

    /// Adds the values that it has as a group.
    platform::XmlElement SaveXML(const platform::XmlElement& parent,
                                 CLitSaveContext* context) override;
};

/// The half that stands in the assembly tree, and writes the view's element there.
class CLitCADViewNode : public CLitKAssyGroup {
public:
    explicit CLitCADViewNode(CLitVornic* core) : CLitKAssyGroup(core) {}

    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
};

/// A view that came with CAD data. It is listed among the document's views and stands in the
/// assembly tree, under the part that it belongs to.
class CLitCADView : public CLitCADViewState, public CLitCADViewNode {
public:
    CLitCADView(CLitVornic* core, std::int32_t type);

    std::size_t GetObjectSize() const override { return sizeof(CLitCADView); }
    std::size_t GetMemoryUsage() const override {
        return CLitView::GetMemoryUsage() + CLitKAssyGroup::GetMemoryUsage();
    }
    /// With an identifier of its own.
    CLitCADView* Clone() const override;
    std::uint32_t GetKinds() const override { return LIT_KIND_CAD_VIEW; }

    using CLitView::GetDisplayName;
    using CLitView::GetVornic;
    /// In the list and in the tree.
    void SetDisplayName(const QString& name) override;
    bool GetAppliedToPMIOnly() const override { return m_bAppliedToPMIOnly; }
    void SetAppliedToPMIOnly(CLitProp<bool>* property);

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override {
        return CLitModifiable::FindModifier(id, all);
    }
    bool PrefersModifierLookup() const override { return false; }

private:
    bool m_bAppliedToPMIOnly = true;
};
