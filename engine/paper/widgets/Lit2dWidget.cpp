/*
 * Gives sheet widgets their stacking depth, their hit test by screen rectangle and their drawing.
 * Each new widget takes its depth from a counter in the document, and SetDepth moves the counter
 * on when needed, so the next new widget gets a higher number. Depths become drawing orders and
 * pick values through two free functions. Drawing and hit tests work through the drawable and do
 * nothing without one.
 */
#include "engine/paper/widgets/Lit2dWidget.h"

#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"

#include <QFileInfo>

#include <algorithm>
#include <limits>

namespace {

constexpr std::int32_t WIDGET_LABEL_BACKGROUND = 72900, WIDGET_LABEL_DEPTH = 72901;

const LitPropertyTable<CLit2dWidget>& GetStackingProperties() {
    static const auto properties = [] {
        LitPropertyTable<CLit2dWidget> table;
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Widget.Background",
                                                        {WIDGET_LABEL_BACKGROUND, 0, 10}),
                  &CLit2dWidget::IsBackground, &CLit2dWidget::SetBackground);
        table
            .Add(MakePropertyPrototype<CLitPropNumerical<std::int32_t>>(
                     u"Widget.Depth", {WIDGET_LABEL_DEPTH, 0, 11}),
                 &CLit2dWidget::GetDepth, &CLit2dWidget::SetDepth)
            .When([](CLit2dWidget& widget) { return widget.GetVornic() != nullptr; })
            .Adjust([](CLit2dWidget& widget, CLitProperty& depth) {
                // The counter lies above the depths reserved so far, so the upper limit lets a
                // widget pass all of those. If it stands at 5, SetDepth(5) moves it to 6.
                if (const CLitVornic* const core = widget.GetVornic())
                    static_cast<CLitPropNumerical<std::int32_t>&>(depth).SetRange(
                        0, core->GetCurrentWidgetDepth(), true);
            });
        table.AddList(&CLit2dWidget::AppendMetaPropertyModifiers);
        return table;
    }();
    return properties;
}

// A depth below the counter leaves it alone, so it never runs backwards. The largest integer is
// left out because adding 1 would overflow.
void ReserveWidgetDepth(CLitVornic& core, std::int32_t depth) {
    if (depth >= core.GetCurrentWidgetDepth() && depth < std::numeric_limits<std::int32_t>::max())
        core.SetCurrentWidgetDepth(depth + 1);
}

} // namespace

// Without a document the depth is 0. Once the counter has reached the largest integer it stays
// there, and further widgets share that depth.
std::int32_t TakeWidgetDepth(CLitVornic* core) {
    if (!core) return 0;
    const std::int32_t depth = core->GetCurrentWidgetDepth();
    ReserveWidgetDepth(*core, depth);
    return depth;
}

// Doubling leaves an odd number free between neighbours: depths 3 and 4 give 6 and 8. The clamp
// keeps the product within 32 bits, at most 2147483646.
std::int32_t GetWidgetOrder(std::int32_t depth) {
    constexpr std::int32_t LIMIT = std::numeric_limits<std::int32_t>::max() / 2;
    return 2 * std::clamp(depth, -LIMIT, LIMIT);
}

// Order 6 gives 1e10 - 6 in the background and -1e10 - 6 elsewhere, so the two layers can't
// overlap. Within a layer, a higher order gives a smaller value.
double GetWidgetPickValue(std::int32_t order, bool background) {
    constexpr double LAYER_OFFSET = 1e10; // Beyond any order.
    return (background ? LAYER_OFFSET : -LAYER_OFFSET) - order;
}

// Construction alone advances the document's counter, even if the widget is never added.
CLit2dWidget::CLit2dWidget(CLitVornic* core) : CLitPub(core), m_nDepth(TakeWidgetDepth(core)) {
    m_bPickWithoutBound = true;
    m_bInEffectPasses = false;
    SetPickable(false);
    SetScreenPicked(true);
}

void CLit2dWidget::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLit2dWidget*>(&source)) {
        // A copy shares its source's depth, and the counter isn't touched. A source of another
        // type leaves both fields alone.
        m_nDepth = other->m_nDepth;
        m_bBackground = other->m_bBackground;
    }
    CLitPub::CopyFrom(source);
}

CLitViewport* CLit2dWidget::GetViewport() const {
    return m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
}

void CLit2dWidget::SetDepth(std::int32_t depth) {
    if (!m_pVornic || depth == m_nDepth) return;
    m_nDepth = depth;
    ReserveWidgetDepth(*m_pVornic, depth);
}

bool CLit2dWidget::IsClippingForTechnicalIllustration() const {
    return GetDrawable2d() && GetDrawable2d()->m_bClipForTechnicalIllustration;
}

LitFreezeMode CLit2dWidget::GetFreezeMode() const {
    return GetDrawable2d() ? GetDrawable2d()->m_nFreezeMode : LIT_NO_FREEZE;
}

// The player's freeze counts only with a document; the drawable's own mode counts regardless.
bool CLit2dWidget::IsFrozen() const {
    return GetFreezeMode() == LIT_FREEZE || (IsFrozenInPlayer() && m_pVornic);
}

bool CLit2dWidget::LinksToFile() const {
    const CLitIOManager* const files = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    // The link is resolved first, and a folder or a missing file doesn't count.
    return files && GetLink().IsDefined() &&
           QFileInfo(files->FindResourceFile(GetLink().m_strValue)).isFile();
}

// Frozen widgets intersect nothing, so HitTest can't find them.
bool CLit2dWidget::IntersectsScreenBox(const QRectF& box) const {
    const CLitDraw2dWidget* const drawable = GetDrawable2d();
    return drawable && GetViewport() && !IsFrozen() &&
           drawable->GetPixelRect(GetViewport()).intersects(box);
}

bool CLit2dWidget::HitTest(CLitDC*, const CLitAxis*) {
    // The arguments are ignored: the area comes from the renderer, and without one nothing is hit.
    const std::optional<QRect>& area = CLitRenderer::GetPickArea();
    return area && IntersectsScreenBox(*area);
}

void CLit2dWidget::DrawContent(CLitDC* dc) {
    CLitDraw2dWidget* const drawable = GetDrawable2d();
    if (!drawable || !dc) return;
    // Drawing into a viewport other than the current one leaves the handles as they are.
    if (dc->GetViewport() == GetViewport()) UpdateHandles();
    CLitMaterial material;
    // The ordinary pass keeps the material's colour even while the widget pulses.
    const bool pulses = dc->m_nPass != LIT_PASS_ORDINARY && LitIsPulsing(*this);
    drawable->Draw(*dc, pulses ? GetPulseColor() : GetMaterial(material).m_diffuse);
}

void CLit2dWidget::DrawAnchors(CLitDC* dc) {
    UpdateHandles();
    CLitPub::DrawAnchors(dc);
}

void CLit2dWidget::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetStackingProperties().Append(*this, list, all);
}
