/*
 * Builds a scene of parts, groups and a camera, runs commands on it and turns its state into lines
 * of text that can be compared. Push, Change, Undo and Redo all go through the command manager and
 * then ask for the scene root. Describe walks the objects in a fixed order and gathers their
 * values, places, looks and surfaces with the ToText and Describe functions. A test can keep the
 * lines of one moment and later hand them to ListDifferences, for instance to see whether an undo
 * brought everything back.
 */
#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Xml.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexEnv.h"
#include "sgl/texture/sglTexture2D.h"
#include "tests/engine/storage/DocumentFixture.h"

/// A small document to change by commands, and all that can be told of it as text.
namespace edited {

inline const CLitColor BLACK(0, 0, 0), BLUE(0, 0, 255);

template <class Property, class Value>
LitRef<CLitProperty> Make(QStringView name, const Value& value) {
    // Returned as the base type, so that values of different kinds fit into one list for Change.
    const auto property = LitMake<Property>(name);
    property->SetValue(value);
    return property;
}

/// Numbers and points, which may be found by calculation, are rounded.
inline QString ToText(const CLitProperty& property) {
    // Three decimals hide the noise in the last digits of a float that was calculated in another
    // way.
    if (const auto* const number = dynamic_cast<const CLitProp<float>*>(&property))
        return property.GetName() + ' ' + QString::number(number->GetValue(), 'f', 3);
    // The small shift keeps values just below zero from being written as -0.000: -0.00001 becomes
    // 0.00009 and reads 0.000.
    if (const auto* const point = dynamic_cast<const CLitPropVect*>(&property))
        return property.GetName() + QString::asprintf(" %.3f %.3f %.3f", point->GetValue().x + 1e-4,
                                                      point->GetValue().y + 1e-4,
                                                      point->GetValue().z + 1e-4);
    // The save flag is forced so that values which wouldn't be saved are described too. That
    // changes the property, hence the copy.
    const auto copy = LitClone(property);
    copy->SetSave(true);
    platform::XmlDocument document;
    // Gives WriteXml a root element to write into.
    document.parse(QByteArray("<Value/>"));
    copy->WriteXml(document.documentElement());
    // Line breaks and runs of spaces become single spaces, so that a value stays on one line of
    // the description.
    return document.toText().simplified();
}

inline QString ToText(const CLitFrame& frame) {
    QStringList numbers;
    // Adding 0.0f turns a negative zero into a plain one. Otherwise two equal matrices could
    // differ as text, one with 0 and the other with -0.
    for (int i = 0; i < 16; ++i)
        numbers << QString::number(frame.GetMatrix()[i] + 0.0f);
    return numbers.join(' ');
}

/// What the faces look like.
inline std::string DescribeLook(const CLitActor& part) {
    QStringList lines;
    for (const auto& face : part.GetDrawables()) {
        // The material is dereferenced unchecked, so each face of a described part must have one.
        // GiveFace sees to that for the faces it is called on.
        const CLitMaterial look(*FindMaterial(*face));
        // Counts rather than answering yes or no, so a transparency that was added twice shows as
        // 2.
        const auto has = [&](int type) {
            return std::ranges::count(GetStatelets(*face), type, &sglStatelet::getType);
        };
        lines << QString("%1 shine %2 glow %3 line %4 %5 transparent %6")
                     .arg(look.m_diffuse.ToText())
                     .arg(look.m_fShininess)
                     .arg(look.m_fEmission, 0, 'f', 3)
                     .arg(look.m_lineColor.GetColorRef())
                     .arg(look.m_fLineWidth)
                     .arg(has(sglStateletType::Transparency));
    }
    return lines.join("; ").toStdString();
}

/// What came with a drawable, and what lies on it.
inline QString DescribeSurface(const sglDrawable& face) {
    // A face without a line width of its own is described with width 0.
    const auto* const width = FindStatelet<sglLineWidth>(face);
    QString text = QString("width %1").arg(width ? width->getWidth() : 0);
    const sglMaterial& material = *FindMaterial(face);
    for (int i = 0; i < material.getTextureCount(); ++i) {
        const sglMaterial::TextureLayer& layer = material.textureLayers[i];
        text += QString(", layer %1 %2 %3 %4")
                    .arg(layer.name.c_str())
                    .arg(layer.mode)
                    .arg(layer.wrap)
                    .arg(layer.transparent);
    }
    // Takes the second coordinate of each unit, so at least two are needed; with those from
    // GiveLayer it reads "at 7 3". The cast to a reference throws if the drawable is no geoset.
    for (const sglTexCoordPtr& unit : geoset::GetTexCoords(dynamic_cast<const sglGeoSet&>(face)))
        text += QString(", at %1 %2").arg(unit.getTexCoord(1).x).arg(unit.getTexCoord(1).y);
    QStringList states;
    for (const auto& statelet : GetStatelets(face)) {
        const sglStatelet* state = statelet.get();
        QString name;
        // A statelet for a texture unit wraps the real one. It is unwrapped here so that the
        // checks below see the texture or the blending inside, with the unit kept in the name.
        if (const auto* const unit = dynamic_cast<const sglMultiTextureStatelet*>(state)) {
            name = QString("unit %1 ").arg(unit->getUnit());
            state = unit->getStatelet();
        }
        if (const auto* const picture = dynamic_cast<const sglTexture2D*>(state)) {
            // Both directions have to be fetched, but only the first is written.
            int s, t;
            picture->getWrapMode(s, t);
            states << name + QString("picture %1 wrap %2").arg(picture->getWidth()).arg(s);
        }
        if (const auto* const blending = dynamic_cast<const sglTexEnv*>(state))
            states << name + QString("blending %1").arg(blending->getMode());
        if (state->getType() == sglStateletType::FrontFace) states << "mirrored";
    }
    // Sorted because the order of the statelets on a face makes no difference to the description.
    states.sort();
    return text + ", " + states.join(", ");
}

/// A group with two bolts that share their geometry and a lamp whose faces all look different. In
/// it a turned and stretched arm, with a dummy and two signs that share textured geometry and
/// lines. The camera looks at them.
struct Document {
    // The order counts. The scene comes first, since the group is added to its root. Bolt and sign
    // get their faces before their instances are made, because an instance copies the geometry it
    // finds. The viewport comes before the camera, which is fetched from the viewport manager.
    Document() {
        m_core->GetSceneManager()->CreateScene();
        m_group = AddNode<CLitKAssyGroup>(*m_core->GetSceneManager()->GetAssyRoot(), "Group");
        m_bolt = AddPart(*m_core, *m_group, "Bolt", "Bolt", 0);
        GiveFace(*m_bolt->GetDrawables().front(), {200, 100, 0}, 40, 0.25f);
        m_twin = AddInstance(*m_bolt, "Twin");

        m_lamp = AddPart(*m_core, *m_group, "Lamp", "Lamp", 1);
        AddFace(*m_lamp, test::MakeTriangles({{0, 0, 2}, {1, 0, 2}, {0, 1, 2}}));
        GiveFace(*m_lamp->GetDrawables()[0], {50, 50, 50}, 20, 0);
        // An alpha of 100 is below 255, so GiveFace adds a transparency statelet and the
        // description of this face says "transparent 1".
        GiveFace(*m_lamp->GetDrawables()[1], {255, 255, 0, 100}, 90, 0.5f);

        m_arm = AddNode<CLitKAssyGroup>(*m_group, "Arm");
        // A turn together with a stretch along one axis shows up changes that would get lost under
        // a parent that only moves its children.
        m_arm->SetLocalFrame(MakeFrame({3, 2, 1}, 0.7f, 1.3f));
        m_dummy = AddNode<CLitDummy>(*m_arm, "Dummy");
        m_dummy->AddMetaProperty(Make<CLitPropString>(u"Meta.Use", "Grip"));
        MakeSign();
        m_otherSign = AddInstance(*m_sign, "OtherSign");

        TakeInEverything(*m_core);
        m_core->GetSceneManager()->UpdateScene();
        m_core->GetViewportManager()->AddViewport(m_viewport.get());
        m_camera = m_core->GetViewportManager()->GetCameraActor();
        m_camera->UpdateLocation();
    }
    // Runs before the members are released, so core and viewport are both still there.
    ~Document() { m_core->GetViewportManager()->RemoveViewport(m_viewport.get()); }

