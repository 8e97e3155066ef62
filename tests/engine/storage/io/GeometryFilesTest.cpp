/*
 * Tests how documents find, load, show and save geometry that lies in files of its own. A typical
 * test writes small geometry files and an XML document that refers to them, opens the document and
 * compares the heights of its parts; then it may save, move, damage or replace files and open the
 * result again. Since the triangles lie flat, the list of heights tells which shape reached which
 * part. Parts in different files often carry the same number, so a mix-up between files shows as a
 * wrong height.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/nodes/sglTransform.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>

#include <cstring>
#include <functional>

#include <zlib.h>

namespace {

/// Documents beside geometry files that other programs wrote: each numbers its parts from 1.
class GeometryFilesTest : public testing::Test {
protected:
    QString At(const QString& name) const { return m_folder.filePath(name); }

    /// A triangle at a height.
    static sglRef<sglGeode> MakePart(float height) {
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(
            test::MakeTriangles({{0, 0, height}, {1, 0, height}, {0, 1, height}}).get());
        // Documents pick the part by this number: IdentGeom="1" looks in the geometry beside the
        // document, "Ref:Ext:file#1" in the named file.
        const auto record = sglMake<CLitUserData>();
        record->m_strIdent = "1";
        geode->setUserData(record);
        return geode;
    }
    void WriteGeometry(const QString& name, sglNode* node) const {
        const auto root = sglMake<sglGroup>();
        root->addChild(node);
        ASSERT_TRUE(CLitVRKLoader().Save({}, At(name), root.get()));
    }
    /// Changes what the geometry file holds unpacked.
    void EditGeometry(const QString& name, const std::function<void(QByteArray&)>& edit) const {
        // The file is unpacked, edited and packed again, so the edit changes the content but not
        // the compression around it. The buffer takes 1 MiB, which the unpacked file must not
        // exceed. The reading handle has to be closed before the same path is opened for writing.
        gzFile packed = gzopen(At(name).toUtf8(), "rb");
        QByteArray bytes(1 << 20, 0);
        bytes.resize(gzread(packed, bytes.data(), unsigned(bytes.size())));
        gzclose(packed);
        edit(bytes);
        packed = gzopen(At(name).toUtf8(), "wb");
        gzwrite(packed, bytes.data(), unsigned(bytes.size()));
        gzclose(packed);
    }
    void WriteDocument(const QString& name, const QByteArray& tree) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1">)" +
                   tree + "</CLitAssyRoot></Server></DocumentVRK>");
    }
    static void Save(const CLitVornic& core, const QString& path) {
        ASSERT_TRUE(core.GetIOManager()->SaveByExtension({}, path, {}));
    }
    /// Of the parts in their order; -1 for one without geometry.
    static std::vector<float> ListHeights(const CLitVornic& core) {
        // The world bound includes the placement: a triangle at 3 in a place raised by 10 counts
        // as 13. Rounding lets the heights be compared exactly. A part that stands for a whole
        // file gives one number, that of its highest shape.
        std::vector<float> heights;
        for (CLitActor* part : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (part->IsMesh())
                heights.push_back(
                    part->GetDrawables().empty() ? -1 : std::round(part->GetWorldBound().max.z));
        return heights;
    }

    QTemporaryDir m_folder;
};

} // namespace

TEST_F(GeometryFilesTest, parts_stay_in_their_files_which_can_be_moved_with_the_document) {
    QDir(m_folder.path()).mkpath("mine/parts");
    WriteGeometry("mine/a.vrkGeom", MakePart(3).get());
    WriteGeometry("mine/parts/bolt.vrkGeom", MakePart(5).get());
    WriteGeometry("mine/parts/nut.vrkGeom", MakePart(7).get());
    // Part a takes number 1 from a.vrkGeom beside the document, the others take number 1 from the
    // named files; b and d share the bolt, which gives 3, 5, 7, 5.
    WriteDocument("mine/a.vrkXml",
                  R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                  R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:parts/bolt.vrkGeom#1"/>)"
                  R"(<CLitActorMesh Ident="c" IdentGeom="Ref:Ext:parts/nut.vrkGeom#1"/>)"
                  R"(<CLitActorMesh Ident="d" IdentGeom="Ref:Ext:parts/bolt.vrkGeom#1"/>)");
    const std::vector<float> heights{3, 5, 7, 5};
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(ListHeights(*core), heights);

    // A package holds all in one file; the document keeps its references.
    Save(*core, At("b.vrk"));
    EXPECT_EQ(ListHeights(*OpenDocument(At("b.vrk"))), heights);
    Save(*core, At("mine/a.vrkXml"));
    // Seen from parts, the bolt is no longer at parts/bolt.vrkGeom, so the references have to be
    // worked out anew for the folder of the saved document.
    Save(*core, At("mine/parts/c.vrkXml"));
    // After the rename, a path that was stored in full would lead nowhere; the documents open
    // without errors only if their references are relative.
    ASSERT_TRUE(QDir(m_folder.path()).rename("mine", "yours"));
    for (const char* name : {"yours/a.vrkXml", "yours/parts/c.vrkXml"}) {
        const LitRef<CLitVornic> moved = OpenDocument(At(name));
        EXPECT_EQ(ErrorsOf(*moved), "") << name;
        EXPECT_EQ(ListHeights(*moved), heights) << name;
    }
}

TEST_F(GeometryFilesTest, parts_of_another_document_come_from_the_geometry_beside_it) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                              R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:parts.vrkxml#1"/>)");
    // The referenced document is empty, so height 5 can come only from the geometry file beside
    // it.
    WriteDocument("parts.vrkxml", "");
    for (const char* name : {"parts.vrkGeom", "parts.vrkgeom", "Parts.vrkGeom", "parts.geom"}) {
        WriteGeometry(name, MakePart(5).get());
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        EXPECT_EQ(ErrorsOf(*core), "") << name;
        EXPECT_EQ(ListHeights(*core), (std::vector<float>{3, 5})) << name;
        // Otherwise the next round could be served by this file instead of the name that it tests.
        QFile::remove(At(name));
    }
}

TEST_F(GeometryFilesTest, equal_parts_of_a_linked_file_keep_their_names_in_its_next_versions) {
    WriteDocument("book.vrkXml", R"(<CLitAssyGroup Ident="p" IsInstanceOf="rings.vrkGeom"/>)");
    // The names follow the shapes and not their order: 5 is Aring1 from the first version on, the
    // new 9 gets the next unused number, Aring3, and 3, which two versions lacked, is Aring again
    // when it returns.
    const struct {
        std::vector<float> heights;
        std::string names;
    } versions[] = {
        {{3, 5, 7}, "Aring Aring1 Aring2"},
        {{5, 7}, "Aring1 Aring2"},
        {{5, 9, 7}, "Aring1 Aring3 Aring2"},
        {{9, 7, 3, 5}, "Aring3 Aring2 Aring Aring1"},
    };
    // Each round replaces the linked file and opens the book that the last round saved, so the
    // names can carry over only through the book.
    for (const auto& [heights, names] : versions) {
        SCOPED_TRACE(names);
        const auto rings = sglMake<sglGroup>();
        for (const float height : heights) {
            const sglRef<sglGeode> ring = MakePart(height);
            auto& record = static_cast<CLitUserData&>(*ring->getUserData());
            // The number is the position in the file: 5 has number 1 in the first version and 0 in
            // the second. It therefore can't tell which ring is which, nor can the shared
            // description.
            record.m_strIdent = std::to_string(rings->getNumChildren());
            record.m_strDescription = "ring";
            rings->addChild(ring.get());
        }
        WriteGeometry("rings.vrkGeom", rings.get());
        const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
        EXPECT_EQ(ListHeights(*core), heights);
        QStringList present;
        for (const CLitActor* part : core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (part->IsMesh()) present << part->GetName();
        EXPECT_EQ(present.join(u' ').toStdString(), names);
        Save(*core, At("book.vrkXml"));
        // They stay in their file.
        EXPECT_EQ(ListHeights(*OpenDocument(At("book.vrkGeom"))), std::vector<float>());
    }
}

TEST_F(GeometryFilesTest, coarse_bores_have_diameters_and_bars_have_none_without_stored_normals) {
    for (const int sides : {7, 8, 9, 10})
        for (const float bore : {0.0f, 50.0f}) {
            SCOPED_TRACE(testing::Message() << sides << " sides, bore " << bore);
            const test::Corners corners = test::MakeTubeCorners(100, bore, 40, sides);
            std::vector<sglVec3f> normals;
            for (std::size_t i = 0; i < corners.size(); ++i) {
                // Corners come in threes, and i - i % 3 is the first of the face: corner 7 belongs
                // to the face of corners 6 to 8. These three get the same normal, square to the
                // face.
                const sglVec3f* const face = &corners[i - i % 3];
                normals.push_back((face[1] - face[0]).cross(face[2] - face[0]).normalized());
            }
            const auto tube = test::MakeTriangles(corners);
            tube->setNormals(SGL_PER_VERTEX, test::MakeArray(normals));
            const auto geode = MakePart(0);
            // Takes the triangle out but keeps the geode, whose record has the number that the
            // document refers to.
            geode->removeGeometry(geode->getGeometry(0));
            geode->addGeometry(tube.get());
            WriteGeometry("a.vrkGeom", geode.get());
            WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)");
            const LitRef<CLitVornic> source = OpenDocument(At("a.vrkXml"));
            // The package gets no normals, so the document opened from it has to recognize the
            // edges without them.
            source->GetIOManager()->SetIOWriteNormals(false);
            Save(*source, At("b.vrk"));

            const LitRef<CLitVornic> core = OpenDocument(At("b.vrk"));
            std::vector<LitRef<CLitObject>> edges;
            for (CLitActor* part : core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
                if (part->IsMesh()) part->GetRecognizedFeatures(edges);
            std::vector<double> radii;
            for (const LitRef<CLitObject>& edge : edges)
                if (const auto* const arc = dynamic_cast<const CLitArc*>(edge.get()))
                    radii.push_back(std::round(arc->GetRadius()));
            // Without this, a bar for which nothing at all was recognized would pass the check for
            // no radii. A tube must give two arcs of radius 50.
            EXPECT_FALSE(edges.empty());
            EXPECT_EQ(radii, bore > 0 ? std::vector<double>(2, bore) : std::vector<double>());
        }
}

TEST_F(GeometryFilesTest, parts_of_packages_have_edges_of_their_own) {
    // Both packages are made through the same a.vrkGeom and a.vrkXml, so their parts agree in name
    // and number and differ only in height. Outlines that were kept under the number alone would
    // show one height twice.
    for (const auto& [name, height] : {std::pair("low.vrk", 3.f), {"high.vrk", 5.f}}) {
        WriteGeometry("a.vrkGeom", MakePart(height).get());
        WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)");
        Save(*OpenDocument(At("a.vrkXml")), At(name));
    }
    WriteDocument("both.vrkXml", R"(<CLitAssyGroup Ident="b" IsInstanceOf="low.vrk"/>)"
                                 R"(<CLitAssyGroup Ident="c" IsInstanceOf="high.vrk"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("both.vrkXml"));
    std::vector<float> heights;
    for (CLitActor* part : core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY)) {
        part->BuildRepresentation(LIT_OUTLINE_SHARP);
        for (const sglRef<sglDrawable>& lines : part->SelectOutline(LIT_OUTLINE_SHARP))
            heights.push_back(
                dynamic_cast<const sglGeoSet&>(*lines).getVertices().getPoint<float>(0).z);
    }
    EXPECT_EQ(heights, (std::vector<float>{3, 5}));
}

TEST_F(GeometryFilesTest, what_glows_in_another_colour_than_its_own_goes_on_to_do_so) {
    const struct {
        sglVec3f color, glow;
    } cases[] = {{{0, 0, 0}, {0.8f, 0, 0}},
                 {{0.001f, 0.001f, 0.001f}, {0.8f, 0, 0}},
                 {{0.5f, 0.5f, 0.5f}, {0.8f, 0, 0}},
                 {{0.5f, 0.5f, 0.5f}, {0, 0.8f, 0}}};
    for (const auto& [color, glow] : cases) {
        SCOPED_TRACE(testing::Message() << color.x << ' ' << glow.x);
        const sglRef<sglGeode> part = MakePart(3);
        sglMaterial& material = *FindMaterial(*part->getGeometry(0));
        material.setDiffuse(color.x, color.y, color.z, GL_FRONT_AND_BACK);
        material.setEmission(glow.x, glow.y, glow.z, GL_FRONT_AND_BACK);
        WriteGeometry("a.vrkGeom", part.get());
        WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)");
        // The later names are written by the rounds before them. The glow thus passes from
        // a.vrkXml to b.vrkXml and from there to b.vrk, and a loss in either step shows.
        for (const char* name : {"a.vrkXml", "b.vrkXml", "b.vrk"}) {
            const LitRef<CLitVornic> core = OpenDocument(At(name));
            CLitActor& shown = *core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)[0];
            const auto expectGlow = [&](float strength) {
                const sglVec4f& emission = shown.GetFirstMaterial()->getEmission();
                EXPECT_LT((emission.xyz() - glow * strength).length(), 0.01f) << name;
            };
            expectGlow(1);
            // Saving comes before the look is changed below, so the files keep the full glow for
            // the next round.
            Save(*core, At("b.vrkXml"));
            Save(*core, At("b.vrk"));

            CLitMaterial look;
            // A strength other than 0 scales the glow: halving it turns 0.8 into 0.4. With
            // strength 0 the glow isn't expressed by it, and a new strength of 0.5 must leave it
            // at 0.8.
            const bool isMeasured = shown.GetMaterial(look).m_fEmission != 0;
            look.m_fEmission = isMeasured ? look.m_fEmission / 2 : 0.5f;
            shown.UpdateRenderStates(look);
            expectGlow(isMeasured ? 0.5f : 1);
        }
    }
}

TEST_F(GeometryFilesTest, parts_of_a_file_that_is_replaced_go_into_the_new_one) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    WriteGeometry("parts.vrkGeom", MakePart(5).get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                              R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:parts.vrkGeom#1"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    // The geometry of parts.vrkXml goes to parts.vrkGeom, the very file from which part b comes.
    // The new file must therefore take in both shapes, though both had number 1. The second round
    // saves over a file that this document has already replaced.
    for (int i = 0; i < 2; ++i) {
        Save(*core, At("parts.vrkXml"));
        EXPECT_EQ(ListHeights(*OpenDocument(At("parts.vrkXml"))), (std::vector<float>{3, 5}));
    }
}

TEST_F(GeometryFilesTest, missing_geometry_isnt_replaced_by_the_documents_own) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                              R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:lost.vrkGeom#1"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    // Both parts ask for number 1, and a.vrkGeom has one. Part b must nevertheless stay empty, at
    // -1, instead of showing a second 3.
    EXPECT_EQ(ListHeights(*core), (std::vector<float>{3, -1}));
    EXPECT_NE(ErrorsOf(*core).find("lost.vrkGeom"), std::string::npos) << ErrorsOf(*core);
}

TEST_F(GeometryFilesTest, parts_whose_file_is_away_wait_for_it_and_take_no_others_shape) {
    QDir(m_folder.path()).mkpath("lib/parts");
    const sglRef<sglGeode> green = MakePart(3);
    FindMaterial(*green->getGeometry(0))->setDiffuse(0, 0.8f, 0, GL_FRONT_AND_BACK);
    WriteGeometry("a.vrkGeom", green.get());
    WriteGeometry("lib/gear.vrkGeom", MakePart(5).get());
    WriteGeometry("lib/parts/nut.vrkGeom", MakePart(7).get());
    WriteDocument("lib/gear.vrkXml",
                  R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                  R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:parts/nut.vrkGeom#1"/>)");
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                              R"(<CLitAssyGroup Ident="b" IsInstanceOf="lib/gear.vrkXml"/>)");
    const std::vector<float> all{3, 5, 7};
    // With the files of the gear away, its two parts have no shape; with a.vrkGeom away, only the
    // first part lacks it. In both cases another file still offers a number 1, which mustn't fill
    // the gap.
    const struct {
        QStringList files;
        std::vector<float> heights;
    } cases[] = {{{"lib/gear.vrkGeom", "lib/parts/nut.vrkGeom"}, {3, -1, -1}},
                 {{"a.vrkGeom"}, {-1, 5, 7}}};
    const auto move = [this](const QStringList& files, const QString& from, const QString& to) {
        for (const QString& file : files)
            ASSERT_TRUE(QFile::rename(At(file + from), At(file + to)));
    };
    for (const auto& [files, heights] : cases) {
        SCOPED_TRACE(files[0].toStdString());
        ScriptedPrompts user;
        move(files, "", ".away");
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        const auto load = [&core] {
            core->GetLoadOnDemandManager()->LoadForActors(
                core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL));
        };
        // Asking for the parts while their file is away must neither fill them wrongly nor keep
        // the second call from loading them once the file is back.
        load();
        EXPECT_EQ(ListHeights(*core), heights);
        Save(*core, At("b.vrk"));
        EXPECT_EQ(ListHeights(*OpenDocument(At("b.vrk"))), heights);
        move(files, ".away", "");
        load();
        EXPECT_EQ(ListHeights(*core), all);
        core->GetSceneManager()->GetAssyRoot()->PublishChanges();
        const CLitActor& part = *core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)[0];
        EXPECT_EQ(part.GetFirstMaterial()->getDiffuse().xyz(), (sglVec3f{0, 0.8f, 0}));
    }
}

TEST_F(GeometryFilesTest, a_whole_file_comes_back_after_it_was_unloaded) {
    WriteGeometry("parts.vrkGeom", MakePart(5).get());
    // A reference with nothing after the # means the whole file, shown as one part.
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    const std::vector<CLitKAssyGroup*> all{core->GetSceneManager()->GetAssyRoot()};
    // Unloading leaves the part in the document without geometry, hence -1; loading the same group
    // must bring the shape back.
    core->GetLoadOnDemandManager()->UnloadGroups(all, true);
    EXPECT_EQ(ListHeights(*core), std::vector<float>{-1});
    core->GetLoadOnDemandManager()->LoadGroups(all);
    EXPECT_EQ(ListHeights(*core), std::vector<float>{5});
}

TEST_F(GeometryFilesTest, what_a_damaged_whole_file_lacks_isnt_left_out_of_packages_unasked) {
    const auto parts = sglMake<sglGroup>();
    parts->addChild(MakePart(5).get());
    parts->addChild(MakePart(7).get());
    WriteGeometry("parts.vrkGeom", parts.get());
    // The cut falls in the last part, so the first can still be read. The height is then 5, where
    // the undamaged file would give 7, its highest shape.
    EditGeometry("parts.vrkGeom", [](QByteArray& bytes) { bytes.chop(10); });
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ListHeights(*core), std::vector<float>{5});
    EXPECT_NE(ErrorsOf(*core).find("parts.vrkGeom\" is damaged"), std::string::npos)
        << ErrorsOf(*core);
    // Beside it, the document goes on naming the file.
    EXPECT_FALSE(core->GetIOManager()->GetLosses(false).m_bIncomplete);
    // A package has to hold the shapes itself, so there the missing one would be lost.
    EXPECT_TRUE(core->GetIOManager()->GetLosses(true).m_bIncomplete);
}

TEST_F(GeometryFilesTest, a_whole_file_has_a_repeated_shape_in_each_of_its_places) {
    const sglRef<sglGeode> foot = MakePart(5);
    const auto table = sglMake<sglTransform<float>>();
    table->setMatrix(sglMatrixf::translation({0, 100, 0}));
    // One foot hangs in two places under a table moved by 100 in y. The feet span 0 to 1 and 10 to
    // 11 in x, so the box goes from (0, 100, 5) to (11, 101, 5); a missed place or a missed outer
    // move would change it.
    for (const float x : {0.0f, 10.0f}) {
        const auto place = sglMake<sglTransform<float>>();
        place->setMatrix(sglMatrixf::translation({x, 0, 0}));
        place->addChild(foot.get());
        table->addChild(place.get());
    }
    WriteGeometry("parts.vrkGeom", table.get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    const sglBoxBound box =
        core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)[0]->GetWorldBound();
    EXPECT_EQ(box.min, (sglVec3f{0, 100, 5}));
    EXPECT_EQ(box.max, (sglVec3f{11, 101, 5}));
}

TEST_F(GeometryFilesTest, faces_of_an_annotation_dont_take_the_place_of_a_part) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    WriteGeometry("b.vrkGeom", MakePart(5).get());
    WriteDocument("b.vrkXml", R"(<CLitActorCompositePmi Ident="note" IdentGeom="1"/>)");
    const QByteArray part = R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)";
    // The faces reach the document through an instance of b.vrkXml or by direct reference. They
    // have number 1 as the part has, but height 5 instead of 3, so a swap shows.
    const QByteArray others[] = {
        R"(<CLitAssyGroup Ident="b" IsInstanceOf="b.vrkXml"/>)",
        R"(<CLitActorCompositePmi Ident="note" IdentGeom="Ref:Ext:b.vrkGeom#1"/>)"};
    const auto expectAll = [](const CLitVornic& core) {
        EXPECT_EQ(ErrorsOf(core), "");
        EXPECT_EQ(ListHeights(core), std::vector<float>{3});
        for (CLitActor* actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL)) {
            auto* const note = dynamic_cast<CLitActorCompositePmi*>(actor);
            if (!note) continue;
            ASSERT_TRUE(note->GetAssociatedGeometry());
            EXPECT_EQ(note->GetAssociatedGeometry()->getGeometry(0)->getBound().max.z, 5);
            return;
        }
        ADD_FAILURE() << "no annotation";
    };
    // Two ways times two orders make four documents, as whichever comes first could claim the
    // number.
    for (const QByteArray& other : others)
        for (const QByteArray& tree : {other + part, part + other}) {
            SCOPED_TRACE(tree.toStdString());
            WriteDocument("a.vrkXml", tree);
            const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
            expectAll(*core);
            for (const char* name : {"c.vrk", "c.vrkXml", "c.vrk"}) {
                Save(*core, At(name));
                expectAll(*OpenDocument(At(name)));
            }
        }
}

TEST_F(GeometryFilesTest, a_file_of_another_version_isnt_called_damaged) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    EditGeometry("a.vrkGeom", [](QByteArray& bytes) {
        // The version stands behind the head of the first record: bytes 16 to 23 of the unpacked
        // file, the 8 of a double, are overwritten and the length stays. The rest remains as it
        // was, so the reader has the version alone to object to.
        constexpr int recordHead = 16;
        const double version = 3.5;
        std::memcpy(bytes.data() + recordHead, &version, sizeof version);
    });
    WriteDocument("b.vrkXml", R"(<CLitActorMesh Ident="b" IdentGeom="Ref:Ext:a.vrkGeom#1"/>)");
    for (const char* name : {"a.vrkGeom", "b.vrkXml"}) {
        const std::string errors = ErrorsOf(*OpenDocument(At(name)));
        EXPECT_NE(errors.find("Unknown geometry file version: "), std::string::npos) << errors;
    }
}

TEST_F(GeometryFilesTest, geometry_that_stands_in_two_places_is_shown_in_both) {
    const sglRef<sglGeode> part = MakePart(3);
    const auto places = sglMake<sglGroup>();
    for (const float height : {0.f, 10.f}) {
        const auto place = sglMake<sglTransform<float>>();
        place->setMatrix(sglMatrixf::translation({0, 0, height}));
        place->addChild(part.get());
        places->addChild(place.get());
    }
    WriteGeometry("a.vrkGeom", places.get());
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkGeom"));
    // Opened by itself, the geometry file gives one part for each place: 3 + 0 and 3 + 10. A
    // reference to the whole file would make one part of them.
    EXPECT_EQ(ListHeights(*core), (std::vector<float>{3, 13}));
    EXPECT_EQ(core->GetSceneManager()->GetGeometriesNode()->getNumChildren(), 2u);
}

TEST_F(GeometryFilesTest, one_level_of_detail_is_drawn_and_all_are_kept) {
    const sglRef<sglGeode> part = MakePart(0);
    // Level n lies at height n, so the height shows which level is drawn. The triangle from
    // MakePart has no such record and counts as level 0.
    for (const int level : {1, 2}) {
        const auto coarser =
            test::MakeTriangles({{0, 0, float(level)}, {1, 0, float(level)}, {0, 1, float(level)}});
        const auto record = sglMake<CLitUserDataGeoset>();
        record->m_iLevelOfDetail = level;
        coarser->setUserData(record);
        part->addGeometry(coarser.get());
    }
    WriteGeometry("a.vrkGeom", part.get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)"
                              R"(<CLitActorMesh Ident="b" IdentGeom="1"/>)");
    // Choice n draws level n - 1, and 0 draws the same as 1.
    const struct {
        std::int32_t choice;
        float height;
    } cases[] = {{1, 0}, {2, 1}, {3, 2}, {0, 0}, {1, 0}};
    for (const auto& [choice, height] : cases) {
        // The choice has to be pending before the document opens. Each round saves over the
        // document that the next one opens; if saving kept only the drawn level, choice 2 would
        // fail after choice 1.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLevelOfDetail(choice);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        EXPECT_EQ(ListHeights(*core), (std::vector<float>{height, height})) << choice;
        Save(*core, At("a.vrkXml"));
    }
}

TEST_F(GeometryFilesTest, parts_look_as_they_should_also_while_they_are_saved) {
    WriteGeometry("a.vrkGeom", MakePart(3).get());
    WriteDocument("a.vrkXml", R"(<CLitActorMesh Ident="a" IdentGeom="1"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    CLitActor& part = *core->GetSceneManager()->FindNodeByPath("a")->AsActor();
    const auto shininess = LitMake<CLitPropNumerical<float>>(u"Actor.Shininess");
    shininess->SetValue(77);
    const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    change->GetMap().SetProperty(&part, shininess);
    core->GetCommandManager()->PushCommand(change);

    // With steps as large as the part, the user is told in the middle of it.
    core->GetIOManager()->SetIOReduceAccuracy(true);
    core->GetIOManager()->SetIOReduceAccuracyValue(5);
    // Reads the look of the part at the moment of the prompt, in the middle of saving, and then
    // answers as its base does. It holds a reference, so the document must outlive it, which the
    // order of declaration ensures.
    struct Onlooker : ScriptedPrompts {
        explicit Onlooker(const CLitActor& part) : m_part(part) {}
        platform::PromptAnswer ask(const platform::Prompt& prompt) override {
            CLitMaterial material;
            m_seen.push_back(m_part.GetMaterial(material).m_fShininess);
            return ScriptedPrompts::ask(prompt);
        }
        const CLitActor& m_part;
        std::vector<float> m_seen;
    } user(part);
    Save(*core, At("b.vrk"));
    // One entry means that exactly one prompt came, and 77 that the part kept its changed
    // shininess while it was being written.
    EXPECT_EQ(user.m_seen, std::vector<float>{77});
}
