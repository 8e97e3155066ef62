/*
 * Keeps an ordered tree of nodes with the look, visibility and document reference of its groups. A
 * group owns its first child, each child owns the next one, and the pointers back and up own
 * nothing. AddChild and RemoveChild keep these links, the child count, the table of names and the
 * count of unloaded instances in step, and tell the root. Visibility is combined on the way down
 * from the top, while changes of the unloaded count and the loss of a document reference climb
 * from a group to the top.
 */
#include "engine/scene/tree/LitAssyGroup.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <QHash>

#include <utility>

namespace {

// From this many children on, names are looked up in a table.
constexpr std::int32_t s_nManyChildren = 32;

// Bytes of the text with its terminator: 4 characters give (4 + 1) * 2 = 10. An empty string that
// isn't null still counts 2.
std::size_t StoredSize(const QString& text) {
    return text.isNull() ? 0 : (std::size_t(text.size()) + 1) * sizeof(QChar);
}

} // namespace

// An invisible group hides whatever is in it. A ghostly one changes living objects only, so an
// invisible object stays invisible there.
LitVisibility GetVisibilityIn(LitVisibility group, LitVisibility own) {
    if (group == LIT_INVISIBLE) return LIT_INVISIBLE;
    return group == LIT_GHOSTLY && own == LIT_LIVING ? LIT_GHOSTLY : own;
}

CLitAssyGroup::CLitAssyGroup() { m_ownColor.m_bDefined = m_effectiveColor.m_bDefined = false; }

CLitAssyGroup::~CLitAssyGroup() {
    // The children are unlinked one at a time. If the first one were simply released, each child
    // would release the next from its own destructor, and a long list would nest as deep as it has
    // children.
    while (m_firstChild) {
        const LitRef<CLitAssyNode> child = std::move(m_firstChild);
        m_firstChild = std::move(child->m_next);
        if (m_firstChild) m_firstChild->m_pPrevious = nullptr;
        // A child that somebody else still holds lives on, and mustn't point to the destroyed
        // group.
        child->m_pParent = nullptr;
        child->SetParent(nullptr);
    }
}

std::size_t CLitAssyGroup::GetMemoryUsage() const {
    std::size_t size = CLitAssyNode::GetMemoryUsage();
    if (m_instance)
        size += sizeof(Instance) + StoredSize(m_instance->m_reference) +
                StoredSize(m_instance->m_resolvedPath);
    if (m_pvs) size += sizeof(QString) + StoredSize(*m_pvs);
    // An estimate: two pointers per entry stand for the overhead of the table, and the characters
    // of the names aren't counted.
    if (m_childNames)
        size += m_childNames->size() * (sizeof(NameMap::value_type) + 2 * sizeof(void*));
    return size;
}

// A source that is no group gives its node part only. The unloaded count isn't copied: it builds
// up from AddChild and SetInstance, and copying it as well would count the instances twice.
void CLitAssyGroup::CopyFrom(const CLitModifiable& source) {
    CLitAssyNode::CopyFrom(source);
    const auto* const group = dynamic_cast<const CLitAssyGroup*>(&source);
    if (!group) return;
    m_bLinkedChild = group->m_bLinkedChild;
    m_nVisibilityState = group->m_nVisibilityState;
    m_bVisibilityAlone = group->m_bVisibilityAlone;
    if (s_bCopyChildren)
        for (CLitAssyNode& child : group->GetChildren()) {
            const CLitAssyGroup* const childGroup = child.AsGroup();
            if (!childGroup || childGroup->IsCopyable()) AddChild(LitClone(child).get());
        }
    // Afterwards: now the copy holds what that document does.
    SetInstance(group->GetInstanceOfPath(), group->GetAbsoluteInstanceOfPath(),
                group->IsInstanceResolved(), group->IsInstanceLoaded());
}

// Hashes a view, so that FindChild can search the QString keys without making a string. The fixed
// seed gives a name the same hash at filing and at look-up.
std::size_t CLitAssyGroup::NameHash::operator()(QStringView name) const { return qHash(name, 0); }