    // Turns about z by an angle in radians, then lengthens the x axis alone. With 0.7 and 1.3 the
    // first column becomes about (0.994, 0.837, 0), while the second keeps its length of 1.
    static CLitFrame MakeFrame(const sglVec3f& origin, float turn, float stretch) {
        sglMatrixf matrix = sglMatrixf::translation(origin) * MatrixFromAxisAngle({0, 0, 1}, turn);
        matrix.setColumn(0, matrix.column(0) * stretch);
        CLitFrame frame;
        frame.SetMatrix(matrix);
        return frame;
    }

    // The order settles which line of a description stands where, and ListDifferences compares by
    // position. The pointers are bare; the members own the objects.
    std::vector<CLitKAssyGroup*> ListObjects() const {
        return {m_group.get(), m_bolt.get(), m_twin.get(),      m_lamp.get(),  m_arm.get(),
                m_dummy.get(), m_sign.get(), m_otherSign.get(), m_camera.get()};
    }

    /// A new command of that class, which `fill` says what to do.
    template <class Command, class Fill>
    void Push(const Fill& fill) {
        // Chosen while compiling: a command that can be made from the core gets the core, others
        // get the viewport manager. A command that needs something else doesn't compile here and
        // goes to the other Push ready made, as in Change.
        const auto command = [this] {
            if constexpr (std::is_constructible_v<Command, CLitVornic*>)
                return LitMake<Command>(m_core.get());
            else
                return LitMake<Command>(m_core->GetViewportManager());
        }();
        // Filled before it is pushed, so that the command manager gets it complete.
        fill(*command);
        Push(command);
    }
    void Push(const LitRef<CLitCommand>& command) {
        m_core->GetCommandManager()->PushCommand(command);
        // The result isn't used. Undo and Redo end with the same call, so the scene is asked for
        // in the same way after each step, and a new way of changing the document should do
        // likewise.
        m_core->GetSceneManager()->GetSceneRoot();
    }
    /// In one step.
    void Change(const std::vector<CLitModifiable*>& objects,
                const std::vector<LitRef<CLitProperty>>& values) {
        // One command takes the values of all objects, so a single Undo takes them all back.
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        for (CLitModifiable* object : objects)
            for (const LitRef<CLitProperty>& value : values) {
                // Each object gets a copy of its own: two objects and three values make six. The
                // caller's values aren't marked as changed and can be used again.
                const auto copy = LitClone(*value);
                copy->SetChanged(true);
                command->GetMap().SetProperty(object, copy);
            }
        Push(command);
    }
    void Change(CLitModifiable& object, const LitRef<CLitProperty>& value) {
        Change({&object}, {value});
    }
    void Undo() {
        m_core->GetCommandManager()->Undo();
        m_core->GetSceneManager()->GetSceneRoot();
    }
    void Redo() {
        m_core->GetCommandManager()->Redo();
        m_core->GetSceneManager()->GetSceneRoot();
    }

