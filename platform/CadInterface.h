#pragma once

// The object model of a CAD program, as an add-in sees it. The program implements the classes; the
// add-in gets them when it is connected. Lengths are in metres. A call that fails returns null or
// an empty optional. Objects returned by pointer belong to the program and stay valid until their
// document is edited or closed; showing or leaving the exploded state keeps them.

#include "platform/Automation.h"

#include <QString>

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class QWidget;

namespace platform::cad {

class Assembly;
class Body;
class Component;
class Configuration;
class Document;
class Face;
class Feature;
class Part;
class View;

enum class DocumentType : std::int32_t { None = 0, Part = 1, Assembly = 2 };

/// Elements 0 to 8 are the rows of the rotation, for points as row vectors; 9 to 11 the
/// translation; 12 the scale.
using Transform = std::array<double, 13>;

/// Minimum x, y, z, then maximum x, y, z.
using Box = std::array<double, 6>;

/// All values from 0 to 1. Negative ones mean that the object has no colour of its own.
struct Material {
    double red = 1;
    double green = 1;
    double blue = 1;
    double ambient = 1;
    double diffuse = 1;
    double specular = 1;
    double shininess = 1;
    /// 0 is opaque.
    double transparency = 0;
    double emission = 1;
};

/// What the material of a configuration applies to.
enum class MaterialOption : std::int32_t {
    /// The colour that a component or assembly shows as a whole.
    Node = 1,
    /// The colour of the part in a lightweight component.
    Part = 2,
};

struct CustomProperty {
    enum Type : std::int32_t { Number = 3, YesOrNo = 11, Text = 30, Date = 64 };

    QString name;
    /// One of Type, or another value for a text.
    std::int32_t type = Text;
    QString value;
};

struct CustomPropertyValue {
    /// The value as typed, which may be a formula.
    QString value;
    /// The formula's result.
    QString resolved;
};

/// Triangle strips that the program draws. Positions and normals are x, y, z for each vertex.
struct Strips {
    std::vector<std::uint32_t> lengths;
    std::vector<float> positions;
    std::vector<float> normals;
};

struct Tessellation {
    struct Vertex {
        std::array<double, 3> position;
        std::array<double, 3> normal;
    };
    using Triangle = std::array<std::uint32_t, 3>;

    std::vector<Vertex> vertices;
    /// Indices of vertices, for each face of the body in the order of Body::faces.
    std::vector<std::vector<Triangle>> faces;
};

struct MassProperties {
    std::array<double, 3> centre;
    double volume = 0;
    double area = 0;
    double mass = 0;
};

class Face {
public:
    virtual ~Face() = default;

    virtual std::optional<Strips> strips() const = 0;
    virtual std::optional<Material> material() const = 0;
    /// The feature that made this face.
    virtual const Feature* feature() const = 0;
};

/// Components that show the same part share its bodies.
class Body {
public:
    /// Bodies of other kinds, such as wires, have higher values.
    enum Kind : std::int32_t { Solid = 0, Sheet = 1 };

    virtual ~Body() = default;

    virtual std::int32_t kind() const = 0;
    virtual bool isVisible() const = 0;
    virtual QString name() const = 0;
    virtual std::optional<Material> material() const = 0;
    virtual std::optional<std::vector<const Face*>> faces() const = 0;
    virtual std::optional<MassProperties> massProperties(double density) const = 0;
    /// Triangles within the chord tolerance (metres) and the angle tolerance (radians).
    virtual std::optional<Tessellation> tessellate(double chord, double angle) const = 0;
};

class Feature {
public:
    virtual ~Feature() = default;

    virtual std::optional<Material> material() const = 0;
    /// The component that this feature places; null when it is of another sort.
    virtual const Component* component() const = 0;
};

/// An instance of a document in an assembly.
class Component {
public:
    enum State : std::int32_t {
        Suppressed = 0,
        /// The program has loaded only what it draws: the component itself has bodies and colours.
        Lightweight = 1,
        Resolved = 2,
        /// Lightweight, and so is all below it.
        FullyLightweight = 4,
    };

    virtual ~Component() = default;

    virtual std::optional<std::int32_t> state() const = 0;
    /// With the names of the assemblies around it and the instance's number: "Sub-1/Bracket-2".
    virtual QString name() const = 0;
    /// Without those assemblies; there may be a slash in it, as in "Bolt 1/4-20-1".
    QString ownName() const {
        const QString whole = name(), above = parent() ? parent()->name() + u'/' : QString();
        return whole.startsWith(above) ? whole.mid(above.size()) : whole;
    }
    /// Of the part or assembly that it is an instance of, where instances have names of their own.
    /// Else it is empty: they are called after that.
    virtual QString commonName() const = 0;
    virtual QString modelPath() const = 0;
    virtual const Document* modelDocument() const = 0;
    /// True for a component without a file and an instance number of its own. Revision 16 or later.
    virtual std::optional<bool> isInternal() const = 0;
    /// Null for the top assembly.
    virtual const Component* parent() const = 0;
    /// Relative to the top assembly.
    virtual std::optional<Transform> transform() const = 0;
    /// 1 when it is shown.
    virtual std::int32_t visibility() const = 0;
    virtual bool isHidden() const = 0;
    /// In the order of the tree; those that place components are its children.
    virtual std::vector<const Feature*> features() const = 0;
    virtual std::optional<std::vector<const Body*>> bodies() const = 0;
    virtual std::optional<Material> material() const = 0;
    /// An empty configuration means the present one.
    virtual std::optional<Material> material(MaterialOption option,
                                             const QString& configuration) const = 0;
    virtual QString configurationName() const = 0;
};

class Configuration {
public:
    virtual ~Configuration() = default;

