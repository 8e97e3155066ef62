/*
 * Carries a new annotation from the picked references to the undo history. A builder anchors it
 * through a LitPlacement, then Finish names it, puts it at the pixel and styles it; a preview
 * stops there. For the document, AppendCreation adds it and its fade-in to a composite made by
 * MakeCompositeStep, and CommitStep runs that under a redraw lock. The naming functions number
 * measurements and keep label names in line with changed texts.
 */
#include "engine/measurements/tools/LitPlacement.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertyCaption.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Texts.h"

#include <cassert>

LitPlacement::LitPlacement(CLitViewport& viewport, const QPoint& pixel, Purpose purpose)
    : m_viewport(viewport), m_pixel(pixel), m_nPurpose(purpose) {
    assert(viewport.GetVornic());
}

// Dereferences the document unchecked, so the viewport must keep the one that the constructor
// asserts for as long as the placement is used.
CLitVornic& LitPlacement::GetCore() const { return *m_viewport.GetVornic(); }

// The depth of the plane is worked out first and the pixel then unprojected onto it; without a
// projection the given point is the answer.
sglVec3f LitPlacement::GetPoint(const sglVec3f& depth) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&m_viewport);
    if (!projection) return depth;
    return projection->Unproject({float(m_pixel.x()), float(m_pixel.y())},
                                 projection->FindSeenDepth(depth));
}

void LitPlacement::Anchor(CLitActor& annotation, LitReferences references, bool draggable) const {
    std::int32_t id = 0;
    for (const LitReference& reference : references) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id++;
        anchor->m_bDraggable = draggable;
        if (IsPreview()) {
            anchor->SetWorldFrame(reference.GetFrame());
        } else {
            anchor->SetOwner(reference.GetAnchorOwner());
            // Naming the base's assignment copies the frame and leaves the anchor's number and
            // draggable flag as set above.
            anchor->CLitFrame::operator=(reference.GetOwnFrame());
        }
        annotation.AddAnchor(anchor.get());
    }
    annotation.UpdateFromAnchors();
}

void LitPlacement::Finish(CLitText& text, const sglVec3f& depth, const QString& name) const {
    text.SetDisplayName(name);
    text.SetPosition(text.GetWorldFrame().PointToLocal(GetPoint(depth)));
    ApplyCurrentStyle(GetCore(), text);
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&m_viewport);
    if (!projection) return;
    // Runs after the style, so that the label is laid out as it will look. A measurement keeps the
    // place it was given.
    if (!text.IsMeasurement()) BringLabelIntoWindow(text, m_viewport);
    // The paper position is projected from the text's final place, hence after the shift into the
    // window.
    if (text.GetCalloutAlignment() == LIT_ALIGN_FREE_2D)
        text.SetCalloutPosition(text.GetDrawText()->ProjectToPaper(*projection));
}

void LitPlacement::Finish(CLitQuotation& measurement, const sglVec3f& depth,
                          LitToolText word) const {
    if (!IsPreview()) NoteWhatWasMeasured(GetCore(), measurement);
    Finish(measurement, depth, MakeMeasurementName(GetCore(), word));
}

// Adds the missing way in pixels to the projected position and unprojects the sum at the old
// depth. A label seen at (-30, 40) with a way of (35, 0) goes to the place seen at (5, 40).
void BringLabelIntoWindow(CLitText& text, const CLitViewport& viewport) {
    CLitDrawText& label = *text.GetDrawText();
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    const auto layout = label.LayOutInWindow(&viewport);
    const sglVec2f way = layout ? label.GetWayIntoWindow(*layout) : sglVec2f(0, 0);
    if (!projection || (way.x == 0 && way.y == 0)) return;
    const CLitFrame& frame = text.GetWorldFrame();
    const sglVec3f place = frame.PointToGlobal(label.GetTextPosition());
    text.SetPosition(
        frame.PointToLocal(projection->Unproject(projection->Project(place) + way, place)));
}

// Counts whole code points, so that the cut can't split a surrogate pair. "Bearing housing" has 15
// and becomes "Label Bearing ...", with the blank as the eighth one kept; 8 or fewer stay whole.
// With an empty text the trim leaves the bare word.
QString MakeAnnotationName(LitToolText word, const QString& text) {
    constexpr qsizetype KEPT = 8;
    const std::u32string characters = QString(text).replace(u'\n', u' ').toStdU32String();
    const QString name =
        platform::text(word) + u' ' + QString::fromStdU32String(characters.substr(0, KEPT));
    return std::ssize(characters) > KEPT ? name + QStringLiteral("...") : name.trimmed();
}