    /// A line for everything that can be seen or asked of the objects.
    QStringList Describe() const {
        QStringList all;
        for (CLitKAssyGroup* object : ListObjects()) {
            QStringList lines = DescribeValues(*object) + DescribePlace(*object);
            // The camera is an actor too, but only its values and its place are described, not
            // faces or instances.
            if (CLitActor* const part = object->AsActor(); part && part != m_camera) {
                lines << "says " + part->GetToolTipText() << DescribeLook(*part).c_str()
                      << QString("one of %1").arg(part->GetGeometryInstances().size());
                for (const auto& face : part->GetDrawables())
                    lines << DescribeSurface(*face);
            }
            for (const QString& line : lines)
                all << object->GetName() + ": " + line;
        }
        return all;
    }
    /// Empty when all is as described.
    std::string ListDifferences(const QStringList& expected) const {
        // Compares line by line up to the longer list. Past the end, value() gives an empty
        // string, so a missing or additional line is reported as well. A line inserted in the
        // middle shifts the rest and makes the lines after it differ too.
        const QStringList lines = Describe();
        QString differences;
        for (qsizetype i = 0; i < std::max(lines.size(), expected.size()); ++i)
            if (lines.value(i) != expected.value(i))
                differences += lines.value(i) + " instead of " + expected.value(i) + '\n';
        return differences.toStdString();
    }

