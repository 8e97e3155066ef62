/*
 * Notes how the objects of linked documents, and of copies of such documents, rested before they
 * were changed here, so that only the differences are stored with the document around them.
 * KeepFormer() has to run before a change: it takes a snapshot for the products around the object,
 * and WriteXml() later compares the snapshots with the present state. ReadXml() merely lets the
 * stored elements wait. When a product has been loaded, ApplyTo() looks for their objects by
 * identifier, sets the values through Change(), which takes the snapshots in turn, and
 * CompleteNewParts() passes numbers and names on to further instances of a component. For products
 * held as copies in a package, WriteCopies(), ReadCopies() and FindCopies() carry the same records
 * along, until LinkCopies() ties the groups to their files again.
 */
#include "engine/document/managers/LitEditedProducts.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitPlaceFromRest.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/readers/LitFormerNodes.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <QDir>
#include <QRegularExpression>

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>

using platform::XmlElement;

namespace {

/// Properties that the object has at rest in its document, and not here.
constexpr char REMOVED[] = "Removed";
constexpr char VISIBILITY[] = "NeutralVisibility";
/// Of the object's number and name, those that all instances of its component have, also those to
/// come.
constexpr char COMMON[] = "Common";
/// The name of that component: the object may be replaced by an instance of another one.
constexpr char COMPONENT[] = "Component";
/// Of the list: the names of all components that the product had then.
constexpr char COMPONENTS[] = "Components";
/// What a package says of a product that it holds.
constexpr char COPY[] = "CopiedProduct", TRACKS[] = "Tracks";

constexpr QStringView PART_NUMBER = u"Actor.BomId";
constexpr QStringView PART_NAME = u"Actor.Name";

/// At rest.
QString GetText(const CLitAssyNode& node, QStringView property) {
    // The cast gives null both for a property that isn't there at rest and for one that isn't a
    // string, so callers get an empty text in either case.
    const auto* const text = dynamic_cast<const CLitPropString*>(
        node.GetNeutralProperty(CLitPropIDServer::Instance().GetID(property)));
    return text ? text->GetValue() : QString();
}

/// Instances of one part or assembly have the same geometry.
QString GetShape(const CLitAssyGroup& instance) {
    // The result has the node type on its first line and then a line for each solid, in the order
    // in which they are collected. An instance of type 2 with the geometries a and b gives
    // "2\na\nb\n"; the same solids in another order would count as another shape.
    std::vector<CLitActor*> solids;
    for (CLitAssyNode& child : instance.GetChildren())
        if (CLitAssyGroup* const group = child.AsGroup()) group->CollectActors(solids);
    const auto* const node = dynamic_cast<const CLitKAssyGroup*>(&instance);
    QString shape = QString::number(node ? node->GetNodeType() : 0) + u'\n';
    // Special actors are left out, so that they don't make another component of an instance. For a
    // solid without a geode the part of its reference behind the last # has to do, or the whole
    // reference if it has none.
    for (const CLitActor* const solid : solids)
        if (!solid->IsSpecialActor())
            shape += (solid->GetGeode() ? solid->GetGeometryId()
                                        : solid->GetExternalReference().section(u'#', -1)) +
                     u'\n';
    return shape;
}

/// What the document calls the group that it comes with.
using GetName = std::function<QString(const CLitAssyGroup& group)>;

/// As CAD knows it, by name and shape: parts of one shape may be different components, and many
/// programs call all of them "Solid" or "Body". The name is empty for all else.
using Component = std::pair<QString, QString>;
Component GetComponent(const CLitAssyGroup& instance, const GetName& getName) {
    // Only a number at the very end goes: "Bolt-2-13" becomes "Bolt-2", and so equals the name got
    // from "Bolt-2-14".
    static const QRegularExpression s_number(QStringLiteral("-\\d+$"));
    QString name = GetText(instance, u"Meta.BKComponentName");
    // Parts that are saved inside their assembly have nothing but the name of the instance.
    if (const auto* const node = dynamic_cast<const CLitKAssyGroup*>(&instance);
        name.isEmpty() && node && node->GetNodeType() != 0)
        name = getName(instance).remove(s_number);
    if (name.isEmpty()) return {};
    // The configuration is part of the name, so two configurations of one part are two components
    // even if their solids are the same.
    return {name + u'\n' + GetText(instance, u"Meta.BKConfig"), GetShape(instance)};
}

/// Whatever shape it has in other versions. An assembly may have the name that a part had.
QString GetKind(const Component& component) {
    // Keeps the name, the configuration and the node type, and drops the solids: {"Bolt\nM8",
    // "1\na\n"} gives "Bolt\nM8\n1". So an element still fits its component after the geometry has
    // changed.
    return component.first + u'\n' + component.second.section(u'\n', 0, 0);
}

// WriteXml() sets this attribute only on entries with properties to share, so where no element has
// it, the tree needn't be searched for components.
bool HasComponent(const XmlElement& element) { return element.hasAttribute(COMPONENT); }

/// A component and whether its instances are meant, or the solids in them.
using ComponentLevel = std::pair<Component, bool>;

/// What lies in a numbered assembly is on the line of that, and left out.
template <typename Visitor>
void VisitComponents(const CLitAssyGroup& group, const GetName& getName, const Visitor& visit) {
    // Children of node type 0 are counted with the component of the group directly around them, so
    // that is worked out once for them here.
    const Component around = GetComponent(group, getName);
    for (CLitAssyNode& child : group.GetChildren()) {
        CLitKAssyGroup* const node = child.AsKGroup();
        if (!node || node->IsSpecialActor()) continue;
        const bool isInstance = node->GetNodeType() != 0;
        const Component component = isInstance ? GetComponent(*node, getName) : around;
        // Nodes without a component name aren't visited, but what is below them still is.
        if (!component.first.isEmpty()) visit(*node, ComponentLevel(component, isInstance));
        // The number is read after the visit on purpose: CompleteNewParts() may just have given
        // the node one, and then its content is on the line of the node and must be left out.
        if (GetText(*node, PART_NUMBER).isEmpty()) VisitComponents(*node, getName, visit);
    }
}

/// The numbers and names that all instances of a component have, or all solids in them.
class CommonTexts {
public:
    // The first text is kept until another one differs, and then it is cleared for good: "A1",
    // "A1" leaves "A1", but "A1", "A2", "A1" leaves nothing. An object without the text counts as
    // different, too.
    void Add(const ComponentLevel& level, QStringView property, const QString& text) {
        QString& common = m_texts.try_emplace({level, property}, text).first->second;
        if (common != text) common.clear();
    }
    /// Empty where they differ.
    QString Find(const ComponentLevel& level, QStringView property) const {
        const auto found = m_texts.find({level, property});
        return found == m_texts.end() ? QString() : found->second;
    }

private:
    // The keys hold views and not the characters. That works because the callers pass PART_NUMBER
    // and PART_NAME, which view literals that last as long as the program.
    std::map<std::pair<ComponentLevel, QStringView>, QString> m_texts;
};

struct Common {
    /// Those of the object's properties that further instances are to have, too.
    QStringList m_properties;
    // As GetKind() gives it, without the solids.
    QString m_component;
};
// Goes over the product three times: the first pass counts the instances of each component, the
// second gathers their texts, and the third can then tell which texts are the same throughout. The
// levels from the first pass are altered in the second and used so in the third.
std::unordered_map<const CLitAssyNode*, Common> FindCommon(const CLitAssyGroup& product,
                                                           const GetName& getName) {
    std::vector<std::pair<const CLitAssyNode*, ComponentLevel>> nodes;
    std::map<Component, int> instances;
    VisitComponents(product, getName, [&](const CLitKAssyGroup& node, const ComponentLevel& level) {
        nodes.emplace_back(&node, level);
        // Adds 1 for an instance and 0 for a solid, so a component with one instance of three
        // bodies counts as 1.
        instances[level.first] += level.second;
    });
    CommonTexts texts;
    std::unordered_map<const CLitAssyNode*, Common> common;
    for (auto& [node, level] : nodes) {
        // Taken before the name may be cleared below, because the document has to tell the real
        // component. With the name cleared, single instances are compared by shape alone: "Pin A"
        // and "Pin B", there once each and with the same solids, share one level and thereby their
        // texts.
        common[node].m_component = GetKind(level.first);
        // In older exports each instance that has a name of its own is a component of its own.
        if (instances[level.first] == 1) level.first.first.clear();
        for (const QStringView property : {PART_NUMBER, PART_NAME})
            texts.Add(level, property, GetText(*node, property));
    }
    // Needs a pass of its own, since a later object may still have cleared a text that the earlier
    // ones had in common.
    for (const auto& [node, level] : nodes) {
        const bool hasNumber = !texts.Find(level, PART_NUMBER).isEmpty();
        if (hasNumber) common[node].m_properties << PART_NUMBER.toString();
        // What is on no line may be called after its place.
        const ComponentLevel other(level.first, !level.second);
        // A number on either level is enough. If the instances of a component have the number 10
        // in common and their solids have none, the solids still share their name.
        if ((hasNumber || !texts.Find(other, PART_NUMBER).isEmpty()) &&
            !texts.Find(level, PART_NAME).isEmpty())
            common[node].m_properties << PART_NAME.toString();
    }
    return common;
}

/// With tabs between them.
QString ListComponents(const std::unordered_map<const CLitAssyNode*, Common>& common) {
    // The set drops duplicates and sorts, so the text doesn't depend on the order of the unordered
    // map.
    std::set<QString> names;
    for (const auto& [object, shared] : common)
        names.insert(shared.m_component);
    return QStringList(names.begin(), names.end()).join(u'\t');
}

void SetAtRest(CLitAssyNode& object, const CLitProperty& value) {
    object.SetNeutralValue(&value);
    // The animation shows its own.
    if (!object.GetTrack(value.GetNameID())) object.ResetToNeutral(value.GetNameID());
}

/// Of what is read into another document, all that says what the values mean there.
CLitLoadContext CopyMeaning(const CLitLoadContext& context) {
    // Members that aren't listed here stay as they are in a new context. ReadXml() keeps the copy
    // in the product, and Change() reads the waiting elements with it later.
    CLitLoadContext copy;
    copy.m_bAsDocument = context.m_bAsDocument;
    copy.m_path = context.m_path;
    copy.m_fileNames = context.m_fileNames;
    copy.m_identifierPrefix = context.m_identifierPrefix;
    copy.m_place = context.m_place;
    copy.m_quantities = context.m_quantities;
    copy.m_otherDefinitions = context.m_otherDefinitions;
    copy.m_names = context.m_names;
    copy.m_nodeNames = context.m_nodeNames;
    return copy;
}

} // namespace