// The references keep the children alive while the caller changes the tree. The list is a
// snapshot: it may still hold a child that has been removed meanwhile.
std::vector<LitRef<CLitAssyNode>> CLitAssyGroup::GetChildList() const {
    std::vector<LitRef<CLitAssyNode>> list;
    list.reserve(std::size_t(m_nChildCount));
    for (CLitAssyNode& child : GetChildren())
        list.emplace_back(&child);
    return list;
}

// Up to 32 children are walked. With 33 or more the table is built at the first look-up, and
// FileName and ForgetName keep it up to date from then on.
CLitAssyNode* CLitAssyGroup::FindChild(QStringView name) const {
    const auto search = [name](CLitAssyNode* child) {
        while (child && child->GetPathName() != name)
            child = child->GetNext();
        return child;
    };
    if (m_nChildCount <= s_nManyChildren) return search(GetFirstChild());
    if (!m_childNames) {
        m_childNames = std::make_unique<NameMap>(std::size_t(m_nChildCount));
        // With children "A", "B", "A" the entry of "A" keeps the first one and ends with the count
        // 2, since try_emplace leaves an existing entry alone.
        for (CLitAssyNode& child : GetChildren())
            ++m_childNames->try_emplace(child.GetPathName(), &child).first->second.m_nCount;
    }
    const auto place = m_childNames->find(name);
    if (place == m_childNames->end()) return nullptr;
    NamedChild& named = place->second;
    // The entry exists, so a child of that name does too; the search finds the first and stores it
    // for the next call.
    if (!named.m_pFirst) named.m_pFirst = search(GetFirstChild());
    return named.m_pFirst;
}

// As names may hold points, the possible splits are tried from the shortest first name on.
// "4711.02.A" is sought as "02.A" below "4711", then as "A" below "4711.02", and at last as a
// child with the whole name. Only the first child of a name is entered, not its namesakes.
CLitAssyNode* CLitAssyGroup::FindByPath(QStringView path) const {
    for (qsizetype end = path.indexOf(u'.'); end >= 0; end = path.indexOf(u'.', end + 1)) {
        CLitAssyNode* const child = FindChild(path.first(end));
        const CLitAssyGroup* const group = child ? child->AsGroup() : nullptr;
        if (!group) continue;
        if (CLitAssyNode* const node = group->FindByPath(path.sliced(end + 1))) return node;
    }
    return FindChild(path);
}

// What is already there wins: a group without content is returned only after the search of the
// whole path has failed.
CLitAssyNode* CLitAssyGroup::FindOrAwait(QStringView path) const {
    if (CLitAssyNode* const node = FindByPath(path)) return node;
    // Of "4711" and "4711.02" the latter is meant.
    for (qsizetype end = path.lastIndexOf(u'.'); end > 0; end = path.lastIndexOf(u'.', end - 1)) {
        // The loop must stop before `end` is 0: the next search would start at -1, which Qt takes
        // as the last character, and the splits would begin again.
        CLitAssyNode* const child = FindChild(path.first(end));
        CLitAssyGroup* const group = child ? child->AsGroup() : nullptr;
        if (!group) continue;
        if (LitLacksContent(*group)) return group;
        if (CLitAssyNode* const node = group->FindOrAwait(path.sliced(end + 1))) return node;
    }
    return nullptr;
}

// The child must be linked already, since its successor is looked at. As the last child it can't
// stand before a namesake, so the known first one remains valid.
void CLitAssyGroup::FileName(CLitAssyNode* child) {
    if (!m_childNames) return;
    NamedChild& named = m_childNames->try_emplace(child->GetPathName(), child).first->second;
    // A renamed child may stand before the first of its new name.
    if (named.m_nCount++ > 0 && child->m_next) named.m_pFirst = nullptr;
}

