/*
 * Decides how large a document's sheet is, in millimetres, and maps between the sheet and window
 * pixels. The size comes from a capture, from the main window's shape or from the stored width and
 * height, in that order. UpdateViewport turns it into the paper rectangle of a viewport, which the
 * conversions then read, so they are right only after it has run for the current size, zoom and
 * pan. It also notifies observers when the size differs from the one last announced. Added,
 * removed or moved panels can widen a sheet that follows the window.
 */
#include "engine/paper/LitPaperOutputManager.h"

#include "engine/animation/LitTrack.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/LitIPaperText.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/preferences/LitSetting.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

const LitManagerRegistrar<CLitPaperOutputManager, CLitIObsPaperOutputManager> s_paperRegistrar;

// Ids for SetFormatById, not to be mixed with the legacy values: 2 is A4 here but a screen there.
constexpr std::int32_t PAPER_A4 = 2, PAPER_A3 = 3;

/// Values of "PaperOutput.size". Those from LEGACY_FIRST_SCREEN to LEGACY_LAST_SCREEN were screens.
constexpr std::int32_t LEGACY_A3 = 1, LEGACY_FIRST_SCREEN = 2, LEGACY_LAST_SCREEN = 4;

const LitSetting<LitSettingProperty::Choice>& LegacyPaperSetting() {
    static const LitSetting<LitSettingProperty::Choice> setting(u"PaperOutput.size", LIT_NO_GROUP);
    return setting;
}

// NaN fails the comparisons and infinity fails the test of the sum.
bool IsUsablePaper(const QSizeF& size) {
    return size.width() > 0 && size.height() > 0 && std::isfinite(size.width() + size.height());
}

/// What a window shows of the sheet's plane: all of the sheet, centred, before zoom and pan.
QRectF FitPaperToWindow(const QSizeF& paper, const CLitViewport& viewport) {
    // Expanding makes the window's shape cover the sheet: a window of 1600 by 800 and a sheet of
    // 297 by 210 give 420 by 210 at zoom 1. Without pan the left edge is then at -61.5 and the top
    // at 0. A larger seen zoom shows more of the plane.
    const QSizeF visible =
        QSizeF(viewport.GetSize()).scaled(paper, Qt::KeepAspectRatioByExpanding) *
        viewport.GetSeenZoom();
    const auto [panX, panY] = viewport.GetSeenPan();
    return {QPointF(panX - (visible.width() - paper.width()) / 2,
                    panY - (visible.height() - paper.height()) / 2),
            visible};
}

/// The right edge of a panel where it stands furthest to the right. What an animation moves may
/// come from beside the sheet: there it lies apart from its leftmost place.
float FindRightmost(const CLit2dWidgetPanel& panel) {
    static const std::int32_t s_nLeft = CLitPropIDServer::Instance().GetID(u"Widget.Left");
    CLitTrack* const track = panel.GetTrack(s_nLeft);
    // Sorted, so the first place is the leftmost and the last the rightmost.
    std::set<float> places;
    const auto add = [&](std::int32_t time) {
        const LitRef<CLitProperty> value = track->GetValueAt(float(time));
        if (const auto* const left = dynamic_cast<const CLitPropNumerical<float>*>(value.get()))
            places.insert(left->GetValue());
    };
    if (track && !track->IsEmpty()) {
        add(0);
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            add(time);
    }
    // Without a track, or with no value of type float in it, the panel's present place counts.
    if (places.empty()) return panel.GetRight();
    const float least = *places.begin(), width = panel.GetWidth();
    // Drops places a full width or more from the leftmost. With a width of 50 and places 10, 40
    // and 300, the limit is 60, 300 goes and the result is 90. The first condition keeps the
    // leftmost itself when the width is 0, so the set can't become empty.
    std::erase_if(places, [=](float left) { return left > least && left >= least + width; });
    return *places.rbegin() + width;
}

} // namespace

CLitPaperOutputManager::CLitPaperOutputManager() {
    // 0 is neither A3 nor a screen, so SetLegacyFormat takes it as A4 unless a preference or the
    // document sets another value.
    SetLegacyPaperSize(0);
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    const CLitPropertySet& defaults = CLitVornicPreferences::GetInstance();
    for (const CLitProperty* property : properties)
        if (const CLitProperty* const preferred = defaults.FindProperty(GetMemberID(*property)))
            SetProperty(LitClone(*preferred));
}

