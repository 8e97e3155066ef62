/*
 * Keeps a document's BOM table as a widget that shows an SVG image of it. Rebuild is the centre:
 * it compares its inputs with those of the last build, lays the table out and, through
 * WriteAndLoad, replaces the image only if the table differs. Rows, hit tests and highlights then
 * work on m_shownTable, the copy of the writer that belongs to the loaded image. While docked, the
 * table takes its place from the sheet and cannot be dragged. The factory and the set-up function
 * tie it to loading and to the scene.
 */
#include "engine/bom/table/LitVectorImageBOM.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/bom/table/LitDrawVectorImageBOM.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <functional>

namespace {

/// Loads the element into the table that the document has.
class CLitVectorImageBOMFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement&, LitCreatedObjects&, bool, CLitLoadContext&) override {
        // Nothing is created here: the table belongs to the document already, and the result only
        // says whether there is one.
        return FindBomTable(m_pVornic);
    }
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        CLitVectorImageBOM* const table = FindBomTable(m_pVornic);
        // What is only inserted leaves the document's table alone.
        if (!table || !(context.m_bAsDocument || context.m_pScenario)) return table;
        LoadValues(element, *table, context);
        table->ReadVisibility(element);
        return table;
    }
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        return Resolve(element, context);
    }
};

// A hidden table joins the scene when it is first shown.
void SetUpBomTable(CLitVornic& core) {
    CLitVectorImageBOM* const table = FindBomTable(&core);
    CLitSceneManager* const scene = core.GetSceneManager();
    CLitViewportManager* const viewports = core.GetViewportManager();
    if (!table || !table->IsVisible() || !scene || !scene->GetScene() || !viewports) return;
    scene->AddActor(table);
    viewports->AddActorToVisibilitySet(table);
}

const LitDocumentSetUpRegistrar s_bomTableSetUp(&SetUpBomTable);
const LitFactoryRegistrar<CLitVectorImageBOMFactory> s_bomTableFactory{"CLitVectorImageBOM"};

} // namespace

// Null without a document or BOM manager, so callers need only one test.
CLitVectorImageBOM* FindBomTable(const CLitVornic* core) {
    const CLitKBOMManager* const bom = core ? core->GetBOMManager() : nullptr;
    return bom ? bom->GetBOMImage() : nullptr;
}

CLitVectorImageBOM::CLitVectorImageBOM(CLitVornic* core) : CLitVectorImage(core), m_writer(core) {
    assert(core);
    // It takes no depth away from the document's widgets.
    core->SetCurrentWidgetDepth(m_nDepth);
    SetName(QStringLiteral("CLitActorBOMId"));
    SetDisplayName(QStringLiteral("BOM"));
    SetGeode(MakeAnnotationGeode(sglMake<CLitDrawVectorImageBOM>().get()).get());
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    ApplySettings(defaults);
    m_defaultVisibility = defaults.GetWidgetBOMVisible() ? LIT_LIVING : LIT_INVISIBLE;
    SetVisibilityState(*m_defaultVisibility, false);
    SetVisibilityMode(*m_defaultVisibility);
}

// The image file was written for this table alone and would otherwise stay behind in the work
// folder.
CLitVectorImageBOM::~CLitVectorImageBOM() { DeleteImageFile(); }

// The table

void CLitVectorImageBOM::Rebuild() {
    const CLitKBOMManager* const bom = m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
    if (!bom || !GetDrawable() || !m_pVornic->GetViewportManager()) return;
    // Width and height can be negative, while the layout needs the plain extent.
    const Inputs inputs{{std::abs(GetWidth()), std::abs(GetHeight())},
                        bom->GetTableRevision(),
                        m_pVornic->GetViewportManager()->GetVisibilityVersion()};
    // This runs before each drawing, so unchanged inputs must end it cheaply. Before the first
    // build m_builtFor is empty and equals nothing. A widget without extent is left for a later
    // call.
    if (m_builtFor == inputs || inputs.m_room.isEmpty()) return;

    const bool resized = !m_builtFor || m_builtFor->m_room != inputs.m_room;
    m_writer.m_colors = m_colors;
    const QSizeF size = m_writer.Layout(inputs.m_room, true, m_font, m_bFilterOnVisibleCallouts);
    // A new revision or visibility version may still lead to the same table. Then no file is
    // written, and the highlighted row is kept.
    const bool changed = !m_shownTable || !m_shownTable->WritesSameTable(m_writer);
    // If writing fails, the return leaves m_builtFor and m_shownTable alone: the next call tries
    // again, and the rows still belong to the image on view. An empty table needs no image.
    if (changed) {
        if (size.isEmpty())
            DeleteImageFile();
        else if (!WriteAndLoad(size))
            return;
        m_shownTable = m_writer;
        // The row has its rectangle from the former table.
        m_row.reset();
    }
    // A new size shifts the cells within the mask even when the table is the same.
    if (changed || resized) GetDrawable()->InvalidateShapeMask();
    m_builtFor = inputs;
}