// Call it while the child still has its old name and its place in the list: the name finds the
// entry, and the next sibling may take over as first.
void CLitAssyGroup::ForgetName(CLitAssyNode* child) {
    if (!m_childNames) return;
    const QString name = child->GetPathName();
    const auto place = m_childNames->find(name);
    if (place == m_childNames->end()) return;
    NamedChild& named = place->second;
    if (--named.m_nCount == 0) {
        m_childNames->erase(place);
    } else if (named.m_pFirst == child) {
        // A namesake further on is looked for when somebody asks.
        CLitAssyNode* const next = child->GetNext();
        // In "A", "A", "B" the second "A" takes over at once. In "A", "B", "A" the pointer becomes
        // null, and FindChild searches later.
        named.m_pFirst = next && next->GetPathName() == name ? next : nullptr;
    }
}

bool CLitAssyGroup::AddChild(CLitAssyNode* node, CLitAssyNode* next) {
    if (!node || node->m_pParent == this) return false;
    // A node put below itself would close a ring, and walks up or down the tree would never end.
    for (const CLitAssyNode* above = this; above; above = above->m_pParent)
        if (above == node) return false;

    // The former group may hold the only reference, which RemoveChild drops.
    const LitRef<CLitAssyNode> held(node);
    if (node->m_pParent) node->m_pParent->RemoveChild(node);

    // Checked after the removal. A `next` from elsewhere, or the node itself, means that the node
    // goes to the end.
    if (next && next->m_pParent != this) next = nullptr;
    // The two slots that have to point to the node: the one leading back and the one owning
    // forward. For B between A and C these are C's m_pPrevious and A's m_next. `link` is chosen
    // from the old value of `previous`, so it must be bound before the exchange below.
    CLitAssyNode*& previous = next ? next->m_pPrevious : m_pLastChild;
    LitRef<CLitAssyNode>& link = previous ? previous->m_next : m_firstChild;
    node->m_next = std::exchange(link, held);
    node->m_pPrevious = std::exchange(previous, node);
    ++m_nChildCount;
    node->m_pParent = this;
    FileName(node);
    node->SetParent(this);
    // The whole branch counts, not just its top: a branch with 2 unloaded instances adds 2 here
    // and in each group above.
    if (const CLitAssyGroup* group = node->AsGroup()) ChangeUnloadedCount(group->m_nUnloadedCount);
    OnChildrenChanged();
    ++s_nDisplayNameStamp;
    node->m_nMarks = LIT_NODE_ALL;
    // Told last, when the links, the names and the counts already include the branch.
    if (CLitAssyRoot* root = GetAssyRoot()) root->OnBranchAdded(node);
    return true;
}

bool CLitAssyGroup::RemoveChild(CLitAssyNode* node) {
    if (!node || node->m_pParent != this) return false;
    // The root hears of it while the branch still hangs in its place.
    CLitAssyRoot* const root = GetAssyRoot();
    if (root) root->OnBranchRemoved(node);
    if (const CLitAssyGroup* group = node->AsGroup()) ChangeUnloadedCount(-group->m_nUnloadedCount);
    ForgetName(node);

    LitRef<CLitAssyNode>& link = node->m_pPrevious ? node->m_pPrevious->m_next : m_firstChild;
    // Dropped last: nobody else may hold the node.
    const LitRef<CLitAssyNode> held = std::move(link);
    // Closes the gap: the slot that owned the node now owns its successor. If there is none, the
    // node was the last child, and m_pLastChild moves back instead of a sibling's pointer.
    link = std::move(node->m_next);
    (link ? link->m_pPrevious : m_pLastChild) = node->m_pPrevious;
    node->m_pPrevious = nullptr;
    --m_nChildCount;
    node->SetParent(nullptr);
    OnChildrenChanged();
    ++s_nDisplayNameStamp;
    return true;
}

// Stops at the first group already in the set and takes those above it as present. So the set
// should be filled by this method only, or a group could lack its ancestors.
void CLitAssyGroup::AddWithAncestors(std::set<CLitAssyGroup*>& groups) {
    CLitAssyGroup* group = this;
    while (group && groups.insert(group).second)
        group = group->GetParent();
}

void CLitAssyGroup::CollectNodes(std::vector<CLitAssyNode*>& nodes) {
    nodes.push_back(this);
    for (CLitAssyNode& child : GetChildren()) {
        if (CLitAssyGroup* group = child.AsGroup())
            group->CollectNodes(nodes);
        else
            nodes.push_back(&child);
    }
}

