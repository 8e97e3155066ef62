/*
 * Makes labels that point at one picked place: part names, coordinates, curve lengths, tolerance
 * frames, labels on widget panels and link texts. The mode chosen at construction decides how a
 * point is found and which maker BuildLabel calls; each maker creates the text, and BuildLabel
 * then places and names it through Finish. Panels take a separate path that does these steps
 * itself. After a plain label is committed, text editing is opened on it if it is the single
 * selection. CreateLinkText stands apart and needs no tool.
 */
#include "engine/measurements/tools/LitQueryText1Point.h"

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/measurements/values/LitQuotationGDT.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "platform/Texts.h"

#include <QRegularExpression>

namespace {

// Without an actor the general word for a label is used. A label text that merely repeats the
// display name is replaced by the name from the numbered parts. The test for empty text comes
// last, so it covers the results of both steps and a label is never blank.
QString GetLabelOf(CLitActor* actor) {
    QString text = actor ? actor->GetLabelText() : platform::text(LIT_WORD_LABEL);
    if (actor && text == actor->GetDisplayName()) text = LitNumberedParts::GetNameOf(*actor);
    return text.isEmpty() ? platform::text(LIT_WORD_NOTHING) : text;
}

// Takes the attach kind from the target, so a maker that wants another kind has to set it after
// this call.
void PointLabelAt(CLitText& text, const LitPlacement& placement, const LitReference& target,
                  const CLitColor& background) {
    text.GetDrawText()->SetBkColor(background);
    text.GetDrawText()->m_nAttachKind = target.m_nKind;
    placement.Anchor(text, {&target, 1}, true);
}

LitRef<CLitText> MakePartLabel(const LitPlacement& placement, const LitReference& target) {
    const auto label = LitMake<CLitTextMultiplePoints>(&placement.GetCore());
    GiveDrawable(*label, *LitMake<CLitDrawTextToCofG>());
    PointLabelAt(*label, placement, target, LIT_LABEL_BACKGROUND);
    label->SetString(GetLabelOf(target.GetActor()));
    // The crosshair is left out while the label only follows the pointer.
    if (!placement.IsPreview()) label->ShowCrosshair();
    return label;
}

LitRef<CLitText> MakeCoordinatesLabel(const LitPlacement& placement, const LitReference& target) {
    const auto label = CreateMeasurement<CLitQuotationCoord>(&placement.GetCore());
    PointLabelAt(*label, placement, target, LIT_LABEL_BACKGROUND);
    // A preview ends here: it is not noted as a measurement and gets no anchor for the coordinate
    // system.
    if (placement.IsPreview()) return label;
    NoteWhatWasMeasured(placement.GetCore(), *label);
    const auto anchor = LitMake<CLitAnchor3D>();
    // The identifier tells this second anchor from the one that points at the target.
    anchor->m_nId = CLitQuotationCoord::SYSTEM_ANCHOR;
    auto* const system =
        dynamic_cast<CLitActor*>(placement.GetCore().GetSceneManager()->GetActiveCSObject());
    // The anchor belongs to the active coordinate system only if that is an actor and not a grid.
    // Otherwise it stays without an owner at the default frame.
    if (system && !system->IsGrid()) anchor->SetOwner(system);
    anchor->SetWorldFrame({});
    label->AddAnchor(anchor.get());
    return label;
}

LitRef<CLitText> MakeCurveLengthLabel(const LitPlacement& placement, const LitReference& target) {
    const auto label = CreateMeasurement<CLitQuotationPipeLength>(&placement.GetCore());
    PointLabelAt(*label, placement, target, LIT_MEASUREMENT_BACKGROUND);
    // Replaces the kind that PointLabelAt has just taken from the target, so the order matters.
    label->GetDrawText()->m_nAttachKind = LIT_ATTACH_MODEL;
    // The anchors of a preview don't lie on the curve.
    if (const CLitActor* const curve = target.GetActor()) label->SetValue(curve->GetCurveLength());
    return label;
}

LitRef<CLitText> MakeToleranceLabel(const LitPlacement& placement, const LitReference& target) {
    const auto label = CreateMeasurement<CLitQuotationGDT>(&placement.GetCore());
    PointLabelAt(*label, placement, target, LIT_MEASUREMENT_BACKGROUND);
    // No number is shown; the text consists of the prefix and the placeholder symbol until
    // somebody defines the tolerance.
    label->SetDisplayValue(false);
    label->SetPreString(QStringLiteral("| GD&T"));
    label->SetPreSymbol(LIT_SYMBOL_TO_BE_DEFINED);
    return label;
}

} // namespace

CLitQueryText1Point::CLitQueryText1Point(LitLabelMode mode)
    : CLitQueryCreation({LIT_PROMPT_POINT, LIT_PROMPT_POSITION_TEXT}), m_nMode(mode) {}

std::optional<LitReference> CLitQueryText1Point::FindCandidate(const LitPick& pick) const {
    const bool snaps = m_nMode != LitLabelMode::LABEL;
    // A centre of an arc is preferred in every mode. Failing that, a plain label takes the exact
    // place under the pointer, while the modes that measure take the snapped point.
    std::optional<LitReference> target = LitReference::FindArcCenterOr(
        pick, snaps ? LitReference::AtSnappedPoint(pick) : LitReference::AtPointer(pick));
    if (target && !snaps) target->m_nKind = LIT_ATTACH_MODEL;
    return target;
}