// Each image gets a file name of its own, and the former file is deleted only after the new one is
// complete. A failure in between leaves the old image on view.
bool CLitVectorImageBOM::WriteAndLoad(const QSizeF& size) {
    const QString path =
        m_pVornic->GetWorkFolder() + QStringLiteral("/BOM_%1.svg").arg(CLitIO::NewIdString());
    CLitVectoWriterSVG svg;
    if (!svg.Begin(path, size, nullptr)) return false;
    m_writer.WriteTable(svg);
    if (!svg.End()) return false;

    DeleteImageFile();
    GetDrawable()->Load(m_pVornic, path);
    // No other widget shows this file.
    if (CLitVectorImageManager* const images = m_pVornic->GetVectorImageManager())
        images->RemoveImage(path);
    return true;
}

void CLitVectorImageBOM::DeleteImageFile() {
    if (GetFilePath().isEmpty()) return;
    CLitIO::DeleteFile(GetFilePath());
    // Loading an empty path detaches the drawable from the deleted file.
    GetDrawable()->Load(nullptr, {});
}

// Place

std::optional<QRectF> CLitVectorImageBOM::GetDockedRect() const {
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    if (!IsDocked() || !paper) return {};
    // The share is the size of the band itself, with the margin outside it. On a sheet 300 high,
    // 20 percent at the bottom gives a band 60 high that ends one margin above the edge.
    const QSizeF sheet = paper->GetPaperSize(), share = sheet * (m_nPercentage / 100.0);
    QRectF rect = QRectF({}, sheet).adjusted(MARGIN, MARGIN, -MARGIN, -MARGIN);
    switch (m_nPosition) {
    case LIT_BOM_BOTTOM:
        rect.setTop(rect.bottom() - share.height());
        break;
    case LIT_BOM_TOP:
        rect.setHeight(share.height());
        break;
    case LIT_BOM_LEFT:
        rect.setWidth(share.width());
        break;
    default:
        rect.setLeft(rect.right() - share.width());
    }
    return rect;
}

QRectF CLitVectorImageBOM::GetRemainingSheet(const QRectF& sheet) const {
    const std::optional<QRectF> docked = GetDockedRect();
    if (!docked || !IsVisible()) return sheet;
    // The given sheet may be in other units than the paper. A paper width of 400 and a sheet width
    // of 800 give a scale of 2, which serves for the height too, so both need the same
    // proportions.
    const double scale = sheet.width() / m_pVornic->GetPaperOutputManager()->GetPaperSize().width();
    const double width = (docked->width() + MARGIN) * scale;
    const double height = (docked->height() + MARGIN) * scale;
    const QRectF rest = sheet.adjusted(
        m_nPosition == LIT_BOM_LEFT ? width : 0, m_nPosition == LIT_BOM_TOP ? height : 0,
        m_nPosition == LIT_BOM_RIGHT ? -width : 0, m_nPosition == LIT_BOM_BOTTOM ? -height : 0);
    // A table that would take up the whole sheet is ignored, so the caller does not get an empty
    // rectangle.
    return rest.isEmpty() ? sheet : rest;
}

void CLitVectorImageBOM::MoveToFront() {
    if (m_pVornic) m_nDepth = m_pVornic->GetCurrentWidgetDepth();
}

// Rows