    // Declared first and therefore released last, after the references to the objects that were
    // made with it.
    LitRef<CLitVornic> m_core = MakeDocument();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    LitRef<CLitKAssyGroup> m_group, m_arm;
    LitRef<CLitDummy> m_dummy;
    LitRef<CLitActorMesh> m_bolt, m_twin, m_lamp, m_sign, m_otherSign;
    LitRef<CLitCameraActor> m_camera;

private:
    template <class Node>
    LitRef<Node> AddNode(CLitAssyGroup& parent, const QString& name) {
        const auto node = LitMake<Node>(m_core.get());
        node->SetName(name);
        node->SetDisplayName(name);
        parent.AddChild(node.get());
        return node;
    }
    LitRef<CLitActorMesh> AddInstance(CLitActor& part, const QString& name) {
        // The identifier is the name in lower case, Bolt giving bolt. It is set before the
        // geometry is copied and both geodes are registered. The cast is unchecked, so the geode
        // must already carry user data of that class.
        static_cast<CLitUserData*>(part.GetGeode()->getUserData())->m_strIdent =
            part.GetName().toLower().toStdString();
        const auto instance = AddPart(*m_core, *part.GetParent(), name, name, 0);
        // Replaces the geometry that AddPart gave the new part by a copy of the other part's
        // geode.
        instance->SetGeode(LitCopyGeode(*part.GetGeometryGeode()).get());
        m_core->GetObjGlobalServer()->RegisterGeode(part.GetGeometryGeode());
        m_core->GetObjGlobalServer()->RegisterGeode(instance->GetGeometryGeode());
        return instance;
    }
    static void AddFace(CLitActor& part, const sglRef<sglDrawable>& face) {
        part.GetGeometryGeode()->addGeometry(face.get());
        // Without collecting again, GetDrawables wouldn't list the new face, and the constructor
        // asks for it right after.
        part.CollectDrawables();
    }
    static void GiveFace(sglDrawable& face, const CLitColor& color, float shine, float emission) {
        CLitMaterial look(color);
        look.m_fShininess = shine;
        look.m_fEmission = emission;
        const auto material = sglMake<sglMaterial>();
        look.ApplyTo(*material);
        // Sets the list of statelets with a new material, so this comes before anything else is
        // put on the face: the transparency below, and the layers and line width in MakeSign.
        face.setStatelets(0, {material});
        if (color.m_nAlpha < 255) ReplaceStatelet(face, TransparencyStatelet());
    }
    static void GiveLayer(sglDrawable& face, int unit, const char* picture, int mode, int wrap) {
        // Writes into the material that is already on the face, so GiveFace must have run before.
        // Calling it again afterwards would lose the layers along with the old material.
        sglMaterial::TextureLayer& layer = FindMaterial(face)->textureLayers[unit];
        layer.name = CLitTextureManager::GetMapPath(picture).toStdString();
        layer.mapping = 2;
        layer.mode = mode;
        layer.wrap = wrap;
        // One argument sets both: a layer with wrap 1 is transparent as well, one with wrap 0 is
        // neither.
        layer.transparent = wrap;
        const sglTexCoordPtr places(test::MakeArray<sglVec2f>({{0, 0}, {7, 3}, {0, 3}}), SGL_FLOAT,
                                    2);
        // Fills the units up to this one with the same coordinates. The lines of the sign get unit
        // 0 and then unit 1, so the second call replaces a list of one by a list of two.
        face.setTexCoords(sglTexCoordList(std::size_t(unit) + 1, places));
    }
    void MakeSign() {
        m_sign = AddPart(*m_core, *m_arm, "Sign", "Sign", 3);
        AddFace(*m_sign, test::MakeStrips({{0, 1, 2}}));
        const auto lines = sglMake<sglLineStripSet>();
        lines->setNumPrimitives(1);
        lines->setVertices(test::MakeArray<sglVec3f>({{0, 0, 0}, {1, 1, 1}}));
        // One strip through both vertices.
        lines->setStripLengths(test::MakeArray<std::uint32_t>({2}));
        AddFace(*m_sign, lines);
        for (const auto& face : m_sign->GetDrawables())
            GiveFace(*face, {0, 200, 100}, 30, 0);
        GiveLayer(*m_sign->GetDrawables()[0], 0, "Satin.jpg", GL_DECAL, 1);
        GiveLayer(*m_sign->GetDrawables()[1], 0, "TexCheck.bmp", GL_BLEND, 0);
        GiveLayer(*m_sign->GetDrawables()[1], 1, "Satin.jpg", GL_MODULATE, 0);
        // Comes last, as GiveFace sets the statelets anew.
        ReplaceStatelet(*lines, LineWidthStatelet(5));
    }