// A group may be an actor itself and is appended on entry to its own call; the loop appends only
// actors that are no groups.
void CLitAssyGroup::CollectActors(std::vector<CLitActor*>& actors) {
    if (CLitActor* actor = AsActor()) actors.push_back(actor);
    for (CLitAssyNode& child : GetChildren()) {
        if (CLitAssyGroup* group = child.AsGroup())
            group->CollectActors(actors);
        else if (CLitActor* actor = child.AsActor())
            actors.push_back(actor);
    }
}

bool CLitAssyGroup::IsAssembly() { return !AsActor() && !AsRoot(); }

void CLitAssyGroup::ClearTrackSources() {
    CLitAssyNode::ClearTrackSources();
    for (CLitAssyNode& child : GetChildren())
        child.ClearTrackSources();
}

bool CLitAssyGroup::RemoveSourcedTracks() {
    bool removed = CLitAssyNode::RemoveSourcedTracks();
    // `|=` doesn't short-circuit, so the remaining children are still asked after one has removed
    // something.
    for (CLitAssyNode& child : GetChildren())
        removed |= child.RemoveSourcedTracks();
    return removed;
}

void CLitAssyGroup::SetName(CLitPropString* property) {
    if (property) SetDisplayName(property->GetValue());
}

// Only red, green and blue count here. The opacity in the property's colour is ignored, as it has
// its own property.
void CLitAssyGroup::SetColor(CLitPropColor* property) {
    if (!property || property->GetValue().IsEqualRGB(m_ownColor)) return;
    SetOwnColor(property->GetValue(), false);
    // The assignment below would bring the own opacity along, so the effective one is saved and
    // put back.
    const std::uint8_t alpha = GetEffectiveAlpha();
    m_effectiveColor = m_ownColor;
    SetEffectiveAlpha(alpha);
    SetDirty(LIT_NODE_APPEARANCE);
}

void CLitAssyGroup::SetAlpha(CLitPropUChar* property) {
    if (!property) return;
    SetOwnAlpha(property->GetValue());
    SetEffectiveAlpha(property->GetValue());
    SetDirty(LIT_NODE_APPEARANCE);
}

// An empty path is kept as no string at all; MakePvsModifier turns that back into an empty one.
void CLitAssyGroup::SetPvs(CLitPropPath* property) {
    if (!property) return;
    m_pvs =
        property->GetValue().isEmpty() ? nullptr : std::make_unique<QString>(property->GetValue());
}

LitRef<CLitIModifier> CLitAssyGroup::MakeNameModifier() {
    // The ID is asked for once per process and then shared by all groups.
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Name");
    const auto property = LitMake<CLitPropString>(s_nId);
    property->SetValue(GetDisplayName());
    property->SetLabelId(10660);
    property->SetAnimatable(false);
    property->SetMergeable(false);
    property->SetOrder(0);
    // SetName is overloaded, since the base's versions are brought in too, so the cast has to pick
    // one. The other setters are bound without it.
    constexpr auto setter =
        static_cast<void (CLitAssyGroup::*)(CLitPropString*)>(&CLitAssyGroup::SetName);
    return LitBind<setter>(this, property);
}

LitRef<CLitIModifier> CLitAssyGroup::MakeColorModifier() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    const auto property = LitMake<CLitPropColor>(s_nId);
    property->SetValue(m_ownColor);
    property->SetLabelId(10711);
    property->SetOrder(1);
    // Without it the parts have their own colours.
    property->SetMarks(LIT_PROP_OPTIONAL);
    return LitBind<&CLitAssyGroup::SetColor>(this, property);
}

LitRef<CLitIModifier> CLitAssyGroup::MakeAlphaModifier() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    const auto property = LitMake<CLitPropUChar>(s_nId);
    // The own opacity is offered for editing, not the effective one.
    property->SetValue(GetAlpha());
    property->SetLabelId(10710);
    property->SetOrder(2);
    return LitBind<&CLitAssyGroup::SetAlpha>(this, property);
}