// Conversions

double CLitPaperOutputManager::GetScale(const CLitViewport* viewport) {
    // The scale is in pixels per millimetre. 1 stands in while there is no rectangle or window
    // yet, which also keeps ScreenToPaper from dividing by zero. Height alone is enough, since
    // FitPaperToWindow gives the rectangle the window's proportions.
    if (!viewport || viewport->GetPaperRect().isEmpty() || viewport->GetSize().isEmpty()) return 1;
    return viewport->GetSize().height() / viewport->GetPaperRect().height();
}

sglVec2f CLitPaperOutputManager::PaperToScreen(const CLitViewport* viewport, const sglVec2f& point,
                                               bool apply) {
    if (!viewport || !apply) return point;
    // The rectangle's corner is the window's corner in millimetres. With a left edge of -61.5 and
    // 800 pixels for 210 mm, x = 0 on the sheet lands near pixel 234.
    const QPointF pixel =
        (QPointF(point.x, point.y) - viewport->GetPaperRect().topLeft()) * GetScale(viewport);
    return {float(pixel.x()), float(pixel.y())};
}

sglVec2f CLitPaperOutputManager::ScreenToPaper(const CLitViewport* viewport, const sglVec2f& point,
                                               bool apply) {
    if (!viewport || !apply) return point;
    // The inverse of PaperToScreen: the corner is in millimetres, so it is added after the
    // division.
    const QPointF place =
        QPointF(point.x, point.y) / GetScale(viewport) + viewport->GetPaperRect().topLeft();
    return {float(place.x()), float(place.y())};
}

sglVec3f CLitPaperOutputManager::PaperToScreen3(const CLitViewport* viewport, const sglVec3f& point,
                                                bool apply) {
    const sglVec2f pixel = PaperToScreen(viewport, {point.x, point.y}, apply);
    return {pixel.x, pixel.y, point.z};
}

sglVec3f CLitPaperOutputManager::ScreenToPaper3(const CLitViewport* viewport, const sglVec3f& point,
                                                bool apply) {
    const sglVec2f place = ScreenToPaper(viewport, {point.x, point.y}, apply);
    return {place.x, place.y, point.z};
}

float CLitPaperOutputManager::PaperLengthToScreen(float length,
                                                  const CLitViewport& viewport) const {
    return PaperToScreenLength(&viewport, length);
}

// The paper in force

QSizeF CLitPaperOutputManager::GetOrientedSize() const {
    // Width and height are stored for the upright sheet; landscape only swaps them, 210 by 297
    // becoming 297 by 210.
    const QSizeF upright(GetWidth(), GetHeight());
    return IsLandscape() ? upright.transposed() : upright;
}

QSizeF CLitPaperOutputManager::GetPaperSize() const {
    if (!m_pVornic) return {100, 100};
    // A capture overrides the format and the window alike.
    if (m_capturePaper) return *m_capturePaper;
    const CLitViewport* const main = m_pVornic->GetMainViewport();
    // The height stays as stored and the width follows the wider of the window and the panels. At
    // a height of 200, a window aspect of 1.5 and a taken aspect of 1.8 give a width of 360.
    // m_dTakenAspect must have been measured before.
    if (main && !main->GetSize().isEmpty() && GetPaperFormatId() == CLitPaperServer::VIEWPORT)
        return {float(std::max(main->GetAspect(), m_dTakenAspect) * GetHeight()), GetHeight()};
    return GetOrientedSize();
}

double CLitPaperOutputManager::GetPaperAspect() const {
    const QSizeF size = GetPaperSize();
    return IsUsablePaper(size) ? size.width() / size.height() : 1;
}

std::int32_t CLitPaperOutputManager::GetPaperFormatId() const {
    // Reporting a custom format during a capture also stops MeasureTakenAspect and FollowPanels
    // from treating the sheet as one that follows the window.
    if (!m_pVornic || m_capturePaper) return CLitPaperServer::CUSTOM;
    return CLitPaperServer::Instance().GetIdByName(GetFormat());
}

QRectF CLitPaperOutputManager::GetPaperExtent(const CLitViewport& viewport) const {
    const double scale = GetScale(&viewport);
    // In window pixels. The sign turns because the rectangle says where the window starts on the
    // sheet, and this says where the sheet starts in the window.
    return {-viewport.GetPaperRect().topLeft() * scale, GetPaperSize() * scale};
}

