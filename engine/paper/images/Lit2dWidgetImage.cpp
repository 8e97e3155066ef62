/*
 * Connects image widgets, on the screen and on the sheet, with the picture inside their drawable.
 * A texture is stored by the panel first and then passed on to that picture, whose shape, mask and
 * border are offered as modifiers. New images on the sheet are named from a count that the
 * document's selection manager keeps. While an image keeps its proportions, edits of its path or
 * height bring the other length into line.
 */
#include "engine/paper/images/Lit2dWidgetImage.h"

#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglGeode.h"

namespace {

// Registered by the construction of these objects at start-up; each pairs a widget class with the
// drawable class that belongs to it.
const LitWidgetRegistrar<CLit2dWidgetImage, CLitDraw2dWidgetImage> s_screenImages{
    "CLit2dWidgetImage"};
const LitWidgetRegistrar<CLit2dWidgetImagePaperSpace, CLitDraw2dWidgetImagePaperSpace>
    s_paperImages{"CLit2dWidgetImagePaperSpace"};

enum ImageText : std::int32_t {
    IMAGE_NAME = 10534,
    IMAGE_LABEL_NONE = 11036,
    IMAGE_LABEL_ELLIPSE = 11038,
    IMAGE_LABEL_SHAPE = 11057,
    IMAGE_LABEL_MASK = 11060,
    IMAGE_NAME_VECTOR_WIDGET = 10687,
    IMAGE_NAME_VECTOR_PANEL = 10688,
    IMAGE_WORD = 11193,
    IMAGE_LABEL_USER = 11287,
    IMAGE_LABEL_AUTO = 11288,
    IMAGE_LABEL_RHOMBUS = 11289
};

// A panel without a picture reads as LIT_SHAPE_NONE, so the mask's condition below can call this
// for any panel.
LitImageShape GetImageShape(CLit2dWidgetPanel& panel) {
    return GetPicture(panel) ? GetPicture(panel)->GetShape() : LIT_SHAPE_NONE;
}

// The property delivers a bare number. One above LIT_SHAPE_RHOMBUS is dropped before the cast,
// which would not check it, and the former shape stays.
void SetImageShape(CLit2dWidgetPanel& panel, std::uint32_t shape) {
    if (GetPicture(panel) && shape <= LIT_SHAPE_RHOMBUS)
        GetPicture(panel)->SetShape(LitImageShape(shape));
}

QString GetImageMask(CLit2dWidgetPanel& panel) {
    return GetPicture(panel) ? GetPicture(panel)->GetMaskPath() : QString();
}

void SetImageMask(CLit2dWidgetPanel& panel, const QString& path) {
    static const std::int32_t s_nMask = CLitPropIDServer::Instance().GetID(u"Texture.Mask");
    const CLitIOManager* const files =
        panel.GetVornic() ? panel.GetVornic()->GetIOManager() : nullptr;
    if (!GetPicture(panel)) return;
    if (files) LitAwaitPicture(*files, path, panel, s_nMask);
    // The picture gets the path as it was written along with the file found for it. Without a
    // document there is nowhere to look, and the path serves as both.
    GetPicture(panel)->SetMask(path,
                               files ? LitFindPicture(*files, path, LIT_MISSING_IGNORED) : path);
}

/// The shape, its mask and its border.
void AppendImageShapeModifiers(CLit2dWidgetPanel& panel, CLitModifierList& list, bool all) {
    // Built at the first call and shared by all panels. That works because the getters and setters
    // receive the panel as an argument and the table keeps nothing of a single widget.
    static const auto s_properties = [] {
        const auto shapes = MakePropertyPrototype<CLitPropEnum>(
            u"Widget.Shape", {IMAGE_LABEL_SHAPE, LIT_GROUP_SHAPE, 55, LIT_PROP_ANIMATABLE});
        for (const auto& [shape, label] : {std::pair{LIT_SHAPE_NONE, IMAGE_LABEL_NONE},
                                           {LIT_SHAPE_AUTO, IMAGE_LABEL_AUTO},
                                           {LIT_SHAPE_ELLIPSE, IMAGE_LABEL_ELLIPSE},
                                           {LIT_SHAPE_RHOMBUS, IMAGE_LABEL_RHOMBUS},
                                           {LIT_SHAPE_USER, IMAGE_LABEL_USER}})
            shapes->AddItemById(shape, label);
        LitPropertyTable<CLit2dWidgetPanel> table;
        table.Add(shapes, GetImageShape, SetImageShape);
        table
            .Add(MakePropertyPrototype<CLitPropPath>(u"Texture.Mask",
                                                     {IMAGE_LABEL_MASK, LIT_GROUP_SHAPE, 56}),
                 GetImageMask, SetImageMask)
            .When([](CLit2dWidgetPanel& panel) { return GetImageShape(panel) == LIT_SHAPE_USER; });
        return table;
    }();
    const LitWidgetPicture* const picture = GetPicture(panel);
    // A full list is made even for a panel without a picture, which is why the accessors above
    // check for null. Past this line either all is set or the picture exists, so the call of
    // HasBorder below never meets null.
    if (!all && !picture) return;
    s_properties.Append(panel, list, all);
    if (all || picture->HasBorder()) panel.AppendBorderModifiers(list, all);
}

// Reads the texture back from the panel instead of taking it as an argument, so it has to run
// after the base class has stored the new one.
void ShowOwnTexture(CLit2dWidgetPanel& panel) {
    if (LitWidgetPicture* const picture = GetPicture(panel))
        picture->SetTexture(panel.GetTexture(0));
}

} // namespace