/// How an object rests in its document.
struct LitEditedProducts::Resting {
    // Takes the state as it is now, so it must run before the object is changed. Objects that
    // aren't groups keep the initial visibility, which HasVisibilityOf() doesn't look at for them.
    explicit Resting(CLitAssyNode& object) {
        if (const CLitAssyGroup* const group = object.AsGroup()) {
            m_nVisibility = group->GetVisibilityState();
            m_bVisibilityAlone = group->IsVisibilityAlone();
        }
        std::vector<CLitProperty*> values;
        if (const CLitPropertySet* const rest = object.GetNeutralSet()) rest->GetProperties(values);
        for (CLitProperty* const value : values)
            m_values.emplace(value->GetNameID(), Value{value, true});
    }

    /// In a copy of the document, the changes of which are known: of what was there before only the
    /// places are.
    Resting(CLitAssyNode& object, const XmlElement& changed) : Resting(object) {
        CLitPropIDServer& ids = CLitPropIDServer::Instance();
        // Without a former value, ListChanged() goes on listing these as changed, so the next save
        // writes them again. The values in the copy are the changed ones and mustn't pass for the
        // former ones.
        for (const XmlElement& value : changed)
            m_values.erase(ids.GetID(value.baseName()));
        // That there was a value is known, but not which: the null value makes ListRemoved() name
        // the property again, and would make ListChanged() list it if it came back.
        for (const QString& name : changed.attribute(REMOVED).split(u' ', Qt::SkipEmptyParts))
            m_values.insert_or_assign(ids.GetID(name), Value{nullptr, true});
        if (changed.hasAttribute(VISIBILITY)) m_nVisibility = UNKNOWN;
        // The entry may tell the former place, as WriteXml() adds it for parts. It replaces what
        // has been noted for that property so far, and the place can then be compared again.
        if (const LitRef<CLitProperty> place = LitReadRest(changed, object))
            m_values.insert_or_assign(place->GetNameID(), Value{place, true});
    }

