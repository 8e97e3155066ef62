/*
 * Ties a picture on the sheet to a saved view and takes it again from there. The class is a second
 * base of actors and reaches the actor by a cast. It keeps the view's identifier, by which
 * FindView looks it up, and its display name, by which FindSuccessor finds a replacement. Update
 * shows the view on a LitViewTour while redrawing is locked, hides the pictures that would be in
 * the way, and leaves the taking itself to the derived class's Capture.
 */
#include "engine/paper/captures/LitUpdatableCapture.h"

#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <QDir>

#include <algorithm>
#include <cassert>

namespace {

constexpr int CAPTURE_LABEL_VIEW_GUID = 73100;
constexpr char VIEW_NAME[] = "ViewName";

// Null for actors that are no captures, so a caller that goes through all widgets has to check.
CLitUpdatableCapture* GetCaptureOf(CLitActor& actor) {
    return dynamic_cast<CLitUpdatableCapture*>(&actor);
}

/// Nobody hears of it.
void HideUnseen(CLitViewportManager& viewports, const std::vector<CLitActor*>& actors) {
    // Applied directly and not pushed to the history, so the hiding is no step that could be
    // undone.
    const auto hide = LitMake<CLitCmdChangeVisibility>(&viewports);
    hide->m_bRefresh = false;
    hide->SetNotifying(false);
    hide->SetActorsVisibility(actors, LIT_MODE_HIDDEN);
    hide->Apply();
}

template <class Property>
LitRef<Property> MakeCapturePrototype(QStringView key, std::int32_t label = -1) {
    return MakePropertyPrototype<Property>(
        key, {.m_nLabel = label, .m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE});
}

} // namespace

// A cast of a reference: in a class that isn't an actor as well, it throws std::bad_cast.
CLitActor& CLitUpdatableCapture::GetCaptureActor() { return dynamic_cast<CLitActor&>(*this); }

const CLitActor& CLitUpdatableCapture::GetCaptureActor() const {
    return dynamic_cast<const CLitActor&>(*this);
}

void CLitUpdatableCapture::CopyCaptureFrom(const CLitModifiable& source) {
    // Takes over the identifier, name, link flag and paper size, so a copy belongs to the same
    // view as its source. Other sources change nothing.
    if (const auto* const other = dynamic_cast<const CLitUpdatableCapture*>(&source))
        *this = *other;
}

CLitView* CLitUpdatableCapture::FindView() const {
    const CLitVornic* const core = GetCaptureActor().GetVornic();
    if (!core || !core->GetViewportManager()) return nullptr;
    // GetName is the identifier that is stored, not the name that people see. Null is a normal
    // result: the view may have been deleted.
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        if (view->GetName() == m_viewGuid) return view.get();
    return nullptr;
}

CLitView* CLitUpdatableCapture::FindSuccessor() const {
    const CLitVornic* const core = GetCaptureActor().GetVornic();
    // A picture whose own view still exists needs no successor.
    if (m_viewName.isEmpty() || !core || !core->GetViewportManager() || FindView()) return nullptr;
    CLitView* successor = nullptr;
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews()) {
        if (!view->IsListed() || view->GetDisplayName() != m_viewName) continue;
        // The name has to be unique among the listed views: with two called "Front" neither is
        // taken, since nothing tells which one is meant.
        if (successor) return nullptr;
        successor = view.get();
    }
    return successor;
}

void CLitUpdatableCapture::WriteViewName(const platform::XmlElement& element) const {
    const CLitView* const view = FindView();
    // Once the view is gone, the last known name is written, so that it survives further saving
    // and can still lead to a successor.
    XmlSetAttribute(element, VIEW_NAME, view ? view->GetDisplayName() : m_viewName);
}

void CLitUpdatableCapture::ReadViewName(const platform::XmlElement& element) {
    m_viewName = XmlGetAttribute(element, VIEW_NAME);
}

void CLitUpdatableCapture::SetView(const CLitView& view, bool linked) {
    const CLitVornic* const core = GetCaptureActor().GetVornic();
    assert(core);
    m_viewGuid = view.GetName();
    m_viewName = view.GetDisplayName();
    m_bLinkedToView = linked;
    // Remembered because Update puts this paper in force again, whatever the document has by then.
    if (const CLitPaperOutputManager* const paper = core->GetPaperOutputManager())
        m_paperSize = paper->GetPaperSize();
}

void CLitUpdatableCapture::ReleaseView(CLitCmdComposite& step,
                                       const std::vector<CLitAssyNode*>& gone) {
    CLitView* const view = FindView();
    // Those that people see in their list are theirs.
    if (!view || !view->m_bUsedByUpdatableCapture) return;
    // FindView has found a view, so there is a document.
    const CLitVornic& core = *GetCaptureActor().GetVornic();
    // Copies have the same view.
    for (CLitActor* const widget : core.GetSceneManager()->Get2dWidgets())
        if (const CLitUpdatableCapture* const other = GetCaptureOf(*widget);
            other && other->m_viewGuid == m_viewGuid && !std::ranges::count(gone, widget))
            return;
    // The view goes with the last picture that uses it. If a picture and its copy are both in
    // `gone`, it is removed; if only one is, the other keeps it. The removal joins the caller's
    // step, so both are undone together.
    const auto removal = LitMake<CLitCmdChangeListViews>(core.GetViewportManager());
    removal->RemoveView(view);
    step.AddCommand(removal);
}

