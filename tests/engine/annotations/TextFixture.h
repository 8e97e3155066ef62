/*
 * Builds a document with plates and annotation texts, shows it in a small window and measures what
 * is drawn there. AddMesh and AddText fill the scene of m_core, Set and Change alter its objects,
 * and Look, FindInk and GetBox tell where a text ends up in the window. The saving helpers end in
 * ShowDocument, which replaces both m_core and m_viewport. Objects that a test got before that
 * call belong to the former document, so they have to be looked up again.
 */
#pragma once

#include "engine/annotations/callouts/LitCallout.h"
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "tests/engine/interaction/SelectingFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

/// Texts on red plates, in a window that shows 3 by 2 units, 200 pixels each.
class TextFixture : public SelectingFixture {
protected:
    static constexpr QSize SIZE{600, 400};

    // The document exists before SetUp runs, so m_core is already set when the window is shown.
    TextFixture() { m_core = MakeDocument(); }
    void SetUp() override {
        SelectingFixture::SetUp();
        m_window.resize(SIZE);
        Show();
    }

    LitRef<CLitActorMesh> AddMesh(const QString& name, float x, float y,
                                  CLitAssyGroup* parent = nullptr) {
        const auto part = AddPlate<CLitActorMesh>(x, y, 0, parent);
        m_core->GetObjGlobalServer()->RegisterGeode(part->GetGeometryGeode());
        part->SetDisplayName(name);
        part->CaptureNeutralSet();
        return part;
    }

    static void AddTextAnchor(CLitText& text, std::int32_t id, CLitActor* part,
                              const sglVec3f& point) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id;
        anchor->m_bDraggable = true;
        anchor->SetOwner(part);
        anchor->SetOrigin(point);
        text.AddAnchor(anchor.get());
        text.UpdateFromAnchors();
    }

    /// Blue on white, with a straight leader to the point of the part.
    template <class Text = CLitText>
    LitRef<Text> AddText(const QString& string, CLitActor* part, const sglVec3f& point,
                         const sglVec3f& offset = {0.4f, 0.4f, 0}) {
        using Label = std::conditional_t<std::is_base_of_v<CLitTextMultiplePoints, Text>,
                                         CLitDrawTextToCofG, CLitDrawText>;
        // The label follows the class of the text: CLitTextMultiplePoints and what derives from it
        // get a CLitDrawTextToCofG, other texts a CLitDrawText.
        const auto label = sglMake<Label>();
        // FindInk relies on this pair of colours, so change them only together with its limits.
        label->SetTextColor({0, 0, 255});
        label->SetBkColor({255, 255, 255});
        label->m_nAttachKind = LIT_ATTACH_SIMPLE;
        const auto text = LitMake<Text>(m_core.get());
        text->SetName(QStringLiteral("Text%1").arg(++m_nTexts));
        text->SetGeode(MakeAnnotationGeode(label.get()).get());
        GetRoot().AddChild(text.get());
        AddTextAnchor(*text, LIT_ANCHOR_TARGET, part, point);
        text->SetString(string);
        text->SetPosition(offset);
        LitActorList taken;
        GetScene().TakeIn({text.get()}, taken);
        return text;
    }

    // Applies the value through the object's modifier and pushes no command, unlike Change.
    // Property must be the class that the modifier really holds, as the cast to a reference throws
    // otherwise.
    template <class Property, class Value>
    static void Set(CLitModifiable& object, QStringView key, const Value& value) {
        const LitRef<CLitIModifier> modifier = object.FindModifier(IdOf(key), true);
        ASSERT_TRUE(modifier);
        auto& property = dynamic_cast<Property&>(*modifier->GetProperty());
        property.SetValue(value);
        modifier->Apply(&property);
    }
    /// As the property grid does it.
    template <class Property, class Value>
    void Change(CLitModifiable& object, QStringView key, const Value& value) {
        // The new value travels in a property of its own; the object gets it when the history
        // takes the command, so a test can undo it.
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(&object, property);
        GetHistory().PushCommand(command);
    }

    /// Goes on with the document as it comes back from a file.
    void SaveAndReopen() {
        LitActorList actors;
        GetScene().GetAllActors(actors);
        // Makes the present values the ones at rest, which are what the file gets.
        for (CLitActor* const actor : actors)
            actor->CaptureNeutralSet();
        SaveAtRestAndReopen();
    }
    /// The same with the values at rest that the objects have.
    void SaveAtRestAndReopen() {
        // Each save of a test goes to this same path and replaces the one before.
        const QString path = m_folder.filePath("texts.vrk");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        ShowDocument(path);
    }

    /// In place of the former one.
    void ShowDocument(const QString& path) {
        // The old viewport is shut down while its document is still held by m_core.
        m_viewport->OnDestroy();
        m_core = OpenDocument(path);
        ASSERT_EQ(ErrorsOf(*m_core), "");
        // The window and the fixture must share the new viewport, or events and pictures would go
        // to different ones.
        m_viewport = m_window.m_viewport = LitMake<CLitViewport>();
        m_viewport->GetRenderer().m_switches.m_bCompassAllowed = false;
        m_viewport->SetRenderWindow(&m_window);
        ASSERT_TRUE(GetManager().AddViewport(m_viewport.get()));
        // The window keeps its size here, so the new viewport is told it by hand.
        m_viewport->OnSize(SIZE.width(), SIZE.height());
        LookFromFront();
        m_viewport->OnPaint();
    }

    /// The window after a new frame.
    QImage Look() {
        m_viewport->RedrawNow();
        return m_window.screen()->grabWindow(m_window.winId()).toImage();
    }
    /// A few pixels differ after reopening: a file has fewer digits than a number.
    static int CountDifferences(const QImage& a, const QImage& b) {
        // Goes by the size of a, so b must be at least as large.
        int count = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                count += a.pixel(x, y) != b.pixel(x, y);
        return count;
    }
    /// Around the pixels of glyphs.
    static QRect FindInk(const QImage& picture) {
        // Pure blue has red 0 and counts; the white plate has red 255 and the red parts lack blue,
        // so neither does. A blend of blue and white counts while it is less than half white.
        // Without ink the result is a null rectangle.
        QRect ink;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if (const QRgb c = picture.pixel(x, y); qBlue(c) > 240 && qRed(c) < 128)
                    ink |= QRect(x, y, 1, 1);
        return ink;
    }
    // In window pixels; empty when the text has no layout in this viewport.
    QRectF GetBox(const CLitText& text) {
        const auto layout = text.GetDrawText()->LayOutInWindow(m_viewport.get());
        return layout ? layout->ToWindow(layout->GetBox()) : QRectF();
    }
    QPointF Project(const sglVec3f& point) {
        const sglVec2f seen = LitViewProjection::Of(m_viewport.get())->Project(point);
        return {seen.x, seen.y};
    }
    QPoint Seen(const CLitAnchor* anchor) {
        return Project(anchor->GetWorldFrame().GetOrigin()).toPoint();
    }

private:
    QTemporaryDir m_folder;
    // Goes on counting after a document is reopened, so new names don't repeat those of texts that
    // were saved.
    int m_nTexts = 0;
};
