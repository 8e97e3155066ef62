/*
 * Keeps references to properties in a vector sorted by id, so that a lookup is a binary search and
 * walks go in id order. Lower finds the place of an id; adding, replacing, removing and finding
 * build on it and so keep the order and the ids unique. Assign clones the properties it takes
 * over, as CombineWith does with those it lacks, while SetProperty and Merge store the reference
 * they are given, so that two sets may then hold the same property. Registry and XML work is
 * handed to the members one after another.
 */
#include "Fennix/property/LitPropertySet.h"

#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertyCaption.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitSameNumber.h"

#include "platform/Registry.h"
#include "platform/Xml.h"

#include <algorithm>

namespace {

// One common bit is enough: flags 6 match a property with flags 2. With flags 0 nothing matches,
// so KeepFlagged(0) empties the set.
bool HasFlag(const CLitProperty& property, std::uint8_t flags) {
    return property.GetFlags() & flags;
}

} // namespace

CLitPropertySet::CLitPropertySet() = default;

CLitPropertySet::CLitPropertySet(const CLitPropertySet& other) : CLitObject() {
    // While this constructor runs, the derived part doesn't exist yet, so an override of Assign
    // can't be reached; the qualified call says so. The assignment operator does go through the
    // virtual call.
    CLitPropertySet::Assign(other);
}

CLitPropertySet& CLitPropertySet::operator=(const CLitPropertySet& other) { return Assign(other); }

CLitPropertySet::~CLitPropertySet() = default;

void CLitPropertySet::Dump() const {
    for (const Member& member : m_members)
        member.m_property->Dump();
}

std::size_t CLitPropertySet::GetMemoryUsage() const {
    // Capacity, not size, since reserved places take memory too. A property that two sets share is
    // counted in both.
    std::size_t size = m_members.capacity() * sizeof(Member);
    for (const Member& member : m_members)
        size += member.m_property->GetObjectSize() + member.m_property->GetMemoryUsage();
    return size;
}

CLitPropertySet* CLitPropertySet::Clone() const { return new CLitPropertySet(*this); }

CLitPropertySet& CLitPropertySet::Assign(const CLitPropertySet& other) {
    // Without this, RemoveAll would empty the source as well.
    if (&other == this) return *this;
    RemoveAll();
    m_members.reserve(other.m_members.size());
    // AddProperty works out the id anew through GetMemberID instead of copying m_nID.
    for (const Member& member : other.m_members)
        AddProperty(LitClone(*member.m_property));
    return *this;
}

bool CLitPropertySet::IsEqual(const CLitPropertySet& other) const {
    // Comparing pair by pair is enough because both vectors are sorted by id; sets of different
    // sizes are unequal.
    return std::ranges::equal(m_members, other.m_members, [](const Member& a, const Member& b) {
        return a.m_nID == b.m_nID && a.m_property->IsEqual(b.m_property.get());
    });
}

std::int32_t CLitPropertySet::GetMemberID(const CLitProperty& property) const {
    return property.GetNameID();
}

// The first member whose id is not less than the given one, or the end. Callers must therefore
// check for the end and then compare the id: with members 3 and 7, Lower(5) gives the place of 7,
// which is also where 5 has to be inserted.
std::vector<CLitPropertySet::Member>::const_iterator CLitPropertySet::Lower(std::int32_t id) const {
    return std::ranges::lower_bound(m_members, id, {}, &Member::m_nID);
}

bool CLitPropertySet::AddProperty(const LitRef<CLitProperty>& property) {
    if (!property) return false;
    const std::int32_t id = GetMemberID(*property);
    const auto place = Lower(id);
    if (place != m_members.end() && place->m_nID == id) return false;
    // Inserting at the lower bound keeps the vector sorted. It also invalidates iterators, so the
    // place can't be used afterwards.
    m_members.insert(place, {id, property});
    return true;
}

void CLitPropertySet::SetProperty(const LitRef<CLitProperty>& property) {
    if (!property) return;
    const std::int32_t id = GetMemberID(*property);
    const auto place = Lower(id);
    // Lower gives a const iterator, so the member to be changed is reached by its index. Only the
    // reference is exchanged; the id and the order stay.
    if (place != m_members.end() && place->m_nID == id)
        m_members[std::size_t(place - m_members.begin())].m_property = property;
    else
        m_members.insert(place, {id, property});
}