    // For properties without a value at rest the present one is noted, so that a value set later
    // can be compared with it. That is no use once there is a value at rest, which must have been
    // set since, or where a track determines what is present. What is noted already stays, so the
    // earliest value counts.
    void Add(CLitAssyNode& object, const std::vector<std::int32_t>& ids) {
        for (const std::int32_t id : ids)
            if (!m_values.contains(id) && !object.HasNeutralProperty(id) && !object.GetTrack(id))
                if (const LitRef<CLitProperty> value = object.GetPropertyById(id))
                    m_values.emplace(id, Value{value, false});
    }

    /// Empty if that isn't known.
    QString GetText(QStringView property) const {
        const auto value = m_values.find(CLitPropIDServer::Instance().GetID(property));
        const auto* const text =
            value == m_values.end()
                ? nullptr
                : dynamic_cast<const CLitPropString*>(value->second.m_value.get());
        return text ? text->GetValue() : QString();
    }

    bool HasVisibilityOf(CLitAssyNode& object) const {
        const CLitAssyGroup* const group = object.AsGroup();
        return !group || (group->GetVisibilityState() == m_nVisibility &&
                          group->IsVisibilityAlone() == m_bVisibilityAlone);
    }

    // A value is listed if there is no former one, if that isn't known, or if the two differ. The
    // same pointer counts as unchanged without a look at the value, so a noted property mustn't be
    // edited in place.
    std::vector<CLitProperty*> ListChanged(const CLitAssyNode& object) const {
        std::vector<CLitProperty*> values;
        if (const CLitPropertySet* const rest = object.GetNeutralSet()) rest->GetProperties(values);
        std::erase_if(values, [this](CLitProperty* value) {
            const auto former = m_values.find(value->GetNameID());
            return former != m_values.end() && former->second.m_value &&
                   (former->second.m_value == value ||
                    LitObjectState::HaveSameValue(*former->second.m_value, *value));
        });
        return values;
    }

    QStringList ListRemoved(const CLitAssyNode& object) const {
        QStringList names;
        // Properties that merely had a present value, added by Add() with m_bIsStored false, were
        // never stored at rest, and their absence there is no removal.
        for (const auto& [id, former] : m_values)
            if (former.m_bIsStored && !object.HasNeutralProperty(id))
                names << CLitPropIDServer::Instance().GetString(id);
        return names;
    }

    // Compares values and doesn't ask whether somebody made a change: an object that has been set
    // back to its former state is written no more, though its snapshot stays.
    bool IsPresent(CLitAssyNode& object) const {
        return HasVisibilityOf(object) && ListChanged(object).empty() &&
               ListRemoved(object).isEmpty();
    }

    struct Value {
        LitRef<CLitProperty> m_value;
        /// Objects have no value at rest where nobody has ever set one.
        bool m_bIsStored;
    };
    // Set instead of a state when the former one isn't known. It relies on no group having -1 as
    // its state, so that the visibility counts as changed and is written again.
    static constexpr std::int32_t UNKNOWN = -1;
    std::int32_t m_nVisibility = 0;
    bool m_bVisibilityAlone = false;
    std::map<std::int32_t, Value> m_values;
};

/// What a document says of the product that the group is a copy of.
struct LitEditedProducts::CopiedProduct {
    /// From the document.
    QString m_way;
    /// Empty where the document names no more than the way.
    QString m_fullPath;
    // Compared with that of a file found later, to tell the product from another document in the
    // same place.
    QString m_fileIdent;
    /// What it has beside the tree.
    QSet<QString> m_content;

    /// Of the product, for a document at that place.
    QString GetPath(const QString& document) const {
        // With the document in D:/jobs and the way "../parts/a" this gives D:/parts/a. A full path
        // is taken as it is, wherever the document lies.
        return m_fullPath.isEmpty() ? QDir::cleanPath(CLitIO::GetFolder(document) + u'/' + m_way)
                                    : m_fullPath;
    }
};

// What is kept for one group: the snapshots, the elements that still wait for their objects, and,
// for a copy in a package, where its product was.
struct LitEditedProducts::Product {
    struct Changed {
        CLitAssyNode* m_object;
        const Resting* m_former;
    };
    /// By their names, so that the same document gives the same file.
    std::map<QString, Changed> ListChanged(const CLitAssyGroup& group) const {
        std::map<QString, Changed> objects;
        // Objects that are gone, or have another identifier now, are passed over, but their
        // snapshots are kept. The result points into m_former and must be used before that loses
        // an entry.
        for (const auto& [path, former] : m_former)
            if (CLitAssyNode* const object = group.FindByPath(path);
                object && !former.IsPresent(*object))
                objects.emplace(path, Changed{object, &former});
        return objects;
    }

    std::optional<CopiedProduct> m_copy;
    // While this is set, IsCopy() denies the group, so it is neither written as a copy nor linked
    // to its product again.
    bool m_bCopyChanged = false;
    /// Without a target the group is gone, and another one may be in its place.
    LitRef<CLitHandle> m_group;
    // By the identifiers behind that of the group, so they also fit a copy of the group that has
    // another name.
    std::unordered_map<QString, Resting> m_former;
    /// Elements of objects that aren't there.
    platform::XmlDocument m_waiting;
    /// What there was when these were written.
    QString m_components;
    /// Shared by copies, and never changed.
    platform::XmlDocument m_nodes;
    CLitLoadContext m_context;
    // IsNews() has answered for this group. LinkCopies() takes it back.
    bool m_bTold = false;
};