LitRef<CLitIModifier> CLitAssyGroup::MakePvsModifier() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Group.Pvs");
    const auto property = LitMake<CLitPropPath>(s_nId);
    property->SetValue(m_pvs ? *m_pvs : QString());
    property->SetVisible(false);
    property->SetAnimatable(false);
    return LitBind<&CLitAssyGroup::SetPvs>(this, property);
}

// The opacity is part of the colour, so it is read before the assignment. With an own alpha of
// 128, a colour with 255 leaves 128 unless `whole` is set.
void CLitAssyGroup::SetOwnColor(const CLitColor& color, bool whole) {
    const std::uint8_t alpha = GetAlpha();
    m_ownColor = color;
    if (!whole) SetOwnAlpha(alpha);
}

std::uint8_t CLitAssyGroup::GetParentAlpha() const {
    const CLitAssyGroup* const parent = GetParent();
    // Without a parent nothing above dims the group: 255 is full opacity.
    return parent ? parent->GetEffectiveAlpha() : 255;
}

void CLitAssyGroup::SetVisibilityState(LitVisibility state, bool apply, bool alone) {
    // Noted before the fields change, and only if one of them really does.
    if (state != m_nVisibilityState || alone != m_bVisibilityAlone) LitNoteEdited(*this);
    m_nVisibilityState = state;
    m_bVisibilityAlone = alone;
    if (apply) PropagateVisibility(GetVisibilityAtRest());
}

// An alone group leaves its own state out and passes on what comes from above. If it is invisible
// in a ghostly group, its living children are ghostly.
LitVisibility CLitAssyGroup::GetVisibilityBelow() const {
    const CLitAssyGroup* const parent = GetParent();
    const LitVisibility above = parent ? parent->GetVisibilityBelow() : LIT_LIVING;
    return m_bVisibilityAlone ? above : GetVisibilityIn(above, m_nVisibilityState);
}

// Here the own state counts even if it is alone; that flag matters only for what lies below.
LitVisibility CLitAssyGroup::GetVisibilityAtRest() const {
    const CLitAssyGroup* const parent = GetParent();
    return parent ? GetVisibilityIn(parent->GetVisibilityBelow(), m_nVisibilityState)
                  : m_nVisibilityState;
}

void CLitAssyGroup::PropagateVisibility(LitVisibility state) {
    // `state` already includes this group's own state. For an alone group that mustn't reach the
    // children, so their share is worked out again from above.
    const LitVisibility below = m_bVisibilityAlone ? GetVisibilityBelow() : state;
    for (CLitAssyNode& child : GetChildren())
        if (CLitAssyGroup* group = child.AsGroup())
            group->PropagateVisibility(GetVisibilityIn(below, group->m_nVisibilityState));
}

// This version appends nothing itself and only passes the call down; the entries come from
// overrides.
void CLitAssyGroup::CollectVisibleActors(std::vector<CLitModifiable*>& actors) {
    for (CLitAssyNode& child : GetChildren())
        if (CLitAssyGroup* group = child.AsGroup()) group->CollectVisibleActors(actors);
}

// The texts aren't the values of the enum: invisible is 1 there but "0" here. A living group gets
// no attribute.
void CLitAssyGroup::WriteNeutralVisibility(const platform::XmlElement& element) const {
    if (m_nVisibilityState == LIT_INVISIBLE) XmlSetAttribute(element, "NeutralVisibility", "0");
    if (m_nVisibilityState == LIT_GHOSTLY) XmlSetAttribute(element, "NeutralVisibility", "2");
    if (m_bVisibilityAlone) XmlSetAttribute(element, "NeutralVisibilityAlone", "1");
}

void CLitAssyGroup::ReadNeutralVisibility(const platform::XmlElement& element) {
    const QString text = XmlGetAttribute(element, "NeutralVisibility");
    // A missing or unknown text reads as living, which matches what is written.
    m_nVisibilityState = text == u"0" ? LIT_INVISIBLE : text == u"2" ? LIT_GHOSTLY : LIT_LIVING;
    m_bVisibilityAlone = XmlGetAttribute(element, "NeutralVisibilityAlone") == u"1";
}