// The number is noted under IMAGE_WORD whatever text the actor gets, so images of different kinds
// share one count. After number 4, a vector image and then a plain one become 5 and 6. Without a
// selection manager the actor keeps its name.
void NameNewImage(CLitActor& image, std::int32_t text) {
    CLitKSelectionManager* const selections =
        image.GetVornic() ? image.GetVornic()->GetSelectionManager() : nullptr;
    if (!selections) return;
    const QString number = u' ' + QString::number(selections->GetLastImageNumber() + 1);
    selections->NoteImageName(platform::text(IMAGE_WORD) + number);
    image.SetDisplayName(platform::text(text) + number);
}

// The reverse of NameNewImage: it takes the number out of a name the image already has and notes
// it under the common word. If a text were "Photo", the name "Photo 7" would pass on "7". A name
// that begins with none of the texts leaves the count alone.
void NoteImageNumber(const CLitActor& image) {
    CLitKSelectionManager* const selections =
        image.GetVornic() ? image.GetVornic()->GetSelectionManager() : nullptr;
    if (!selections) return;
    // The last one also begins the first.
    for (const int text :
         {IMAGE_NAME, IMAGE_NAME_VECTOR_WIDGET, IMAGE_NAME_VECTOR_PANEL, IMAGE_WORD}) {
        // The blank is part of the prefix, so a longer word that merely begins with the text does
        // not match, and what remains starts right at the number.
        const QString prefix = platform::text(text) + u' ';
        if (image.GetDisplayName().startsWith(prefix))
            return selections->NoteImageName(platform::text(IMAGE_WORD) + u' ' +
                                             image.GetDisplayName().sliced(prefix.size()));
    }
}

// One cast serves both widget classes, since the screen drawable derives from the one for the
// sheet. A null drawable fails the cast like one of another kind.
LitWidgetPicture* GetPicture(const CLit2dWidgetPanel& panel) {
    auto* const drawable = dynamic_cast<CLitDraw2dWidgetImagePaperSpace*>(panel.GetDrawable2d());
    return drawable ? &drawable->m_picture : nullptr;
}

void CLit2dWidgetImage::SetTexture(CLitTexture* texture) {
    CLit2dWidgetPanel::SetTexture(texture);
    ShowOwnTexture(*this);
}

void CLit2dWidgetImage::GetModifiers(CLitModifierList& list, bool all) {
    // A widget with updates off lists nothing, unless the full list is asked for.
    if (!all && !IsUpdateEnabled()) return;
    CLit2dWidgetPanel::GetModifiers(list, all);
    AppendPanelModifiers(list, all, {u"Texture.Map.Path", u"Texture.Frame.Gen", u"Widget.Freeze"});
    AppendImageShapeModifiers(*this, list, all);
}