    virtual QString name() const = 0;
    virtual const Component* rootComponent() const = 0;
};

/// A window on a document.
class View {
public:
    virtual ~View() = default;

    /// The owner of dialogs; null when the program runs without windows.
    virtual QWidget* window() const = 0;
    /// 1 when the window fills the program's frame.
    virtual std::int32_t state() const = 0;
    /// From the view's axes to those of the model.
    virtual std::optional<Transform> orientation() const = 0;
    virtual bool isPerspective() const = 0;
};

class Document {
public:
    virtual ~Document() = default;

    virtual DocumentType type() const = 0;
    virtual std::optional<QString> title() const = 0;
    virtual std::optional<QString> path() const = 0;
    virtual const View* activeView() const = 0;
    virtual const Configuration* activeConfiguration() const = 0;
    /// Null unless it is a part.
    virtual const Part* asPart() const = 0;
    /// Null unless it is an assembly.
    virtual Assembly* asAssembly() = 0;
    virtual std::vector<const Feature*> features() const = 0;
    virtual std::optional<Material> material() const = 0;
    /// An empty configuration means the present one.
    virtual std::optional<Material> material(MaterialOption option,
                                             const QString& configuration) const = 0;

    /// The custom properties of a configuration, or with an empty name those of the document
    /// itself. Revision 15 or later.
    virtual std::vector<CustomProperty> customProperties(const QString& configuration) const = 0;
    /// With `evaluate` a formula is computed now, else the stored result is returned. Revision 15
    /// or later.
    virtual std::optional<CustomPropertyValue>
    customPropertyValue(const QString& configuration, const QString& name, bool evaluate) const = 0;
    /// The same for all revisions, one property at a time.
    virtual QStringList customPropertyNames(const QString& configuration) const = 0;
    virtual std::optional<CustomProperty> customProperty(const QString& configuration,
                                                         const QString& name) const = 0;
};

class Part {
public:
    virtual ~Part() = default;

    /// After which an only body is called; empty where bodies have names of their own.
    virtual QString commonName() const = 0;
    virtual std::optional<std::vector<const Body*>> bodies(bool visibleOnly) const = 0;
    virtual std::optional<Box> box() const = 0;
};

class Assembly {
public:
    virtual ~Assembly() = default;

    virtual std::optional<Box> box() const = 0;
    /// Moves the components apart, or back. Returns whether an exploded state is shown now.
    virtual bool showExploded(bool exploded) = 0;

    /// Loads all lightweight components, in programs where Application::resolvesAtOnce is true.
    virtual void resolveLightweight(bool ask) = 0;
    /// The same in other programs, which first want the document's resolve option set.
    virtual void setResolveOption(std::int32_t option) = 0;
    virtual void resolveLightweightByOption() = 0;
};

class StatusBar {
public:
    virtual ~StatusBar() = default;
    virtual void setText(const QString& text) = 0;
};

/// Callbacks are names of members of the add-in that setCallbackTarget has named.
struct SaveAsType {
    /// Called with the path when the user saves with this type.
    QString callback;
    QString description;
    /// Without a dot.
    QString extension;
};

struct MenuItem {
    /// The caption, "@" and the title of the menu that receives the item.
    QString text;
    std::int32_t position = 0;
    QString callback;
    /// Returns 1 when the item can be chosen; asked before the menu is shown.
    QString enableMethod;
    QString hint;
};

class Application {
public:
    virtual ~Application() = default;

    /// Begins with the major revision: "18.0.0".
    virtual QString revision() const = 0;
    virtual QString programFolder() const = 0;
    /// Null when no document is open.
    virtual Document* activeDocument() = 0;
    virtual StatusBar* statusBar() = 0;
    /// Which of the two ways of loading lightweight components this program has.
    virtual std::optional<bool> resolvesAtOnce() const = 0;
    virtual EventSource& events() = 0;

    /// The cookie that an add-in got when it was connected names it in these calls.
    virtual void setCallbackTarget(std::int32_t cookie, Dispatch* target) = 0;
    virtual void addSaveAsType(std::int32_t cookie, DocumentType type, const SaveAsType& saved) = 0;
    virtual void removeSaveAsType(std::int32_t cookie, DocumentType type,
                                  const SaveAsType& saved) = 0;
    /// A menu appears while a document of that type is active.
    virtual void addMenu(DocumentType type, const QString& title, std::int32_t position) = 0;
    virtual void addMenuItem(std::int32_t cookie, DocumentType type, const MenuItem& item) = 0;
    virtual void removeMenu(DocumentType type, const QString& title) = 0;
};

/// What the program expects of an add-in besides its Dispatch interface.
class AddIn {
public:
    virtual ~AddIn() = default;

    /// The application outlives the connection.
    virtual Status connect(Application& application, std::int32_t cookie, bool& connected) = 0;
    virtual Status disconnect(bool& disconnected) = 0;
};

} // namespace platform::cad
