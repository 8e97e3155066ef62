/*
 * Answers an add-in's questions about a CAD model from objects in memory, and cuts tessellated
 * faces into triangle strips. A document of the assembly type has a top component, whose features
 * hold further components; each of these refers to a document that supplies its bodies and to the
 * assembly whose exploded flag decides its place. Names and transforms are put together on request
 * by walking up the parents, while resolving and the test for exploding walk down. The pointers
 * handed out are not owned and last as long as the model's objects.
 */
#include "hosts/cad/Model.h"

#include <QFileInfo>

#include <meshoptimizer.h>

#include <algorithm>

using namespace platform::cad;

namespace {

template <class Interface, class Object>
std::vector<const Interface*> pointersTo(const std::vector<std::unique_ptr<Object>>& objects) {
    std::vector<const Interface*> pointers;
    for (const auto& object : objects)
        pointers.push_back(object.get());
    return pointers;
}

/// Applies `local` first.
Transform combine(const Transform& local, const Transform& outer) {
    // A transform is nine rotation numbers by rows, three of translation and a scale. Points count
    // as rows, multiplied from the left.
    const auto rotate = [&](const double* row, double* result) {
        for (int column = 0; column < 3; ++column)
            result[column] =
                row[0] * outer[column] + row[1] * outer[3 + column] + row[2] * outer[6 + column];
    };
    Transform result;
    // The fourth pass, at row 9, turns the local translation too; the next loop scales and shifts
    // it. With an unrotated outer of scale 2 and shift 5, a local x of 1 becomes 1 * 2 + 5 = 7.
    for (int row = 0; row < 12; row += 3)
        rotate(&local[row], &result[row]);
    for (int i = 9; i < 12; ++i)
        result[i] = result[i] * outer[12] + outer[i];
    result[12] = local[12] * outer[12];
    return result;
}

} // namespace

Transform translation(double x, double y, double z) {
    return {1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, z, 1};
}

// Vertices are written out per strip, so one that several strips use is repeated. Indices 0 1 2 3,
// restart, 4 5 6 give the lengths 4 and 3 and seven positions.
Strips makeStrips(const Tessellation& tessellation, std::size_t face) {
    const std::vector<Tessellation::Triangle>& triangles = tessellation.faces[face];
    Strips strips;
    if (triangles.empty()) return strips;
    const std::size_t count = 3 * triangles.size();
    const std::size_t vertexCount = tessellation.vertices.size();
    std::vector<std::uint32_t> ordered(count);
    std::vector<std::uint32_t> joined(meshopt_stripifyBound(count));
    meshopt_optimizeVertexCacheStrip(ordered.data(), triangles.front().data(), count, vertexCount);
    constexpr std::uint32_t restart = ~0u;
    // The buffer starts at the upper bound and shrinks to the count actually written.
    joined.resize(meshopt_stripify(joined.data(), ordered.data(), count, vertexCount, restart));
    strips.lengths.push_back(0);
    for (const std::uint32_t index : joined) {
        if (index == restart) {
            strips.lengths.push_back(0);
            continue;
        }
        ++strips.lengths.back();
        const auto& [position, normal] = tessellation.vertices[index];
        strips.positions.insert(strips.positions.end(), position.begin(), position.end());
        strips.normals.insert(strips.normals.end(), normal.begin(), normal.end());
    }
    return strips;
}

// Defined here, where ModelComponent is complete, as the unique_ptr to it needs for deletion.
ModelFeature::ModelFeature() = default;
ModelFeature::~ModelFeature() = default;

const Component* ModelFeature::component() const { return m_component.get(); }

std::optional<std::vector<const Face*>> ModelBody::faces() const {
    return pointersTo<Face>(m_faces);
}

std::optional<MassProperties> ModelBody::massProperties(double density) const {
    std::optional<MassProperties> properties = m_mass;
    // Only the mass depends on the density: 0.002 at a density of 1 gives 15.6 at 7800.
    if (properties) properties->mass *= density;
    return properties;
}

ModelComponent::ModelComponent(ModelDocument& assembly)
    : m_place(translation(0, 0, 0)), m_assembly(assembly), m_document(assembly) {}

// Takes the assembly from the parent, so a whole tree follows one exploded flag. The configuration
// name is copied now and doesn't follow later changes of the document.
ModelComponent::ModelComponent(ModelComponent& parent, ModelDocument& document)
    : m_configuration(document.m_configuration),
      m_assembly(parent.m_assembly),
      m_document(document),
      m_parent(&parent) {}

ModelComponent& ModelComponent::add(ModelDocument& document, const QString& name,
                                    const Transform& place) {
    auto feature = std::make_unique<ModelFeature>();
    // The constructor is private, which rules out make_unique.
    feature->m_component.reset(new ModelComponent(*this, document));
    ModelComponent& component = *feature->m_component;
    component.m_name = name;
    component.m_place = place;
    m_features.push_back(std::move(feature));
    return component;
}

