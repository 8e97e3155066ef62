#include "engine/document/managers/LitEditedProducts.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitPlaceFromRest.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>

using platform::XmlElement;

namespace {

/// Properties that the object has at rest in its document, and not here.
constexpr char REMOVED[] = "Removed";
constexpr char VISIBILITY[] = "NeutralVisibility";
/// The object's number in the parts list is that of all parts like it, also of those to come.
constexpr char NUMBERS_ALL[] = "NumbersAll";

std::int32_t GetNumberId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.BomId");
    return s_nId;
}

/// The instances of a part have one geometry, those of an assembly consist of the same parts.
class EqualParts {
public:
    explicit EqualParts(const CLitAssyGroup& product) { AddParts(product, true); }

    /// The first time; later none.
    std::vector<CLitKAssyGroup*> TakeLike(const CLitAssyNode& node) {
        return std::exchange(m_kinds[m_kindOf[&node]].m_parts, {});
    }
    bool HaveNumberOf(const CLitKAssyGroup& part) {
        return !part.GetBomId().isEmpty() && m_kinds[m_kindOf[&part]].m_bOneNumber;
    }

private:
    struct Kind {
        std::vector<CLitKAssyGroup*> m_parts;
        bool m_bOneNumber = true;
    };

    /// Returns what they are.
    QString AddParts(const CLitAssyGroup& group, bool isCounted) {
        QString shapes;
        for (CLitAssyNode& child : group.GetChildren())
            if (CLitKAssyGroup* const part = child.AsKGroup(); part && !part->IsSpecialActor())
                shapes += QString::number(Add(*part, isCounted)) + u',';
        return shapes;
    }
    std::size_t Add(CLitKAssyGroup& part, bool isCounted) {
        const bool isNumbered = !part.GetBomId().isEmpty();
        // What lies in a numbered assembly is on the line of that.
        QString shape = AddParts(part, isCounted && !isNumbered);
        if (const CLitActor* const actor = part.AsActor())
            shape += actor->GetGeode() ? actor->GetGeometryId() : actor->GetExternalReference();
        if (shape.isEmpty()) shape = part.GetIdent();
        const std::size_t number = m_shapes.try_emplace(shape, m_shapes.size()).first->second;
        m_kindOf[&part] = number;
        if (!isCounted && !isNumbered) return number;
        Kind& kind = m_kinds[number];
        kind.m_parts.push_back(&part);
        kind.m_bOneNumber &= part.GetBomId() == kind.m_parts.front()->GetBomId();
        return number;
    }

    std::unordered_map<QString, std::size_t> m_shapes;
    std::unordered_map<const CLitAssyNode*, std::size_t> m_kindOf;
    std::unordered_map<std::size_t, Kind> m_kinds;
};

/// Of what is read into another document, all that says what the values mean there.
CLitLoadContext CopyMeaning(const CLitLoadContext& context) {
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

    void Add(CLitAssyNode& object, const std::vector<std::int32_t>& ids) {
        for (const std::int32_t id : ids)
            if (!m_values.contains(id) && !object.HasNeutralProperty(id) && !object.GetTrack(id))
                if (const LitRef<CLitProperty> value = object.GetPropertyById(id))
                    m_values.emplace(id, Value{value, false});
    }

    bool HasVisibilityOf(CLitAssyNode& object) const {
        const CLitAssyGroup* const group = object.AsGroup();
        return !group || (group->GetVisibilityState() == m_nVisibility &&
                          group->IsVisibilityAlone() == m_bVisibilityAlone);
    }

    std::vector<CLitProperty*> ListChanged(const CLitAssyNode& object) const {
        std::vector<CLitProperty*> values;
        if (const CLitPropertySet* const rest = object.GetNeutralSet()) rest->GetProperties(values);
        std::erase_if(values, [this](CLitProperty* value) {
            const auto former = m_values.find(value->GetNameID());
            return former != m_values.end() &&
                   (former->second.m_value == value ||
                    LitObjectState::HaveSameValue(*former->second.m_value, *value));
        });
        return values;
    }

    QStringList ListRemoved(const CLitAssyNode& object) const {
        QStringList names;
        for (const auto& [id, former] : m_values)
            if (former.m_bIsStored && !object.HasNeutralProperty(id))
                names << CLitPropIDServer::Instance().GetString(id);
        return names;
    }

    bool IsPresent(CLitAssyNode& object) const {
        return HasVisibilityOf(object) && ListChanged(object).empty() &&
               ListRemoved(object).isEmpty();
    }

    struct Value {
        LitRef<CLitProperty> m_value;
        /// Objects have no value at rest where nobody has ever set one.
        bool m_bIsStored;
    };
    std::int32_t m_nVisibility = 0;
    bool m_bVisibilityAlone = false;
    std::map<std::int32_t, Value> m_values;
};

