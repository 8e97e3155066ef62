#pragma once

#include "engine/scene/tree/LitAssyNode.h"
#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <QSet>

#include <algorithm>
#include <array>
#include <unordered_map>

class CLitPropColor;
class CLitPropPath;
class CLitPropString;
class CLitPropUChar;

enum class LitLook : std::uint8_t;

/// Stored visibility of a group ("NeutralVisibility").
enum LitVisibility : std::int32_t { LIT_LIVING = 0, LIT_INVISIBLE = 1, LIT_GHOSTLY = 2 };

/// How an object in the state `own` shows itself in a group that does so in the state `group`.
LitVisibility GetVisibilityIn(LitVisibility group, LitVisibility own);

/// A node with children, each held by one reference, in the order in which they were added.
class CLitAssyGroup : public virtual CLitAssyNode {
public:
    CLitAssyGroup();
    ~CLitAssyGroup() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitAssyGroup); }
    std::size_t GetMemoryUsage() const override;
    CLitAssyGroup* Clone() const override = 0;
    /// Also the children, while the switch is on.
    void CopyFrom(const CLitModifiable& source) override;
    /// Process-wide, like the switches of CLitModifiable.
    static inline bool s_bCopyChildren = true;

    CLitAssyGroup* AsGroup() override { return this; }

    /// Children
    /// @{
    bool HasChildren() const override { return m_nChildCount != 0; }
    std::int32_t GetChildCount() const { return m_nChildCount; }
    CLitAssyNode* GetFirstChild() const { return m_firstChild.get(); }
    CLitAssyNode* GetLastChild() const { return m_pLastChild; }
    /// `for (CLitAssyNode& child : group.GetChildren())`, while nothing changes the tree; whoever
    /// runs code that may change it walks GetChildList instead.
    class Children;
    Children GetChildren() const;
    std::vector<LitRef<CLitAssyNode>> GetChildList() const;
    /// The first child of that name, or null.
    CLitAssyNode* FindChild(QStringView name) const;
    /// Down from here by names with points between them, or null. A name may hold points, too.
    CLitAssyNode* FindByPath(QStringView path) const;
    /// The same, or else the group on the way whose content hasn't been read and may have the rest.
    CLitAssyNode* FindOrAwait(QStringView path) const;
    /// Takes the node out of its former group. False, and nothing changed, for null, a child, this
    /// group and what stands above it. The node becomes the last child, or comes before `next` if
    /// that is one.
    bool AddChild(CLitAssyNode* node, CLitAssyNode* next = nullptr);
    /// False when it is no child. Drops the group's reference.
    bool RemoveChild(CLitAssyNode* node);
    /// Inserts the group and what stands above it.
    void AddWithAncestors(std::set<CLitAssyGroup*>& groups);
    /// These append the group and everything below it, parents first; of these, the actors.
    void CollectNodes(std::vector<CLitAssyNode*>& nodes);
    void CollectActors(std::vector<CLitActor*>& actors);
    /// The document's groups: neither actor nor root.
    bool IsAssembly();
    /// @}

    void ClearTrackSources() override;
    bool RemoveSourcedTracks() override;

    /// Properties
    /// @{
    using CLitAssyNode::SetName;
    virtual void SetName(CLitPropString* property);
    virtual void SetColor(CLitPropColor* property);
    virtual void SetAlpha(CLitPropUChar* property);
    void SetPvs(CLitPropPath* property);
    LitRef<CLitIModifier> MakeNameModifier() override;
    virtual LitRef<CLitIModifier> MakeColorModifier();
    virtual LitRef<CLitIModifier> MakeAlphaModifier();
    virtual LitRef<CLitIModifier> MakePvsModifier();
    /// @}

    /// Colour and opacity. The alpha of the two colours is the own and the effective opacity.
    /// @{
    const CLitColor& GetOwnColor() const { return m_ownColor; }
    /// Without `whole` the own opacity stays.
    void SetOwnColor(const CLitColor& color, bool whole);
    const CLitColor& GetEffectiveColor() const { return m_effectiveColor; }
    void SetEffectiveColor(const CLitColor& color) { m_effectiveColor = color; }
    std::uint8_t GetAlpha() const { return m_ownColor.m_nAlpha; }
    void SetOwnAlpha(std::uint8_t alpha) { m_ownColor.m_nAlpha = alpha; }
    std::uint8_t GetEffectiveAlpha() const { return m_effectiveColor.m_nAlpha; }
    void SetEffectiveAlpha(std::uint8_t alpha) { m_effectiveColor.m_nAlpha = alpha; }
    virtual std::uint8_t GetParentAlpha() const;
    /// How far the own colour or opacity holds whatever the groups above have, from 0 to 1: see
    /// LitGivenLook.h.
    /// @{
    float GetGiven(LitLook look) const { return float(m_given[std::size_t(look)]) / 255; }
    void SetGiven(LitLook look, float given) {
        m_given[std::size_t(look)] = std::uint8_t(std::clamp(given, 0.0f, 1.0f) * 255 + 0.5f);
    }
    /// @}
    /// @}

    /// Visibility
    /// @{
    LitVisibility GetVisibilityState() const { return m_nVisibilityState; }
    /// The state is that of a part alone: what lies below it is shown as if the part were living.
    bool IsVisibilityAlone() const { return m_bVisibilityAlone; }
    /// `apply` shows it at once, as far as the groups above allow.
    void SetVisibilityState(LitVisibility state, bool apply, bool alone = false);
    /// What the states of the group and of those above it make of it.
    LitVisibility GetVisibilityAtRest() const;
    /// Hands the state down: what is below an invisible group is invisible, living children of a
    /// ghostly one are ghostly.
    virtual void PropagateVisibility(LitVisibility state);
    virtual void CollectVisibleActors(std::vector<CLitModifiable*>& actors);
    /// Attributes "NeutralVisibility" and "NeutralVisibilityAlone"
    void WriteNeutralVisibility(const platform::XmlElement& element) const;
    void ReadNeutralVisibility(const platform::XmlElement& element);
    /// @}

    /// Annotations, measurements, lights and the like, which aren't parts of the product.
    virtual bool IsSpecialActor() const { return false; }
    virtual bool IsCopyable() const { return true; }
    /// -1 and false for what is no measurable curve.
    virtual float GetCurveLength() const { return -1.0f; }
    virtual bool GetCurveMidPoint(sglVec3f& /*point*/) const { return false; }

    /// -1 until set
    /// @{
    float GetArea() const { return m_fArea; }
    void StoreArea(float area) { m_fArea = area; }
    float GetVolume() const { return m_fVolume; }
    void StoreVolume(float volume) { m_fVolume = volume; }
    /// @}

    /// A child is moved by a kinematic link.
    bool HasLinkedChild() const { return m_bLinkedChild; }
    void SetLinkedChild(bool on) { m_bLinkedChild = on; }

    /// The document of which the group is an instance: it is stored by this reference alone
    /// @{
    /// Path in the document of the group that this one is an instance of; empty for other groups.
    QString GetInstanceOfPath() const;
    QString GetAbsoluteInstanceOfPath() const;
    bool IsInstanceResolved() const { return m_instance && m_instance->m_bResolved; }
    void SetInstance(const QString& reference, const QString& resolvedPath, bool resolved,
                     bool loaded);
    bool IsInstanceLoaded() const { return !m_instance || m_instance->m_bLoaded; }
    void SetInstanceLoaded(bool on);
    /// Names of the views, selection groups, hot spots and cameras that came with the document.
    /// @{
    QSet<QString> GetInstanceContent() const;
    void SetInstanceContent(const QSet<QString>& names);
    /// @}
    /// A group here or below has a reference that isn't loaded.
    bool HasUnloadedContent() const { return m_nUnloadedCount > 0; }
    /// The node or a group above it has a reference that isn't loaded.
    static bool IsBranchPartlyLoaded(CLitAssyNode* node);
    /// The content differs from the instanced document now: it is stored in full, and so are the
    /// groups above.
    virtual void ClearGeometryReference();
    /// The same for everything below.
    virtual void ClearGeometryReferences();
    /// @}