QString CLitAssyGroup::GetInstanceOfPath() const {
    return m_instance ? m_instance->m_reference : QString();
}

QString CLitAssyGroup::GetAbsoluteInstanceOfPath() const {
    return m_instance ? m_instance->m_resolvedPath : QString();
}

bool CLitAssyGroup::IsUnloadedInstance() const {
    return m_instance && !m_instance->m_bLoaded && !m_instance->m_reference.isEmpty();
}

// Keeps the rule that m_nUnloadedCount is the number of unloaded instances in a group and below
// it, so HasUnloadedContent needs no walk.
void CLitAssyGroup::ChangeUnloadedCount(std::int32_t change) {
    if (!change) return;
    for (CLitAssyGroup* group = this; group; group = group->GetParent())
        group->m_nUnloadedCount += change;
}

void CLitAssyGroup::SetInstance(const QString& reference, const QString& resolvedPath,
                                bool resolved, bool loaded) {
    // Taken before m_instance is replaced, for the difference at the end.
    const bool unloaded = IsUnloadedInstance();
    // These are the values that the getters give without an Instance, so none is stored. Otherwise
    // the new one is built before the old one goes, and takes over its content names if there is a
    // reference.
    if (reference.isEmpty() && resolvedPath.isEmpty() && !resolved && loaded)
        m_instance.reset();
    else
        m_instance.reset(
            new Instance{reference, resolvedPath, resolved, loaded,
                         reference.isEmpty() ? QSet<QString>() : GetInstanceContent()});
    // The difference is 1, 0 or -1, so a call that doesn't change the unloaded state leaves the
    // counts alone.
    ChangeUnloadedCount(IsUnloadedInstance() - unloaded);
}

// Goes through SetInstance, because setting the flag directly would leave the counts of this group
// and those above wrong.
void CLitAssyGroup::SetInstanceLoaded(bool on) {
    SetInstance(GetInstanceOfPath(), GetAbsoluteInstanceOfPath(), IsInstanceResolved(), on);
}

QSet<QString> CLitAssyGroup::GetInstanceContent() const {
    return m_instance ? m_instance->m_content : QSet<QString>();
}

void CLitAssyGroup::SetInstanceContent(const QSet<QString>& names) {
    // Without an Instance the names are dropped, so SetInstance has to come first.
    if (m_instance) m_instance->m_content = names;
}

bool CLitAssyGroup::IsBranchPartlyLoaded(CLitAssyNode* node) {
    if (!node) return false;
    const CLitAssyGroup* group = node->AsGroup();
    // A node that is no group has no reference of its own, so the search starts at its parent.
    if (!group) group = node->GetParent();
    while (group && !group->IsUnloadedInstance())
        group = group->GetParent();
    return group;
}

void CLitAssyGroup::ClearGeometryReference() {
    // Read first, as the next line clears the path.
    const QString file = GetAbsoluteInstanceOfPath();
    SetInstance(QString(), QString(), IsInstanceResolved(), IsInstanceLoaded());
    // What that file holds, and couldn't be read, is lost by this: the next save asks.
    const CLitKAssyGroup* const group = AsKGroup();
    const CLitVornic* const core = group ? group->GetVornic() : nullptr;
    if (CLitIOManager* const io = core ? core->GetIOManager() : nullptr; io && !file.isEmpty())
        io->SetTakenIn(*this, file);
    // The groups above contain the changed content, so they lose their references as well, up to
    // the top.
    if (CLitAssyGroup* parent = GetParent()) parent->ClearGeometryReference();
}

void CLitAssyGroup::ClearGeometryReferences() {
    // Each call climbs to the top again. Groups already cleared have an empty path by then, so
    // their file isn't reported a second time.
    ClearGeometryReference();
    for (CLitAssyNode& child : GetChildren())
        if (CLitAssyGroup* group = child.AsGroup()) group->ClearGeometryReferences();
}