void RenameAfterText(CLitPropertyMap& changes) {
    for (const auto& [object, values] : changes.GetObjectSets()) {
        const auto* const label = dynamic_cast<const CLitText*>(object.get());
        if (!values || !label || !label->GetDrawText()) continue;
        const auto* const text = values->Find<CLitPropString>(u"Text.String");
        // It may show a property of its part instead.
        const auto* const choice = values->Find<CLitPropEnum>(u"Text.LinkedProperty");
        const auto* const level = label->GetDrawText()->IsLinked()
                                      ? values->Find<CLitPropEnum>(u"Text.LinkedParentLevel")
                                      : nullptr;
        if (!text && !choice && !level) continue;
        const QString& former = label->GetTextString();
        // The key of a quoted value says nothing to who looks for the label.
        const auto makeName = [label](const QString& written) {
            return MakeAnnotationName(LIT_WORD_LABEL,
                                      ExpandPlaceholders(label->GetVornic(),
                                                         label->GetDrawText()->GetTextContext(),
                                                         written));
        };
        const QString& present = label->GetDisplayName();
        const LitRef<CLitProperty> note =
            label->GetPropertyById(CLitPropIDServer::Instance().GetID(LIT_NAME_AFTER_TEXT));
        const auto* const given = dynamic_cast<const CLitPropString*>(note.get());
        // The name counts as following the text if it equals the noted one or the one that the
        // former text gives. Another name stays.
        if (!(given && given->GetValue() == present) && present != makeName(former)) continue;
        const auto* const own = values->Find<CLitPropString>(u"Actor.Name");
        // A different name in the same changes takes precedence.
        if (own && own->GetValue() != present) continue;
        QString next = text ? text->GetValue() : former;
        // A choice of 0 leaves this empty, so the name comes from the text; a change of level
        // alone keeps the present property and reads it at the new level.
        QString shown = level && !choice ? label->GetLinkedPropertyName() : QString();
        if (choice && choice->GetValue() != 0) shown = GetCaptionKey(choice->GetValueLabelText());
        const int levels = level ? int(level->GetValue()) : label->GetLinkedParentLevel();
        if (!shown.isEmpty())
            next = CLitPropertyManager::GetLinkedPropertyText(
                FindLinked(label->GetAnchorPart(), levels, shown), shown,
                label->GetVornic()->GetUnitManager());
        // The name goes into the same set of changes as the text. The note gets the same value,
        // which is how the next call recognises that the name still follows the text.
        for (const QStringView key : {QStringView(u"Actor.Name"), LIT_NAME_AFTER_TEXT}) {
            const auto name = LitMake<CLitPropString>(key);
            name->SetValue(makeName(next));
            values->SetProperty(name);
        }
    }
}

// Takes the highest number in use plus one, so gaps aren't filled: after "Linear 1" and "Linear 4"
// comes "Linear 5", or "Linear 6" with one ahead. What isn't a number after the word converts to 0
// and doesn't count.
QString MakeMeasurementName(const CLitVornic& core, LitToolText word, int ahead) {
    const QString start = platform::text(word) + u' ';
    unsigned last = 0;
    for (const CLitActor* const actor :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS))
        if (const QString& name = actor->GetDisplayName(); name.startsWith(start))
            last = std::max(last, QStringView(name).sliced(start.size()).toUInt());
    return start + QString::number(last + unsigned(ahead) + 1);
}

void ApplyCurrentStyle(CLitVornic& core, CLitActor& actor) {
    if (CLitQueryManager* const queries = core.GetQueryManager())
        queries->ApplyCurrentStyle(&actor, true);
}

void AppendCreation(CLitCmdComposite& step, CLitVornic& core, std::span<CLitActor* const> actors) {
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    for (CLitActor* const actor : actors) {
        actor->CaptureNeutralSet();
        add->AddActor(actor);
    }
    step.AddCommand(add);
    AppendFadeIn(step, core, actors, true);
}

LitRef<CLitCmdComposite> MakeCompositeStep(const CLitVornic& core) {
    return LitMake<CLitCmdComposite>(core.GetFluxManager()->GetCommandFactory());
}

void CommitStep(CLitVornic& core, const LitRef<CLitCommand>& step) {
    CLitViewportManager& viewports = *core.GetViewportManager();
    // Holds redraws back while the command runs; the full redraw follows once the lock is
    // released.
    viewports.PushRedrawLockAll(true);
    core.GetCommandManager()->PushCommand(step);
    viewports.PopRedrawLockAll();
    viewports.RedrawAll(LIT_REDRAW_FULL);
}