QString CLitUpdatableCapture::BuildFilePath() const {
    CLitVornic* const core = GetCaptureActor().GetVornic();
    assert(core);
    // The name depends only on the widget's identifier, so each retake gets the same path; a
    // derived class that keeps former pictures has to look for a free one.
    const QDir folder(core->GetIOManager()->GetPictureFolder());
    // The identifier may come from a document: it mustn't lead out of the folder.
    return folder.filePath(GetFilePrefix() + CLitIO::CleanName(GetCaptureActor().GetIdent()) +
                           GetFileExtension());
}

bool CLitUpdatableCapture::LeadsOn() const {
    return m_bLinkedToView && GetCaptureActor().GetVisibilityState() == LIT_LIVING;
}

void CLitUpdatableCapture::ApplyView(const LitViewTour& tour, CLitView& view) {
    CLitViewportManager& viewports = *GetCaptureActor().GetVornic()->GetViewportManager();
    // A view of selected objects leaves the others alone, but the picture is of those only.
    if (view.m_applied.m_bObject && view.m_applied.m_bVisibility) {
        // Done before the view is shown: whatever it doesn't turn on again then stays hidden.
        std::vector<CLitActor*> shown;
        viewports.CollectDisplayedActors(shown);
        HideUnseen(viewports, shown);
    }
    tour.Show(&view);
    // The picture itself is hidden even if it isn't linked, or it would appear within its own
    // image. The hiding comes after Show, as the view may turn pictures on.
    std::vector<CLitActor*> pictures{&GetCaptureActor()};
    for (CLitActor* const widget : GetCaptureActor().GetVornic()->GetSceneManager()->Get2dWidgets())
        if (const CLitUpdatableCapture* const other = GetCaptureOf(*widget);
            other && other->LeadsOn())
            pictures.push_back(widget);
    HideUnseen(viewports, pictures);
}

bool CLitUpdatableCapture::Update() {
    CLitActor& widget = GetCaptureActor();
    CLitVornic* const core = widget.GetVornic();
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr;
    // A counted reference, so the view stays alive throughout the tour.
    const LitRef<CLitView> view = FindView();
    if (!viewport || !viewport->GetNavigator() || !paper || !view) return false;
    // Renamed views are followed here, so that FindSuccessor later looks for the latest name.
    m_viewName = view->GetDisplayName();

    const LitRef<CLitView> shown = LitGetAsSeen(*view);
    CLitViewportManager& viewports = *core->GetViewportManager();
    bool captured = false;
    // None of the states in between is drawn. Every path from here on reaches the matching unlock,
    // also when Capture fails.
    viewports.PushRedrawLockAll(true);
    {
        // The block ends the tour before redrawing is unlocked.
        LitViewTour tour(*core);
        // Capture gives the widget a new path in the middle of the tour, which the end of the tour
        // mustn't replace by the former one.
        for (const QStringView key : {u"Texture.Map.Path", u"VectorImage.Filepath"})
            tour.LeaveAtRest(widget, key);
        // Set before the view is applied, so that the view meets the right sheet: a picture made
        // on 420 by 297 mm is retaken on that, even if the document now has 297 by 210.
        paper->SetCapture(m_paperSize);
        ApplyView(tour, *shown);
        captured = Capture(*viewport);
        // Back to the document's paper, whether or not the picture was taken.
        paper->SetCapture({});
    }
    viewports.PopRedrawLockAll();
    viewports.RedrawAll(LIT_REDRAW_FULL);
    return captured;
}

void CLitUpdatableCapture::AppendCaptureModifiers(CLitModifierList& list, bool all) {
    static const auto s_properties = [] {
        // Built once, on the first call, and shared by all captures, so the accessors get the
        // actor as an argument. The view's name isn't among these properties; it goes through
        // WriteViewName and ReadViewName.
        LitPropertyTable<CLitActor> table;
        table.AddField(MakeCapturePrototype<CLitPropString>(u"ViewGuid", CAPTURE_LABEL_VIEW_GUID),
                       GetCaptureOf, &CLitUpdatableCapture::m_viewGuid);
        // The size travels as a vector with z unused: 297 by 210 mm is (297, 210, 0). The
        // accessors don't check the cast, so the table is only for actors that are captures.
        table.Add(
            MakeCapturePrototype<CLitPropVect>(u"UpdatableCapture.PaperSize"),
            [](CLitActor& actor) {
                const QSizeF size = GetCaptureOf(actor)->m_paperSize;
                return sglVec3f(float(size.width()), float(size.height()), 0);
            },
            [](CLitActor& actor, const sglVec3f& size) {
                GetCaptureOf(actor)->m_paperSize = {size.x, size.y};
            });
        table.AddField(MakeCapturePrototype<CLitProp<bool>>(u"UpdatableCapture.LinkedToView"),
                       GetCaptureOf, &CLitUpdatableCapture::m_bLinkedToView);
        return table;
    }();
    if (all || GetCaptureActor().IsUpdateEnabled())
        s_properties.Append(GetCaptureActor(), list, all);
}
