/*
 * Tests copying and pasting of labels, dimensions, pictures and panels, within one document and
 * between two. A test selects objects, calls Copy(), often changes or replaces the document and
 * calls Paste(), which leaves what it has pasted as the selection, so results are read from there.
 * ShowDocument() puts a loaded document into m_core; tests that need the former one hold it in
 * other and copy from its selection manager, while both share the clipboard. Between versions of a
 * document Paste() returns false and adds nothing when the copied objects are there already.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/LitFitToSheet.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/services/LitClipboard.h"
#include "platform/SafeFile.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

using LitClipboardObjectsTest = WidgetFixture;

} // namespace

// The clipboard is filled once and pasted three times, with the part moved out of sight in another
// way each time. The pasted label must lie wholly in the window and yet stay anchored to the part.
TEST_F(LitClipboardObjectsTest, ALabelWhosePartLiesOutsideTheWindowComesIntoSight) {
    const auto part = AddMesh("Plate", 0, 0);
    AddMesh("Other", 0, 0);
    const auto label = AddText<CLitTextMultiplePoints>("Seal", part.get(), {0.1f, 0, 0});
    GetSelections().Select(label.get());
    Look();
    ASSERT_TRUE(GetSelections().Copy());
    // The last one is behind the camera.
    for (const CLitFrame& place : {At(40, 0), At(-40, 30), At(0, 0, 1000)}) {
        part->SetWorldFrame(place);
        ASSERT_TRUE(GetSelections().Paste());
        auto* const text = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
        ASSERT_TRUE(text);
        Look();
        EXPECT_TRUE(QRectF(QPointF(), SIZE).contains(GetBox(*text)));
        EXPECT_EQ(text->GetAnchorPart(), part.get());
        EXPECT_EQ(text->GetCalloutAlignment(), LIT_ALIGN_FREE_3D);
    }
}

TEST_F(LitClipboardObjectsTest, LabelsWhosePartsLieOutsideTheWindowDontGatherInItsCorner) {
    const auto away = AddMesh("Away", 0, 0), near = AddMesh("Near", 0, 0);
    std::vector<CLitModifiable*> labels;
    for (const auto& [name, part] : {std::pair{"First", away}, {"Second", away}, {"Third", near}})
        labels.push_back(AddText<CLitTextMultiplePoints>(name, part.get(), {0.1f, 0, 0}).get());
    away->SetWorldFrame(At(40, 30));
    // With and without one that is in sight anyway.
    for (const std::size_t count : {3, 2}) {
        const auto selection = LitMake<CLitSelection>();
        for (std::size_t i = 0; i < count; ++i)
            selection->Add(labels[i]);
        GetSelections().SetSelection(*selection);
        Look();
        ASSERT_TRUE(GetSelections().Copy());
        ASSERT_TRUE(GetSelections().Paste());
        Look();
        const auto isSeen = [&](CLitModifiable* text) {
            return QRectF(QPointF(), SIZE).contains(GetBox(dynamic_cast<CLitText&>(*text)));
        };
        const auto pasted = GetSelections().GetSelection()->GetList();
        EXPECT_EQ(pasted.size(), count);
        // With three labels the one at the near part is in sight and the other two stay outside.
        // With two, one is brought into sight and the other isn't put on top of it in the corner.
        EXPECT_EQ(std::ranges::count_if(pasted, isSeen), 1) << count;
    }
}

TEST_F(LitClipboardObjectsTest, TheLeaderOfACopiedPhotoStartsAtTheCopy) {
    const auto photo = AddImage({100, 100, 80, 40});
    // The leader's start is measured from the panel's own corner, so it must be equal for photo
    // and copy although the copy lies elsewhere.
    const auto getStart = [](const CLit2dWidgetPanel& panel) {
        return ToPoint(panel.GetDrawable2d()->m_arrowOrigin) -
               QPointF(panel.GetLeft(), panel.GetTop());
    };
    GetSelections().Select(photo.get());
    ASSERT_TRUE(GetSelections().Copy());
    for (const int number : {1, 2}) {
        ASSERT_TRUE(GetSelections().Paste());
        const auto* const copy =
            dynamic_cast<CLit2dWidgetPanel*>(GetSelections().GetSingleSelectedGroup());
        ASSERT_TRUE(copy);
        // Offsets are counted from the photo, not from the last copy: 5 for the first paste and 10
        // for the second, though the clipboard stays the same.
        EXPECT_NEAR(copy->GetLeft(), photo->GetLeft() + 5 * float(number), 0.01);
        EXPECT_LT((getStart(*copy) - getStart(*photo)).manhattanLength(), 0.01);
    }
}

// All three dimensions measure 0.5 units, which is 0.50 mm in the first document: from -0.4 to
// 0.1, a length of 0.5 and twice a radius of 0.25. In centimetres that size takes 0.05 units,
// hence the scale of 0.1; left at 0.5 units it reads 5.00 mm.
TEST_F(LitClipboardObjectsTest, WhatComesFromADocumentInAnotherUnitKeepsItsRealSize) {
    const auto part = AddMesh("Plate", 0, 0);
    Surveyor surveyor(*m_core);
    auto* const distance = surveyor.Add<CLitQuotationBetweenPoints>(
        "Distance",
        {Surveyor::Point(part.get(), {-0.4f, 0, 0}), Surveyor::Point(nullptr, {0.1f, 0, 0})},
        {0, 0.3f, 0});
    auto* const edge = surveyor.Add<CLitQuotationLinear>(
        "Edge", {Surveyor::Line(part.get(), {-0.4f, 0.1f, 0}, {0, 1, 0})}, {0, 0.3f, 0},
        [](CLitQuotationLinear& length) { length.SetLength(0.5f); });
    auto* const bore = surveyor.Add<CLitQuotationDiameter>(
        "Bore", {Surveyor::Face(part.get(), {0.1f, 0.1f, 0}, {0, 0, 1})}, {0.2f, 0.5f, 0},
        [](CLitQuotationCircle& diameter) { diameter.SetRadius(0.25f); });
    // With a null owner the circle hangs on no part, so circle and mark cover both sorts at the
    // same point, and target sits at the part's own origin.
    const auto addCircle = [&](CLitActor* owner, const sglVec3f& point) {
        const auto circle = AddWidget<CLitRLCircle, CLitDrawRLCircle>();
        circle->SetRadius(0.5f);
        const auto middle = LitMake<CLitAnchor3D>();
        middle->m_nId = 0;
        middle->SetOwner(owner);
        middle->SetOrigin(point);
        circle->AddAnchor(middle.get());
        circle->UpdateFromAnchors();
        circle->CaptureNeutralSet();
        return circle;
    };
    const auto circle = addCircle(nullptr, {0.6f, 0.2f, 0}),
               mark = addCircle(part.get(), {0.6f, 0.2f, 0}), target = addCircle(part.get(), {});
    const auto note = AddWidget<CLitActorCompositePmi, CLitDrawText3DTexture>();
    auto& words = dynamic_cast<CLitDrawText3DTexture&>(*note->GetDrawables().front());
    words.SetText("Note");
    words.m_bEnabled = true;
    words.CaptureNeutralSet();
    note->AddComponent(&words);
    note->SetLocalFrame(At(0.3f, 0.1f));
    note->CaptureNeutralSet();

    const CLitUnit millimetres = m_core->GetUnitManager()->GetLengthUnit();
    CLitUnit centimetres = millimetres;
    centimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
    // The other document may lack the part, have it in its own unit, or only say more rightly in
    // which one it was made.
    const sglRef<sglNode> geode = part->GetGeode();
    const auto small = MakeGeode({MakeRectangle({-0.02, -0.02, 0.04, 0.04})});
    // With the name replaced the part can't be found, so the scale follows from the units, 0.1. A
    // part that is drawn ten times smaller gives the same. A part of unchanged size says that the
    // numbers already fit, so the scale is 1 and only the readings change.
    const struct {
        const char* m_pPartName;
        sglNode* m_pGeode;
        float m_fScale;
        const char* m_pDistance;
    } cases[] = {{"Elsewhere", geode.get(), 0.1f, "0.50 mm"},
                 {nullptr, small.get(), 0.1f, "0.50 mm"},
                 {nullptr, geode.get(), 1, "5.00 mm"}};
    for (const auto& [partName, otherGeode, scale, value] : cases)
        for (CLitActor* const source : std::initializer_list<CLitActor*>{
                 distance, edge, bore, circle.get(), mark.get(), target.get(), note.get()}) {
            SCOPED_TRACE(source->GetClassName().toStdString() + " by " + std::to_string(scale));
            GetSelections().Select(source);
            ASSERT_TRUE(GetSelections().Copy());
            const QString format = CLitCopyPasteManager::GetFormatName();
            // Writes over the part's name in the copied text, so that it looks like a copy from a
            // document whose part isn't here.
            if (partName)
                SetClipboardPrivateText(
                    GetClipboardPrivateText(format)->replace(part->GetName(), partName), format);
            const float size = source->GetWorldBound().GetSize().length();
            const sglVec3f origin = source->GetWorldFrame().GetOrigin();
            m_core->GetUnitManager()->SetLengthUnit(centimetres);
            part->SetGeode(otherGeode);
            ASSERT_TRUE(GetSelections().Paste());
            auto* const pasted = dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
            ASSERT_TRUE(pasted);
            Look();
            const sglVec3f place = pasted->GetWorldFrame().GetOrigin();
            EXPECT_TRUE(place.equals(origin * scale, 1e-4)) << place;
            EXPECT_NEAR(pasted->GetWorldBound().GetSize().length(), size * scale, 1e-3);
            const auto* const text = dynamic_cast<const CLitQuotation*>(pasted);
            // For what isn't a dimension the value is compared with itself, as only dimensions
            // have a reading.
            EXPECT_EQ(text ? text->GetValueText() : value, value);
            // Source and target are the same document here, so unit and geode go back before the
            // next object is copied.
            m_core->GetUnitManager()->SetLengthUnit(millimetres);
            part->SetGeode(geode.get());
        }
}

TEST_F(LitClipboardObjectsTest, OfAnotherVersionOfTheDocumentOnlyWhatIsNewIsPasted) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto addLabel = [&](const char* name, const sglVec3f& point) {
        const auto label = AddText<CLitTextMultiplePoints>(name, part.get(), point);
        label->SetDisplayName(name);
        label->CaptureNeutralSet();
        return label;
    };
    const auto same = addLabel("Same", {0.1f, 0, 0}), changed = addLabel("Changed", {-0.1f, 0, 0}),
               moved = addLabel("Moved", {0, -0.1f, 0});
    const QTemporaryDir folder;
    const QString path = folder.filePath("sent.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));

    const LitRef<CLitVornic> other = m_core;
    // Copies from the first document, whatever m_core is by then. An ASSERT that fails in here
    // leaves only the lambda.
    const auto copy = [&](const std::vector<CLitActor*>& labels) {
        const auto selection = LitMake<CLitSelection>();
        for (CLitActor* const label : labels)
            selection->Add(label);
        other->GetSelectionManager()->SetSelection(*selection);
        ASSERT_TRUE(other->GetSelectionManager()->Copy());
    };
    // These changes come after saving, so the file has the old text and place and knows nothing of
    // the new label.
    changed->SetString("Changed there");
    moved->SetPosition({0.5f, 0.3f, 0});
    const auto added = addLabel("Added", {0, 0.1f, 0});
    ShowDocument(path);
    QString status;
    m_core->SetStatusBar([&status](const QString& text) { status = text; });

    copy({same.get(), changed.get(), moved.get(), added.get()});
    ASSERT_TRUE(GetSelections().Paste());
    QStringList pasted;
    for (const CLitModifiable* const label : GetSelections().GetSelection()->GetList())
        pasted << label->GetDisplayName();
    pasted.sort();
    // Same is left out, as it is equal in both. The two that differ come as copies beside the ones
    // that are here, and only the new label keeps its name.
    EXPECT_EQ(pasted, QStringList({"Added", "Copy 1 of Changed", "Copy 1 of Moved"}));

    // Nothing is new.
    const std::size_t steps = GetHistory().GetDoneCount();
    // The added label was new a moment ago and counts as known since it has been pasted.
    copy({same.get(), added.get()});
    EXPECT_FALSE(GetSelections().Paste());
    EXPECT_TRUE(status.startsWith("Nothing was pasted")) << status.toStdString();
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);
    // The function writes to the local status, so it is taken away before that goes.
    m_core->SetStatusBar({});

    // But nobody sees it, until it has been pasted.
    dynamic_cast<CLitActor&>(*m_core->GetObjGlobalServer()->FindObject(same->GetName()))
        .SetVisibilityMode(LIT_MODE_HIDDEN);
    copy({same.get()});
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_TRUE(GetSelections().GetSingleSelectedGroup()->IsVisible());
    // The hidden original doesn't count as present, but the visible copy from the paste before
    // does.
    copy({same.get()});
    EXPECT_FALSE(GetSelections().Paste());
}

// Photo and note are added at time 60, and the photo is moved at time 100, so what the new
// document shows depends on its time. At 0 or 60 the photo isn't in the place that was copied, and
// Paste() still has to recognise it.
TEST_F(LitClipboardObjectsTest, WhatAnotherVersionShowsAtALaterStepIsNotNew) {
    AddMesh("Plate", 0, 0);
    Look();
    m_core->GetKeyframer()->SetTimePos(60, nullptr, true);
    const QString picture = WriteImage("photo.bmp", Qt::green, Qt::blue);
    CLitActor* const photo = DropFile(*m_viewport, {200, 100}, picture, true);
    ASSERT_TRUE(photo);
    const auto note =
        CLitTextMultiplePoints::CreatePastedLabel(m_viewport.get(), {200, 300}, "Grease", "Note");
    AddAnnotationWithFade(*note);
    m_core->GetKeyframer()->SetTimePos(100, nullptr, true);
    Change<Real>(*photo, u"Widget.Left", 70.3f);
    const QTemporaryDir folder;
    const QString path = folder.filePath("sent.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> other = m_core;
    ShowDocument(path);
    for (const LitRef<CLitActor>& actor : {LitRef<CLitActor>(photo), LitRef<CLitActor>(note)}) {
        other->GetSelectionManager()->Select(actor.get());
        ASSERT_TRUE(other->GetSelectionManager()->Copy());
        for (const float time : {0.0f, 60.0f, 100.0f}) {
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            EXPECT_FALSE(GetSelections().Paste()) << actor->GetClassName().toStdString() << time;
        }
    }
}

TEST_F(LitClipboardObjectsTest, ADrawingThatAnotherVersionHasIsNotNew) {
    const QTemporaryDir folder;
    const QString drawing = folder.filePath("drawing.svg"), path = folder.filePath("sent.vrk");
    platform::saveFile(drawing, "<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'>"
                                "<rect width='20' height='10'/></svg>");
    const QString name = DropFile(*m_viewport, {300, 200}, drawing, true)->GetName();
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    // The document is loaded twice from the same file: the first one is the source, the second the
    // target. So the drawing has gone through saving and loading on both sides.
    ShowDocument(path);
    const LitRef<CLitVornic> other = m_core;
    other->GetSelectionManager()->Select(other->GetObjGlobalServer()->FindObject(name));
    ASSERT_TRUE(other->GetSelectionManager()->Copy());
    ShowDocument(path);
    EXPECT_FALSE(GetSelections().Paste());
}

TEST_F(LitClipboardObjectsTest, CopiesOfAPhotoInTheCornerStayOnTheSheet) {
    GetSelections().Select(AddImage({520, 360, 80, 40}).get());
    ASSERT_TRUE(GetSelections().Copy());
    for (const int number : {1, 2}) {
        ASSERT_TRUE(GetSelections().Paste());
        const auto* const copy =
            dynamic_cast<CLit2dWidgetPanel*>(GetSelections().GetSingleSelectedGroup());
        ASSERT_TRUE(copy);
        // Sheet units are half the window's pixels here: 520 and 360 give 260 and 180. The photo
        // lies in the lower right corner, so the copies step back by 5 to the left and up, where
        // they would otherwise step to the right.
        EXPECT_NEAR(copy->GetLeft(), 260 - 5 * number, 0.1);
        EXPECT_NEAR(copy->GetTop(), 180 - 5 * number, 0.1);
    }
}

TEST_F(LitClipboardObjectsTest, OfAVersionWithAnotherSheetOnlyWhatIsNewIsPasted) {
    AddMesh("Plate", 0, 0);
    Look();
    const auto photo = AddImage({400, 250, 140, 100});
    const auto title = AddPanel({20, 20, 200, 40}, "Pump");
    const auto note =
        CLitTextMultiplePoints::CreatePastedLabel(m_viewport.get(), {200, 300}, "Grease", "Note");
    AddAnnotationWithFade(*note);
    const QTemporaryDir folder;
    const QString path = folder.filePath("sent.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> other = m_core;
    // In the lower right corner.
    const auto added = AddPanel({500, 360, 100, 40}, "New");
    added->SetDisplayName("New");
    const auto all = LitMake<CLitSelection>();
    for (CLitActor* const actor :
         std::initializer_list<CLitActor*>{photo.get(), title.get(), note.get(), added.get()})
        all->Add(actor);

    for (const QSize& sheet : {QSize(200, 300), QSize(600, 400)}) {
        SCOPED_TRACE(sheet.width());
        ShowDocument(path);
        CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
        // Read before the sheet is changed, as LitFitToSheet() needs the size that the contents
        // were laid out for.
        const QSizeF former = paper.GetPaperSize();
        paper.SetLandscape(false);
        paper.SetWidth(float(sheet.width()));
        paper.SetHeight(float(sheet.height()));
        LitFitToSheet(*m_core, former);
        paper.RefreshAll();
        other->GetSelectionManager()->SetSelection(*all);
        ASSERT_TRUE(other->GetSelectionManager()->Copy());
        ASSERT_TRUE(GetSelections().Paste());
        QStringList pasted;
        for (const CLitModifiable* const object : GetSelections().GetSelection()->GetList())
            pasted << object->GetDisplayName();
        EXPECT_EQ(pasted, QStringList("New"));
        const auto* const panel =
            dynamic_cast<CLit2dWidgetPanel*>(GetSelections().GetSingleSelectedGroup());
        ASSERT_TRUE(panel);
        const QRectF rect(panel->GetLeft(), panel->GetTop(), panel->GetWidth(), panel->GetHeight());
        // The panel was at 250 with a width of 50, in sheet units. A sheet 200 wide has no room
        // for it there, so it ends at the right edge, 200 - 50 = 150; on a sheet 600 wide it stays
        // at 250.
        const QRectF expected(std::min(250, sheet.width() - 50), 180, 50, 20);
        EXPECT_TRUE(IsNear(rect, expected, 0.1));
    }
}

TEST_F(LitClipboardObjectsTest, PhotosOfALargerSheetDontLieOnOneAnotherOnASmallerOne) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("small.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> other = m_core;
    const auto row = LitMake<CLitSelection>();
    // In sheet units the photos start at 180, 220 and 260 and are 35 wide, so the row reaches from
    // 180 to 295.
    for (const int left : {360, 440, 520})
        row->Add(AddImage({qreal(left), 300, 70, 35}).get());
    other->GetSelectionManager()->SetSelection(*row);
    ASSERT_TRUE(other->GetSelectionManager()->Copy());

    // The row is 115 mm long.
    const std::pair<float, std::vector<float>> cases[] = {{200, {85, 125, 165}},
                                                          {100, {0, 32.5f, 65}}};
    // On 200 the row is moved by 95 as a whole and ends at 165 + 35 = 200. On 100 it doesn't fit,
    // so the steps shrink from 40 to 32.5, the first photo lies at 0 and the last ends at 65 + 35
    // = 100.
    for (const auto& [width, expected] : cases) {
        SCOPED_TRACE(width);
        ShowDocument(path);
        CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
        paper.SetLandscape(false);
        paper.SetWidth(width);
        paper.RefreshAll();
        ASSERT_TRUE(GetSelections().Paste());
        std::vector<float> places;
        for (const CLitModifiable* const photo : GetSelections().GetSelection()->GetList())
            places.push_back(dynamic_cast<const CLit2dWidgetPanel&>(*photo).GetLeft());
        std::ranges::sort(places);
        ASSERT_EQ(places.size(), expected.size());
        for (std::size_t i = 0; i < places.size(); ++i)
            EXPECT_NEAR(places[i], expected[i], 0.1);
    }
}

TEST_F(LitClipboardObjectsTest, PhotosOfAnotherDocumentLieOnThoseThatAreHere) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("other.vrk");
    // Saved before the photos are added, so nothing that is copied later is known in it.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> other = m_core;
    const auto lower = AddImage({100, 100, 80, 40}), upper = AddImage({120, 100, 80, 40});
    const auto both = LitMake<CLitSelection>();
    // The upper photo is selected first, so an order taken from the selection instead of the depth
    // would turn the two round.
    for (const auto& [photo, name] : {std::pair{upper, "Upper"}, {lower, "Lower"}}) {
        photo->SetDisplayName(name);
        both->Add(photo.get());
    }
    other->GetSelectionManager()->SetSelection(*both);
    ASSERT_TRUE(other->GetSelectionManager()->Copy());

    ShowDocument(path);
    AddImage({80, 80, 200, 100});
    AddImage({80, 80, 200, 100});
    const auto present = AddImage({80, 80, 200, 100});
    ASSERT_TRUE(GetSelections().Paste());
    const auto getDepth = [&](const CLitActor& source) {
        const auto* const copy = dynamic_cast<const CLit2dWidgetPanel*>(
            m_core->GetObjGlobalServer()->FindObject(source.GetName()));
        return copy ? copy->GetDepth() : -1;
    };
    EXPECT_GT(getDepth(*lower), present->GetDepth());
    EXPECT_GT(getDepth(*upper), getDepth(*lower));
    // They are the same, though they lie higher here.
    EXPECT_FALSE(GetSelections().Paste());
}

TEST_F(LitClipboardObjectsTest, ALabelWhosePartIsGoneFromTheNextVersionStaysAtItsPlaceAndIsNamed) {
    AddMesh("Plate", 0, 0);
    const auto seal = AddMesh("Seal", 0.4f, 0.2f);
    const auto label = AddText<CLitTextMultiplePoints>("Check", seal.get(), {0.1f, 0, 0});
    label->SetDisplayName("Check seal");
    Look();
    // Taken while the label still hangs on the part, as there is no part to measure from after the
    // paste.
    const sglVec3f place = label->FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame().GetOrigin();
    GetSelections().Select(label.get());
    ASSERT_TRUE(GetSelections().Copy());
    const QString format = CLitCopyPasteManager::GetFormatName();
    // The part itself stays in the scene; only the copied text names one that doesn't exist, as if
    // the next version had dropped it.
    SetClipboardPrivateText(GetClipboardPrivateText(format)->replace(seal->GetName(), "Gone"),
                            format);
    ASSERT_TRUE(GetSelections().Paste());
    const auto* const pasted = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(pasted);
    // The anchor loses its part but not its place, and the error list has to name the label.
    EXPECT_FALSE(pasted->GetAnchorPart());
    const CLitFrame point = pasted->FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame();
    EXPECT_TRUE(point.GetOrigin().equals(place, 1e-4)) << point.GetOrigin();
    EXPECT_NE(ErrorsOf(*m_core).find("Check seal"), std::string::npos) << ErrorsOf(*m_core);
    m_core->GetErrorManager()->RemoveAllErrors();
}

TEST_F(LitClipboardObjectsTest, LabelsOfEqualPartsFindThemByPlaceWhereTheNextExportCountsThemAnew) {
    std::vector<LitRef<CLitActorMesh>> screws;
    const auto selection = LitMake<CLitSelection>();
    for (const float x : {-0.4f, 0.0f, 0.4f}) {
        screws.push_back(AddMesh("Screw", 0, 0));
        screws.back()->SetWorldFrame(At(x, 0));
        screws.back()->CaptureNeutralSet();
        // The parts are alike in all but name and place, and they get the numbers 1 to 3 from left
        // to right.
        screws.back()->SetName(QStringLiteral("Screw-%1").arg(screws.size()));
        const auto label = AddText<CLitTextMultiplePoints>(
            "$(Screw-3#Actor.Name), $(Screw-1#Actor.Name)", screws.back().get(), {});
        label->SetDisplayName("Check " + screws.back()->GetName());
        selection->Add(label.get());
    }
    GetSelections().SetSelection(*selection);
    Look();
    ASSERT_TRUE(GetSelections().Copy());

    m_core->GetIOManager()->SetFileIdent({});
    // From here the document plays the next export: the left screw is gone and the right one has
    // become Screw-1. A search by name would put the first label on the right screw.
    GetRoot().RemoveChild(screws[0].get());
    screws[2]->SetName("Screw-1");
    ASSERT_TRUE(GetSelections().Paste());
    std::map<QString, const CLitAssyNode*> parts;
    for (CLitModifiable* const object : GetSelections().GetSelection()->GetList()) {
        const auto& label = dynamic_cast<CLitText&>(*object);
        parts[label.GetDisplayName().right(7)] = label.GetAnchorPart();
        if (label.GetAnchorPart()) {
            // The reference to the right screw follows it to its new name. The one to the screw
            // that is gone turns into plain text.
            EXPECT_EQ(label.GetTextString(), "$(Screw-1#Actor.Name), Screw");
        }
    }
    // The first label has no part although there is a Screw-1 now, as nothing lies at its place, x
    // = -0.4.
    const std::map<QString, const CLitAssyNode*> expected{
        {"Screw-1", nullptr}, {"Screw-2", screws[1].get()}, {"Screw-3", screws[2].get()}};
    EXPECT_EQ(parts, expected);
    EXPECT_NE(ErrorsOf(*m_core).find("Check Screw-1"), std::string::npos) << ErrorsOf(*m_core);
    m_core->GetErrorManager()->RemoveAllErrors();
}

TEST_F(LitClipboardObjectsTest, UserPropertiesComeAlongWhateverTheOtherDocumentDefines) {
    const auto part = AddMesh("Plate", 0, 0);
    const QTemporaryDir folder;
    const QString path = folder.filePath("other.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> other = m_core;
    // The first name gets the key 1 and the second the key 2, so swapped arguments give the same
    // names under other keys.
    const auto define = [](const CLitVornic& core, const char* first, const char* second) {
        const auto definition = LitMake<CLitMetaPropertyDef>(u"Meta.Status");
        definition->SetType("enum");
        definition->SetEntry("1", {first, {}});
        definition->SetEntry("2", {second, {}});
        core.GetPropertyManager()->AddDefinition(definition);
        return definition;
    };
    const LitRef<CLitProperty> status = define(*other, "Open", "Closed")->CreateProperty();
    // The property is set by key and not by word, so a key taken over as it is would read "Closed"
    // where the definition is swapped.
    dynamic_cast<CLitPropEnumString&>(*status).SetValue("1");
    const auto label = AddText<CLitTextMultiplePoints>("Seal", part.get(), {});
    label->SetDisplayName("Seal");
    label->AddMetaProperty(status);
    GetSelections().Select(label.get());
    ASSERT_TRUE(GetSelections().Copy());

    const auto readPasted = [this] {
        return CLitPropertyManager::GetLinkedPropertyText(GetSelections().GetSingleSelectedGroup(),
                                                          "Meta.Status", m_core->GetUnitManager());
    };
    for (const bool isDefined : {false, true}) {
        SCOPED_TRACE(isDefined);
        // Loads the saved file afresh, so the second round finds nothing of the first.
        ShowDocument(path);
        if (isDefined) define(*m_core, "Closed", "Open");
        ASSERT_TRUE(GetSelections().Paste());
        EXPECT_EQ(readPasted(), "Open");
        GetHistory().Undo();
        // Nothing is left to undo, so the definition that came along and the label belong to one
        // step.
        EXPECT_FALSE(GetHistory().CanUndo());
        // The definition goes with the undo only where the paste brought it: 0 remain in the first
        // round and 1 in the second.
        EXPECT_EQ(m_core->GetPropertyManager()->GetDefinitions().size(), isDefined);
        GetHistory().Redo();
        EXPECT_EQ(m_core->GetPropertyManager()->GetDefinitions().size(), 1);
        // It is known now.
        EXPECT_FALSE(GetSelections().Paste());
    }
}

TEST_F(LitClipboardObjectsTest, DimensionsOfAnAssemblyKeepTheirRealSizeInAVersionInAnotherUnit) {
    const auto gearbox = AddGroup("Gearbox");
    const auto housing = AddMesh("Housing", 0, 0, gearbox.get());
    // The points hang on the assembly and only the housing below it gets smaller, so the scale has
    // to be found through its children.
    GetSelections().Select(Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Width",
        {Surveyor::Point(gearbox.get(), {-0.2f, 0, 0}),
         Surveyor::Point(gearbox.get(), {0.2f, 0, 0})},
        {0, 0.3f, 0}));
    ASSERT_TRUE(GetSelections().Copy());
    CLitUnit centimetres = m_core->GetUnitManager()->GetLengthUnit();
    centimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
    m_core->GetUnitManager()->SetLengthUnit(centimetres);
    housing->SetGeode(MakeGeode({MakeRectangle({-0.02, -0.02, 0.04, 0.04})}).get());
    ASSERT_TRUE(GetSelections().Paste());
    const auto* const pasted =
        dynamic_cast<const CLitQuotation*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(pasted);
    // The points are 0.4 units apart, which is 0.40 mm at first. In centimetres the same width is
    // 0.04 units; unscaled it would read 4.00 mm.
    EXPECT_EQ(pasted->GetValueText(), "0.40 mm");
}