struct LitEditedProducts::Product {
    struct Changed {
        CLitAssyNode* m_object;
        const Resting* m_former;
    };
    /// By their names, so that the same document gives the same file.
    std::map<QString, Changed> ListChanged(const CLitAssyGroup& group) const {
        std::map<QString, Changed> objects;
        for (const auto& [path, former] : m_former)
            if (CLitAssyNode* const object = group.FindByPath(path);
                object && !former.IsPresent(*object))
                objects.emplace(path, Changed{object, &former});
        return objects;
    }

    /// Without a target the group is gone, and another one may be in its place.
    LitRef<CLitHandle> m_group;
    std::unordered_map<QString, Resting> m_former;
    /// Elements of objects that aren't there.
    platform::XmlDocument m_waiting;
    CLitLoadContext m_context;
    bool m_bTold = false;
};

LitEditedProducts::LitEditedProducts() = default;

LitEditedProducts::~LitEditedProducts() = default;

LitEditedProducts::Product* LitEditedProducts::Find(const CLitAssyGroup& group) const {
    const auto known = m_products.find(&group);
    return known != m_products.end() && known->second->m_group->GetTarget() ? known->second.get()
                                                                            : nullptr;
}

LitEditedProducts::Product& LitEditedProducts::Need(CLitAssyGroup& group) {
    if (Product* const known = Find(group)) return *known;
    auto product = std::make_unique<Product>();
    product->m_group = LitMake<CLitHandle>(&group);
    return *(m_products[&group] = std::move(product));
}

void LitEditedProducts::KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids) {
    KeepFormer(object, ids, nullptr);
}

void LitEditedProducts::KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids,
                                   const CLitAssyGroup* last) {
    const QString ident = object.GetIdent();
    for (CLitAssyGroup* above = object.GetParent(); above; above = above->GetParent()) {
        if (!above->GetInstanceOfPath().isEmpty()) {
            auto& known = Need(*above).m_former;
            const QString path = ident.mid(above->GetIdent().size() + 1);
            auto former = known.find(path);
            if (former == known.end()) former = known.emplace(path, Resting(object)).first;
            former->second.Add(object, ids);
        }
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
        isInProduct |= !above->GetInstanceOfPath().isEmpty();
        const Product* const product = Find(*above);
        if (!product) continue;
        const auto former = product->m_former.find(ident.mid(above->GetIdent().size() + 1));
        if (former != product->m_former.end() && !former->second.HasVisibilityOf(group))
            return false;
    }
    return isInProduct;
}

void LitEditedProducts::CollectFileReferences(std::set<QString>& files) const {
    for (const auto& [group, product] : m_products) {
        if (!product->m_group->GetTarget() || group->GetInstanceOfPath().isEmpty()) continue;
        for (const auto& [path, changed] : product->ListChanged(*group))
            for (const CLitProperty* const value : changed.m_former->ListChanged(*changed.m_object))
                changed.m_object->CollectFileReference(files, value);
        LitCollectFilesAlong(product->m_waiting.root(), files);
    }
}

void LitEditedProducts::Copy(const CLitAssyGroup& source, CLitAssyGroup& copy) {
    const Product* const product = Find(source);
    if (!product) return;
    Product& own = Need(copy);
    own.m_former = product->m_former;
    own.m_context = product->m_context;
    own.m_waiting = platform::XmlDocument();
    for (const XmlElement& element : product->m_waiting.root())
        own.m_waiting.root().appendCopy(element);
}

