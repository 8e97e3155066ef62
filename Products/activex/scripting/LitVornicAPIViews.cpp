#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptTexts.h"

#include <functional>

static const platform::MemberRegistrar<CLitVornicAPI> s_viewMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(129, "GoToConfiguration", &Api::GoToConfiguration, "strConfigurationName");
    table.method(132, "GoToLayer", &Api::GoToLayer, "strLayerName");
    table.method(163, "GetAllConfigurations", &Api::GetAllConfigurations);
    table.method(164, "GetAllMarkers", &Api::GetAllMarkers);
    table.method(168, "GetAllLayers", &Api::GetAllLayers);
    table.method(244, "GetCADCaptures", &Api::GetCADCaptures);
    table.method(245, "GetCADViews", &Api::GetCADViews);
    table.method(246, "GetAllViews", &Api::GetAllViews);
    table.method(248, "GoToView", &Api::GoToView, "viewName");
    table.method(249, "GetChildrenView", &Api::GetChildrenView, "viewName");
    table.method(271, "ScrollViewToTop", &Api::ScrollViewToTop, "strName");
    table.method(272, "SelectViews", &Api::SelectViews, "strSelection");
    table.method(283, "FilterViews", &Api::FilterViews, "strSelection");
});

namespace {

using Objects = std::vector<CLitObject*>;

/// Those that lists show.
void AppendViews(const CLitVornic& core, Objects& objects) {
    const CLitViewportManager& viewports = *core.GetViewportManager();
    // The filter is asked of the same manager that FilterViews hands its views to, so filtering
    // can shorten what GetAllConfigurations and GetAllViews return.
    for (const LitRef<CLitView>& view : viewports.GetViews())
        if (view->IsListed() && !viewports.IsFilteredOut(*view)) objects.push_back(view.get());
}

// Unlike AppendViews, this asks neither whether a view is listed nor whether it is filtered out.
void AppendViewsOfKind(const CLitVornic& core, CLitView::Type kind, Objects& objects) {
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews(kind))
        objects.push_back(view.get());
}

/// Views may share a name; the identifier tells which one is meant.
CLitView* FindNamedView(const CLitVornic& core, const platform::XmlElement& element) {
    const QString ident = element.attribute("Ident"), name = element.attribute("Name");
    CLitView* first = nullptr;
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        // An identifier match ends the search at once, even if an earlier view had the right name.
        // For Ident "B" and Name "Front", with views A and B both shown as "Front", A is
        // remembered but B is returned.
        if (!ident.isEmpty() && view->GetName() == ident) return view.get();
        if (!first && !name.isEmpty() && view->GetDisplayName() == name) first = view.get();
    }
    // Reached when no identifier matched: the first view with the display name, or null.
    return first;
}

// Walks the tree depth first, so views come in the order of the text. The element passed in is not
// tested itself, just what lies below it. Elements that match no view are skipped, and a view
// named twice is added twice.
void CollectNamedViews(const CLitVornic& core, const platform::XmlElement& element,
                       std::vector<CLitView*>& views) {
    for (const platform::XmlElement& child : element) {
        if (child.rawName() == "CLitModifiable")
            if (CLitView* const view = FindNamedView(core, child)) views.push_back(view);
        // Outside the test above, so elements are searched at any depth, also below ones that
        // named a view.
        CollectNamedViews(core, child, views);
    }
}

/// The views that the text names as users see them; texts with identifiers alone name none.
std::vector<CLitView*> ReadViewSelection(const CLitVornic& core,
                                         const platform::XmlDocument& document) {
    std::vector<CLitView*> views;
    CollectNamedViews(core, document.root(), views);
    return views;
}

// The caller has to make sure that there is a current viewport. The switch goes through the
// command manager instead of acting on the viewport directly.
void PushLayer(CLitVornic& core, CLitView& layer) {
    const auto command = LitMake<CLitCmdChangeView>(core.GetCurrentViewport());
    command->SetView(&layer);
    core.GetCommandManager()->PushCommand(command);
}

} // namespace

// Showing

bool CLitVornicAPI::GoToConfiguration(const QString& name) {
    return m_pVornic &&
           CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ActivateViewLink(name);
}

bool CLitVornicAPI::GoToView(const QString& name) {
    // Views of the document come first; the CAD views and captures below are searched when this
    // has failed.
    if (GoToConfiguration(name)) return true;
    if (!m_pVornic || !m_pVornic->GetCurrentViewport()) return false;
    const CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    // The order decides when a name fits both kinds: the CAD view wins and the capture is not
    // tried.
    for (const CLitView::Type kind : {CLitView::LIT_CAD_VIEW, CLitView::LIT_CAD_PMI_VIEW}) {
        // The search is limited to views of the current kind, so the kind is known when the mode
        // is chosen below.
        const LitRef<CLitView> view(viewports.ResolveViewReference(name, viewports.GetViews(kind)));
        if (!view) continue;
        // The mode is changed for CAD views, not for captures, and before the view is activated.
        if (kind == CLitView::LIT_CAD_VIEW) m_pVornic->SetMode(LitVornicMode::LIT_VIEW_MODE);
        CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ActivateView(*view);
        return true;
    }
    return false;
}