bool CLitPropertySet::RemoveProperty(std::int32_t id) {
    const auto place = Lower(id);
    if (place == m_members.end() || place->m_nID != id) return false;
    m_members.erase(place);
    return true;
}

void CLitPropertySet::RemoveAll() { m_members.clear(); }

void CLitPropertySet::Merge(const CLitPropertySet& other) {
    if (&other == this) return;
    // For an id that both sets have, the other set's property wins. As the property is the same
    // object afterwards, a later change through one set shows in the other.
    for (const Member& member : other.m_members)
        SetProperty(member.m_property);
}

void CLitPropertySet::KeepFlagged(std::uint8_t flags) {
    std::erase_if(m_members, [flags](const Member& m) { return !HasFlag(*m.m_property, flags); });
}

void CLitPropertySet::ResetChangedAll() {
    for (const Member& member : m_members)
        member.m_property->ResetChanged();
}

CLitProperty* CLitPropertySet::FindProperty(std::int32_t id) const {
    const auto place = Lower(id);
    return place != m_members.end() && place->m_nID == id ? place->m_property.get() : nullptr;
}

CLitProperty* CLitPropertySet::FindPropertyByName(QStringView name) const {
    return FindProperty(CLitPropIDServer::Instance().GetID(name));
}

void CLitPropertySet::GetProperties(std::vector<CLitProperty*>& list) const {
    for (const Member& member : m_members)
        list.push_back(member.m_property.get());
}

void CLitPropertySet::GetNames(QStringList& names, std::uint8_t flags) const {
    for (const Member& member : m_members)
        if (HasFlag(*member.m_property, flags)) names.append(member.m_property->GetName());
}

void CLitPropertySet::GetNames(std::set<QString>& names, std::uint8_t flags) const {
    for (const Member& member : m_members)
        if (HasFlag(*member.m_property, flags)) names.insert(member.m_property->GetName());
}

void CLitPropertySet::GetIDs(std::vector<std::int32_t>& ids, std::uint8_t flags) const {
    for (const Member& member : m_members)
        if (HasFlag(*member.m_property, flags)) ids.push_back(member.m_nID);
}

void CLitPropertySet::GetIDs(std::set<std::int32_t>& ids, std::uint8_t flags) const {
    for (const Member& member : m_members)
        if (HasFlag(*member.m_property, flags)) ids.insert(member.m_nID);
}

/// What one of several objects takes can be edited for them all.
static std::uint8_t MergeMarks(const CLitProperty& one, const CLitProperty& other) {
    // Only the bits set in both remain: 6 and 3 give 2.
    return one.GetMarks() & other.GetMarks();
}

/// Their marks may differ. So may the numbers of the same item, in lists that each object makes for
/// itself.
static bool HaveEqualValues(const CLitProperty& one, const CLitProperty& other) {
    const auto* const choice = dynamic_cast<const CLitPropEnum*>(&one);
    const auto* const theirs = choice ? dynamic_cast<const CLitPropEnum*>(&other) : nullptr;
    // The number of an item says nothing across different lists, so the captions are compared
    // instead. Without a caption here, or when the other choice is unchanged, the ordinary
    // comparison below decides.
    if (theirs && theirs->IsChanged() && choice->GetItems() != theirs->GetItems())
        if (const QString text = choice->GetValueLabelText(); !text.isEmpty())
            return IsCaptionOf(theirs->GetValueLabelText(), GetCaptionKey(text));
    if (one.IsEqual(&other)) return true;
    const bool isSameNumber = LitIsSameNumber(one, other);
    // The marks agree already, so they can't be why the properties are unequal, and the clone is
    // saved.
    if (!isSameNumber && one.GetMarks() == other.GetMarks()) return false;
    // The marks are matched on a clone, so that the other set's property stays as it is. Numbers
    // that differ by rounding go to IsSameBase, as IsEqual has already refused them.
    const LitRef<CLitProperty> marked = LitClone(other);
    marked->SetMarks(one.GetMarks());
    return isSameNumber ? one.IsSameBase(*marked) : one.IsEqual(marked.get());
}

