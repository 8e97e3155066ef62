/*
 * Gives tests a scene of flat parts and a made-up mouse for a viewport. AddPart builds a part,
 * hangs it into the tree and announces it to the scene, Pixel turns scene units into window
 * pixels, and the mouse methods send events straight to the viewport. Clicks and drags go through
 * Press and Release, which keep m_buttons in step, so that a move carries the button that is down.
 */
#pragma once

#include "engine/commands/history/LitCommandManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/engine/viewport/ViewportFixture.h"

/// Flat parts in a window that shows 4 by 2 units, 50 pixels each, and a hand to work on them.
class SelectingFixture : public ViewportFixture {
protected:
    using Objects = std::set<CLitModifiable*>;

    CLitKSelectionManager& GetSelections() { return *m_core->GetSelectionManager(); }
    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }
    Objects GetSelected() {
        const CLitSelection::ObjectList list = GetSelections().GetSelection()->GetList();
        return {list.begin(), list.end()};
    }

    /// A red rectangle that faces the viewer.
    static sglRef<sglTriangleSet> MakeRectangle(const QRectF& rectangle, float z = 0) {
        const auto corner = [z](const QPointF& p) {
            return sglVec3f{float(p.x()), float(p.y()), z};
        };
        // QRectF calls its smallest y the top, which is the lower edge here, where y points up. So
        // a, b, c, d run counterclockwise for the viewer, and so do the triangles abc and acd.
        const sglVec3f a = corner(rectangle.topLeft()), b = corner(rectangle.topRight()),
                       c = corner(rectangle.bottomRight()), d = corner(rectangle.bottomLeft());
        const auto set = MakeLitTriangle();
        set->setNumPrimitives(2);
        set->setVertices(MakeArray<sglVec3f>({a, b, c, a, c, d}));
        return set;
    }
    template <class Part = PlainPart>
    LitRef<Part> AddPart(const LitDrawableList& drawables, CLitAssyGroup* parent = nullptr) {
        const auto part = LitMake<Part>(m_core.get());
        part->SetName(QStringLiteral("Part%1").arg(++m_nAdded));
        part->SetGeode(MakeGeode(drawables, qPrintable(part->GetName())).get());
        (parent ? parent : &GetRoot())->AddChild(part.get());
        GetScene().AddActor(part.get());
        // Sent by hand, after the part has its name, geometry and parent, so that observers meet a
        // complete part.
        GetScene().Send(&CLitIObsSceneManager::OnActorsAdded, &GetScene(),
                        LitActorList{part.get()});
        return part;
    }
    /// 0.4 units a side, around a point.
    template <class Part = PlainPart>
    LitRef<Part> AddPlate(float x, float y, float z = 0, CLitAssyGroup* parent = nullptr) {
        return AddPart<Part>({MakeRectangle({x - 0.2, y - 0.2, 0.4, 0.4}, z)}, parent);
    }
    LitRef<CLitKAssyGroup> AddGroup(const QString& name, CLitAssyGroup* parent = nullptr) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        (parent ? parent : &GetRoot())->AddChild(group.get());
        return group;
    }

    static QPoint Pixel(double x, double y) {
        // y is turned over, as it grows downwards in the window: 0.1 up is 5 pixels less.
        return QPointF(WIDTH / 2 + 50 * x, HEIGHT / 2 - 50 * y).toPoint();
    }
    void MoveTo(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
        m_viewport->OnMouseMove({point, m_buttons, keys});
    }
    void Press(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
        MoveTo(point, keys);
        // The move before still carries the former buttons; m_buttons changes only as the press
        // itself is sent.
        m_viewport->OnLButtonDown({point, m_buttons = Qt::LeftButton, keys});
    }
    void Release(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
        MoveTo(point, keys);
        m_viewport->OnLButtonUp({point, m_buttons = Qt::NoButton, keys});
    }
    void Drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers keys = {}) {
        Press(from, keys);
        // The stop halfway gives a drag two moves with the button down; a click passes here too,
        // with all points equal.
        MoveTo((from + to) / 2, keys);
        Release(to, keys);
    }
    void Click(const QPoint& point, Qt::KeyboardModifiers keys = {}) { Drag(point, point, keys); }
    void Type(int key) {
        m_viewport->OnKeyDown(key);
        m_viewport->OnKeyUp(key);
    }

private:
    // Built after the base fixture and destroyed before it, so the former preferences are back
    // when the base cleans up.
    const PointerPreferences m_preferences;
    Qt::MouseButtons m_buttons;
    int m_nAdded = 0;
};

/// An annotation that the mouse drags by itself.
struct PlainNote : PlainPart {
    using PlainPart::PlainPart;
    std::uint32_t GetKinds() const override { return LIT_KIND_ANNOTATION; }
    bool IsMouseDraggable() const override { return true; }
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override {
        PlainPart::OnMouseDown(viewport, point);
        return true;
    }
};
