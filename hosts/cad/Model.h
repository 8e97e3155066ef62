#pragma once

#include "platform/CadInterface.h"

#include <functional>
#include <map>
#include <memory>

// A CAD program's open documents, held in memory. Whoever reads or makes a model fills the members;
// the add-in sees the interfaces. An empty optional is a call that fails.

class ModelComponent;
class ModelDocument;

class ModelFeature : public platform::cad::Feature {
public:
    ModelFeature();
    ~ModelFeature() override;

    std::optional<platform::cad::Material> material() const override { return m_material; }
    const platform::cad::Component* component() const override;

    std::optional<platform::cad::Material> m_material;
    std::unique_ptr<ModelComponent> m_component;
};

class ModelFace : public platform::cad::Face {
public:
    std::optional<platform::cad::Strips> strips() const override { return m_strips; }
    std::optional<platform::cad::Material> material() const override { return m_material; }
    const platform::cad::Feature* feature() const override { return m_feature; }

    std::optional<platform::cad::Strips> m_strips;
    std::optional<platform::cad::Material> m_material;
    /// Not owned.
    const ModelFeature* m_feature = nullptr;
};

class ModelBody : public platform::cad::Body {
public:
    using Tessellate =
        std::function<std::optional<platform::cad::Tessellation>(double chord, double angle)>;

    std::int32_t kind() const override { return m_kind; }
    bool isVisible() const override { return m_visible; }
    QString name() const override { return m_name; }
    std::optional<platform::cad::Material> material() const override { return m_material; }
    std::optional<std::vector<const platform::cad::Face*>> faces() const override;
    std::optional<platform::cad::MassProperties> massProperties(double density) const override;
    std::optional<platform::cad::Tessellation> tessellate(double chord,
                                                          double angle) const override {
        return m_tessellate ? m_tessellate(chord, angle) : std::nullopt;
    }

    std::int32_t m_kind = Solid;
    bool m_visible = true;
    QString m_name;
    std::optional<platform::cad::Material> m_material;
    std::vector<std::unique_ptr<ModelFace>> m_faces;
    /// At a density of 1.
    std::optional<platform::cad::MassProperties> m_mass;
    /// A body without this has only what is drawn of it.
    Tessellate m_tessellate;
};

/// Its features stand for the components in it.
class ModelComponent : public platform::cad::Component {
public:
    /// The top component of an assembly.
    explicit ModelComponent(ModelDocument& assembly);

    /// `place` is relative to this component; the document stays with its owner.
    ModelComponent& add(ModelDocument& document, const QString& name,
                        const platform::cad::Transform& place);
    void resolve();
    /// Some component here or below has a place of its own in the exploded state.
    bool canExplode() const;

    std::optional<std::int32_t> state() const override { return m_state; }
    QString name() const override;
    QString commonName() const override { return m_commonName; }
    QString modelPath() const override;
    /// Null while the component is lightweight.
    const platform::cad::Document* modelDocument() const override;
    std::optional<bool> isInternal() const override { return m_internal; }
    const platform::cad::Component* parent() const override { return m_parent; }
    std::optional<platform::cad::Transform> transform() const override;
    std::int32_t visibility() const override { return m_hidden ? 0 : 1; }
    bool isHidden() const override { return m_hidden; }
    std::vector<const platform::cad::Feature*> features() const override;
    std::optional<std::vector<const platform::cad::Body*>> bodies() const override;
    std::optional<platform::cad::Material> material() const override;
    std::optional<platform::cad::Material> material(platform::cad::MaterialOption option,
                                                    const QString& configuration) const override;
    QString configurationName() const override { return m_configuration; }

    /// With the number of the instance: "Bracket-2".
    QString m_name;
    QString m_commonName;
    std::optional<std::int32_t> m_state = Resolved;
    std::optional<platform::cad::Transform> m_place;
    std::optional<platform::cad::Transform> m_explodedPlace;
    /// The colour that all of it shows.
    std::optional<platform::cad::Material> m_material;
    std::optional<bool> m_internal = false;
    bool m_hidden = false;
    QString m_configuration;

private:
    bool isLightweight() const { return m_state == Lightweight || m_state == FullyLightweight; }