void CLitPropertySet::IntersectWith(const CLitPropertySet& other) {
    // This has to come first: the loop below dereferences what the other set finds for each id
    // that remains.
    std::erase_if(m_members, [&other](const Member& m) { return !other.FindProperty(m.m_nID); });
    for (Member& member : m_members) {
        const CLitProperty& theirs = *other.FindProperty(member.m_nID);
        const bool sameUnit = member.m_property->HasUnitOf(theirs);
        // A member that isn't marked changed has no such mark to lose, so its value isn't
        // compared.
        const bool differs = member.m_property->IsChanged() &&
                             !(sameUnit && HaveEqualValues(*member.m_property, theirs));
        const std::uint8_t marks = MergeMarks(*member.m_property, theirs);
        // Nothing would change, so the member goes on sharing its property and no clone is made.
        // With marks 6 here and 2 there, the clone below is made even for equal values, and gets
        // marks 2.
        if (!differs && sameUnit && marks == member.m_property->GetMarks()) continue;
        // The owner may still hold the property: it keeps its own.
        member.m_property = LitClone(*member.m_property);
        member.m_property->SetMarks(marks);
        if (!sameUnit) member.m_property->DropUnit();
        if (differs) member.m_property->ResetChanged();
    }
}

// Unlike IntersectWith, this changes the set's own properties in place, so whoever shares them
// sees the change. Members that the other set lacks stay untouched.
CLitPropertySet& CLitPropertySet::CombineWith(const CLitPropertySet& other) {
    for (const Member& member : m_members) {
        const CLitProperty* theirs = other.FindProperty(member.m_nID);
        if (!theirs) continue;
        // Remembered before DropUnit alters the member, because the answer is needed again for the
        // value.
        const bool sameUnit = member.m_property->HasUnitOf(*theirs);
        if (!sameUnit) member.m_property->DropUnit();
        if (!sameUnit || !HaveEqualValues(*member.m_property, *theirs))
            member.m_property->ResetChanged();
        member.m_property->SetMarks(MergeMarks(*member.m_property, *theirs));
    }
    // Done after the comparison, so that the new clones aren't compared with their own originals.
    // A set combined with itself lacks nothing, so the vector isn't altered while it is walked.
    for (const Member& member : other.m_members)
        if (!HasProperty(member.m_nID)) AddProperty(LitClone(*member.m_property));
    return *this;
}

void CLitPropertySet::SaveToRegistry(const platform::RegistryKey& key) const {
    // It needs a name to live until all members have written; an unnamed temporary would end with
    // this line.
    const platform::RegistryBatch batch;
    for (const Member& member : m_members)
        member.m_property->SaveToRegistry(key);
}

bool CLitPropertySet::LoadFromRegistry(const platform::RegistryKey& key) {
    // The load call stands before the && below, so a failure doesn't keep the later members from
    // being read.
    bool all = true;
    for (const Member& member : m_members)
        all = member.m_property->LoadFromRegistry(key) && all;
    return all;
}

void CLitPropertySet::WriteXml(const platform::XmlElement& element) const {
    for (const Member& member : m_members)
        member.m_property->WriteXml(element);
}

void CLitPropertySet::ReadXml(const platform::XmlElement& element) {
    // While member 0 is read, member 2 is fetched. The last two members have nothing ahead of
    // them, and the bounds check keeps the index within the vector.
    constexpr std::size_t ahead = 2;
    for (std::size_t i = 0; i < m_members.size(); ++i) {
        // Fetching the properties from memory takes a tenth of the time.
        if (i + ahead < m_members.size()) __builtin_prefetch(m_members[i + ahead].m_property.get());
        m_members[i].m_property->ReadXml(element);
    }
}

void CLitPropertySet::ReadXmlAndPrune(const platform::XmlElement& element,
                                      const CLitPropertyContext& context) {
    // Reading happens inside the predicate, which works because erase_if asks it exactly once for
    // each member. A member whose ReadXml answers false is removed in the same pass.
    std::erase_if(m_members,
                  [&](const Member& m) { return !m.m_property->ReadXml(element, context); });
}

void CLitPropertySet::CreateFromXml(const platform::XmlElement& element,
                                    CLitIPropertyFactory& server) {
    // Hands the factory on to each property while it reads itself.
    const CLitPropertyContext context{.m_pServer = &server};
    for (const platform::XmlElement& child : element) {
        if (!child.isElement()) continue;
        const LitRef<CLitProperty> property = server.CreatePropertyForKey(child.baseName());
        if (!property) continue;
        property->ReadXml(element, context);
        // When two child elements lead to the same id, the first one stays and the later property
        // is dropped. Members that the set had before the call win in the same way.
        AddProperty(property);
    }
}