LitEditedProducts::LitEditedProducts() = default;

// Has to stand where Product is complete, because the owning pointers in m_products delete it.
LitEditedProducts::~LitEditedProducts() = default;

LitEditedProducts::Product* LitEditedProducts::Find(const CLitAssyGroup& group) const {
    const auto known = m_products.find(&group);
    // The map goes by address, and a new group may have got that of a deleted one. Asking the
    // handle keeps it from taking over the records of its predecessor.
    return known != m_products.end() && known->second->m_group->GetTarget() ? known->second.get()
                                                                            : nullptr;
}

// An entry left by a deleted group at this address is replaced as a whole. The product lies behind
// a pointer, so the reference stays good when further groups are added.
LitEditedProducts::Product& LitEditedProducts::Need(CLitAssyGroup& group) {
    if (Product* const known = Find(group)) return *known;
    auto product = std::make_unique<Product>();
    product->m_group = LitMake<CLitHandle>(&group);
    return *(m_products[&group] = std::move(product));
}

// To be called before the object is changed. Without a last group it goes up to the root, so each
// product around the object gets its snapshot.
void LitEditedProducts::KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids) {
    KeepFormer(object, ids, nullptr);
}

void LitEditedProducts::KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids,
                                   const CLitAssyGroup* last) {
    const QString ident = object.GetIdent();
    for (CLitAssyGroup* above = object.GetParent(); above; above = above->GetParent()) {
        if (IsProduct(*above)) {
            auto& known = Need(*above).m_former;
            // Cuts off the identifier of the product and the dot behind it: with
            // "Root.Car.Wheel.Bolt" inside "Root.Car" the path is "Wheel.Bolt".
            const QString path = ident.mid(above->GetIdent().size() + 1);
            auto former = known.find(path);
            // Only the first call takes the whole snapshot. Later ones find the object changed
            // already and may merely add properties that nothing has been noted of.
            if (former == known.end()) former = known.emplace(path, Resting(object)).first;
            former->second.Add(object, ids);
        }
        // The last group still gets its snapshot, those further out don't: for them, what the
        // document of that group says isn't a change made here.
        if (above == last) return;
    }
}

bool LitEditedProducts::HasChanges(const CLitAssyGroup& group) const {
    const Product* const product = Find(group);
    return product && !product->ListChanged(group).empty();
}

bool LitEditedProducts::HasVisibilityOfProduct(CLitAssyGroup& group) const {
    const QString ident = group.GetIdent();
    bool isInProduct = false;
    for (const CLitAssyGroup* above = group.GetParent(); above; above = above->GetParent()) {
        // Only a group with a path makes this true, so inside a copy alone the answer is no. The
        // snapshots of copies are compared nevertheless.
        isInProduct |= !above->GetInstanceOfPath().isEmpty();
        const Product* const product = Find(*above);
        if (!product) continue;
        const auto former = product->m_former.find(ident.mid(above->GetIdent().size() + 1));
        if (former != product->m_former.end() && !former->second.HasVisibilityOf(group))
            return false;
    }
    return isInProduct;
}

QString LitEditedProducts::GetFormerName(const CLitAssyGroup& group) const {
    const QString ident = group.GetIdent();
    for (const CLitAssyGroup* above = group.GetParent(); above; above = above->GetParent()) {
        const Product* const product = Find(*above);
        if (!product) continue;
        const auto former = product->m_former.find(ident.mid(above->GetIdent().size() + 1));
        // The innermost product with a snapshot decides, even if the name is empty there.
        // Components are found by this name, so renaming an instance here doesn't make another
        // component of it.
        if (former != product->m_former.end()) return former->second.GetText(PART_NAME);
    }
    return GetText(group, PART_NAME);
}

void LitEditedProducts::CollectFileReferences(std::set<QString>& files) const {
    for (const auto& [group, product] : m_products) {
        // The key may point to a deleted group, so the handle has to be asked before the group
        // itself.
        if (!product->m_group->GetTarget() || group->GetInstanceOfPath().isEmpty()) continue;
        for (const auto& [path, changed] : product->ListChanged(*group))
            for (const CLitProperty* const value : changed.m_former->ListChanged(*changed.m_object))
                changed.m_object->CollectFileReference(files, value);
        // Values that still wait for their objects are saved again, so the files that they name
        // are needed as well.
        LitCollectFilesAlong(product->m_waiting.root(), files);
    }
}

void LitEditedProducts::Copy(const CLitAssyGroup& source, CLitAssyGroup& copy) {
    const Product* const product = Find(source);
    if (!product) return;
    Product& own = Need(copy);
    // The paths in the snapshots are relative to the group and fit the copy as they are. It isn't
    // noted that the user was told about the source, so the copy is news of its own.
    own.m_former = product->m_former;
    own.m_context = product->m_context;
    own.m_nodes = product->m_nodes;
    own.m_copy = product->m_copy;
    own.m_bCopyChanged = product->m_bCopyChanged;
    own.m_components = product->m_components;
    // Needs a document of its own, because ApplyTo() takes elements out as it finds their objects,
    // and they would then be missing for the source.
    own.m_waiting = platform::XmlDocument();
    for (const XmlElement& element : product->m_waiting.root())
        own.m_waiting.root().appendCopy(element);
}

// XML