std::vector<CLitBomWriter::LineRect> CLitVectorImageBOM::GetRows() const {
    std::vector<CLitBomWriter::LineRect> rows;
    // The rows come from m_shownTable, as m_writer may already hold a layout whose image could not
    // be written.
    if (!m_shownTable || !GetImage()) return rows;
    m_shownTable->GetLineRectList(rows);
    // The image sits in the middle of the widget at its own size. With the centre at (200, 100)
    // and an image of 100 by 40, the rows are moved by (150, 80).
    const QPointF origin = GetCenter() - QRectF({}, GetImageSize()).center();
    for (CLitBomWriter::LineRect& row : rows)
        row.m_rect.translate(origin);
    return rows;
}

bool CLitVectorImageBOM::GetRowRects(std::map<QString, QRectF>& rects) const {
    rects.clear();
    // If a number occurs in several rows, the last one stays in the map.
    for (const CLitBomWriter::LineRect& row : GetRows())
        rects[row.m_bomId] = row.m_rect;
    return !rects.empty();
}

std::optional<CLitBomWriter::LineRect> CLitVectorImageBOM::HitTestRow(const QPointF& point) const {
    for (const CLitBomWriter::LineRect& row : GetRows())
        if (row.m_rect.contains(point)) return row;
    return {};
}

// True tells the caller that the highlight has changed. No point, or highlighting switched off,
// clears the row.
bool CLitVectorImageBOM::UpdateRowHighlight(const std::optional<QPointF>& point) {
    const auto former =
        std::exchange(m_row, point && m_bModelHighlighting ? HitTestRow(*point) : std::nullopt);
    // Rows are compared by number: moving within row 3 gives false, as does staying outside the
    // rows.
    if (former && m_row ? former->m_bomId == m_row->m_bomId : !former && !m_row) return false;
    // CollectRowObjects reads m_row, so the new row must be in place by now. Without a row it
    // finds nothing, and the flag becomes false.
    m_bAssemblyRow = std::ranges::any_of(CollectRowObjects(), &CLitKAssyGroup::IsAssembly);
    return true;
}

std::vector<CLitKAssyGroup*> CLitVectorImageBOM::CollectRowObjects() const {
    std::vector<CLitKAssyGroup*> objects;
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!m_row || !scene) return objects;
    const bool visibleOnly = m_pVornic->GetBOMManager()->HasFilterFlag(LIT_BOM_VISIBLE_ONLY);
    // With the filter set, a hidden object is not on the row although its number fits.
    const auto isOnRow = [&](const CLitKAssyGroup* group) {
        return group->GetBomId() == m_row->m_bomId && (!visibleOnly || group->IsVisible());
    };
    scene->ListAssyGroups(objects);
    std::erase_if(objects, std::not_fn(isOnRow));
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_TEXTS)) {
        const auto* const text = dynamic_cast<CLitText*>(actor);
        if (!text || !text->IsCallout() || !text->IsVisible() || !text->GetDrawText()) continue;
        auto* const part = dynamic_cast<CLitKAssyGroup*>(text->GetDrawText()->GetLinkedObject());
        // A callout may point to a solid or part whose number was given to a group around it, so
        // the number is looked up there. The callout is added, not the object it points to.
        if (part && isOnRow(&LitNumberedParts::FindNumbered(*part))) objects.push_back(actor);
    }
    return objects;
}

// Mouse

double CLitVectorImageBOM::GetScreenPickDepth(int x, int y) {
    // An empty table has no image and must not be picked or caught by a selection box.
    return GetImage() ? CLitVectorImage::GetScreenPickDepth(x, y) : 0;
}

bool CLitVectorImageBOM::IntersectsScreenBox(const QRectF& box) const {
    return GetImage() && CLitVectorImage::IntersectsScreenBox(box);
}

void CLitVectorImageBOM::AppendDragModifiers(CLitModifierList& list) {
    // A docked table's rectangle is computed from the sheet, so dragging could not move it. The
    // two handlers below refuse for the same reason.
    if (!IsDocked()) CLitVectorImage::AppendDragModifiers(list);
}

bool CLitVectorImageBOM::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    return !IsDocked() && CLitVectorImage::OnMouseDown(viewport, point);
}

bool CLitVectorImageBOM::OnAnchorDragStart(CLitAnchor* anchor) {
    return !IsDocked() && CLitVectorImage::OnAnchorDragStart(anchor);
}