    ModelDocument& m_assembly;
    ModelDocument& m_document;
    ModelComponent* m_parent = nullptr;
    std::vector<std::unique_ptr<ModelFeature>> m_features;

    ModelComponent(ModelComponent& parent, ModelDocument& document);
};

class ModelView : public platform::cad::View {
public:
    QWidget* window() const override { return m_window; }
    std::int32_t state() const override { return 1; }
    std::optional<platform::cad::Transform> orientation() const override { return m_orientation; }
    bool isPerspective() const override { return m_perspective; }

    /// Not owned; null in a program without windows.
    QWidget* m_window = nullptr;
    std::optional<platform::cad::Transform> m_orientation;
    bool m_perspective = false;
};

struct ModelProperty : platform::cad::CustomProperty {
    /// Of a formula: the result that was stored with the document, and the present one.
    QString storedResult;
    QString result;
};

/// A part with bodies, or an assembly with a tree of components.
class ModelDocument : public platform::cad::Document,
                      public platform::cad::Part,
                      public platform::cad::Assembly,
                      public platform::cad::Configuration {
public:
    ModelDocument(platform::cad::DocumentType type, const QString& path);
    ~ModelDocument() override;

    /// Of an assembly.
    ModelComponent& top() { return *m_top; }
    /// Makes a document that the assembly's components can show.
    ModelDocument& addDocument(platform::cad::DocumentType type, const QString& path);
    bool isExploded() const { return m_exploded; }

    platform::cad::DocumentType type() const override { return m_type; }
    std::optional<QString> title() const override;
    std::optional<QString> path() const override { return m_path; }
    const platform::cad::View* activeView() const override { return &m_view; }
    const platform::cad::Configuration* activeConfiguration() const override { return this; }
    const platform::cad::Part* asPart() const override;
    platform::cad::Assembly* asAssembly() override;
    std::vector<const platform::cad::Feature*> features() const override;
    std::optional<platform::cad::Material> material() const override { return m_material; }
    std::optional<platform::cad::Material> material(platform::cad::MaterialOption option,
                                                    const QString& configuration) const override;
    std::vector<platform::cad::CustomProperty>
    customProperties(const QString& configuration) const override;
    std::optional<platform::cad::CustomPropertyValue>
    customPropertyValue(const QString& configuration, const QString& name,
                        bool evaluate) const override;
    QStringList customPropertyNames(const QString& configuration) const override;
    std::optional<platform::cad::CustomProperty> customProperty(const QString& configuration,
                                                                const QString& name) const override;

    QString commonName() const override { return m_commonName; }
    std::optional<std::vector<const platform::cad::Body*>> bodies(bool visibleOnly) const override;
    std::optional<platform::cad::Box> box() const override { return m_box; }

    bool showExploded(bool exploded) override;
    void resolveLightweight(bool ask) override;
    void setResolveOption(std::int32_t) override {}
    void resolveLightweightByOption() override { resolveLightweight(false); }

    QString name() const override { return m_configuration; }
    const platform::cad::Component* rootComponent() const override { return m_top.get(); }

    std::vector<std::unique_ptr<ModelBody>> m_bodies;
    /// Of a part.
    QString m_commonName;
    /// Of a part; of an assembly, the colour that all of it shows.
    std::optional<platform::cad::Material> m_material;
    std::optional<platform::cad::Box> m_box;
    /// By configuration; those of the document have an empty name.
    std::map<QString, std::vector<ModelProperty>> m_properties;
    QString m_configuration = QStringLiteral("Default");
    ModelView m_view;

private:
    const ModelProperty* findProperty(const QString& configuration, const QString& name) const;

    const platform::cad::DocumentType m_type;
    const QString m_path;
    std::unique_ptr<ModelComponent> m_top;
    std::vector<std::unique_ptr<ModelDocument>> m_documents;
    bool m_exploded = false;
};

/// No rotation.
platform::cad::Transform translation(double x, double y, double z);

/// The triangles of one face as the program draws them.
platform::cad::Strips makeStrips(const platform::cad::Tessellation& tessellation, std::size_t face);