void LitEditedProducts::WriteXml(const CLitAssyGroup& group, const XmlElement& element) const {
    // Writes the differences of the present objects first, then the elements still waiting, and at
    // last what is known of the nodes. It changes no records, so it can be repeated.
    const Product* const product = Find(group);
    if (!product) return;
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const XmlElement list = element.appendElement(LIST);
    const std::map<QString, Product::Changed> changes = product->ListChanged(group);
    std::unordered_map<const CLitAssyNode*, Common> common;
    if (!changes.empty())
        common = FindCommon(group, std::bind_front(&LitEditedProducts::GetFormerName, this));
    // Must come before the loop, where common[object] adds empty entries for objects without a
    // component. With nothing changed here, for instance because the product isn't loaded, the
    // list that was read is handed on.
    const QString components = common.empty() ? product->m_components : ListComponents(common);
    for (const auto& [path, changed] : changes) {
        const auto [object, former] = changed;
        const XmlElement entry = list.appendElement("CLitModifiable");
        entry.setAttribute("Ident", path);
        if (!former->HasVisibilityOf(*object)) {
            // Also an object that is hidden in its document alone says so.
            entry.setAttribute(VISIBILITY, "1");
            object->AsGroup()->WriteNeutralVisibility(entry);
        }
        if (const QStringList removed = former->ListRemoved(*object); !removed.isEmpty())
            entry.setAttribute(REMOVED, removed.join(u' '));
        const auto values = LitMake<CLitPropertySet>();
        for (CLitProperty* const value : former->ListChanged(*object)) {
            object->ResolveLinkProperty(value);
            values->SetProperty(value);
        }
        auto& [shared, component] = common[object];
        // What isn't among the changed values comes from the product itself, and further instances
        // need nothing from here for it.
        shared.removeIf(
            [&values](const QString& name) { return !values->FindPropertyByName(name); });
        if (!shared.isEmpty()) {
            entry.setAttribute(COMMON, shared.join(u' '));
            entry.setAttribute(COMPONENT, component);
        }
        values->WriteXml(entry);
        // Parts also get their former place, from which FindCopies() can tell in a copy whether
        // they have been moved.
        const auto rest = former->m_values.find(s_nPlace);
        const CLitAssyGroup* const part = object->AsGroup();
        if (rest != former->m_values.end() && part && !part->IsSpecialActor())
            LitWriteRestOfPart(entry, rest->second.m_value.get());
    }
    // Without this, saving while the product or one of its objects is away would lose the changes
    // made to it.
    for (const XmlElement& waiting : product->m_waiting.root())
        LitNameFilesAlong(list.appendCopy(waiting));
    if (std::ranges::any_of(list, &HasComponent)) list.setAttribute(COMPONENTS, components);
    // The list was made before it was known whether anything would go into it, and isn't left in
    // the document empty.
    if (!list.firstChild()) list.remove();
    if (const XmlElement nodes = product->m_nodes.documentElement()) element.appendCopy(nodes);
}

void LitEditedProducts::ReadXml(CLitAssyGroup& group, const XmlElement& element,
                                const CLitLoadContext& context) {
    const XmlElement list = element.child(LIST), nodes = element.child(NODES);
    // No product is made for a group that the document says nothing of.
    if (!list && !nodes) return;
    Product& product = Need(group);
    product.m_nodes.root().appendCopy(nodes);
    product.m_context = CopyMeaning(context);
    product.m_components = list.attribute(COMPONENTS);
    // Nothing is set yet, as the content of the group may still be missing. ApplyTo() does that
    // when it has been loaded.
    for (const XmlElement& changed : list)
        product.m_waiting.root().appendCopy(changed);
}

void LitEditedProducts::ApplyTo(CLitAssyGroup& loaded) {
    const CLitKAssyGroup* const owner = loaded.AsKGroup();
    const CLitVornic* const core = owner ? owner->GetVornic() : nullptr;
    if (!core) return;
    // Documents around that one may say something of its objects, too. While one of them is being
    // read, they wait for its end.
    for (CLitAssyGroup* above = &loaded; above && above->IsInstanceLoaded();
         above = above->GetParent()) {
        Product* const product = Find(*above);
        if (!product) continue;
        // Filled anew for each document on the way up, as each has its own waiting elements and
        // its own list of former components.
        std::map<const CLitAssyNode*, QStringList> common;
        std::unordered_map<const CLitAssyNode*, ComponentLevel> levels;
        std::set<QString> components;
        if (std::ranges::any_of(product->m_waiting.root(), &HasComponent))
            VisitComponents(loaded, std::bind_front(&LitEditedProducts::GetFormerName, this),
                            [&](const CLitKAssyGroup& node, const ComponentLevel& level) {
                                levels.emplace(&node, level);
                                components.insert(GetKind(level.first));
                            });
        const QStringList list = product->m_components.split(u'\t');
        const std::set<QString> former(list.begin(), list.end());
        // It may have been in another group when the document was saved.
        const auto findNamed = [&](const XmlElement& element) {
            // Looks everywhere below the group by the full identifier. There can be several hits,
            // as the bodies of one part may have the same name.
            std::vector<CLitModifiable*> named;
            core->GetObjGlobalServer()->CollectModifiables(
                above->GetIdent() + u'.' + element.attribute("Ident"), named);
            return named;
        };
        // Empty for objects that VisitComponents() has passed over, such as those inside a
        // numbered assembly.
        const auto getKind = [&levels](const CLitModifiable* object) {
            const auto level = levels.find(dynamic_cast<const CLitAssyNode*>(object));
            return level == levels.end() ? QString() : GetKind(level->second.first);
        };
        // Components that have a line in the parts list, and still are where it was given them.
        std::set<QString> listed;
        // Has to be complete before the next loop, which asks for the components of other
        // elements, too, and takes elements out.
        for (const XmlElement& element : product->m_waiting.root())
            if (const QString component = element.attribute(COMPONENT);
                components.contains(component) && !listed.contains(component) &&
                element.attribute(COMMON).split(u' ').contains(PART_NUMBER) &&
                std::ranges::count(findNamed(element), component, getKind) > 0)
                listed.insert(component);
        for (XmlElement element = product->m_waiting.root().firstChild(), next; element;
             element = next) {
            // Fetched first, because the element may be removed at the end of the pass.
            next = element.nextSibling();
            const std::vector<CLitModifiable*> named = findNamed(element);
            QStringList shared = element.attribute(COMMON).split(u' ', Qt::SkipEmptyParts);
            const QString component = element.attribute(COMPONENT);
            const auto isOther = [&](const CLitModifiable* object) {
                const QString kind = getKind(object);
                return !component.isEmpty() && !kind.isEmpty() && kind != component;
            };
            // What was renamed in CAD has its former name nowhere, and no line under the new one.
            const auto hasOtherLine = [&](const CLitModifiable* object) {
                // Say an element gives number 10 to component A, and B is there now. If A still
                // exists elsewhere, or B has a number from another element, then B has replaced A
                // and mustn't get the 10. If neither is so, A may just have been renamed to B, and
                // the number stays.
                return isOther(object) &&
                       (components.contains(component) || listed.contains(getKind(object)));
            };
            // The shared texts leave the element as well as the list, so they are neither set on
            // the object that is there now nor passed on to others. The other values in the
            // element are still applied.
            if (std::ranges::any_of(named, hasOtherLine))
                for (const QString& name : std::exchange(shared, {}))
                    element.child(name.toLatin1()).remove();
            // A part of several bodies is listed under its own name.
            auto* const first = named.size() > 1 ? dynamic_cast<CLitAssyNode*>(named[0]) : nullptr;
            if (const XmlElement name = element.child("Actor.Name");
                name && first && first->GetParent() != above) {
                // An element with nothing but the name, so that the visibility, removals and other
                // values of the bodies don't reach the part around them.
                const platform::XmlDocument ofPart;
                ofPart.root().appendElement(element.rawName()).appendCopy(name);
                Change(*first->GetParent(), ofPart.documentElement(), *above, product->m_context);
            }
            bool isFound = false;
            for (CLitModifiable* const modifiable : named) {
                auto* const object = dynamic_cast<CLitAssyNode*>(modifiable);
                if (!object) continue;
                isFound = true;
                Change(*object, element, *above, product->m_context);
                // It may have been replaced by a part that was elsewhere, too.
                const bool isReplaced = isOther(object) && former.contains(getKind(object));
                // If the list from the last save has the component that is here now, the object
                // isn't a renamed one, and its texts mustn't spread to the other instances of that
                // component.
                if (!shared.isEmpty() && !isReplaced) common[object] = shared;
            }
            // What has found no object goes on waiting, for a nested document that is loaded
            // later, or for the next save.
            if (isFound) element.remove();
        }
        // Only after the loop, when each element has set its values: the texts to be passed on are
        // read from the objects and not from the elements.
        if (!common.empty()) CompleteNewParts(common, loaded, *above);
    }
}

