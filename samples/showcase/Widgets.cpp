/*
 * Adds the flat parts of the sample: note, title, images, labels, drawings, a magnetic line and a
 * hidden image area. A painted JPEG and an SVG are written into the folder first, and the panels
 * then refer to them by path, so the folder has to exist. AddWidget creates and registers a
 * widget, AddPanel also gives it a rectangle, and Frame gives it a border. The neutral state of
 * the overlays is captured at the very end, when their properties are set.
 */
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/paper/magnets/LitActorMagnetLine.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/paper/panels/LitVectorImage3D.h"
#include "engine/paper/text/Lit2dWidgetText.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/SafeFile.h"
#include "samples/sample/Values.h"
#include "samples/showcase/Showcase.h"
#include "sgl/nodes/sglGeode.h"

#include <QImage>
#include <QPainter>

namespace {

/// The block from above.
QString PaintTopView(const QString& folder) {
    QImage image(480, 320, QImage::Format_RGB888);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(40, 46, 56), 4));
    painter.setBrush(QColor(184, 189, 199));
    // Three pixels to the millimetre: the block of 120 by 80 becomes 360 by 240, and the bore
    // radius of 15 becomes 45 around the centre of the image.
    painter.drawRoundedRect(60, 40, 360, 240, 12, 12);
    painter.setBrush(QColor(204, 166, 77));
    painter.drawEllipse(QPoint(240, 160), 45, 45);
    // Painting must be finished before the image is saved; without this call the painter would
    // stay active until the function returns.
    painter.end();
    const QString path = folder + QStringLiteral("/TopView.jpg");
    // Without a format name Qt goes by the suffix, here JPEG; 95 is the quality out of 100.
    image.save(path, nullptr, 95);
    return path;
}

/// The block cut through its bore, in millimetres.
QString DrawSection(const QString& folder) {
    const QString path = folder + QStringLiteral("/Section.svg");
    // One unit is a millimetre and y points down. The two halves are 45 wide with the bore of 30
    // between them, 120 in all. The block reaches from y 15 to 55, its height of 40, and the pin
    // from 5 to 55, which is 50.
    platform::saveFile(path, R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 75">
<g stroke="#282e38" stroke-width="0.8">
<path d="M0 15h45v40h-45z M75 15h45v40h-45z" fill="#b8bdc7"/>
<path d="M45 55v-47q0-3 3-3h24q3 0 3 3v47z" fill="#cca64d"/>
<path d="M60 0v60" fill="none" stroke-width="0.4" stroke-dasharray="4 2"/></g>
<text x="60" y="72" font-size="9" text-anchor="middle" fill="#282e38">Section A-A</text>
</svg>)svg");
    return path;
}

template <class Widget, class Drawable>
LitRef<Widget> AddWidget(CLitVornic& core, const QString& name) {
    const auto widget = LitMake<Widget>(&core);
    widget->CLitObject::SetName(QString(name).remove(u' '));
    widget->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
    // The widget is placed under the root and named before TakeIn gets it, so the scene manager
    // takes in a finished node.
    core.GetSceneManager()->GetAssyRoot()->AddChild(widget.get());
    SetValue<CLitPropString>(*widget, u"Actor.Name", name);
    LitActorList taken;
    core.GetSceneManager()->TakeIn({widget.get()}, taken);
    return widget;
}

/// The rectangle is in the panel's units.
template <class Panel, class Drawable>
LitRef<Panel> AddPanel(CLitVornic& core, const QString& name, const QRectF& rect) {
    const auto panel = AddWidget<Panel, Drawable>(core, name);
    panel->SetPixelRect(rect, nullptr);
    return panel;
}