LitRef<CLitActor> CLitQueryText1Point::Build(const LitPlacement& placement,
                                             LitReferences references) const {
    const LitReference& target = references[0];
    auto* const panel = dynamic_cast<CLit2dWidgetPanel*>(target.GetActor());
    // Only a plain label on a widget panel is built on the sheet; the other modes treat a panel
    // like any other target.
    if (panel && m_nMode == LitLabelMode::LABEL)
        return BuildPanelLabel(placement, *panel, target.GetPixel(placement.GetViewport()));
    return BuildLabel(placement, target, m_nMode);
}

void CLitQueryText1Point::OnCommitted(const LitPick& pick, LitReferences /*references*/,
                                      CLitActor& label) {
    m_bTextLost = false;
    CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    // The selection may be locked.
    if (m_nMode != LitLabelMode::LABEL || !selections ||
        selections->GetSingleSelectedGroup() != &label)
        return;
    // Editing has to begin before the text editing is asked for. The result is still checked,
    // since beginning may yield none.
    selections->BeginTextEdit();
    if (CLitITextEditing* const text = selections->GetTextEditing()) text->ProposeText();
}

bool CLitQueryText1Point::IsPlacingText() const {
    return m_nMode == LitLabelMode::LABEL && IsComplete(m_references);
}

LitRef<CLitText> CLitQueryText1Point::BuildPanelLabel(const LitPlacement& placement,
                                                      CLit2dWidgetPanel& panel,
                                                      const QPoint& target) {
    CLitVornic& core = placement.GetCore();
    // Read before the label is created, as creating it moves the depth on and a preview has to put
    // the old value back.
    const std::int32_t depth = core.GetCurrentWidgetDepth();
    const LitRef<CLitText2d> label = CLitText2d::Create(panel, target);
    // Each movement of the mouse makes one, and the depth would be gone for good.
    if (placement.IsPreview()) core.SetCurrentWidgetDepth(depth);
    label->GetDrawText()->SetBkColor(LIT_LABEL_BACKGROUND);
    label->GetDrawText()->m_nAttachKind = LIT_ATTACH_MODEL;
    label->SetString(GetLabelOf(&panel));
    label->SetLinkedPropertyName(QStringLiteral("Actor.ToolTip"));
    // The name is made from the label's text, so it must come after SetString.
    label->SetDisplayName(MakeAnnotationName(LIT_WORD_LABEL, label->GetTextString()));
    label->MoveTextTo(placement.GetPixel());
    ApplyCurrentStyle(core, *label);
    return label;
}

LitRef<CLitText> CLitQueryText1Point::BuildLabel(const LitPlacement& placement,
                                                 const LitReference& target, LitLabelMode mode) {
    // The four makers share one signature, which lets the mode pick a function. Any mode not named
    // here falls through to the part label.
    const auto make = mode == LitLabelMode::COORDINATES    ? MakeCoordinatesLabel
                      : mode == LitLabelMode::CURVE_LENGTH ? MakeCurveLengthLabel
                      : mode == LitLabelMode::GDT          ? MakeToleranceLabel
                                                           : MakePartLabel;
    const LitRef<CLitText> label = make(placement, target);
    // The maker must have set the text already, because a plain label is named after it. The other
    // modes get a fixed word or a measurement name.
    placement.Finish(*label, target.GetPoint(),
                     mode == LitLabelMode::GDT ? platform::text(LIT_WORD_GDT)
                     : mode == LitLabelMode::LABEL
                         ? MakeAnnotationName(LIT_WORD_LABEL, label->GetTextString())
                         : MakeMeasurementName(placement.GetCore(), LIT_WORD_LABEL));
    return label;
}

LitRef<CLitText> CreateLinkText(CLitViewport* viewport, CLitActor* actor, const QPoint& pixel,
                                const sglVec3f& point, const CLitLink& link, bool anchored) {
    // Without a viewport or its document there is nowhere to put the text, and the caller gets
    // null.
    if (!viewport || !viewport->GetVornic()) return nullptr;
    const LitPlacement placement(*viewport, pixel, LitPlacement::DOCUMENT);
    const auto text = LitMake<CLitText>(&placement.GetCore());
    GiveDrawable(*text, *LitMake<CLitDrawText>());
    text->GetDrawText()->SetTextColor({12, 27, 241, 255});
    const LitReference target = LitReference::MakePoint(point, actor);
    // The text's own background is passed back in, so PointLabelAt changes only the attach kind
    // and the anchor. Without an anchor the text just takes the frame of the point.
    if (anchored)
        PointLabelAt(*text, placement, target, text->GetDrawText()->GetBkColor());
    else
        text->SetWorldFrame(target.GetFrame());
    // The letter of a drive is no scheme, nor is a host with its port.
    static const QRegularExpression s_scheme(QStringLiteral("^\\w[\\w+.-]+:(?!\\d)(//)?"));
    // Only the shown text loses its scheme; the link keeps its full value. "mailto:desk" becomes
    // "desk", but "C:/plans" stays, as at least two characters must precede the colon, and
    // "server:8080" stays because a digit follows it.
    text->SetString(MakeAnnotationName(LIT_WORD_LINK, QString(link.m_strValue).remove(s_scheme)));
    // By its identifier a view is found under any name.
    const CLitLinkManager* const links = placement.GetCore().GetLinkManager();
    // Without a link manager the link is stored as it was given.
    text->SetLink(links ? links->ResolveLink(link) : link);
    placement.Finish(*text, point, text->GetTextString());
    return text;
}