void LitEditedProducts::CompleteNewParts(const std::map<const CLitAssyNode*, QStringList>& common,
                                         const CLitAssyGroup& loaded, CLitAssyGroup& group) {
    const CLitKAssyGroup* const owner = group.AsKGroup();
    const LitUntrackedChange noKeys(owner->GetVornic()->GetKeyframer(), false);
    // By the former names, because the second pass renames nodes while it still finds out their
    // components. By the present names a renamed node would fall out of its component.
    const GetName getName = std::bind_front(&LitEditedProducts::GetFormerName, this);
    CommonTexts texts;
    // Only objects that the document gave the property to have a say here. If two of them differ,
    // the text is empty and nobody gets it: with 10 on one bolt and 11 on another, a third bolt
    // stays as it is.
    VisitComponents(loaded, getName, [&](const CLitKAssyGroup& node, const ComponentLevel& level) {
        if (const auto known = common.find(&node); known != common.end())
            for (const QStringView property : {PART_NUMBER, PART_NAME})
                if (known->second.contains(property))
                    texts.Add(level, property, GetText(node, property));
    });
    VisitComponents(loaded, getName, [&](CLitKAssyGroup& node, const ComponentLevel& level) {
        for (const QStringView property : {PART_NUMBER, PART_NAME}) {
            const QString text = texts.Find(level, property);
            if (text.isEmpty() || text == GetText(node, property)) continue;
            const std::int32_t id = CLitPropIDServer::Instance().GetID(property);
            // Before the value is set, and up to this group only, as in Change(): the text belongs
            // to the document that speaks of this group.
            KeepFormer(node, {id}, &group);
            const LitRef<CLitProperty> value = node.GetPropertyById(id);
            // The cast isn't checked, so both properties have to be strings that the visited nodes
            // have.
            static_cast<CLitPropString&>(*value).SetValue(text);
            SetAtRest(node, *value);
        }
    });
}

void LitEditedProducts::Change(CLitAssyNode& object, const XmlElement& element,
                               CLitAssyGroup& group, CLitLoadContext& context) {
    const CLitKAssyGroup* const owner = group.AsKGroup();
    CLitVornic* const core = owner ? owner->GetVornic() : nullptr;
    if (!core) return;
    CLitPropIDServer& ids = CLitPropIDServer::Instance();
    std::vector<std::int32_t> changed;
    for (const XmlElement& value : element)
        changed.push_back(ids.GetID(value.baseName()));
    // Must precede the rest of the method, which overwrites what the snapshot is to hold. The
    // properties in the element are named so that those without a value at rest are noted, too.
    KeepFormer(object, changed, &group);

    CLitAssyGroup* const node = object.AsGroup();
    if (node && element.hasAttribute(VISIBILITY)) node->ReadNeutralVisibility(element);
    for (const QString& name : element.attribute(REMOVED).split(u' ', Qt::SkipEmptyParts)) {
        // A property may be defined for the object alone and have a value at rest as well, so it
        // is taken out of both.
        object.RemoveMetaProperty(ids.GetID(name));
        if (object.GetNeutralSet()) object.GetNeutralSet()->RemoveProperty(ids.GetID(name));
    }
    // Properties that users have defined are added to the object before the values are read. Those
    // that it has already are left alone.
    const auto users = LitMake<CLitPropertySet>();
    if (CLitKPropertyManager* const definitions = core->GetPropertyManager())
        definitions->CollectObjectMetaProperties(element, *users);
    std::vector<CLitProperty*> values;
    users->GetProperties(values);
    for (CLitProperty* const value : values)
        if (!object.GetMetaProperties().contains(value->GetID())) object.AddMetaProperty(value);

    const LitRef<CLitPropertySet> set =
        object.ReadNeutralValues(element, {core->GetObjGlobalServer(), &object, &context});
    values.clear();
    if (set) set->GetProperties(values);
    const LitUntrackedChange noKeys(core->GetKeyframer(), false);
    for (CLitProperty* const value : values) {
        // The stored values belong to the place that their document had. If that was read in
        // elsewhere, they are moved along before they are set.
        if (const CLitKAssyGroup* const placed = object.AsKGroup();
            placed && context.m_place != sglIdentity<float>)
            placed->MoveStoredValue(*value, context.m_place);
        SetAtRest(object, *value);
    }
}