void Frame(CLit2dWidgetPanel& panel) {
    SetValue<CLitProp<bool>>(panel, u"ActorCurve.Border", true);
    SetValue<CLitPropColor>(panel, u"ActorCurve.Border.Color", CLitColor(60, 66, 76));
    // The cast gives null for a drawable of another class, and such a panel gets just the border.
    // The shadow's numbers are meant for a panel in millimetres, hence the check of the units.
    if (auto* const drawable = dynamic_cast<CLitDraw2dWidgetPaperSpace*>(panel.GetDrawable2d());
        drawable && panel.GetUnits() == LitWidgetUnits::LIT_MILLIMETRES) {
        drawable->m_bShadow = true;
        drawable->m_shadow = {12, 110, 1.5f, 45};
    }
}

template <class Label>
void AddPanelLabel(CLitVornic& core, CLit2dWidgetPanel& panel, const QString& text,
                   const sglVec3f& offset) {
    const auto label = AddWidget<Label, CLitDrawText2d>(core, text + QStringLiteral(" label"));
    // The anchor gets its id, owner and origin before the label takes it, so the label is tied to
    // the panel from the start.
    const auto anchor = LitMake<CLitAnchor2D>();
    anchor->m_nId = LIT_ANCHOR_TARGET;
    anchor->m_bDraggable = true;
    anchor->SetOwner(&panel);
    anchor->SetOrigin({0.5f, 0.5f, 0});
    label->AddAnchor(anchor.get());
    label->SetString(text);
    label->SetTextPosition(offset);
    SetValue<CLitPropColor>(*label, u"Actor.Color", CLitColor(255, 255, 255));
    SetValue<CLitPropEnum>(*label, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_SIMPLE));
}

/// A drawing on the sheet, the same as a billboard, and a plate on the front of the block.
void AddIllustrations(CLitVornic& core, const QString& drawing, const QString& picture) {
    // 48 by 30 has the same ratio as the drawing's view box of 120 by 75, namely 1.6.
    const auto section =
        AddPanel<CLitVectorImage, CLitDrawVectorImage>(core, "Section", {240, 126, 48, 30});
    SetValue<CLitPropPath>(*section, u"VectorImage.Filepath", drawing);
    Frame(*section);

    const auto sign = AddWidget<CLitVectorImage3D, CLitDrawVectorImage3D>(core, "Section sign");
    // The axes x and z make the sign stand upright. Its origin is at z 62, which is 22 above the
    // top of the block.
    sign->SetLocalFrame(CLitFrame({-40, 25, Showcase::HEIGHT + 22}, {1, 0, 0}, {0, 0, 1}));
    sign->SetBillboardMode(LIT_BILLBOARD_XYZ);
    sign->OnPanelWidthChanged(36);
    SetValue<CLitPropPath>(*sign, u"VectorImage.Filepath", drawing);
    sign->OnLineScaleChanged(1);
    // The same border as in Frame, which takes a CLit2dWidgetPanel; a change of colour has to be
    // made in both places.
    SetValue<CLitProp<bool>>(*sign, u"ActorCurve.Border", true);
    SetValue<CLitPropColor>(*sign, u"ActorCurve.Border.Color", CLitColor(60, 66, 76));
    // Follows the last change to the sign, so that the neutral state includes the drawing, the
    // width and the border.
    sign->CaptureNeutralSet();

    const auto plate = AddWidget<CLitPanel, CLitDrawPanel>(core, "Name plate");
    // The front face is at y -40. The plate stands 0.3 before it, at -40.3, because two faces in
    // the same plane would flicker through each other.
    plate->SetLocalFrame(CLitFrame({-52, -Showcase::DEPTH / 2 - 0.3f, 6}, {1, 0, 0}, {0, 0, 1}));
    SetValue<CLitPropPath>(*plate, u"Texture.Map.Path", picture);
    plate->OnPanelWidthChanged(24);
    plate->OnFillModeChanged(LIT_FILL_NO_DEFORMATION);
    plate->CaptureNeutralSet();
}

} // namespace