QRectF CLitPaperOutputManager::MoveOntoPaper(const QRectF& rect,
                                             const CLitViewport& viewport) const {
    const QRectF sheet = GetPaperExtent(viewport);
    // Never negative, as std::clamp needs ordered bounds. A rectangle larger than the sheet is put
    // at its left or top edge and juts out on the other side.
    const QSizeF room = (sheet.size() - rect.size()).expandedTo({0, 0});
    return {QPointF(std::clamp(rect.left(), sheet.left(), sheet.left() + room.width()),
                    std::clamp(rect.top(), sheet.top(), sheet.top() + room.height())),
            rect.size()};
}

QSize CLitPaperOutputManager::GetPaperScreenSize(const CLitViewport& viewport) const {
    const QSizeF size = GetPaperExtent(viewport).size();
    // As floats, a sheet that fills the window isn't a rounding error short of it.
    return {int(float(size.width())), int(float(size.height()))};
}

int CLitPaperOutputManager::GetPaperScreenHeight(const CLitViewport& viewport) const {
    return GetPaperScreenSize(viewport).height();
}

void CLitPaperOutputManager::PublishPaperSize() const {
    // The stored size on purpose of the format: neither a capture nor widening by panels enters
    // the shared extents.
    const QSizeF size = GetOrientedSize();
    LitPaperExtents::Current() = {float(size.width()), float(size.height())};
}

bool CLitPaperOutputManager::UpdatePaperFormat() {
    // Changes nothing and only reports whether there is a document with a usable size.
    return m_pVornic && IsUsablePaper(GetPaperSize());
}

// Viewports

void CLitPaperOutputManager::MeasureTakenAspect() {
    // Reset before the early return, so that with another format or no panels the window's aspect
    // decides alone.
    m_dTakenAspect = 0;
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || GetPaperFormatId() != CLitPaperServer::VIEWPORT || !(GetHeight() > 0)) return;
    // Those that are hidden are in the tree alone.
    std::vector<CLitActor*> actors;
    scene->GetAssyRoot()->CollectActors(actors);
    // A docked one follows the sheet.
    if (CLitVectorImageBOM* const table = FindBomTable(m_pVornic);
        table && table->IsVisible() && !table->IsDocked())
        actors.push_back(table);
    for (CLitActor* const actor : actors) {
        const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(actor);
        if (!panel || panel->GetUnits() != LitWidgetUnits::LIT_MILLIMETRES) continue;
        // An image area is deleted by hiding it.
        if (panel->Is2dArea() && !panel->IsVisible()) continue;
        // Whole millimetres count: on a sheet 300 wide, a panel ending at 300.4 doesn't widen it.
        m_dTakenAspect =
            std::max(m_dTakenAspect, std::floor(FindRightmost(*panel)) / double(GetHeight()));
    }
}

void CLitPaperOutputManager::FollowPanels(const std::vector<CLitActor*>& actors) {
    const auto isPanel = [](const CLitActor* actor) {
        return dynamic_cast<const CLit2dWidgetPanel*>(actor) != nullptr;
    };
    if (GetPaperFormatId() != CLitPaperServer::VIEWPORT || std::ranges::none_of(actors, isPanel))
        return;
    // Taken before measuring, which can change what GetPaperSize returns; a refresh is needed only
    // if it did.
    const QSizeF former = GetPaperSize();
    MeasureTakenAspect();
    if (GetPaperSize() != former) RefreshAll();
}

void CLitPaperOutputManager::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    // Whoever adds a new one still places it.
    const CLitCommandManager* const commands = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    if (commands && (commands->IsUndoing() || commands->IsRedoing())) FollowPanels(actors);
}

void CLitPaperOutputManager::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                             const std::set<CLitKAssyGroup*>&) {
    FollowPanels(actors);
}

