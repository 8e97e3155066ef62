/*
 * Lays out a parts list of ten lines and checks it from three sides: the size that Layout returns,
 * the rectangles and identifiers that the table reports for its lines, and the SVG that WriteTable
 * produces. Each test calls Layout first, since the reported lines and the written table come from
 * the latest layout, and changes to parts, sorting or font show after the next one.
 */
#include "engine/vectorize/write/LitBomWriter.h"

#include "engine/annotations/callouts/LitCallout.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/vectorize/SvgFixture.h"

namespace {

/// Ten lines, "A" to "J".
class BomTable : public testing::Test {
protected:
    BomTable() {
        for (char letter = 'A'; letter <= 'J'; ++letter) {
            const QString id = QChar(letter);
            m_parts.push_back(AddPart(*m_core, *m_core->GetSceneManager()->GetAssyRoot(), "P" + id,
                                      "Washer " + id, 0));
            const auto property = LitMake<CLitPropString>(LIT_BOM_ID);
            property->SetValue(id);
            m_parts.back()->SetBomId(property.get());
        }
        m_core->GetBOMManager()->SetSort(LIT_BOM_ID.toString(), true);
        m_font.SetPointSize(12);
    }

    QString GetIds() const {
        std::vector<CLitBomWriter::LineRect> rects;
        m_table.GetLineRectList(rects);
        QString ids;
        for (const auto& line : rects)
            ids += line.m_bomId;
        return ids;
    }

    LitRef<CLitVornic> m_core = MakeDocument();
    std::vector<LitRef<CLitActorMesh>> m_parts;
    CLitBomWriter m_table{m_core.get()};
    CLitLogFont m_font;
};

} // namespace

TEST_F(BomTable, LinesFillBlocksSideBySide) {
    // A room of 1 by 1 is too small, yet one block is still laid out, and its width is the measure
    // for the cases below.
    const double width = m_table.Layout({1, 1}, false, m_font, false).width();
    const double row = 12 * 0.3527 * 1.3;
    // The first four cases follow rows = 10 / room + 1 in whole numbers: room for 5 blocks gives 3
    // rows, which ten lines fill as 3 + 3 + 3 + 1, so 4 blocks. Room for 50 still leaves 2 rows.
    const struct {
        int room, blocks, rows;
    } cases[] = {{1, 1, 11}, {2, 2, 6}, {3, 3, 4}, {5, 4, 3}, {50, 5, 2}};
    for (const auto& each : cases) {
        const QSizeF size = m_table.Layout({each.room * (width + 5) + 1, 1}, false, m_font, false);
        EXPECT_NEAR(size.width(), each.blocks * (width + 5) - 5, 1e-3) << each.room;
        EXPECT_NEAR(size.height(), (each.rows + 1) * row, 1e-3) << each.room;
        std::map<QString, QRectF> rects;
        ASSERT_TRUE(m_table.GetLineRects(rects));
        EXPECT_NEAR(rects["J"].right(), size.width(), 1e-3);
        // J has index 9. With 4 rows it is at 9 % 4 = 1 in its block, and the row above the lines
        // moves its top to 2 rows.
        EXPECT_NEAR(rects["J"].top(), (9 % each.rows + 1) * row, 1e-3);
    }
}

TEST_F(BomTable, ListsShownPartsInTheOrderOfTheBom) {
    m_core->GetViewportManager()->SetActorVisibilityMode(m_parts[1].get(), LIT_MODE_HIDDEN);
    m_core->GetBOMManager()->SetSort(LIT_BOM_ID.toString(), false);
    m_table.Layout({100, 100}, true, m_font, true);
    EXPECT_EQ(GetIds(), "JIHGFEDCA");

    // These are B, C and F. B is still hidden, so the descending list is F and C, without the
    // parts that have no callout.
    for (const std::size_t part : {1, 2, 5}) {
        const auto callout = LitMake<CLitCallout>(m_core.get());
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(LitMake<CLitDrawText>().get());
        callout->SetGeode(geode.get());
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = 0;
        anchor->SetOwner(m_parts[part].get());
        callout->AddAnchor(anchor.get());
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(callout.get());
    }
    m_table.Layout({100, 100}, true, m_font, true);
    EXPECT_EQ(GetIds(), "FC");
}

TEST_F(BomTable, TheWrittenTableFitsItsRoom) {
    const QSizeF room(60, 40);
    // At 40 points a row would be 40 * 0.3527 * 1.3 = 18.3 high, so even three rows would exceed
    // the room's 40 and the table has to shrink.
    m_font.SetPointSize(40);
    const QSizeF size = m_table.Layout(room, true, m_font, false);
    EXPECT_EQ(size.boundedTo(room), size);
    EXPECT_GT(std::max(size.width() / room.width(), size.height() / room.height()), 0.8);

    const SvgFolder folder;
    CLitVectoWriterSVG writer;
    writer.Begin(folder.GetPath(), {210, 297}, nullptr);
    m_table.WriteTable(writer);
    ASSERT_TRUE(writer.End());
    // No text sticks out, and every line can be found.
    const auto drawing = folder.Load();
    std::map<QString, QRectF> rects;
    m_table.GetLineRects(rects);
    const auto children = [](const LitRef<CLitVectorElement>& element) {
        return dynamic_cast<const CLitVectorGroup&>(*element).GetChildren();
    };
    for (const auto& row : children(children(drawing->GetChildren().at(0)).at(0))) {
        const QString id = dynamic_cast<const CLitVectorGroup&>(*row).m_id;
        if (id.isEmpty()) continue;
        // The line's identifier follows a prefix of four characters. Taking its rectangle out of
        // the map lets the empty map at the end show that no line is missing from the drawing.
        const QRectF rect = rects.extract(id.mid(4)).mapped();
        EXPECT_NEAR(row->GetBound().min.y, rect.top(), 0.02);
        EXPECT_NEAR(row->GetBound().max.y, rect.bottom(), 0.02);
        EXPECT_NEAR(row->GetBound().max.x, rect.right(), 0.02);
    }
    EXPECT_TRUE(rects.empty());
}