void LitEditedProducts::NameContent(CLitAssyGroup& group, CLitKAssyGroup& content) {
    platform::XmlDocument& known = Need(group).m_nodes;
    // A root for the time of the call, since both the search for former nodes and the writing
    // start from one. The content is taken off it at the end, and the caller can put it where it
    // belongs.
    const auto root = LitMake<CLitKAssyRoot>(content.GetVornic());
    root->AddChild(&content);
    platform::XmlDocument present;
    const XmlElement list = present.root().appendElement(NODES);
    if (const XmlElement former = known.documentElement()) {
        std::vector<CLitAssyNode*> nodes;
        content.CollectNodes(nodes);
        for (CLitAssyNode* const node : nodes)
            node->SetName(node->GetDisplayName());
        const LitFoundNodes found = FindFormerNodes(former, *root);
        // Starts with the identifiers that are known from before, so that a new node doesn't get
        // one that belongs to another.
        CLitIO::IdentifierTable used = found.ListIdentifiers();
        // Nodes that are recognized get their former identifier back, by which the stored changes
        // find them. A match that is marked as divided gets a new one, like a node that wasn't
        // there before.
        for (CLitAssyNode* const node : nodes)
            if (const auto same = found.m_nodes.find(node);
                same != found.m_nodes.end() && !same->second.m_bDivided)
                node->SetName(same->second.m_identifier);
            else
                CLitSceneManager::AssignIdents(node, false, used);
        list.appendCopy(found.NameGroups().documentElement());
    }
    WriteNodes(*root, list.appendElement("Server").appendElement("CLitAssyRoot"));
    // Comes last, as the former nodes are read from this document until then. The next call
    // compares with what is written here.
    known = present;
    root->RemoveChild(&content);
}

// Copies

void LitEditedProducts::WriteCopies(const XmlElement& section, CLitAssyGroup& root,
                                    bool embeds) const {
    const CLitKAssyGroup* const owner = root.AsKGroup();
    const CLitVornic* const core = owner ? owner->GetVornic() : nullptr;
    const CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    if (!io) return;
    const CLitScenarioManager* const scenarios = core->GetScenarioManager();
    const auto write = [&](const CLitKAssyGroup& group, const CopiedProduct& copy) {
        const XmlElement element = section.appendElement(COPY);
        element.setAttribute("Group", group.GetIdent());
        element.setAttribute("Way", copy.m_way);
        if (!copy.m_fullPath.isEmpty()) element.setAttribute("Path", copy.m_fullPath);
        element.setAttribute("FileIdent", copy.m_fileIdent);
        QStringList content(copy.m_content.begin(), copy.m_content.end());
        // The set has no fixed order. Sorted, the same content gives the same text at each save.
        content.sort();
        element.setAttribute("Content", content.join(u'#'));
        WriteXml(group, element);
        if (!scenarios) return;
        for (const auto& [path, names] : scenarios->ListTracksOfCopy(group)) {
            const XmlElement tracks = element.appendElement(TRACKS);
            tracks.setAttribute("Ident", path);
            tracks.setAttribute("Names", names.join(u' '));
        }
    };
    std::vector<CLitAssyNode*> nodes;
    root.CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (const CLitKAssyGroup* const group = node->AsKGroup(); group && IsCopy(*group))
            write(*group, *Find(*group)->m_copy);
    // With embedding, the groups that are still linked are described as copies, too, so that the
    // reader of the package can link them again. Those without a way to their product are left
    // out.
    if (!embeds) return;
    for (CLitKAssyGroup* const group : LitListLinkedDocuments(root))
        if (const CopiedProduct copy = MakeCopy(*group, *io); !copy.m_way.isEmpty())
            write(*group, copy);
}

LitEditedProducts::CopiedProduct LitEditedProducts::MakeCopy(CLitAssyGroup& group,
                                                             const CLitIOManager& io) const {
    // "parts\a" becomes the way "parts/a" without a full path. An absolute "D:/lib/a" is kept as
    // the full path, and the way to it from the document is worked out in addition.
    const QString reference = group.GetInstanceOfPath().replace(u'\\', u'/');
    const bool isRelative = CLitURI(reference).IsRelative();
    const QString file = group.GetAbsoluteInstanceOfPath();
    CopiedProduct copy{isRelative ? QDir::cleanPath(reference)
                                  : LitFindWayToProduct(io.GetDocumentPath(), reference),
                       isRelative ? QString() : reference,
                       IsExistingFile(file) ? LitReadFileIdent(file, io) : m_fileIdents.value(file),
                       {}};
    std::vector<CLitAssyNode*> nodes;
    group.CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (const CLitAssyGroup* const below = node->AsGroup())
            copy.m_content += below->GetInstanceContent();
    return copy;
}

// To be called while the group still has its path, because MakeCopy() reads the way, the file and
// the content from it. Without an IO manager the group is left as no copy of anything.
void LitEditedProducts::SetLost(CLitAssyGroup& group, const CLitIOManager* io) {
    Product& product = Need(group);
    product.m_copy.reset();
    if (io) product.m_copy = MakeCopy(group, *io);
}