// XML

void LitEditedProducts::WriteXml(const CLitAssyGroup& group, const XmlElement& element) const {
    const Product* const product = Find(group);
    if (!product) return;
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const XmlElement list = element.appendElement(LIST);
    std::optional<EqualParts> parts;
    for (const auto& [path, changed] : product->ListChanged(group)) {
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
        if (const CLitKAssyGroup* const part = object->AsKGroup();
            part && values->FindProperty(GetNumberId())) {
            if (!parts) parts.emplace(group);
            if (parts->HaveNumberOf(*part)) entry.setAttribute(NUMBERS_ALL, "1");
        }
        values->WriteXml(entry);
        if (const auto rest = former->m_values.find(s_nPlace); rest != former->m_values.end())
            LitWriteRest(entry, *object, rest->second.m_value.get());
    }
    for (const XmlElement& waiting : product->m_waiting.root())
        LitNameFilesAlong(list.appendCopy(waiting));
    if (!list.firstChild()) list.remove();
}

void LitEditedProducts::ReadXml(CLitAssyGroup& group, const XmlElement& element,
                                const CLitLoadContext& context) {
    const XmlElement list = element.child(LIST);
    if (!list) return;
    Product& product = Need(group);
    product.m_context = CopyMeaning(context);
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
        std::vector<CLitAssyNode*> numbered;
        for (XmlElement element = product->m_waiting.root().firstChild(), next; element;
             element = next) {
            next = element.nextSibling();
            // It may have been in another group when the document was saved.
            auto* const object =
                dynamic_cast<CLitAssyNode*>(core->GetObjGlobalServer()->FindModifiable(
                    above->GetIdent() + u'.' + element.attribute("Ident")));
            if (!object) continue;
            Change(*object, element, *above, product->m_context);
            if (element.hasAttribute(NUMBERS_ALL)) numbered.push_back(object);
            element.remove();
        }
        if (!numbered.empty()) NumberNewParts(numbered, *above);
    }
}

void LitEditedProducts::NumberNewParts(const std::vector<CLitAssyNode*>& numbered,
                                       CLitAssyGroup& group) {
    const CLitKAssyGroup* const owner = group.AsKGroup();
    if (!owner || !owner->GetVornic()) return;
    const LitUntrackedChange noKeys(owner->GetVornic()->GetKeyframer(), false);
    EqualParts parts(group);
    for (const CLitAssyNode* const object : numbered) {
        const CLitProperty* const number = object->GetNeutralProperty(GetNumberId());
        if (!number) continue;
        for (CLitKAssyGroup* const part : parts.TakeLike(*object)) {
            if (!part->GetBomId().isEmpty()) continue;
            KeepFormer(*part, {GetNumberId()}, &group);
            part->SetNeutralValue(LitClone(*number).get());
            part->ResetToNeutral(GetNumberId());
        }
    }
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
    KeepFormer(object, changed, &group);

    CLitAssyGroup* const node = object.AsGroup();
    if (node && element.hasAttribute(VISIBILITY)) node->ReadNeutralVisibility(element);
    for (const QString& name : element.attribute(REMOVED).split(u' ', Qt::SkipEmptyParts)) {
        object.RemoveMetaProperty(ids.GetID(name));
        if (object.GetNeutralSet()) object.GetNeutralSet()->RemoveProperty(ids.GetID(name));
    }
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
        if (const CLitKAssyGroup* const placed = object.AsKGroup();
            placed && context.m_place != sglIdentity<float>)
            placed->MoveStoredValue(*value, context.m_place);
        object.SetNeutralValue(value);
        // The animation shows its own.
        if (!object.GetTrack(value->GetNameID())) object.ResetToNeutral(value->GetNameID());
    }
}

bool LitEditedProducts::IsNews(CLitAssyGroup& group) {
    return !std::exchange(Need(group).m_bTold, true);
}