void CLitPaperOutputManager::UpdateViewport(CLitViewport* viewport) {
    // Must come first, since GetPaperSize reads the measured aspect.
    MeasureTakenAspect();
    const QSizeF paper = GetPaperSize();
    if (!viewport || viewport->GetSize().isEmpty() || !IsUsablePaper(paper)) return;
    viewport->SetPaperRect(FitPaperToWindow(paper, *viewport));
    if (CLitCamera* const camera = viewport->GetCamera())
        camera->SetAspect(viewport->GetAspect(), GetPaperAspect(), viewport->GetSeenZoom(),
                          viewport->GetPanFraction());

    // Zoom and pan leave the size alone and end here. Of several viewports, the first one updated
    // announces a new size, before UpdateViewports reaches the rest. A capture of another size is
    // announced too, and so is the return from it.
    if (m_notifiedSize == paper) return;
    // Stored before notifying, so an observer that causes another update with the same size
    // doesn't set off a second notification.
    const std::optional<QSizeF> former = std::exchange(m_notifiedSize, paper);
    const QSizeF old = former.value_or(QSizeF(-1, -1));
    NotifyPaperChanged({.hadPaper = former.has_value(),
                        .oldWidth = float(old.width()),
                        .oldHeight = float(old.height()),
                        .newWidth = float(paper.width()),
                        .newHeight = float(paper.height())});
}

void CLitPaperOutputManager::UpdateViewports() {
    if (const CLitViewportManager* const manager =
            m_pVornic ? m_pVornic->GetViewportManager() : nullptr)
        for (const LitForwardRef<CLitViewport>& viewport : manager->GetViewports())
            UpdateViewport(viewport.get());
}

void CLitPaperOutputManager::RefreshTexts() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return;
    LitActorList actors;
    scene->GetSpecialActors(actors);
    for (CLitActor* actor : actors) {
        auto* const text = dynamic_cast<CLitIPaperText*>(actor);
        if (!text) continue;
        text->RefreshText();
        actor->UpdateFromAnchors();
        actor->UpdateBound();
    }
}

void CLitPaperOutputManager::RefreshAll() {
    // Viewports come first, because the scale for which texts are laid out depends on their paper
    // rectangles; drawing comes last.
    UpdateViewports();
    RefreshTexts();
    if (m_pVornic) m_pVornic->RedrawAll();
}

void CLitPaperOutputManager::SetCapture(const std::optional<QSizeF>& paperSize) {
    // An unusable size ends the capture just as an empty optional does, so GetPaperSize never
    // returns one from here.
    m_capturePaper = paperSize && IsUsablePaper(*paperSize) ? paperSize : std::nullopt;
    RefreshAll();
}

void CLitPaperOutputManager::NotifyPaperChanged(const SPaperChangeInfo& info) {
    Send(&CLitIObsPaperOutputManager::OnPaperChanged, this, info);
}

void CLitPaperOutputManager::BeginZoom(CLitViewport&) { m_bInteractiveZoom = true; }

void CLitPaperOutputManager::EndZoom(CLitViewport& viewport) {
    // Cleared before the redraw, so that drawing no longer finds a zoom in progress.
    m_bInteractiveZoom = false;
    viewport.Redraw();
}

// Documents

std::int32_t CLitPaperOutputManager::GetLegacyPaperSize() const {
    return std::int32_t(LegacyPaperSetting().Get(*this));
}

void CLitPaperOutputManager::SetLegacyPaperSize(std::int32_t size) {
    LegacyPaperSetting().Set(*this, std::uint32_t(size));
}

void CLitPaperOutputManager::ReadXml(const platform::XmlElement& element) {
    // Clears what the constructor took from the preferences. Otherwise a document without these
    // values would seem to have them, and the legacy size would not be consulted.
    SetFormat({});
    SetWidth(0);
    SetHeight(0);
    CLitManager::ReadXml(element);
    // Tests the stored size, as GetPaperSize could answer with a capture, the window's shape or
    // its 100 by 100 fallback.
    if (GetFormat().isEmpty() || !IsUsablePaper(GetOrientedSize())) SetLegacyFormat();
    UpdateViewports();
}

void CLitPaperOutputManager::SetLegacyFormat() {
    const std::int32_t size = GetLegacyPaperSize();
    // 1 becomes A3, 2 to 4 become the format that follows the window, and any other value, 0
    // included, becomes A4.
    if (size < LEGACY_FIRST_SCREEN || size > LEGACY_LAST_SCREEN)
        return SetFormatById(size == LEGACY_A3 ? PAPER_A3 : PAPER_A4);
    SetFormatById(CLitPaperServer::VIEWPORT);
}