    // Each with its value at rest and its keys.
    static QStringList DescribeValues(const CLitKAssyGroup& object) {
        QStringList lines;
        std::vector<CLitProperty*> values;
        // Held throughout the loop, because the list below has only bare pointers to the
        // properties.
        const LitRef<CLitPropertySet> set = object.CreatePropertySet();
        set->GetProperties(values);
        for (const CLitProperty* value : values) {
            // Until it is set it follows from a bound, which may be more or less tight.
            if (value->GetName() == u"Actor.PathCenter" &&
                !object.HasNeutralProperty(value->GetID()))
                continue;
            // Without a joint its settings say nothing.
            const bool idle = !object.IsLinked() && value->GetName().startsWith(u"KinematicLink.");
            // Only the value is left out for an idle joint; a value at rest and keys still follow.
            // For a float called X the whole line may read "X 0.500 at rest X 0.250 at 10 X
            // 1.000".
            QString line = idle ? value->GetName() : ToText(*value);
            if (const CLitProperty* const rest = object.GetNeutralProperty(value->GetID()))
                line += " at rest " + ToText(*rest);
            if (const CLitTrack* const track = object.GetTrack(value->GetID()))
                for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                    line += QString(" at %1 ").arg(time) + ToText(*key->GetValue());
            lines << line;
        }
        return lines;
    }
    QStringList DescribePlace(CLitKAssyGroup& object) const {
        QString joint = QString("linked %1 %2").arg(object.IsLinked()).arg(object.HasLinkedChild());
        const LitRef<CLitKineLink> link(object.GetKineLink());
        // Limits and freedoms are read only from a link that the manager lists, which also keeps
        // an absent link from being dereferenced. Each freedom adds a sign, plus for free and
        // minus for locked.
        if (m_core->GetKinematicManager()->GetLinks().contains(link)) {
            joint += link->m_bBoundariesActive ? " within limits " : " without limits ";
            for (const bool free : link->m_bFree)
                joint += free ? '+' : '-';
        }
        return {"stands at " + ToText(object.GetWorldFrame()), joint};
    }
};

} // namespace edited