bool CLitVornicAPI::GoToLayer(const QString& name) {
    CLitView* const layer =
        m_pVornic ? m_pVornic->GetViewportManager()->FindConfigurationByName(name) : nullptr;
    if (layer && m_pVornic->GetCurrentViewport()) PushLayer(*m_pVornic, *layer);
    // Tells whether the name was found. Without a current viewport this is still true, though no
    // command was pushed.
    return layer;
}

// Listing

QString CLitVornicAPI::GetAllConfigurations() const {
    if (!m_pVornic) return {};
    Objects objects;
    AppendViews(*m_pVornic, objects);
    return ListText(objects);
}

QString CLitVornicAPI::GetAllViews() const {
    if (!m_pVornic) return {};
    Objects objects;
    // The document's own views are gathered first, then CAD views, then captures; the filter
    // applies to the first group alone.
    AppendViews(*m_pVornic, objects);
    AppendViewsOfKind(*m_pVornic, CLitView::LIT_CAD_VIEW, objects);
    AppendViewsOfKind(*m_pVornic, CLitView::LIT_CAD_PMI_VIEW, objects);
    return ListText(objects);
}

QString CLitVornicAPI::GetCADViews() const {
    if (!m_pVornic) return {};
    Objects objects;
    AppendViewsOfKind(*m_pVornic, CLitView::LIT_CAD_VIEW, objects);
    return ListText(objects);
}

QString CLitVornicAPI::GetCADCaptures() const {
    if (!m_pVornic) return {};
    Objects objects;
    AppendViewsOfKind(*m_pVornic, CLitView::LIT_CAD_PMI_VIEW, objects);
    return ListText(objects);
}

QString CLitVornicAPI::GetAllLayers() const {
    if (!m_pVornic) return {};
    const auto layers = LitMake<CLitSelection>(true);
    for (const LitRef<CLitView>& layer :
         m_pVornic->GetViewportManager()->GetViews(CLitView::LIT_LAYER))
        if (!layer->m_bBuiltIn)
            AddStandIn(*layers, *m_pVornic, layer->GetName(), layer->GetDisplayName());
    return layers->ToXmlText(false);
}

QString CLitVornicAPI::GetAllMarkers() const {
    if (!m_pVornic) return {};
    const auto markers = LitMake<CLitSelection>(true);
    // They have no identifiers but their labels.
    for (const auto& [frame, marker] : m_pVornic->GetKeyframer()->GetMarkers())
        AddStandIn(*markers, *m_pVornic, marker->GetLabel(), marker->GetLabel());
    return SelectionText(*markers);
}

QString CLitVornicAPI::GetChildrenView(const QString& name) const {
    if (!m_pVornic) return {};
    const auto children = LitMake<CLitSelection>(true);
    // An unknown name leaves the selection empty, but it still goes through SelectionText; the
    // plain empty string is returned when there is no document.
    if (CLitView* const view = FindView(name))
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            for (const LitRef<CLitKAssyGroup>& object :
                 view->GetActorState(state, true).m_objects.GetAll())
                children->Add(object.get());
    return SelectionText(*children);
}

// The frame's list of views

void CLitVornicAPI::ScrollViewToTop(const QString& name) {
    // m_pVornic is used below without a test of its own, so this relies on FindView giving null
    // when there is no document.
    const CLitView* const view = FindView(name);
    if (!view) return;
    CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    // std::cref hands the observers the view itself and not a copy.
    viewports.Send(&CLitIObsViewportManager::OnScrollToView, &viewports, std::cref(*view));
}

bool CLitVornicAPI::SelectViews(const QString& selection) {
    if (!m_pVornic) return false;
    const auto views = LitMake<CLitFList<CLitView>>();
    // ReadViewSelection keeps repeated views, so AddUnique is what makes each one appear once in
    // the list.
    for (CLitView* const view : ReadViewSelection(*m_pVornic, ReadScriptText(*this, selection)))
        views->AddUnique(view);
    CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    // This method lets go of the list when it returns; an observer that needs it for longer has to
    // hold it itself.
    viewports.Send(&CLitIObsViewportManager::OnSelectViews, &viewports, std::cref(*views));
    return true;
}

bool CLitVornicAPI::FilterViews(const QString& selection) {
    // A text that names no view still leads to the call, with an empty list. Repeated views are
    // passed on as they come.
    if (m_pVornic)
        m_pVornic->GetViewportManager()->FilterViews(
            ReadViewSelection(*m_pVornic, ReadScriptText(*this, selection)));
    return false;
}