void LitEditedProducts::ReadCopies(const XmlElement& section) {
    // The elements are kept until the groups exist and FindCopies() can look for them. Those of an
    // earlier reading are dropped.
    m_readCopies = std::make_unique<platform::XmlDocument>();
    for (const XmlElement& element : section.children(COPY))
        m_readCopies->root().appendCopy(element);
}

void LitEditedProducts::FindCopies(CLitAssyGroup& root, const QString& package) {
    // Taken out of the member, so a second call finds nothing and can't note the copies twice.
    const std::unique_ptr<platform::XmlDocument> read = std::move(m_readCopies);
    if (!read) return;
    for (const XmlElement& element : read->root()) {
        CLitAssyNode* const node = root.FindByPath(element.attribute("Group"));
        CLitKAssyGroup* const group = node ? node->AsKGroup() : nullptr;
        // A group that has a path is linked, and needs no record as a copy.
        if (!group || !group->GetInstanceOfPath().isEmpty()) continue;
        Product& product = Need(*group);
        const QStringList content = element.attribute("Content").split(u'#', Qt::SkipEmptyParts);
        product.m_copy = {element.attribute("Way"),
                          element.attribute("Path"),
                          element.attribute("FileIdent"),
                          {content.begin(), content.end()}};
        // Who was sent a package may never have had the product.
        product.m_bTold = !package.isEmpty() && !IsExistingFile(product.m_copy->GetPath(package));
        m_namesOfCopies += product.m_copy->m_content;
        product.m_nodes.root().appendCopy(element.child(NODES));
        product.m_components = element.child(LIST).attribute(COMPONENTS);
        for (const XmlElement& changed : element.child(LIST)) {
            const QString path = changed.attribute("Ident");
            // The objects in a copy have their changed values already, so nothing is set here, and
            // the snapshot is worked out backwards from the entry. Objects that are missing leave
            // their elements waiting.
            if (CLitAssyNode* const object = group->FindByPath(path))
                product.m_former.emplace(path, Resting(*object, changed));
            else
                product.m_waiting.root().appendCopy(changed);
        }
        CLitScenarioManager* const scenarios = group->GetVornic()->GetScenarioManager();
        if (!scenarios) continue;
        CLitScenarioManager::TracksOfProduct tracks;
        for (const XmlElement& object : element.children(TRACKS))
            tracks[object.attribute("Ident")] = object.attribute("Names").split(u' ');
        scenarios->NoteCopy(*group, tracks);
    }
}

void LitEditedProducts::SetCopyChanged(CLitAssyGroup& group, bool on) {
    if (Product* const product = Find(group)) product->m_bCopyChanged = on;
}

QString LitEditedProducts::GetProductOfChangedCopy(const CLitAssyGroup& group,
                                                   const QString& document) const {
    const Product* const product = Find(group);
    // Empty unless the group is a copy marked as changed, which is just when IsCopy() says no
    // because of that mark.
    if (!product || !product->m_copy || !product->m_bCopyChanged) return {};
    return product->m_copy->GetPath(document);
}

bool LitEditedProducts::IsCopy(const CLitAssyGroup& group) const {
    const Product* const product = Find(group);
    // LinkCopies() leaves m_copy in place. As soon as the group has a path, that decides, and the
    // group counts as linked.
    return product && product->m_copy && !product->m_bCopyChanged &&
           group.GetInstanceOfPath().isEmpty();
}

bool LitEditedProducts::HasBrought(const CLitAssyGroup& group, const QString& name) const {
    return IsCopy(group) ? Find(group)->m_copy->m_content.contains(name)
                         : group.GetInstanceContent().contains(name);
}

std::map<CLitAssyGroup*, QString> LitEditedProducts::FindProducts(const QString& document,
                                                                  const CLitIOManager& io) const {
    std::map<CLitAssyGroup*, QString> products;
    for (const auto& [address, product] : m_products) {
        // Through the handle, as the address in the map may be that of a deleted group.
        auto* const group = dynamic_cast<CLitAssyGroup*>(product->m_group->GetTarget());
        if (!group || !IsCopy(*group)) continue;
        const auto& [way, fullPath, ident, content] = *product->m_copy;
        // What was missing already when the package was made is still awaited.
        const bool isAwaited = !group->HasChildren();
        // The way from the document comes first, and emplace() keeps the first hit: with the
        // document in D:/job, the way "lib/a" and the full path E:/lib/a, the file in D:/job/lib
        // wins if both fit.
        for (const QString& path :
             {QDir::cleanPath(CLitIO::GetFolder(document) + u'/' + way), fullPath})
            // Another document may lie there.
            if (const QString place = CLitIO::FindPath(path);
                IsExistingFile(place) && (isAwaited || LitReadFileIdent(place, io) == ident))
                products.emplace(group, place);
        // Has no effect if a file was found. Otherwise the empty place tells LinkCopies() to link
        // the group although its product is still missing.
        if (isAwaited) products.emplace(group, QString());
    }
    return products;
}

void LitEditedProducts::LinkCopies(const QString& document, const CLitIOManager& io) {
    // The products are gathered in a map of their own first, since giving a group its path changes
    // what IsCopy() says of it.
    for (const auto& [group, place] : FindProducts(document, io)) {
        Product& product = *Find(*group);
        const CopiedProduct& copy = *product.m_copy;
        product.m_bTold = false;
        const QString& fullPath = place.isEmpty() ? copy.m_fullPath : place;
        // It may be away again at the next save.
        if (group->HasChildren()) SetFileIdent(place, copy.m_fileIdent);
        group->SetInstance(copy.m_fullPath.isEmpty() ? copy.m_way : fullPath, place, false,
                           group->HasChildren() || place.isEmpty());
        // From now on HasBrought() asks the group and no longer the copy, so the names have to
        // pass over to it.
        group->SetInstanceContent(copy.m_content);
    }
}

bool LitEditedProducts::IsNews(CLitAssyGroup& group) {
    // True for the first call only, until LinkCopies() resets the mark. FindCopies() sets it in
    // advance where the product is missing beside a package, and then even the first call gives
    // false.
    return !std::exchange(Need(group).m_bTold, true);
}
