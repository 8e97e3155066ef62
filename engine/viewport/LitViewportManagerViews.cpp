#include "engine/actors/LitCameraActor.h"
#include "engine/annotations/LitPropAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManagerData.h"
#include "engine/views/LitNavigator.h"
#include "Fennix/LitModifier.h"
#include "Fennix/LitPropertySet.h"
#include "platform/Texts.h"

#include <algorithm>

CLitFList<CLitView>& CLitViewportManager::GetViews(std::int32_t kind) const {
    switch (kind) {
    case CLitView::LIT_LAYER:
        return *m_views->m_configurations;
    case CLitView::LIT_CAD_VIEW:
        return *m_views->m_cadViews;
    case CLitView::LIT_CAD_PMI_VIEW:
        return *m_views->m_cadPmiViews;
    default:
        return GetViewsOfList(m_bAlternateViews);
    }
}

CLitFList<CLitView>& CLitViewportManager::GetViewsOfList(bool alternate) const {
    return alternate ? *m_views->m_alternateViews : *m_views->m_views;
}

CLitView* CLitViewportManager::GetFirstUserView() const {
    for (const LitRef<CLitView>& view : GetViews())
        if (!view->m_bUsedByUpdatableCapture) return view.get();
    return nullptr;
}

void CLitViewportManager::CollectUserViews(std::vector<CLitView*>& list) const {
    for (const LitRef<CLitView>& view : GetViews())
        if (!view->m_bUsedByUpdatableCapture && std::ranges::find(list, view.get()) == list.end())
            list.push_back(view.get());
}

CLitView* CLitViewportManager::FindConfigurationByName(const QString& name) const {
    for (const LitRef<CLitView>& view : *m_views->m_configurations)
        if (view->GetDisplayName() == name) return view.get();
    return nullptr;
}

CLitView* CLitViewportManager::GetDefaultConfiguration() const {
    for (const LitRef<CLitView>& view : *m_views->m_configurations)
        if (view->m_bBuiltIn) return view.get();
    return nullptr;
}

static QString GetWord(CLitViewportManager::NameWord word) {
    constexpr std::array TEXTS{11139, 11125, 11120, 11256};
    return platform::text(TEXTS[std::size_t(word)]);
}

void CLitViewportManager::NoteName(NameWord word, const QString& name) {
    const QString start = GetWord(word) + u' ';
    std::int32_t& largest = m_nameNumbers[std::size_t(word)];
    if (name.startsWith(start)) largest = std::max(largest, name.mid(start.size()).toInt());
}

QString CLitViewportManager::MakeName(NameWord word) {
    return GetWord(word) + u' ' + QString::number(++m_nameNumbers[std::size_t(word)]);
}

// Documents that were made without this program may say nothing of their camera, or half of it.
static bool HasOwnView(const CLitPropertySet* camera) {
    if (!camera) return false;
    const auto has = [camera](QStringView name) { return camera->FindPropertyByName(name); };
    return has(u"Anchor.1") && has(u"Anchor.2") && has(u"Navigator.Camera.Proj.Persp") &&
           (has(u"Navigator.Camera.Fov") || has(u"Navigator.Camera.Height"));
}

static void LookThrough(CLitNavigator& navigator, CLitCameraActor& camera) {
    camera.UpdateLocation();
    const LitRef<CLitPropertySet> view = camera.CreatePropertySet();
    CLitModifierList modifiers;
    navigator.AppendCameraModifiers(modifiers, true);
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        modifier->Apply(view->FindProperty(modifier->GetPropertyID()));
}

void CLitViewportManager::ShowLoadedScene() {
    CLitNavigator* const navigator = m_pCurrent ? m_pCurrent->GetNavigator() : nullptr;
    // What comes into an open document leaves the view alone.
    if (!navigator || !m_cameraActor || std::exchange(m_bSceneShown, true)) return;
    if (HasOwnView(m_cameraActor->GetNeutralSet())) return LookThrough(*navigator, *m_cameraActor);
    navigator->ZoomAll(*navigator->GetCamera());
    m_cameraActor->CaptureFromViewport();
    m_cameraActor->CaptureNeutralSet();
}