LitRef<CLit2dWidgetImagePaperSpace> CLit2dWidgetImagePaperSpace::Create(CLitViewport& viewport,
                                                                        const QRectF& rect,
                                                                        CLitActor* target,
                                                                        const QString& path) {
    CLitVornic* const core = viewport.GetVornic();
    assert(core);
    const auto widget = LitMake<CLit2dWidgetImagePaperSpace>(core);
    widget->InitFromRectangle(viewport, rect, target);
    // The drawable exists only once InitFromRectangle has run, so this can't move up.
    widget->GetDrawable2d()->m_bKeepAspectRatio = true;
    const QString file =
        path.isEmpty() ? CLitTextureManager::GetMapPath(QStringLiteral("TexCheck.bmp")) : path;
    widget->SetTexture(core->GetTextureManager()->GetTexture(file).get());
    // Taken after the texture is set, so that the neutral state includes the picture.
    widget->CaptureNeutralSet();
    return widget;
}

// Needs a widget that has a document, from which the name's number and the style come.
void CLit2dWidgetImagePaperSpace::InitFromRectangle(const CLitViewport& viewport,
                                                    const QRectF& rect, CLitActor* target) {
    assert(m_pVornic);
    NameNewImage(*this, IMAGE_NAME);
    const auto drawable = sglMake<CLitDraw2dWidgetImagePaperSpace>();
    drawable->m_bShadow = true;
    drawable->m_shadow = *CLitShadowProperties::GetPreset(0);
    // The drawable is in place before the rectangle, the target and the style are applied to the
    // widget.
    SetGeode(MakeAnnotationGeode(drawable.get()).get());
    SetPixelRect(rect, &viewport);
    if (target) SetTarget(target, target->GetWorldBound().GetCenter());
    // The style comes last, so that it can replace the shadow preset and other defaults given
    // above.
    if (CLitQueryManager* const queries = m_pVornic->GetManager<CLitQueryManager>())
        queries->ApplyCurrentStyle(this, true);
}

void CLit2dWidgetImagePaperSpace::SetTexture(CLitTexture* texture) {
    CLit2dWidgetPanelPaperSpace::SetTexture(texture);
    ShowOwnTexture(*this);
}

// Another picture has proportions of its own.
void CLit2dWidgetImagePaperSpace::SetTextureMapPath(CLitPropPath* property) {
    // Wrapped as a change of geometry because the drawable derives its height from the image while
    // the proportions are kept: a new path alone can resize the widget.
    ChangeGeometry([&] { CLit2dWidgetPanelPaperSpace::SetTextureMapPath(property); });
    // The width stays and the height property follows it. Outside an edit, as when a path is
    // merely applied, no further property is changed.
    if (GetDrawable2d() && GetDrawable2d()->m_bKeepAspectRatio && IsBeingEdited())
        ChangeLength(u"Widget.Height", GetImageHeightForWidth(GetWidth()));
}

// Only scripts give a height to an image that keeps its proportions.
void CLit2dWidgetImagePaperSpace::OnHeightChanged(float height) {
    CLit2dWidgetPanelPaperSpace::OnHeightChanged(height);
    if (!GetDrawable2d() || !GetDrawable2d()->m_bKeepAspectRatio || !IsBeingEdited()) return;
    // The change of the width comes back here.
    const float width = GetImageWidthForHeight(height);
    // The nested call derives the same width from the same height, finds it already set and stops.
    // The comparison is fuzzy because a width that has been through the property may differ in its
    // last bits, and an exact test could go round again.
    if (!qFuzzyCompare(width, GetWidth())) ChangeLength(u"Widget.Width", width);
}

std::int32_t CLit2dWidgetImagePaperSpace::GetImagePathPropertyId() const {
    // Looked up once, as TakePathOutOfAnimation asks for it at each modifier of a list.
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Texture.Map.Path");
    return s_nId;
}

void CLit2dWidgetImagePaperSpace::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all, {u"Actor.Color"});
    CLit2dWidgetPanelPaperSpace::GetModifiers(list, all);
    AppendPanelModifiers(list, all,
                         {u"Widget.KeepAspectRatio", u"Widget.Left", u"Widget.Top", u"Widget.Width",
                          u"Widget.Height", u"Widget.Arrow.Origin", u"Texture.Map.Path",
                          u"Texture.Frame.Gen"});
    AppendImageShapeModifiers(*this, list, all);
}

// Works on a list that is already filled, so it has to follow the GetModifiers call that adds the
// path. Empty entries are skipped, and properties other than the path keep their setting.
void CLit2dWidgetImagePaperSpace::TakePathOutOfAnimation(const CLitModifierList& list) const {
    for (const LitRef<CLitIModifier>& modifier : list)
        if (modifier && modifier->GetPropertyID() == GetImagePathPropertyId())
            modifier->GetProperty()->SetAnimatable(false);
}
