#pragma once

#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QTemporaryDir>

/// Curves and redlines in a window of 600 by 300 pixels, and a hand to work on them. The window
/// shows 4 by 2 units around the origin.
class MarkFixture : public ViewportFixture {
protected:
    static constexpr int UNIT = 150;
    using Real = CLitPropNumerical<float>;

    void SetUp() override {
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        ViewportFixture::SetUp();
        m_window.resize(4 * UNIT, 2 * UNIT);
        Show();
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize().height() == 2 * UNIT; }));
        LookFromFront();
    }

    static std::int32_t IdOf(QStringView key) { return CLitPropIDServer::Instance().GetID(key); }
    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }

    /// A black triangle between (0, 0), (1, 0) and (0, 1) at a height.
    LitRef<CLitActorMesh> AddPart(float z) { return AddPart({MakeTriangle(z, 0)}); }
    LitRef<CLitActorMesh> AddPart(const LitDrawableList& drawables) {
        const auto part = LitMake<CLitActorMesh>(m_core.get());
        part->CLitObject::SetName(QStringLiteral("Part%1").arg(++m_nMarks));
        part->SetGeode(MakeGeode(drawables).get());
        GetRoot().AddChild(part.get());
        LitActorList taken;
        GetScene().TakeIn({part.get()}, taken);
        return part;
    }

    /// With draggable anchors at the points, numbered from 0.
    template <class Mark, class Drawable = CLitDrawPolyline>
    LitRef<Mark> AddMark(const std::vector<sglVec3f>& points, CLitKAssyGroup* owner = nullptr,
                         CLitAssyGroup* parent = nullptr) {
        const auto mark = LitMake<Mark>(m_core.get());
        mark->CLitObject::SetName(QStringLiteral("Mark%1").arg(++m_nMarks));
        mark->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
        (parent ? parent : &GetRoot())->AddChild(mark.get());
        std::int32_t id = 0;
        for (const sglVec3f& point : points) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id++;
            anchor->m_bDraggable = true;
            anchor->SetOwner(owner);
            anchor->SetOrigin(point);
            mark->AddAnchor(anchor.get());
            mark->AddNeutralProperty(CLitPropAnchor::GetIDOf(anchor->m_nId));
        }
        if (owner) mark->FollowAnchorOwner(*owner);
        mark->UpdateFromAnchors();
        LitActorList taken;
        GetScene().TakeIn({mark.get()}, taken);
        return mark;
    }

    /// As the property grid does it.
    template <class Property, class Value>
    void Set(CLitModifiable& object, QStringView key, const Value& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(&object, property);
        GetHistory().PushCommand(command);
    }

    /// The keys that the object lists now, shown or not.
    static QStringList ListKeys(CLitModifiable& object) {
        CLitModifierList modifiers;
        object.GetModifiers(modifiers, false);
        QStringList keys;
        for (const auto& modifier : modifiers)
            keys << modifier->GetProperty()->GetName();
        return keys;
    }

    /// All saved values, as a document would hold them.
    static std::string Describe(const CLitModifiable& object) {
        platform::XmlDocument document;
        document.parse(QByteArray("<Values/>"));
        object.CreatePropertySet()->WriteXml(document.documentElement());
        return document.toText().toStdString();
    }

    QImage Photograph() {
        m_viewport->RedrawNow();
        return m_window.screen()->grabWindow(m_window.winId()).toImage();
    }
    static bool IsReddish(const QColor& color) { return color.red() > color.blue() + 80; }
    /// Around the reddish pixels.
    static QRect FindRed(const QImage& image) {
        QRect box;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (IsReddish(image.pixelColor(x, y))) box |= QRect(x, y, 1, 1);
        return box;
    }

    /// Saves the document and opens it as another one.
    LitRef<CLitVornic> Reopen() {
        const QString path = m_folder.filePath("marks.vrk");
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension(QString(), path, QString()));
        const auto other = LitMake<CLitVornic>();
        other->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        other->GetIOManager()->OpenModel(path);
        other->GetSceneManager()->UpdateScene();
        return other;
    }
    /// The window shows another document.
    void SwitchTo(const LitRef<CLitVornic>& other) {
        TearDown();
        m_former = std::exchange(m_core, other);
        m_window.m_viewport = m_viewport = LitMake<CLitViewport>();
        m_viewport->SetRenderWindow(&m_window);
        m_viewport->GetRenderer().m_switches.m_bCompassAllowed = false;
        ASSERT_TRUE(GetManager().AddViewport(m_viewport.get()));
        Show();
        m_viewport->OnSize(m_window.width(), m_window.height());
        LookFromFront();
    }
    template <class Mark>
    static Mark* FindTwin(CLitVornic& other, const Mark& mark) {
        return dynamic_cast<Mark*>(other.GetObjGlobalServer()->FindModifiable(mark.GetIdent()));
    }

    static QPoint Pixel(const sglVec3f& point) {
        return QPointF((2 + point.x) * UNIT, (1 - point.y) * UNIT).toPoint();
    }
    void MoveTo(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
        m_viewport->OnMouseMove({point, m_buttons, keys});
    }
    /// Presses and moves, with the button still down.
    void Pull(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers keys = {}) {
        m_viewport->RedrawNow();
        MoveTo(from + QPoint(1, 0), keys);
        MoveTo(from, keys);
        m_viewport->OnLButtonDown({from, m_buttons = Qt::LeftButton, keys});
        MoveTo((from + to) / 2, keys);
        MoveTo(to, keys);
    }
    void Release(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
        m_viewport->OnLButtonUp({point, m_buttons = Qt::NoButton, keys});
    }
    void Drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers keys = {}) {
        Pull(from, to, keys);
        Release(to, keys);
    }

    /// Escape leaves the mark as it was; the whole drag changes it, in one step that can be undone
    /// and redone.
    void ExpectUndoableDrag(CLitActor& mark, const QPoint& from, const QPoint& to,
                            Qt::KeyboardModifiers keys = {}) {
        const std::string before = Describe(mark);
        m_core->GetSelectionManager()->Select(&mark);
        Pull(from, to, keys);
        EXPECT_NE(Describe(mark), before) << "while it is dragged";
        m_viewport->OnKeyDown(Qt::Key_Escape);
        m_viewport->OnKeyUp(Qt::Key_Escape);
        Release(to, keys);
        EXPECT_EQ(Describe(mark), before) << "after Escape";

        m_core->GetSelectionManager()->Select(&mark);
        Drag(from, to, keys);
        const std::string after = Describe(mark);
        EXPECT_NE(after, before) << "after the drag";
        GetHistory().Undo();
        EXPECT_EQ(Describe(mark), before) << "after undo";
        GetHistory().Redo();
        EXPECT_EQ(Describe(mark), after) << "after redo";
    }

    const QTemporaryDir m_folder;

private:
    PointerPreferences m_preferences;
    LitRef<CLitVornic> m_former;
    Qt::MouseButtons m_buttons;
    int m_nMarks = 0;
};

inline testing::AssertionResult AreNear(const std::vector<sglVec3f>& found,
                                        const std::vector<sglVec3f>& expected,
                                        double tolerance = 1e-4) {
    if (std::ranges::equal(found, expected, [&](const sglVec3f& a, const sglVec3f& b) {
            return a.equals(b, tolerance);
        }))
        return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << testing::PrintToString(found) << " instead of " << testing::PrintToString(expected);
}