void AddWidgets(CLitVornic& core, const Showcase& showcase, const QString& folder) {
    const auto note = AddPanel<CLit2dWidgetTextPaperSpace, CLitDraw2dWidgetTextPaperSpace>(
        core, "Assembly note", {8, 176, 50, 14});
    note->SetText("Grease the bore before fitting the pin.\nTighten to 24 Nm.");
    SetValue<CLitPropColor>(*note, u"Actor.Color", CLitColor(255, 236, 170));
    SetValue<CLitProp<bool>>(*note, u"Actor.Gradient", true);
    SetValue<CLitPropEnum>(*note, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_LINE));
    SetValue<CLitPropEnum>(*note, u"ActorCurve.Extremity.End", std::uint32_t(LIT_END_MEDIUM_ARROW));
    // The arrow ends at (60, -20, 10), a point on the side face of the block and away from the
    // bore.
    note->SetTarget(showcase.m_block.get(), {Showcase::LENGTH / 2, -Showcase::DEPTH / 4, 10});
    Frame(*note);

    const auto title =
        AddPanel<CLit2dWidgetText, CLitDraw2dWidgetText>(core, "Title", {35, 2, 30, 8});
    title->SetText("Bearing block");
    SetValue<CLitPropEnum>(*title, u"Text.Alignment", std::uint32_t(LIT_LINES_CENTER));
    // Opacity 0 leaves the letters without a background.
    SetValue<CLitPropUChar>(*title, u"ActorArrow.Bg.Opacity", std::uint8_t(0));

    // Painted once; the three image panels and the name plate all refer to this file.
    const QString picture = PaintTopView(folder);
    const auto topView = AddPanel<CLit2dWidgetImagePaperSpace, CLitDraw2dWidgetImagePaperSpace>(
        core, "Top view", {240, 166, 48, 32});
    const auto badge =
        AddPanel<CLit2dWidgetImage, CLitDraw2dWidgetImage>(core, "Badge", {2, 3, 12, 10});
    const auto detail =
        AddPanel<CLit2dWidgetImageFromDigger, CLitDraw2dWidgetImage>(core, "Detail", {2, 40, 9, 8});
    // The list holds plain pointers, which stay valid because the references above live to the end
    // of the function. The picture's ratio is 480 / 320 = 1.5, which the top view's 48 by 32
    // matches exactly.
    for (CLit2dWidgetPanel* image :
         std::initializer_list<CLit2dWidgetPanel*>{&*topView, &*badge, &*detail}) {
        SetValue<CLitPropPath>(*image, u"Texture.Map.Path", picture);
        SetValue<CLitProp<bool>>(*image, u"Widget.KeepAspectRatio", true);
        Frame(*image);
    }
    GetPicture(*badge)->SetShape(LIT_SHAPE_ELLIPSE);
    AddPanelLabel<CLitText2dPaperSpace>(core, *topView, "Pin", {8, -22, 0});
    AddPanelLabel<CLitText2d>(core, *badge, "Bore", {30, 70, 0});

    AddIllustrations(core, DrawSection(folder), picture);

    const auto guide = AddWidget<CLitActorMagnetLine, CLitDrawMagnetLine>(core, "Magnetic line");
    // The line runs at half the height of the note, 176 + 14 / 2 = 183. It goes from the note's
    // left edge at 8 to the right edge of the top view and the section, 240 + 48 = 288.
    guide->SetPointA({8, 183, 0});
    guide->SetPointB({288, 183, 0});
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(core, LIT_AREA_HI_RES_IMAGE, true);
    area->SetPixelRect({75, 50, 150, 120}, nullptr);
    area->CaptureNeutralSet();
    // Hidden twice over: by the mode that the viewport manager holds for the area, and by the
    // area's own state.
    core.GetViewportManager()->SetActorVisibilityMode(area, LIT_MODE_HIDDEN);
    area->SetVisibilityState(LIT_INVISIBLE, false);

    // Keep this last: a widget that is added or changed below the loop would miss the capture.
    for (CLitActor* const widget : core.GetSceneManager()->Get2dOverlays())
        widget->CaptureNeutralSet();
}