void ModelComponent::resolve() {
    if (isLightweight()) m_state = Resolved;
    // Goes on below a component that isn't lightweight, as its children may be.
    for (const auto& feature : m_features)
        if (feature->m_component) feature->m_component->resolve();
}

bool ModelComponent::canExplode() const {
    return m_explodedPlace || std::ranges::any_of(m_features, [](const auto& feature) {
               return feature->m_component && feature->m_component->canExplode();
           });
}

QString ModelComponent::name() const {
    // The top component stays out of the path: its child gives "Sub-1", and a child of that
    // "Sub-1/Bracket-2".
    const bool isNested = m_parent && m_parent->m_parent;
    return isNested ? m_parent->name() + u'/' + m_name : m_name;
}

QString ModelComponent::modelPath() const { return m_document.path().value_or(QString()); }

const Document* ModelComponent::modelDocument() const {
    return isLightweight() ? nullptr : &m_document;
}

std::optional<Transform> ModelComponent::transform() const {
    const auto& place = m_assembly.isExploded() && m_explodedPlace ? m_explodedPlace : m_place;
    if (!place || !m_parent) return place;
    // Both places are relative to the parent, so the way up to the top is applied after them.
    const auto above = m_parent->transform();
    return above ? combine(*place, *above) : place;
}

std::vector<const Feature*> ModelComponent::features() const {
    return pointersTo<Feature>(m_features);
}

std::optional<std::vector<const Body*>> ModelComponent::bodies() const {
    return pointersTo<Body>(m_document.m_bodies);
}

std::optional<Material> ModelComponent::material() const {
    // Resolved components answer nothing here; their material is reached through modelDocument(),
    // which is null just while the component is lightweight.
    return isLightweight() ? m_document.m_material : std::nullopt;
}

std::optional<Material> ModelComponent::material(MaterialOption option, const QString&) const {
    return option == MaterialOption::Node ? m_material : material();
}

ModelDocument::ModelDocument(DocumentType type, const QString& path) : m_type(type), m_path(path) {
    if (type == DocumentType::Assembly) m_top = std::make_unique<ModelComponent>(*this);
}

// m_documents goes before m_top, as members are destroyed in reverse order, so a component's
// destructor must not touch its document.
ModelDocument::~ModelDocument() = default;

ModelDocument& ModelDocument::addDocument(DocumentType type, const QString& path) {
    return *m_documents.emplace_back(std::make_unique<ModelDocument>(type, path));
}

std::optional<QString> ModelDocument::title() const { return QFileInfo(m_path).fileName(); }

const Part* ModelDocument::asPart() const { return m_type == DocumentType::Part ? this : nullptr; }

Assembly* ModelDocument::asAssembly() { return m_type == DocumentType::Assembly ? this : nullptr; }

std::vector<const Feature*> ModelDocument::features() const {
    return m_top ? m_top->features() : std::vector<const Feature*>();
}

std::optional<Material> ModelDocument::material(MaterialOption, const QString&) const {
    return m_material;
}

std::vector<CustomProperty> ModelDocument::customProperties(const QString& configuration) const {
    const auto found = m_properties.find(configuration);
    if (found == m_properties.end()) return {};
    // Copies only the base part of each property; the results of formulas stay behind.
    return {found->second.begin(), found->second.end()};
}

const ModelProperty* ModelDocument::findProperty(const QString& configuration,
                                                 const QString& name) const {
    const auto found = m_properties.find(configuration);
    if (found == m_properties.end()) return nullptr;
    const auto property = std::ranges::find(found->second, name, &ModelProperty::name);
    // Points into the vector of the map, so it holds only until that vector changes.
    return property == found->second.end() ? nullptr : &*property;
}

std::optional<CustomPropertyValue> ModelDocument::customPropertyValue(const QString& configuration,
                                                                      const QString& name,
                                                                      bool evaluate) const {
    const ModelProperty* const property = findProperty(configuration, name);
    if (!property) return std::nullopt;
    return CustomPropertyValue{property->value,
                               evaluate ? property->result : property->storedResult};
}

QStringList ModelDocument::customPropertyNames(const QString& configuration) const {
    QStringList names;
    for (const CustomProperty& property : customProperties(configuration))
        names.append(property.name);
    return names;
}

std::optional<CustomProperty> ModelDocument::customProperty(const QString& configuration,
                                                            const QString& name) const {
    const ModelProperty* const property = findProperty(configuration, name);
    return property ? std::optional<CustomProperty>(*property) : std::nullopt;
}

std::optional<std::vector<const Body*>> ModelDocument::bodies(bool visibleOnly) const {
    std::vector<const Body*> bodies = pointersTo<Body>(m_bodies);
    std::erase_if(bodies, [&](const Body* body) { return visibleOnly && !body->isVisible(); });
    return bodies;
}

bool ModelDocument::showExploded(bool exploded) {
    // The answer is the state reached: asking for an explosion where no component has an exploded
    // place gives false.
    m_exploded = exploded && m_top && m_top->canExplode();
    return m_exploded;
}

void ModelDocument::resolveLightweight(bool) {
    if (m_top) m_top->resolve();
}
