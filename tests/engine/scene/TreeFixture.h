/*
 * Offers tree nodes that need no document, for tests of groups and roots alone. PlainNode fills in
 * what the base leaves open, and the helpers build a tree and read it back as text.
 */
#pragma once

#include "engine/scene/tree/LitAssyRoot.h"
#include "Fennix/property/LitModifier.h"

#include <QStringList>

#include <functional>

/// Groups and roots without a document.
template <class Base>
class PlainNode : public virtual Base {
public:
    // A null string leaves the name unset, while an empty one that is not null is set as a name.
    explicit PlainNode(const QString& name = QString()) {
        if (!name.isNull()) this->SetName(name);
    }
    // The copy gets what the base copies; m_applied stays empty in it.
    PlainNode* Clone() const override {
        auto* const copy = new PlainNode;
        copy->CopyFrom(*this);
        return copy;
    }
    void GetModifiers(CLitModifierList& list, bool) override {
        list.push_back(this->MakeNameModifier());
        list.push_back(this->MakeColorModifier());
        list.push_back(this->MakeAlphaModifier());
        this->AppendMetaPropertyModifiers(list);
    }
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}
    void ApplyPendingChanges() override {
        // The hook runs before the base applies anything, so it sees the node with its changes
        // still pending.
        if (m_applied) m_applied(*this);
        Base::ApplyPendingChanges();
    }

    std::function<void(PlainNode&)> m_applied;
};

using PlainGroup = PlainNode<CLitAssyGroup>;
using PlainRoot = PlainNode<CLitAssyRoot>;

inline LitRef<PlainGroup> AddGroup(CLitAssyGroup& parent, const QString& name) {
    const auto group = LitMake<PlainGroup>(name);
    parent.AddChild(group.get());
    return group;
}

/// Names of the children, joined with blanks.
inline QString ChildNames(const CLitAssyGroup& group) {
    QStringList names;
    for (const CLitAssyNode& child : group.GetChildren())
        names << child.GetName();
    // A group without children gives an empty string.
    return names.join(u' ');
}
