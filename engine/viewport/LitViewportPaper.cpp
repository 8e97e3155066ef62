/*
 * Keeps three things in step as the window, zoom or pan changes: the paper, the camera and the
 * widgets laid over them. Two states are combined into what is seen: m_paper, set by zoom and pan
 * calls, and m_room, refitted to the window when its size changes. Setters store their part and
 * then go through ApplyPaper, which passes the sum on. The rest computes letterbox margins and
 * answers questions about the tile being drawn.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitTile.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"

#include <algorithm>
#include <cmath>

// The part of the window that is drawn in, and the paper that the scene is laid out on.

namespace {

// Limits that SetZoom applies to m_paper alone; the room's own zoom is not clamped here.
constexpr float SMALLEST_ZOOM = 0.25f, LARGEST_ZOOM = 10;

constexpr float ASPECT_16_9 = 16.0f / 9, ASPECT_4_3 = 4.0f / 3;

// Null outside tile drawing, which makes the getters at the end fall back to scale 1 and to column
// and row 0.
const LitTile* GetTile() {
    return CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_TILES ? LitTile::GetCurrent()
                                                                    : nullptr;
}

} // namespace

// Size

void CLitViewport::OnSize(int width, int height) {
    if (width <= 0 || height <= 0 || !m_renderContext) return;
    const QSize size(width, height);
    if (size == GetSize()) return;
    // GetSize() still gives the former size here, so the room is noted before Resize and fitted
    // after it. Swapping these would note the new window instead of the one being left.
    m_room.Note(*this);
    m_renderContext->Resize(size);
    m_room.m_shown = m_room.Fit(*this);
    if (m_navigator) m_navigator->OnViewportSize(width, height);
    // What the pointer was over lies somewhere else now.
    OnMouseLeave();
    CLitIPaper* const paper = GetPaper();
    if (paper) paper->UpdateForViewport(*this);
    if (m_pManager) m_pManager->NotifyViewportZoomChanged(this);
    if (paper) paper->UpdateWidgets();
    RedrawLater();
}

// Paper

std::array<float, 2> CLitViewport::GetSeenPan() const {
    // Both pans are added per axis: 3 from the paper and -1 from the room are seen as 2. Keeping
    // them apart lets the room change without touching the pan that was set.
    const std::array<float, 2>& room = m_room.m_shown.m_pan;
    return {m_paper.m_pan[0] + room[0], m_paper.m_pan[1] + room[1]};
}

// The pan as a share of the window: one that converts to 200 pixels in a window 800 wide gives
// 0.25. Without a paper or a window size the pan is returned unconverted, which also avoids
// dividing by zero.
std::array<float, 2> CLitViewport::GetPanFraction() const {
    const CLitIPaper* const paper = GetPaper();
    const QSize size = GetSize();
    const auto [panX, panY] = GetSeenPan();
    if (!paper || size.isEmpty()) return {panX, panY};
    return {paper->PaperLengthToScreen(panX, *this) / float(size.width()),
            paper->PaperLengthToScreen(panY, *this) / float(size.height())};
}

// The paper is updated before the camera, because GetPanFraction asks the paper to convert
// lengths.
void CLitViewport::ApplyPaper() {
    CLitIPaper* const paper = GetPaper();
    if (paper) paper->UpdateForViewport(*this);
    if (m_pManager) m_pManager->NotifyViewportZoomChanged(this);
    if (paper) paper->UpdateWidgets();
    if (CLitCamera* const camera = GetCamera()) camera->SetZoomPan(GetSeenZoom(), GetPanFraction());
}

// Drops a room still waiting in m_former, even if the new one equals what is shown. The exchange
// stores first and compares with the old value, so ApplyPaper runs only on a real change.
void CLitViewport::SetRoom(const LitSheetPart& room) {
    m_room.m_former = {};
    if (std::exchange(m_room.m_shown, room) != room) ApplyPaper();
}

// A waiting room takes precedence, so that reading it before TakeRoom has run hands on the same
// room and window.
LitWindowRoom CLitViewport::GetRoom() const {
    if (!m_room.m_former.m_window.isEmpty()) return m_room.m_former;
    return {GetSize(), m_room.m_shown};
}

// Applies the room at once if its window is empty or has the present size. Otherwise, say a room
// from 800 x 600 in a window of 1000 x 600, it waits in m_former until TakeRoom.
void CLitViewport::ReturnToRoom(const LitWindowRoom& room) {
    if (room.m_window.isEmpty() || room.m_window == GetSize()) return SetRoom(room.m_shown);
    m_room.m_former = room;
}

bool CLitViewport::TakeRoom() {
    // A copy is needed: SetRoom takes a reference and clears m_former before reading it.
    const LitWindowRoom former = m_room.m_former;
    if (former.m_window.isEmpty()) return false;
    m_room.NoteAsIn(former, *this);
    // The saved part is exact only for its own window size; any other size gets a new fit, based
    // on what NoteAsIn has just recorded.
    SetRoom(former.m_window == GetSize() ? former.m_shown : m_room.Fit(*this));
    return true;
}

void CLitViewport::SetZoom(float factor, bool redraw) {
    CLitIPaper* const paper = GetPaper();
    if (!paper || !paper->UpdatePaperFormat()) return;
    // A factor of 0.1 becomes 0.25, and 50 becomes 10.
    m_paper.m_fZoom = std::clamp(factor, SMALLEST_ZOOM, LARGEST_ZOOM);
    ApplyPaper();
    LitSetPaperShown(true);
    if (redraw) Redraw();
}

// There is one slot, so a second save replaces the first. The room is copied whole, including one
// that is still waiting.
void CLitViewport::SaveZoom() {
    m_savedPaper = m_paper;
    m_savedRoom = m_room;
}

void CLitViewport::RestoreZoom() {
    m_paper = m_savedPaper;
    m_room = m_savedRoom;
    ApplyPaper();
}

// Only the paper's own zoom and pan are reset; the room stays, and with it the fit to the window.
void CLitViewport::ResetZoom() {
    m_paper = {};
    ApplyPaper();
}

void CLitViewport::SetPan(const std::array<float, 2>& pan) {
    m_paper.m_pan = pan;
    ApplyPaper();
    LitSetPaperShown(true);
}

// A published paper shows whatever the preference says.
bool LitShowsPaper(const CLitViewport& viewport) {
    const CLitIPaper* const paper = viewport.GetPaper();
    return paper && (paper->IsPaperPublished() || CLitPreferences::GetInstance().GetShowPaper());
}

void LitSetPaperShown(bool on) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Zoom and pan call this each time, so preferences are saved only when the value changes.
    if (preferences.GetShowPaper() == on) return;
    preferences.SetShowPaper(on);
    preferences.SavePreferences(false, true, false);
}

bool CLitViewport::IsOutsidePaper(const QPoint& pixel) const {
    return LitShowsPaper(*this) && !GetPaper()->GetPaperExtent(*this).contains(pixel);
}

QSize CLitViewport::GetPaperSizeInPixels() const {
    const CLitIPaper* const paper = GetPaper();
    if (!paper) return {0, 0};
    const QSizeF size = paper->GetPaperSize();
    // Fractions of a pixel are cut off, not rounded: 595.9 gives 595.
    return {int(paper->PaperLengthToScreen(float(size.width()), *this)),
            int(paper->PaperLengthToScreen(float(size.height()), *this))};
}

double CLitViewport::GetPaperAspect() const {
    const CLitIPaper* const paper = GetPaper();
    const QSizeF size = paper ? paper->GetPaperSize() : QSizeF();
    // A missing paper or one without height counts as square.
    return size.height() > 0 ? size.width() / size.height() : 1;
}

// Letterbox

void CLitViewport::SetAspectRatio(float ratio) {
    m_fAspectRatio = ratio;
    if (m_layOut) m_layOut();
}

void CLitViewport::SetLetterboxColor(const CLitColor& color) {
    // The colour is stored before m_layOut runs, and an unchanged colour causes no new layout.
    if (std::exchange(m_letterboxColor, color) != color && m_layOut) m_layOut();
}

CLitViewport::AspectClass CLitViewport::GetAspectClass() const {
    // Written as a negation so that NaN also counts as free. The comparisons below are exact:
    // 1.78f is LIT_ASPECT_OTHER, not 16:9.
    if (!(m_fAspectRatio > 0)) return LIT_ASPECT_FREE;
    if (m_fAspectRatio == ASPECT_4_3) return LIT_ASPECT_4_3;
    if (m_fAspectRatio == ASPECT_16_9) return LIT_ASPECT_16_9;
    return LIT_ASPECT_OTHER;
}

QRect CLitViewport::GetLetterboxRect(const QRect& client) const {
    if (!(m_fAspectRatio > 0) || client.height() <= 0) return client;
    const float width = float(client.width()), height = float(client.height());
    // A client wider than the ratio gets margins left and right, otherwise above and below. For
    // 1000 x 500 at 4:3, marginX is (1000 - 666.67) / 2 = 166.67 and marginY is 0.
    const bool wide = width / height >= m_fAspectRatio;
    const float marginX = wide ? (width - height * m_fAspectRatio) / 2 : 0;
    const float marginY = wide ? 0 : (height - width / m_fAspectRatio) / 2;
    const int left = int(float(client.x()) + marginX), top = int(float(client.y()) + marginY);
    // Both edges are truncated before subtracting: 833 - 166 gives a width of 667 in that example,
    // so the right edge stays where its own position puts it.
    return {left, top, int(float(client.x()) + width - marginX) - left,
            int(float(client.y()) + height - marginY) - top};
}

// Images larger than the window

double CLitViewport::GetHighResLineScale() const {
    const LitTile* const tile = GetTile();
    return tile ? tile->m_fLineScale : 1;
}

double CLitViewport::GetHighResSizeScale() const {
    const LitTile* const tile = GetTile();
    return tile ? tile->m_fSizeScale : 1;
}

int CLitViewport::GetHighResTileColumn() const {
    const LitTile* const tile = GetTile();
    return tile ? tile->m_nColumn : 0;
}

int CLitViewport::GetHighResTileRow() const {
    const LitTile* const tile = GetTile();
    return tile ? tile->m_nRow : 0;
}