protected:
    /// Children came or went.
    virtual void OnChildrenChanged() {}
    /// A publishing has moved some of them.
    virtual void OnChildrenMoved() {}
    /// The group has moved. Places the children for which there is nothing more to do, and appends
    /// them to `carried` and the rest to `others`. False when the group does no such thing.
    virtual bool CarryChildren(std::vector<const CLitAssyNode*>& /*carried*/,
                               std::vector<CLitAssyNode*>& /*others*/) {
        return false;
    }
    /// A publishing has placed everything below anew.
    virtual void OnChildrenFollowed() {}

private:
    friend class CLitAssyNode;
    friend class CLitAssyRoot;

    struct Instance {
        QString m_reference;
        QString m_resolvedPath;
        bool m_bResolved = false;
        bool m_bLoaded = true;
        QSet<QString> m_content;
    };
    // The first child of a name; null when it has to be looked for.
    struct NamedChild {
        CLitAssyNode* m_pFirst;
        std::int32_t m_nCount;
    };
    struct NameHash {
        using is_transparent = void;
        std::size_t operator()(QStringView name) const;
    };
    struct NameEqual {
        using is_transparent = void;
        bool operator()(QStringView a, QStringView b) const { return a == b; }
    };
    using NameMap = std::unordered_map<QString, NamedChild, NameHash, NameEqual>;

    bool IsUnloadedInstance() const;
    void ChangeUnloadedCount(std::int32_t change);
    /// What the states of the group and of those above it make of living children.
    LitVisibility GetVisibilityBelow() const;
    void FileName(CLitAssyNode* child);
    void ForgetName(CLitAssyNode* child);

    LitRef<CLitAssyNode> m_firstChild;
    CLitAssyNode* m_pLastChild = nullptr;
    // Of large groups, from the first look-up on.
    mutable std::unique_ptr<NameMap> m_childNames;
    std::unique_ptr<Instance> m_instance;
    std::unique_ptr<QString> m_pvs;
    CLitColor m_ownColor;
    CLitColor m_effectiveColor;
    std::int32_t m_nChildCount = 0;
    std::int32_t m_nUnloadedCount = 0;
    float m_fArea = -1.0f;
    float m_fVolume = -1.0f;
    LitVisibility m_nVisibilityState = LIT_LIVING;
    bool m_bVisibilityAlone = false;
    bool m_bLinkedChild = false;
    std::array<std::uint8_t, 2> m_given{};
};

class CLitAssyGroup::Children {
public:
    class Iterator {
    public:
        explicit Iterator(CLitAssyNode* node) : m_pNode(node) {}
        CLitAssyNode& operator*() const { return *m_pNode; }
        Iterator& operator++() {
            m_pNode = m_pNode->GetNext();
            return *this;
        }
        bool operator==(const Iterator& other) const { return m_pNode == other.m_pNode; }

    private:
        CLitAssyNode* m_pNode;
    };

    explicit Children(CLitAssyNode* first) : m_pFirst(first) {}
    Iterator begin() const { return Iterator(m_pFirst); }
    Iterator end() const { return Iterator(nullptr); }

private:
    CLitAssyNode* m_pFirst;
};

inline CLitAssyGroup::Children CLitAssyGroup::GetChildren() const {
    return Children(GetFirstChild());
}
