/*
 * Builds small CAD models in memory, exports them repeatedly to one path and checks what survives
 * from one version to the next: identifiers, part numbers, names, places, views and distances in
 * handbooks. The fixture's Export functions end in Link, which loads the written document into a
 * new m_core and lists mesh identifiers by world place. Each export has a new converter, so the
 * file at m_path is what ties it to the one before; the order of exports therefore matters, and
 * removing the file starts afresh. Mesh pointers belong to one m_core, so tests carry identifiers
 * across exports as strings.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/Products/cadhost/conversion/ConvertedModel.h"

#include <functional>
#include <set>

namespace {

/// Exports an assembly of screws over the document that it has written before.
class LitFormerExportTest : public ConversionTest {
protected:
    /// By the places of the parts.
    using Identifiers = std::map<std::pair<float, float>, QString>;

    /// Screws at these places, counted through in the order of the places, in the assembly itself
    /// and in a unit. Returns their identifiers.
    Identifiers Export(const std::vector<int>& places) {
        // The model lives only as long as this call. What a later export finds of it is what was
        // written to m_path.
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& screw = model.addDocument(DocumentType::Part, "/cad/Screw.blkprt");
        addBlock(screw, 0.01, 0.01, m_length).m_name = m_bodyName;
        // The unit is shifted by 1 in y, so its screws get keys of their own in the returned map.
        // Places are given in metres and read back in millimetres: place 2 becomes {2000, 0} in
        // the assembly and {2000, 1000} in the unit.
        ModelComponent& unit =
            model.top().add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"), "Unit-1",
                            translation(0, 1, 0));
        // Differs from the assembled place, 2 instead of 1 in y. LinksToTheExplodedViewGoOn looks
        // for an exploded view after this export.
        unit.m_explodedPlace = translation(0, 2, 0);
        // Both groups get the same list, and the numbers start at 1 in each. Places {1, 2, 3} thus
        // give six screws and six identifiers. A place that moves to another position in the list
        // gets another number, which is how tests make names and places contradict each other.
        for (ModelComponent* const group : {&model.top(), &unit}) {
            int number = 0;
            for (const int place : places)
                group->add(screw, m_part + QStringLiteral("-%1").arg(++number),
                           translation(place, 0, 0));
        }
        return Export(model);
    }
    // Common end of the other exports. It writes over whatever lies at m_path and returns what a
    // reader of the new document sees, so a caller that needs the former identifiers must have
    // kept them before.
    Identifiers Export(ModelDocument& model) {
        // A new converter for each export, so that nothing is remembered in memory from the last
        // one. The model is set in the converter's own copy of the task; m_task of the fixture
        // keeps the options alone and no pointer to a model that is about to be destroyed.
        const auto converter = LitMake<CLitBkToVrk>(QStringLiteral("Pump"));
        converter->m_task = m_task;
        converter->m_task.m_pDocument = &model;
        // Part documents and assemblies have separate entry points. EXPECT is used because ASSERT
        // can't stand in a function that returns a value; after a failure the code goes on to
        // Link.
        EXPECT_TRUE(model.asPart() ? converter->ExportPart(m_path, &model)
                                   : converter->ExportAssembly(m_path, &model));
        // Loads the exported document and saves it in place by the ordinary way, so that the next
        // export meets a file which the converter didn't write last. What the converter needs to
        // remember must survive that round trip.
        if (m_bSavedByOthers) {
            EXPECT_TRUE(OpenDocument(m_path)->GetIOManager()->SaveByExtension(m_path, m_path, {}));
        }
        return Link();
    }
    // One line of an assembly for ExportGrouped. Only the fields that matter to a case need to be
    // given, as length has a default.
    struct Part {
        /// Of an assembly that stands above its number; empty for the uppermost one.
        QString group;
        // Name of the instance, with its number after the hyphen, such as "Screw-1".
        QString name;
        // World position along x in metres, whatever group the part is in: 3 is found under the
        // key {3000, 0}.
        int place;
        // Third dimension of the block in metres; the other two are fixed at 0.01. Equal lengths
        // make parts equal in shape.
        double length = 0.01;
    };
    // Builds an assembly from a flat list, in which the groups arise from their names. World
    // places don't depend on the groups, so a part can be moved from one group to another without
    // being moved in space.
    Identifiers ExportGrouped(const std::vector<Part>& parts) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        // Seeded with the empty name for the uppermost assembly, so that parts without a group
        // need no case of their own below.
        std::map<QString, ModelComponent*> groups{{{}, &model.top()}};
        for (const Part& part : parts) {
            // The number in the group's name serves as its y. "Unit-1" gives 1, and an empty name
            // gives an empty section, which toInt turns into 0. A group name therefore needs a
            // number after its first hyphen to stand anywhere but at 0.
            const int at = part.group.section('-', 1).toInt();
            // A reference into the map: null at the first mention of a group, which is then
            // created and stored here. Later parts of that name join the same instance.
            ModelComponent*& group = groups[part.group];
            if (!group)
                group =
                    &model.top().add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"),
                                     part.group, translation(0, at, 0));
            // The path is the same for all parts, so it can't tell them apart; names, places and
            // lengths have to do that.
            ModelDocument& document = model.addDocument(DocumentType::Part, "/cad/Part.blkprt");
            addBlock(document, 0.01, 0.01, part.length);
            // Taking the group's y off again brings the part back to world y 0. With "Unit-1" that
            // is 1 - 1, with "New-3" it is 3 - 3, so keys of the result have the form {place *
            // 1000, 0}.
            group->add(document, part.name, translation(part.place, -at, 0));
        }
        return Export(model);
    }
    /// As handbooks do.
    Identifiers Link() {
        // Replaces the core of the last export. Whoever still needs something from the former one
        // must read it before, as pointers to its meshes say nothing about the new document.
        m_core = LitMake<CLitSmartVornic>();
        m_core->PrepareHeadless();
        EXPECT_TRUE(m_core->GetSceneManager()->InsertProduct(m_path, nullptr, "Product", true));
        Identifiers identifiers;
        // Meshes are the bodies, not the instances; a part with several bodies contributes several
        // times.
        for (const CLitActorMesh* const mesh : GetMeshes(GetRoot())) {
            const sglVec3f at = mesh->GetWorldFrame().GetOrigin();
            // Appends instead of assigning, so that nothing is lost when several bodies share an
            // origin: their identifiers are strung together in the order of the meshes. The size
            // of the map is therefore the number of places, and equality of such an entry also
            // demands the same order.
            identifiers[{at.x, at.y}] += mesh->GetIdent();
        }
        return identifiers;
    }
    /// Gives the nodes of the document other identifiers, as former versions did. They may have had
    /// one for all.
    void Rename(bool isAlike = false) {
        // Works on the saved file directly, behind the converter's back. Call it between two
        // exports. A failing ASSERT leaves only this function, and the test goes on.
        platform::XmlDocument document;
        ASSERT_TRUE(document.load(m_path));
        int count = 0;
        // A std::function because the lambda calls itself through the captured variable, for which
        // its type has to be known beforehand.
        const std::function<void(const platform::XmlElement&)> rename =
            [&](const platform::XmlElement& group) {
                for (const platform::XmlElement& child : group) {
                    // Elements without the attribute aren't nodes of the assembly. They are
                    // skipped with everything below them.
                    if (!child.hasAttribute("Ident")) continue;
                    ++count;
                    // Numbered through the whole document, so the nodes become Former1, Former2
                    // and so on; when alike, each of them is just Former.
                    child.setAttribute("Ident",
                                       "Former" + (isAlike ? QString() : QString::number(count)));
                    rename(child);
                }
            };
        // The search begins with the children of the assembly's root, so the root keeps its own
        // identifier.
        for (const platform::XmlElement& section : document.documentElement())
            rename(section.child("CLitAssyRoot"));
        // Without this, a document laid out otherwise would stay unchanged, and the tests would
        // compare nothing but the converter's own identifiers.
        EXPECT_GT(count, 0);
        ASSERT_TRUE(document.save(m_path));
    }

    // The same for all exports of a test. Its content is the former version for the next export.
    const QString m_path = m_folder.filePath(QStringLiteral("Pump.vrkXml"));
    // Name of the screws' instances without the number. Changing it between two exports renames
    // all of them at once.
    QString m_part = QStringLiteral("Screw");
    // Name of the one body of the screw; empty where the body has none.
    QString m_bodyName;
    // Third dimension of the screw in metres, for tests that change its size along with its name.
    double m_length = 0.01;
    /// After each export.
    bool m_bSavedByOthers = false;
};

// Renames the nodes in the file and exports again with a fourth screw, for each pair of identifier
// type and numbering. The foreign identifiers have to be taken over, although the converter
// wouldn't give such ones itself and the body has got a name in between.
TEST_F(LitFormerExportTest, PartsKeepWhateverIdentifiersTheyHad) {
    for (const int type : {0, 1})
        for (const bool isNumbered : {true, false}) {
            m_task.m_options.m_nIdentifierType = type;
            m_task.m_options.m_bNodeInstanceName = isNumbered;
            // The last round has left "Screw" here; the first export of each round is to have a
            // body without a name.
            m_bodyName.clear();
            // Three places in two groups, hence 6.
            const std::size_t count = Export({1, 2, 3}).size();
            Rename();
            // The only body of a part may be called after it since.
            m_bodyName = QStringLiteral("Screw");
            std::set<QString> identifiers;
            // The fourth screw is new in both groups. At x 4000 it is left out, because nothing
            // former could be expected of it.
            for (const auto& [place, identifier] : Export({1, 2, 3, 4}))
                if (place.first < 4000) {
                    // A mesh's identifier is composed of those of several nodes. Finding "Former"
                    // just once would mean that one of the nodes was given a new identifier.
                    EXPECT_TRUE(identifier.count("Former") >= 2) << qPrintable(identifier);
                    identifiers.insert(identifier);
                }
            // Six places with fewer than six different identifiers would mean that two parts were
            // given the same one.
            EXPECT_EQ(identifiers.size(), count);
            // Otherwise the next combination of options would meet the identifiers of this one.
            ASSERT_TRUE(QFile::remove(m_path));
        }
}

// Here the nodes carry one and the same identifier in the file, so what tells them apart is how
// they are read. The next export has to arrive at the same result as a reader of the former
// document.
TEST_F(LitFormerExportTest, PartsThatHadOneIdentifierAreStillToldApartAsBefore) {
    Export({1, 2, 3});
    Rename(true);
    // Link has to come first, since Export overwrites the renamed file; declarators are evaluated
    // from left to right. Place 0 heads the list, so the screw at 1 changes from number 1 to 2 and
    // can't be recognized by its number.
    const Identifiers former = Link(), present = Export({0, 1, 2, 3});
    // One screw at place 0 in the assembly and one in the unit: 6 + 2.
    EXPECT_EQ(present.size(), former.size() + 2);
    for (const auto& [place, identifier] : former)
        EXPECT_EQ(present.at(place), identifier);
}

// Screws become bolts in the same places. One that stands alone at its place is recognized even
// with another size; two in one place are recognized only while their size is the same.
TEST_F(LitFormerExportTest, APartWithAnotherNameIsTheSameWhereItStood) {
    // Where several have one place, their sizes tell.
    const struct {
        std::vector<int> places;
        double length;
        bool isSame;
    } cases[] = {
        {{1, 2}, 0.01, true}, {{1, 2}, 0.02, true}, {{1, 1}, 0.01, true}, {{1, 1}, 0.02, false}};
    // In the last case both screws stand at 1 and are 0.02 long instead of 0.01. Neither name,
    // place nor size then connects them with the former ones, so new identifiers are expected.
    for (const auto& [places, length, isSame] : cases) {
        m_part = "Screw";
        m_length = 0.01;
        const Identifiers former = Export(places);
        m_part = "Bolt";
        m_length = length;
        // Compares whole maps, keys as well as identifiers. For {1, 1} each entry holds two
        // identifiers in a row, so exchanging the two would count as a difference too.
        EXPECT_EQ(Export(places) == former, isSame) << places[1] << ' ' << length;
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// When exactly one part is missing and exactly one is new, the new one is taken for the missing
// one, although name and place differ.
TEST_F(LitFormerExportTest, APartThatWasRenamedAndMovedIsTheOnlyOneThatHasGoneAndTheOnlyNewOne) {
    const Part base{"", "Base-1", 0}, cover{"", "Cover-1", 1}, lid{"", "Lid-1", 2};
    // Cover-1 goes and Lid-1 comes. With Seal-1 there are two candidates, so none is chosen.
    // Base-2 is no candidate, as it is another instance of a base that is still there. In the last
    // case Cover-2 stays under its name, which shows that covers weren't renamed to lids.
    const struct {
        std::vector<Part> former, present;
        bool isSame;
    } cases[] = {{{base, cover}, {base, lid}, true},
                 {{base, cover}, {base, lid, {"", "Seal-1", 3}}, false},
                 {{base, cover}, {base, lid, {"", "Base-2", 3}}, true},
                 {{base, cover, {"", "Cover-2", 3}}, {base, lid, {"", "Cover-2", 3}}, false}};
    for (const auto& [former, present, isSame] : cases) {
        // Place 1 is the cover in the former version, place 2 the lid in the present one.
        const QString identifier = ExportGrouped(former).at({1000, 0});
        EXPECT_EQ(ExportGrouped(present).at({2000, 0}) == identifier, isSame) << present.size();
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// Of two equal brackets, the first is renamed in the document and the second then disappears from
// the model. The one that is left bears the name of the one that went, so matching by name would
// hand it the wrong identifier; its place shows which it is.
TEST_F(LitFormerExportTest, ARenamedPartKeepsItsIdentifierWhenItsTwinGoes) {
    for (const bool isSolidToo : {false, true}) {
        const auto exportBrackets = [this](int count) {
            ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Bracket.blkprt");
            addBlock(part, 0.01, 0.01, 0.01).m_name = QStringLiteral("Bracket");
            for (int i = 1; i <= count; ++i)
                model.top().add(part, QStringLiteral("Bracket-%1").arg(i), translation(i, 0, 0));
            return Export(model);
        };
        // Without numbers in the names of the nodes, the two brackets are called alike in the
        // file.
        m_task.m_options.m_bNodeInstanceName = false;
        const Identifiers known = exportBrackets(2);
        platform::XmlDocument document;
        ASSERT_TRUE(document.load(m_path));
        int renamed = 0;
        const std::function<void(const platform::XmlElement&)> rename =
            [&](const platform::XmlElement& group) {
                // Counted anew on each level: once for the brackets in the assembly and once for
                // the bodies inside the bracket that is entered.
                bool first = true;
                for (const platform::XmlElement& child : group) {
                    if (!child.hasAttribute("Ident")) continue;
                    const auto name = child.child("Neutral").child("Actor.Name");
                    // Has to be read before the name is changed below, as "Left bracket" no longer
                    // begins this way.
                    const bool isPart = name.attribute("Value").startsWith("Bracket");
                    // Passes over the twin with its body, so that only the first bracket is
                    // touched.
                    if (isPart && !first) continue;
                    if (isPart) first = false;
                    // The instance is renamed in both rounds, the body inside it only in the
                    // second. That gives the one or two changes which are checked after the walk.
                    if (isPart && (isSolidToo || child.rawName() == "CLitAssyGroup")) {
                        name.setAttribute("Value", "Left bracket");
                        ++renamed;
                    }
                    rename(child);
                }
            };
        for (const platform::XmlElement& section : document.documentElement())
            rename(section.child("CLitAssyRoot"));
        EXPECT_EQ(renamed, isSolidToo ? 2 : 1);
        ASSERT_TRUE(document.save(m_path));
        // Only place 1 is left, so the comparison is with the former identifier at {1000, 0}.
        for (const auto& [place, identifier] : exportBrackets(1))
            EXPECT_EQ(identifier, known.at(place)) << isSolidToo;
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// Parts change their groups but not their world places. Their identifiers may change with that;
// what counts is that a document which still holds the former one finds the part by it.
TEST_F(LitFormerExportTest, OtherDocumentsFindPartsThatWereMovedToAnotherGroup) {
    // Six parts in three groups, each at a place of its own, so that a place alone says which part
    // is meant.
    const std::vector<Part> first{{"", "Plate-1", 0},       {"", "Screw-1", 1},
                                  {"", "Screw-2", 2},       {"Unit-1", "Gear-1", 3},
                                  {"Unit-1", "Shaft-1", 4}, {"Old-2", "Pin-1", 5}};
    // Into a new one, out of one, and with it into another.
    const std::vector<Part> then[] = {{{"", "Plate-1", 0},
                                       {"", "Screw-1", 2},
                                       {"New-3", "Screw-1", 1},
                                       {"", "Gear-1", 3},
                                       {"Unit-1", "Shaft-1", 4},
                                       {"Unit-1", "Pin-1", 5}},
                                      {{"", "Plate-1", 0},
                                       {"New-3", "Screw-1", 2},
                                       {"New-3", "Screw-2", 1},
                                       {"New-3", "Gear-1", 3},
                                       {"", "Shaft-1", 4},
                                       {"Unit-1", "Pin-1", 5}}};
    for (const int type : {0, 1}) {
        m_task.m_options.m_nIdentifierType = type;
        const Identifiers known = ExportGrouped(first);
        // Ensures one entry for each part, with no identifiers strung together; otherwise the
        // lookups below would search for combined strings.
        ASSERT_EQ(known.size(), first.size());
        // Both versions are written over the same file one after the other, while the identifiers
        // are still those of the very first. The second step therefore tests that they are passed
        // on through a version in between.
        for (const std::vector<Part>& parts : then) {
            ExportGrouped(parts);
            for (const auto& [place, identifier] : known) {
                const auto* const part = dynamic_cast<CLitKAssyGroup*>(
                    m_core->GetObjGlobalServer()->FindModifiable(identifier));
                ASSERT_TRUE(part) << qPrintable(identifier);
                // The place proves that it is the right part and not merely some part that answers
                // to the identifier.
                EXPECT_EQ(part->GetWorldFrame().GetOrigin().x, place.first);
            }
        }
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// The plate stood at the origin. "New-0" has the number 0, so the new assembly has its own place
// there too, while its cover is at 5. The same place mustn't make the assembly the successor of
// the plate.
TEST_F(LitFormerExportTest, ANewAssemblyIsntThePartThatStoodThere) {
    const Part base{"", "Base-1", 1};
    const QString gone = ExportGrouped({{"", "Plate-1", 0}, base}).at({0, 0});
    // Shows that the first two sections of the identifier do name something as long as the plate
    // exists. Otherwise the opposite check after the next export would hold for any wrong string.
    EXPECT_TRUE(m_core->GetObjGlobalServer()->FindModifiable(gone.section('.', 0, 1)));
    ExportGrouped({{"New-0", "Cover-1", 5}, base});
    EXPECT_FALSE(m_core->GetObjGlobalServer()->FindModifiable(gone.section('.', 0, 1)));
}

// Some programs write all parts, and all bodies of a part, in the coordinates of the model.
TEST_F(LitFormerExportTest, EqualNamesInOnePlaceAreToldApartBySize) {
    // Puts all bodies at the origin, once as parts of their own and once as bodies of the frame. A
    // map by places would hold a single entry, so this one goes by size: size 2 gives {2000, 1000}
    // for the part and {2000, 2000} for the body in the frame.
    const auto listBySize = [this](const std::vector<int>& sizes) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& frame = model.addDocument(DocumentType::Part, "/cad/Frame.blkprt");
        model.top().add(frame, "Frame-1", translation(0, 0, 0));
        int number = 0;
        for (const int size : sizes) {
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Solid.blkprt");
            addBlock(part, size, 1, 1);
            addBlock(frame, size, 2, 2);
            model.top().add(part, QStringLiteral("Solid-%1").arg(++number), translation(0, 0, 0));
        }
        Export(model);
        std::map<std::pair<float, float>, QString> identifiers;
        for (const CLitActorMesh* const mesh : GetMeshes(GetRoot())) {
            const sglVec3f size = mesh->GetDrawablesBound().GetSize();
            identifiers[{size.x, size.y}] = mesh->GetIdent();
        }
        return identifiers;
    };
    const auto known = listBySize({1, 2, 3, 4});
    // With {2, 4} the numbers are counted anew: the part of size 2 was Solid-2 and is Solid-1 now,
    // the name that belonged to size 1. Only the sizes lead to the right identifiers.
    for (const auto& [size, identifier] : listBySize({2, 4}))
        EXPECT_EQ(identifier, known.at(size)) << size.first << ' ' << size.second;
}

// One document goes through all these numbers of bodies without being removed. The identifier from
// the very first export has to lead to the first body each time, also after a version in which the
// part had no body at all.
TEST_F(LitFormerExportTest, TheFirstBodyOfAPartIsFoundAsBefore) {
    // The second name ends in a hyphen and a number itself, so it looks like a name with an
    // instance number.
    for (const QString name : {"Bracket", "100-200-12"}) {
        QString known;
        for (const int bodies : {1, 2, 1, 0, 1}) {
            ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/" + name + ".blkprt");
            // An only one is called after its part.
            for (int i = 0; i < bodies; ++i)
                addBlock(part, 1.0 / bodies, 1, 1).m_name = bodies == 1 ? name : QString();
            model.top().add(part, name + "-1", translation(0, 0, 0));
            model.top().add(part, name + "-2", translation(5, 0, 0));
            Export(model);
            const std::vector<CLitActorMesh*> meshes = GetMeshes(GetRoot());
            ASSERT_EQ(meshes.size(), 2u * bodies);
            // Taken once, in the first round, which has one body. The round without bodies comes
            // later, when known is filled, and so doesn't ask for the front of an empty list.
            if (known.isEmpty()) known = meshes.front()->GetIdent();
            if (bodies > 0) {
                EXPECT_EQ(m_core->GetObjGlobalServer()->FindModifiable(known), meshes.front())
                    << bodies;
            }
        }
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// A housing with two bodies is split, so that one of them, or both, appear in parts of their own,
// partly within a new assembly. Identifiers of the bodies must lead to them wherever they are now,
// and back again once the housing is united.
TEST_F(LitFormerExportTest, ABodyIsFoundWhereItStandsAsAPartOfItsOwn) {
    m_task.m_options.m_nIdentifierType = 1;
    // Each one by its name, maybe after that of an assembly.
    const auto exportParts = [this](
                                 const std::vector<std::pair<QString, std::vector<int>>>& parts) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        std::map<QString, ModelComponent*> groups{{{}, &model.top()}};
        for (const auto& [path, lengths] : parts) {
            // "Case.Housing" is split into the name Housing and the assembly Case. Without a dot
            // the second part is empty, which stands for the uppermost assembly.
            const QString name = path.section(u'.', -1), above = path.section(u'.', 0, -2);
            ModelComponent*& group = groups[above];
            if (!group)
                group =
                    &model.top().add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"),
                                     above + "-1", translation(0, 0, 0));
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Part.blkprt");
            for (const int length : lengths)
                addBlock(part, length, 1, 1);
            // Housing, Box and Lower share place 3, as a body that becomes a part doesn't move;
            // the cover stands apart at 5.
            group->add(part, name + "-1", translation(name == "Cover" ? 5 : 3, 0, 0));
        }
        Export(model);
        // Keyed by length in whole metres. The bodies of one export have different lengths, so 1
        // and 2 identify them whatever part they are in.
        std::map<float, CLitActorMesh*> bodies;
        for (CLitActorMesh* const mesh : GetMeshes(GetRoot()))
            bodies[std::round(mesh->GetDrawablesBound().GetSize().x / 1000)] = mesh;
        return bodies;
    };
    const std::vector<std::pair<QString, std::vector<int>>> cases[] = {
        {{"Housing", {1}}},               // one deleted
        {{"Housing", {2}}, {"Box", {1}}}, // beside what is left
        {{"Housing", {2, 4}}, {"Box", {1}}},
        {{"Lower", {2}}, {"Box", {1}}},
        {{"Housing.Housing", {2}}, {"Housing.Box", {1}}},
        {{"Case.Housing", {2}}, {"Case.Box", {1}}, {"Cover", {3}}}};
    const std::vector<std::pair<QString, std::vector<int>>> united{{"Housing", {1, 2}},
                                                                   {"Cover", {3}}};
    for (const auto& parts : cases) {
        const auto former = exportParts(united);
        // Identifiers are copied out here because the next export replaces the core that the
        // meshes belong to.
        const QString box = former.at(1)->GetIdent(), lower = former.at(2)->GetIdent();
        // The designer may take it back.
        for (const auto& next : {parts, united}) {
            auto present = exportParts(next);
            // The index operator is meant: where a body was deleted it yields null, and the lookup
            // has to yield null as well. In the first case that applies to the body of length 2.
            EXPECT_EQ(m_core->GetObjGlobalServer()->FindModifiable(box), present[1]);
            EXPECT_EQ(m_core->GetObjGlobalServer()->FindModifiable(lower), present[2]);
        }
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// A cover with one body is changed in a handbook, then exported with two, three and again one
// body. What was set for the only body has to hold for each body of that instance, and for none of
// the second instance, which has the same common name.
TEST_F(LitFormerExportTest, WhatWasDoneToAPartHoldsForAllBodiesThatItGets) {
    const auto exportPump = [this](int bodies) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& cover = model.addDocument(DocumentType::Part, "/cad/Cover.blkprt");
        for (int i = 0; i < bodies; ++i)
            addBlock(cover, 1.0 / bodies, 1, 1).m_name = bodies == 1 ? "Cover" : QString();
        model.top().add(cover, "Cover:1-1", translation(0, 0, 0)).m_commonName = "Cover";
        model.top().add(cover, "Cover:2-1", translation(5, 0, 0)).m_commonName = "Cover";
        Export(model);
    };
    // The heights 300 and 40 used below differ, so that the part's own location can be told from
    // the one recorded in the view.
    const auto makePlace = [](float height) {
        CLitFrame frame;
        frame.SetOrigin({0, 0, height});
        CLitLocation location;
        location.SetFrame(frame, false);
        const auto place = LitMake<CLitPropLocation>(u"Actor.Location");
        place->SetValue(location);
        return place;
    };
    m_task.m_options.m_nIdentifierType = 1;
    exportPump(1);
    // The first mesh is the body of the instance at 0. Everything that follows is done to this one
    // alone.
    CLitActorMesh* const cover = GetMeshes(GetRoot()).front();
    // Goes through a command, as an edit by a user would.
    const auto change = [&](const LitRef<CLitProperty>& value) {
        const auto step = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        step->GetMap().SetProperty(cover, value);
        m_core->GetCommandManager()->PushCommand(step);
    };
    for (const auto& [property, text] : {std::pair("Actor.BomId", "7"), {"Actor.Name", "Lid"}}) {
        const auto value = LitMake<CLitPropString>(QString(property));
        value->SetValue(text);
        change(value);
    }
    // The location is changed at this time position. The reopened handbook is set to the same one
    // before places are read.
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    change(makePlace(300));
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    view->SetName("View");
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    const LitRef<CLitProperty> seen = makePlace(40);
    view->SetRecord(*cover, seen->GetNameID(), seen);
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    // Saved once. It is opened again after each export and not saved any more, so each round
    // starts from changes that were made to a single body.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));

    // In the second pass the file is removed first, so its first export has no former document to
    // consult. The handbook must still recognize the cover in the new file.
    for (const bool isOtherFile : {false, true}) {
        if (isOtherFile) {
            ASSERT_TRUE(QFile::remove(m_path));
        }
        for (const int bodies : {2, 3, 1}) {
            exportPump(bodies);
            const LitRef<CLitVornic> core = OpenDocument(handbook);
            core->GetKeyframer()->SetTimePos(10, nullptr, true);
            core->GetSceneManager()->GetSceneRoot();
            const std::vector<CLitActorMesh*> meshes =
                GetMeshes(*core->GetSceneManager()->GetAssyRoot());
            ASSERT_EQ(meshes.size(), 2u * bodies);
            const CLitKBOMManager& bom = *core->GetBOMManager();
            // All bodies with the number 7 belong on one line, however many there are.
            ASSERT_EQ(bom.GetSortedItems().size(), 1u);
            EXPECT_EQ(bom.GetItemDescription(bom.GetSortedItems()[0].get()), "Lid") << bodies;
            for (std::size_t i = 0; i < meshes.size(); ++i) {
                // Meshes come instance by instance. With 3 bodies, indices 0 to 2 belong to the
                // changed cover and 3 to 5 to the other one.
                const bool isMoved = i < std::size_t(bodies);
                const LitRef<CLitProperty> record =
                    core->GetViewportManager()->GetViews()[0]->GetRecord(*meshes[i],
                                                                         seen->GetNameID());
                const auto* const place = dynamic_cast<const CLitPropLocation*>(record.get());
                SCOPED_TRACE(testing::Message() << isOtherFile << bodies << i);
                EXPECT_EQ(meshes[i]->GetBomId(), isMoved ? "7" : "");
                EXPECT_EQ(meshes[i]->GetWorldFrame().GetOrigin().z, isMoved ? 300 : 0);
                // Without a record in the view the cast gives null, which is counted as height 0,
                // as expected of the second cover.
                EXPECT_EQ(place ? place->GetValue().GetFrame().GetOrigin().z : 0, isMoved ? 40 : 0);
            }
        }
    }
}

// The same for a part that is exported by itself. One identifier then stands for several bodies,
// so they are collected instead of looked up singly.
TEST_F(LitFormerExportTest, TheOnlyBodyOfAPartsOwnDocumentIsKnownAsAllThatItGets) {
    m_task.m_options.m_nIdentifierType = 1;
    const auto exportCover = [this](int bodies) {
        // The file is called "Cover 2" but the part and its only body "Cover", so the name of the
        // file alone wouldn't connect them.
        ModelDocument cover(DocumentType::Part, QStringLiteral("/cad/Cover 2.blkprt"));
        cover.m_commonName = "Cover";
        for (int i = 0; i < bodies; ++i)
            addBlock(cover, 1.0 / bodies, 1, 1).m_name = bodies == 1 ? "Cover" : QString();
        Export(cover);
        return GetMeshes(GetRoot());
    };
    for (const bool isOtherFile : {false, true}) {
        const QString known = exportCover(1).front()->GetIdent();
        // Without the former file, the new bodies have to answer to the identifier of the only one
        // by themselves.
        if (isOtherFile) {
            ASSERT_TRUE(QFile::remove(m_path));
        }
        const std::vector<CLitActorMesh*> bodies = exportCover(2);
        std::vector<CLitModifiable*> found;
        m_core->GetObjGlobalServer()->CollectModifiables(known, found);
        // Demands the same bodies in the same order, with none left out and none twice.
        EXPECT_EQ(found, std::vector<CLitModifiable*>(bodies.begin(), bodies.end())) << isOtherFile;
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// Two bodies of a single part document must count as one piece in the list, whether the document
// is linked as a product or opened itself.
TEST_F(LitFormerExportTest, TheBodiesOfAPartsOwnDocumentAreOneThing) {
    ModelDocument cover(DocumentType::Part, QStringLiteral("/cad/Cover.blkprt"));
    for (int i = 0; i < 2; ++i)
        addBlock(cover, 1, 1, 1);
    Export(cover);
    // The list holds references, which keep the opened document alive for the loop. The first
    // element is converted so that both have one type.
    for (const LitRef<CLitVornic>& core : {LitRef<CLitVornic>(m_core), OpenDocument(m_path)}) {
        const CLitKBOMManager& bom = *core->GetBOMManager();
        CLitPropString number(u"Actor.BomId");
        number.SetValue("7");
        // The part's name is also that of a body which has a number alone.
        for (CLitActorMesh* const body : GetMeshes(*core->GetSceneManager()->GetAssyRoot())) {
            // The first round numbers one body, the second the other as well. The line, its name
            // and the quantity 1 must be the same after both: the second body adds nothing.
            body->SetBomId(&number);
            ASSERT_EQ(bom.GetSortedItems().size(), 1u);
            // "Pump" is the name that Export gives the converter and the file, not the one in the
            // document's path.
            EXPECT_EQ(bom.GetItemDescription(bom.GetSortedItems()[0].get()), "Pump");
            EXPECT_EQ(bom.GetQuantity("7"), 1);
        }
    }
}

// A distance is measured on the only body of a cover. The part then gets one and two more bodies,
// listed before it, and loses them again while the body itself changes its height. Both anchors
// must stay on the measured body, whose index is the number of bodies added.
TEST_F(LitFormerExportTest, AnnotationsStayOnTheirBodyWhenThePartGetsAnotherBeforeIt) {
    // Captured by reference in exportPump, so the loop below sets the size of the added blocks
    // with it.
    double size = 0;
    const auto exportPump = [&](int added, double height = 1) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& cover = model.addDocument(DocumentType::Part, "/cad/Cover.blkprt");
        for (int i = 0; i < added; ++i)
            addBlock(cover, size, size, size);
        // The body bears the part's name only while it is alone. As soon as others are added it
        // can't be found by its name.
        addBlock(cover, 1, 1, height).m_name = added ? QString() : "Cover";
        model.top().add(cover, "Cover:1-1", translation(0, 0, 0)).m_commonName = "Cover";
        model.top().add(cover, "Cover:2-1", translation(5, 0, 0)).m_commonName = "Cover";
        Export(model);
    };
    m_task.m_options.m_nIdentifierType = 1;
    // Once smaller and once larger than the measured block, so that being the largest body isn't
    // what decides.
    for (const double next : {0.1, 3.0}) {
        size = next;
        // Not asserted, since no file exists in the first round.
        QFile::remove(m_path);
        exportPump(0);
        CLitActorMesh* const cover = GetMeshes(GetRoot()).front();
        // Both points lie on the edge of the 1000 mm block, in millimetres.
        Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
            "Distance", {Surveyor::Point(cover, {0, 0, 0}), Surveyor::Point(cover, {0, 1000, 0})},
            {1500, 500, 0});
        const QString handbook = m_folder.filePath("Handbook.vrkXml");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));
        // An ASSERT in here leaves only the lambda, not the test.
        const auto expectOwner = [this](CLitVornic& core, int body) {
            const auto* const distance = dynamic_cast<CLitQuotationBetweenPoints*>(
                core.GetObjGlobalServer()->FindByDisplayName("Distance"));
            ASSERT_TRUE(distance);
            const CLitActorMesh* const owner =
                GetMeshes(*core.GetSceneManager()->GetAssyRoot())[body];
            for (const int id : {0, 1})
                EXPECT_EQ(distance->FindAnchor(id)->GetOwner(), owner) << body;
        };
        for (const int added : {1, 2}) {
            exportPump(added);
            // For one added body the handbook isn't saved, so at two it still refers to the only
            // body of the first version. Now it is opened without its parts, these are loaded
            // afterwards, and the result is saved and has to be just as good.
            if (added == 2) {
                // Somebody saves it who loads the parts later.
                CLitVornicPreferences::GetInstance().SetLoadProduct(false);
                const LitRef<CLitVornic> core = OpenDocument(handbook);
                // The preference is shared by the whole process. It is set back before the next
                // ASSERT could leave the test and pass it on to others.
                CLitVornicPreferences::GetInstance().SetLoadProduct(true);
                ASSERT_TRUE(core->GetLoadOnDemandManager()->LoadGroups(
                    {core->GetSceneManager()->GetAssyRoot()}));
                ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, handbook, {}));
            }
            const LitRef<CLitVornic> core = OpenDocument(handbook);
            expectOwner(*core, added);
            // From now on they are the body's own, also when it is united with others.
            if (added == 2) {
                ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, handbook, {}));
            }
        }
        // Height and neighbours change together: 1.1 with one other body left, 1.2 with none. The
        // handbook isn't saved in between.
        for (const int left : {1, 0}) {
            exportPump(left, 1.2 - 0.1 * left);
            expectOwner(*OpenDocument(handbook), left);
        }
    }
}

// The bush, which is hidden and carries a distance, goes while the cover changes. Only if the
// cover has grown by the bush's volume does it take over the distance. That the bush was hidden
// must not pass to any other body.
TEST_F(LitFormerExportTest, ABodyThatChangesWhileAnotherGoesTakesOverNoMoreThanItsAnnotations) {
    const auto exportCover = [this](bool hasBush, double height) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& cover = model.addDocument(DocumentType::Part, "/cad/Cover.blkprt");
        // The bush is the first body, so without it the cover moves up to index 0. The long thin
        // block stays as it is in all versions.
        if (hasBush) addBlock(cover, 0.2, 0.2, 0.2);
        addBlock(cover, 1, 1, height);
        addBlock(cover, 0.1, 0.1, 3);
        model.top().add(cover, "Cover:1-1", translation(0, 0, 0)).m_commonName = "Cover";
        Export(model);
    };
    m_task.m_options.m_nIdentifierType = 1;
    exportCover(true, 1);
    CLitActorMesh* const bush = GetMeshes(GetRoot()).front();
    Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Distance", {Surveyor::Point(bush, {0, 0, 0}), Surveyor::Point(bush, {0, 200, 0})},
        {1500, 500, 0});
    // Hidden twice: in the scene itself and in a view. Both are checked separately below.
    bush->SetVisibilityState(LIT_INVISIBLE, false);
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    view->AddToState(LIT_MODE_HIDDEN, bush);
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));

    // United, it has the volume of both.
    for (const double height : {1.0, 0.9, 1.1, 1.008}) {
        SCOPED_TRACE(height);
        // Brings the bush back before each height, so that each one is a change from the same
        // version and not from the last height.
        exportCover(true, 1);
        exportCover(false, height);
        const LitRef<CLitVornic> core = OpenDocument(handbook);
        const std::vector<CLitActorMesh*> bodies =
            GetMeshes(*core->GetSceneManager()->GetAssyRoot());
        const auto* const distance = dynamic_cast<CLitQuotationBetweenPoints*>(
            core->GetObjGlobalServer()->FindByDisplayName("Distance"));
        ASSERT_TRUE(distance);
        // The distance remains in the handbook in either case; where no body took it over, its
        // anchor has no owner. Comparing with 1.008 is exact, as it is the same literal.
        EXPECT_EQ(distance->FindAnchor(0)->GetOwner(), height == 1.008 ? bodies[0] : nullptr);
        for (CLitActorMesh* const body : bodies) {
            EXPECT_NE(body->GetVisibilityState(), LIT_INVISIBLE);
            EXPECT_FALSE(
                core->GetViewportManager()->GetViews()[0]->StateContains(LIT_MODE_HIDDEN, body));
        }
    }
}

// The way there and back: the bush is united with the cover, and the distance goes to the cover;
// then they are separated, and it has to return to the bush.
TEST_F(LitFormerExportTest,
       AnnotationsGoBackToTheBodyThatHasACornerThereWhenUnitedOnesAreSeparated) {
    const auto exportCover = [this](bool isUnited) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& cover = model.addDocument(DocumentType::Part, "/cad/Cover.blkprt");
        if (!isUnited) addBlock(cover, 0.2, 0.2, 0.2);
        // 1.008 is the cover's volume with that of the bush, 1 + 0.2 * 0.2 * 0.2, by which the
        // union is recognizable.
        addBlock(cover, 1, 1, isUnited ? 1.008 : 1);
        model.top().add(cover, "Cover:1-1", translation(0, 0, 0)).m_commonName = "Cover";
        Export(model);
    };
    m_task.m_options.m_nIdentifierType = 1;
    exportCover(false);
    CLitActorMesh* const bush = GetMeshes(GetRoot()).front();
    // The points lie 200 mm out along x and y, which is the size of the bush, while the cover
    // measures 1000 there. Only the geometry can lead back from the united body.
    Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Distance", {Surveyor::Point(bush, {200, 0, 0}), Surveyor::Point(bush, {0, 200, 0})},
        {1500, 500, 0});
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));
    for (const bool isUnited : {true, false}) {
        exportCover(isUnited);
        const LitRef<CLitVornic> core = OpenDocument(handbook);
        const auto* const distance = dynamic_cast<CLitQuotationBetweenPoints*>(
            core->GetObjGlobalServer()->FindByDisplayName("Distance"));
        ASSERT_TRUE(distance);
        for (const int id : {0, 1})
            EXPECT_EQ(distance->FindAnchor(id)->GetOwner(),
                      GetMeshes(*core->GetSceneManager()->GetAssyRoot()).front());
        // Saving makes the distance the united body's own. In the second round the handbook
        // therefore no longer holds it as one on the bush.
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, handbook, {}));
    }
}

// Most of the parts go into a new assembly and 10 further at the same time. They must be found by
// their former identifiers, except for the nut.
TEST_F(LitFormerExportTest, PartsMayGetAnotherGroupAndAnotherPlaceAtOnce) {
    const std::vector<Part> first{
        {"", "Plate-1", 0}, {"", "Pin-1", 1}, {"", "Pin-2", 2}, {"", "Nut-1", 3}, {"", "Nut-2", 4}};
    Identifiers known = ExportGrouped(first);
    // A nut that has gone isn't one that was added elsewhere while others have stayed.
    ExportGrouped({{"New-1", "Plate-1", 10},
                   {"New-1", "Pin-1", 11},
                   {"New-1", "Pin-2", 12},
                   {"", "Nut-2", 4},
                   {"New-1", "Nut-1", 13}});
    for (const Part& part : first) {
        const auto* const found = dynamic_cast<CLitKAssyGroup*>(
            m_core->GetObjGlobalServer()->FindModifiable(known.at({part.place * 1000, 0})));
        // Plate and pins are at 0 to 2 and move by 10: 2 becomes 12. Nut-2 stays at 4. For Nut-1
        // the expected 0 means that nothing is found, although a nut of that name is now at 13.
        const int expected = part.name == "Nut-1" ? 0 : part.place + (part.place < 3 ? 10 : 0);
        EXPECT_EQ(found ? found->GetWorldFrame().GetOrigin().x : 0, expected * 1000)
            << qPrintable(part.name);
    }
}

// Name and place change together, so only the arrangement is left: places 1, 2 and 4 become 11, 12
// and 14. The uneven gaps show which pin became which bolt.
TEST_F(LitFormerExportTest, EqualPartsMayBeRenamedAndMovedAtOnce) {
    const Identifiers known =
        ExportGrouped({{"", "Plate-1", 0}, {"", "Pin-1", 1}, {"", "Pin-2", 2}, {"", "Pin-3", 4}});
    const Identifiers moved = ExportGrouped(
        {{"", "Plate-1", 0}, {"", "Bolt-1", 11}, {"", "Bolt-2", 12}, {"", "Bolt-3", 14}});
    // Converted to std::string so that a failure prints readable text.
    for (const int place : {1, 2, 4})
        EXPECT_EQ(moved.at({(place + 10) * 1000, 0}).toStdString(),
                  known.at({place * 1000, 0}).toStdString());
}

// First the assembly gets another name and place, one part moves within it and one is added. Then
// it doubles from three parts to six, while the three former ones are still among them. The plate
// keeps the identifier of the very first version throughout.
TEST_F(LitFormerExportTest, AnAssemblyMayBeRenamedMovedAndChangedAtOnce) {
    const Identifiers known = ExportGrouped({{"Unit-1", "Plate-1", 0}, {"Unit-1", "Pin-1", 1}});
    const Identifiers changed = ExportGrouped(
        {{"Drive-2", "Plate-1", 0}, {"Drive-2", "Pin-1", 5}, {"Drive-2", "Nut-1", 7}});
    EXPECT_EQ(changed.at({0, 0}).toStdString(), known.at({0, 0}).toStdString());
    EXPECT_EQ(changed.at({5000, 0}).toStdString(), known.at({1000, 0}).toStdString());
    const Identifiers larger = ExportGrouped({{"Module-3", "Plate-1", 20},
                                              {"Module-3", "Pin-1", 21},
                                              {"Module-3", "Nut-1", 22},
                                              {"Module-3", "Cap-1", 23},
                                              {"Module-3", "Ring-1", 24},
                                              {"Module-3", "Seal-1", 25}});
    EXPECT_EQ(larger.at({20000, 0}).toStdString(), known.at({0, 0}).toStdString());
}

// The new motor shares nothing with the unit but two pins, while the base is gone. Common screws
// mustn't make it the successor, so none of the three former identifiers may lead anywhere.
TEST_F(LitFormerExportTest, ANewAssemblyIsNoneThatHasGoneForItsScrews) {
    const Identifiers known =
        ExportGrouped({{"Unit-1", "Base-1", 0}, {"Unit-1", "Pin-1", 1}, {"Unit-1", "Pin-2", 2}});
    ExportGrouped({{"Motor-2", "Case-1", 5},
                   {"Motor-2", "Lid-1", 6},
                   {"Motor-2", "Pin-1", 7},
                   {"Motor-2", "Pin-2", 8}});
    for (const auto& [place, identifier] : known)
        EXPECT_FALSE(m_core->GetObjGlobalServer()->FindModifiable(identifier)) << place.first;
}

// The counterpart to the assembly that grew: here two parts of the kit reappear among six, and the
// head mustn't inherit the kit's identifier.
TEST_F(LitFormerExportTest, ALargerAssemblyThatTakesUpAKitIsNotTheKit) {
    // Climbs from the first mesh to the node whose parent stands directly below the root. The mesh
    // has to be at least two levels below the root, or there would be no grandparent to ask.
    const auto getFirstGroup = [this] {
        const CLitAssyNode* node = GetMeshes(GetRoot()).front();
        while (!node->GetParent()->GetParent()->AsRoot())
            node = node->GetParent();
        return node->GetIdent();
    };
    ExportGrouped({{"Kit-1", "Pin-1", 0}, {"Kit-1", "Nut-1", 1}});
    const QString kit = getFirstGroup();
    ExportGrouped({{"Head-2", "Case-1", 5},
                   {"Head-2", "Lid-1", 6},
                   {"Head-2", "Flange-1", 7},
                   {"Head-2", "Rotor-1", 8},
                   {"Head-2", "Pin-1", 9},
                   {"Head-2", "Nut-1", 10}});
    EXPECT_NE(getFirstGroup(), kit);
}

// The stand isn't the former unit, but its base is the only part of that name before and after,
// and so it is the same one. The two pins are gone and must not be found.
TEST_F(LitFormerExportTest, TheOnlyPartOfItsNameMayMoveToANewAssembly) {
    const Identifiers known =
        ExportGrouped({{"Unit-1", "Base-1", 0}, {"Unit-1", "Pin-1", 1}, {"Unit-1", "Pin-2", 2}});
    ExportGrouped({{"Stand-2", "Base-1", 5}, {"Stand-2", "Foot-1", 6}, {"Stand-2", "Nut-1", 7}});
    for (const auto& [place, identifier] : known)
        EXPECT_EQ(m_core->GetObjGlobalServer()->FindModifiable(identifier) != nullptr,
                  place.first == 0)
            << place.first;
}

// One end of the distance is deleted, first the shaft and then the gear. The annotation has to
// stay with its last value instead of vanishing or being measured anew.
TEST_F(LitFormerExportTest, DistancesToAPartThatHasGoneStayInHandbooks) {
    const Part base{"", "Base-1", 0}, parts[] = {{"", "Gear-1", 1}, {"", "Shaft-1", 2}};
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    for (const Part& left : parts) {
        ExportGrouped({base, parts[0], parts[1]});
        const std::vector<CLitActorMesh*> meshes = GetMeshes(GetRoot());
        // The indices 1 and 2 below rely on the three parts having one body each, in the order of
        // the list.
        ASSERT_EQ(meshes.size(), 3u);
        Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
            "Distance",
            {Surveyor::Point(meshes[1], {1000, 0, 0}), Surveyor::Point(meshes[2], {2000, 0, 0})},
            {1500, 500, 0});
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));
        ExportGrouped({base, left});
        const LitRef<CLitVornic> core = OpenDocument(handbook);
        const auto* const distance = dynamic_cast<CLitQuotationBetweenPoints*>(
            core->GetObjGlobalServer()->FindByDisplayName("Distance"));
        ASSERT_TRUE(distance);
        // From 1000 to 2000, as it was measured when both parts were there.
        EXPECT_EQ(distance->GetValueText(), "1000.00 mm") << qPrintable(left.name);
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// Sets one text property on all groups that the predicate accepts, as a single command. An empty
// value is permitted and is used for units without a number. The predicate sees the state before
// the change, as the command is pushed after the loop.
void Change(CLitVornic& core, const char* property, const char* value,
            const std::function<bool(CLitKAssyGroup&)>& isMeant) {
    const auto step = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    const auto text = LitMake<CLitPropString>(QString(property));
    text->SetValue(value);
    std::vector<CLitKAssyGroup*> groups;
    core.GetSceneManager()->ListAssyGroups(groups);
    for (CLitKAssyGroup* const group : groups)
        if (isMeant(*group)) step->GetMap().SetProperty(group, text);
    core.GetCommandManager()->PushCommand(step);
}

/// Numbers, names and quantities.
std::string ListParts(const CLitVornic& core) {
    const CLitKBOMManager& bom = *core.GetBOMManager();
    QStringList lines;
    for (const LitRef<CLitBOMItem>& line : bom.GetSortedItems()) {
        const QString id = CLitKBOMManager::GetItemBomId(line.get());
        // The first call fills %1 and %2 together, the second the one that is left, %3. A line
        // reads "6 Bolt: 7".
        lines << QStringLiteral("%1 %2: %3")
                     .arg(id, bom.GetItemDescription(line.get()))
                     .arg(bom.GetQuantity(id));
    }
    return lines.join(u", ").toStdString();
}

TEST_F(LitFormerExportTest, NewInstancesInHandbooksAreOnTheLineOfTheirComponent) {
    // Two screws and a unit with a third one. The next version has another screw before them and in
    // the unit, two units, pins of the same shape, and a larger part of the same name; a screw has
    // a second body. Where each instance has a name of its own, the first version doesn't tell what
    // they are instances of; where all are saved inside the assembly, no version does.
    enum Kind { PLAIN, NAMED, INTERNAL };
    // Version 1 has two screws and one unit with another. Version 2 has three screws and two units
    // with two each, which makes the 7 that most cases expect.
    const auto exportPump = [this](int version, Kind kind) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& screw = model.addDocument(DocumentType::Part, "/cad/Screw.blkprt");
        ModelDocument& pin = model.addDocument(DocumentType::Part, "/cad/Pin.blkprt");
        ModelDocument& larger = model.addDocument(DocumentType::Part, "/cad/Larger.blkprt");
        ModelDocument& unit = model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm");
        // In version 2 the screw has two bodies, and the quantity must still count instances: 7
        // and not 14.
        for (int body = 0; body < version; ++body)
            addBlock(screw, 0.01, 0.01, 0.01);
        addBlock(pin, 0.01, 0.01, 0.01);
        addBlock(larger, 0.02, 0.01, 0.01);
        const auto add = [&](ModelComponent& group, ModelDocument& part, const QString& name,
                             int number, int y) -> ModelComponent& {
            // The placeholders are filled in steps. For Screw, number 2 and y 0, the named form
            // goes from "Screw:%2%3-1" to "Screw:0%3-1" and at last to "Screw:02-1"; the plain one
            // gives "Screw-2".
            const QString instance = kind == NAMED ? QStringLiteral("%1:%2%3-1").arg(name).arg(y)
                                                   : QStringLiteral("%1-%2").arg(name);
            ModelComponent& added =
                group.add(part, instance.arg(number), translation(number, y, 0));
            // Only the second version says what the named instances are instances of, so the
            // handbook has to be connected with it without that help.
            if (kind == NAMED && version > 1) added.m_commonName = name;
            added.m_internal = kind == INTERNAL;
            return added;
        };
        // Counts down, so that the screw with the highest number, the new one in version 2, comes
        // before those that were there already.
        for (int number = version + 1; number > 0; --number)
            add(model.top(), screw, "Screw", number, 0);
        // Called Screw as well but twice as large. It mustn't be counted with the others.
        if (version > 1) add(model.top(), larger, "Screw", 9, 0);
        for (int number = 1; number <= version; ++number) {
            ModelComponent& instance = add(model.top(), unit, "Unit", number, number);
            for (int inside = 1; inside <= version; ++inside)
                add(instance, screw, "Screw", inside, number);
            if (version > 1) add(instance, pin, "Pin", number, -1);
        }
        Export(model);
    };
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    const QString machine = m_folder.filePath("Machine.vrkXml");
    // If all screws had the number 6, the new ones get it too: 7. If the unit has the number 5 and
    // its screw none, only the 3 outside count. If some screw was left without a number, the new
    // ones get none, and 1 remains. The machine holds the handbook twice and doubles each
    // quantity.
    const struct {
        const char* unit;
        bool isOneLeftOut;
        Kind kind;
        std::string expected, expectedInMachine;
    } cases[] = {{"", false, PLAIN, "6 Bolt: 7", "60 Bolt: 14"},
                 {"5", false, PLAIN, "6 Bolt: 3, 5 Unit-1: 2", "60 Bolt: 6, 5 Unit-1: 4"},
                 {"", true, PLAIN, "6 Bolt: 1", "60 Bolt: 2"},
                 {"", true, NAMED, "6 Bolt: 1", "60 Bolt: 2"},
                 {"", false, NAMED, "6 Bolt: 7", "60 Bolt: 14"},
                 {"", true, INTERNAL, "6 Bolt: 1", "60 Bolt: 2"},
                 {"", false, INTERNAL, "6 Bolt: 7", "60 Bolt: 14"}};
    for (const auto& [unit, isOneLeftOut, kind, expected, expectedInMachine] : cases) {
        exportPump(1, kind);
        Change(*m_core, "Actor.Name", "Bolt",
               [](CLitKAssyGroup& group) { return group.GetDisplayName().startsWith(u"Screw"); });
        // The names have just become Bolt, so screws are chosen as actors, which in version 1
        // nothing else is, and by place. The limit 1500 leaves out the second screw at 2000, and
        // also the one in the unit, which stands at 1000 + 1000.
        Change(*m_core, "Actor.BomId", "6", [&](CLitKAssyGroup& group) {
            const sglVec3f at = group.GetWorldFrame().GetOrigin();
            return group.IsActor() && !(at.y > 0 && *unit) && !(at.x > 1500 && isOneLeftOut);
        });
        Change(*m_core, "Actor.BomId", unit,
               [](CLitKAssyGroup& group) { return group.GetDisplayName().startsWith(u"Unit"); });
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));
        // A document one level higher, with the handbook in it twice. It changes the number to 60
        // itself, so that there are numbers on two levels which new instances have to follow.
        const auto twice = LitMake<CLitSmartVornic>();
        twice->PrepareHeadless();
        for (const char* const name : {"First", "Second"})
            twice->GetSceneManager()->InsertProduct(handbook, nullptr, name, true);
        Change(*twice, "Actor.BomId", "60",
               [](CLitKAssyGroup& group) { return group.GetBomId() == u"6"; });
        ASSERT_TRUE(twice->GetIOManager()->SaveByExtension({}, machine, {}));

        // Overwrites only the parts. Handbook and machine stay as they were saved and see the
        // second version when they are opened.
        exportPump(2, kind);
        for (const auto& [path, lines] :
             {std::pair(handbook, expected), {machine, expectedInMachine}}) {
            const LitRef<CLitVornic> core = OpenDocument(path);
            // Numbers that new instances get on loading mustn't make the document look edited.
            EXPECT_FALSE(core->GetCommandManager()->IsModified());
            EXPECT_EQ(ListParts(*core), lines);
        }
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// Parts with a number are replaced by others in the same places. Equal parts that stood elsewhere
// all along, or were added, mustn't get the number through them.
TEST_F(LitFormerExportTest, ReplacedPartsInHandbooksGiveTheirNumberToNoOthers) {
    // By their places, with their configurations and the assemblies that they are alone in.
    using Names = std::map<int, const char*>;
    // Reads "Screw long" as the name Screw with the configuration long, and "Screw/Shank" as a
    // part Shank alone in an assembly Screw. The instance number is the place, so it stays with
    // the place when the part there changes.
    const auto exportParts = [this](const Names& names) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        for (const auto& [place, text] : names) {
            const QString name = text;
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Part.blkprt");
            // Only the long configuration has another shape. A Pin and a Screw without it are
            // equal in size, so they differ by name alone.
            addBlock(part, 0.01, 0.01, name.contains(u"long") ? 0.03 : 0.01);
            ModelComponent* group = &model.top();
            if (name.contains(u'/'))
                group = &group->add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"),
                                    name.section(u'/', 0, 0) + QStringLiteral("-%1").arg(place),
                                    translation(0, 0, 0));
            group->m_configuration.clear();
            ModelComponent& added = group->add(
                part, name.section(u'/', -1).section(u' ', 0, 0) + QStringLiteral("-%1").arg(place),
                translation(place, 0, 0));
            added.m_configuration = name.section(u' ', 1);
        }
        Export(model);
    };
    const QString handbook = m_folder.filePath("Handbook.vrkXml");
    // If other screws remain, a replaced one loses the number: in the first case 1 and 3 keep it,
    // 2 doesn't. If all were replaced, their successors keep it, but the part at 4 doesn't get it.
    // Where the pins have the number 7 themselves, it holds for the new ones too, which makes 3.
    // Screws that were merely renamed pass it on to the added one.
    const struct {
        Names former, present;
        const char* expected;
        const char* numberOfPins = nullptr;
    } cases[] = {
        {{{1, "Screw"}, {2, "Screw"}, {3, "Screw"}, {4, "Screw long"}},
         {{1, "Screw"}, {2, "Screw long"}, {3, "Screw"}, {4, "Screw long"}, {5, "Screw long"}},
         "6 Bolt: 2"},
        {{{1, "Screw"}, {2, "Screw"}, {4, "Pin"}},
         {{1, "Screw"}, {2, "Pin"}, {4, "Pin"}},
         "6 Bolt: 1"},
        {{{1, "Screw"}, {4, "Pin long"}}, {{1, "Pin long"}, {4, "Pin long"}}, "6 Bolt: 1"},
        {{{1, "Screw"}, {4, "Pin long"}}, {{1, "Screw/Shank"}, {4, "Pin long"}}, "6 Bolt: 1"},
        {{{1, "Screw"}, {2, "Screw"}, {4, "Pin long"}},
         {{1, "Pin long"}, {2, "Pin long"}, {4, "Pin long"}},
         "6 Bolt: 2"},
        {{{1, "Screw"}, {2, "Screw"}, {4, "Pin long"}},
         {{1, "Pin long"}, {2, "Pin long"}, {4, "Pin long"}},
         "7 Pin: 3",
         "7"},
        // Renamed.
        {{{1, "Screw"}, {2, "Screw"}}, {{1, "M8"}, {2, "M8"}, {3, "M8"}}, "6 Bolt: 3"}};
    for (const auto& [former, present, expected, numberOfPins] : cases) {
        exportParts(former);
        // The limit of 3500 excludes place 4, where a long screw may stand that is to have no
        // number.
        const auto isScrew = [](const CLitKAssyGroup& group) {
            return group.IsActor() && group.GetDisplayName().startsWith(u"Screw") &&
                   group.GetWorldFrame().GetOrigin().x < 3500;
        };
        // The number has to be set first: the predicate goes by the name, which the next step
        // changes to Bolt.
        Change(*m_core, "Actor.BomId", "6", isScrew);
        Change(*m_core, "Actor.Name", "Bolt", isScrew);
        if (numberOfPins)
            Change(*m_core, "Actor.BomId", numberOfPins, [](const CLitKAssyGroup& group) {
                return group.IsActor() && group.GetDisplayName().startsWith(u"Pin");
            });
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, handbook, {}));
        exportParts(present);
        EXPECT_EQ(ListParts(*OpenDocument(handbook)), expected);
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// A view is compared by its name, since each export has another m_core and with it other view
// objects.
TEST_F(LitFormerExportTest, LinksToTheExplodedViewGoOn) {
    const auto findView = [this] {
        const CLitView* const view =
            m_core->GetViewportManager()->FindViewByReference("name:Exploded view");
        return view ? view->GetName().toStdString() : "none";
    };
    Export({1});
    // Unequal to "none", so that the later comparison can't succeed merely because the view is
    // missing both times.
    const std::string former = findView();
    EXPECT_NE(former, "none");
    Export({1, 2});
    EXPECT_EQ(findView(), former);
}

// Some programs count the instances of a part anew each time.
TEST_F(LitFormerExportTest, APartThatIsAddedForAnotherDoesntTakeItsIdentifier) {
    // The list moves on by one, so each remaining screw has the number of its neighbour: the one
    // at 2 was Screw-2 and is Screw-1 now.
    m_task.m_options.m_nIdentifierType = 1;
    Identifiers known = Export({1, 2, 3, 4});
    // Where the place is known, the former identifier stays in the map and is compared. A new
    // place is inserted first and so equals itself; whether its identifier is really new shows in
    // the count below.
    for (const auto& [place, identifier] : Export({2, 3, 4, 5}))
        EXPECT_EQ(known.try_emplace(place, identifier).first->second, identifier);
    std::set<QString> identifiers;
    for (const auto& [place, identifier] : known)
        identifiers.insert(identifier);
    // Places 1 to 5 in two groups. If the screw at 5 had taken over the identifier of the one at
    // 1, there would be fewer.
    EXPECT_EQ(identifiers.size(), 10u);
}

// For equal parts a number in the name, however it is written, is no reason to follow it when the
// places say otherwise. The last name belongs to parts that differ in length and common name, and
// there the name does decide.
TEST_F(LitFormerExportTest, NumbersInNamesOfInstancesTellNothingWhereTheirPartsAreEqual) {
    const struct {
        QString name;
        bool isEqual;
    } cases[] = {{"Screw:%1", true}, {"Screw.%1", true}, {"Screw-%1", true}, {"Screw (%1)", true},
                 {"Bolt<%1>", true}, {"Part00%1", true}, {"Part %1", true},  {"Plate-%1", false}};
    for (const auto& [name, isEqual] : cases) {
        const auto exportAt = [&](const std::vector<int>& places) {
            ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
            int number = 0;
            for (const int place : places) {
                // Read before the number is raised, so the first part has kind 1. Unequal parts
                // get the lengths 0.01, 0.02 and 0.03 and the common names Part, PartPart and
                // PartPartPart.
                const int kind = isEqual ? 1 : number + 1;
                ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Part.blkprt");
                addBlock(part, 0.01, 0.01, 0.01 * kind);
                model.top()
                    .add(part, name.arg(++number) + "-1", translation(place, 0, 0))
                    .m_commonName = QStringLiteral("Part").repeated(kind);
            }
            return Export(model);
        };
        const Identifiers known = exportAt({1, 2, 3});
        // Numbers 2 and 3 exchange their places. Equal parts are identified by place, so the map
        // stays the same; different ones take their identifiers along, and what is at 2000 now was
        // at 3000.
        const Identifiers present = exportAt({1, 3, 2});
        EXPECT_EQ(present == known, isEqual) << qPrintable(name);
        EXPECT_EQ(present.at({2000, 0}), known.at({isEqual ? 2000 : 3000, 0})) << qPrintable(name);
        // A row that has moved by its own pitch keeps its numbers.
        const Identifiers moved = exportAt({2, 4, 3});
        for (const auto& [from, to] : {std::pair(1000, 2000), {3000, 4000}, {2000, 3000}})
            EXPECT_EQ(moved.at({to, 0}), present.at({from, 0})) << qPrintable(name);
        // Numbered anew, while one of them is moved a little.
        const Identifiers mixed = exportAt({4, 2, 5});
        for (const int place : {2000, 4000})
            EXPECT_EQ(mixed.at({place, 0}) == moved.at({place, 0}), isEqual) << qPrintable(name);
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

/// All that CAD programs tell of equal parts is their numbers and places.
TEST_F(LitFormerExportTest, EqualPartsAreToldApartByWhatNeedsTheFewestChanges) {
    // In millimetres, in the order of the numbers.
    using Places = std::vector<std::pair<int, int>>;
    // The others have kept their numbers.
    constexpr std::pair GONE(-1, -1);
    const Places row{{0, 0}, {150, 0}, {300, 0}}, square{{0, 0}, {80, 0}, {0, 80}, {80, 80}},
        longer{{0, 0}, {150, 0}, {300, 0}, {450, 0}, {600, 0}};
    // Each case is one change to a row or a square. The expected list has an entry for each
    // present part in its order: {2, 3} after {150, 0} and {300, 0} means that the first of three
    // was deleted, although the two are counted as 1 and 2 now. Numbers and places often
    // contradict each other, and the simpler explanation has to win.
    const struct {
        const char* change;
        Places former, present;
        /// Their former numbers. 0 for new ones.
        std::vector<int> expected;
        /// In the names of the instances. Without them, parts are counted anew each time.
        bool isNumbered = true;
        /// Of the parts, where they were turned.
        std::pair<int, int> axis = {1, 0};
    } cases[] = {
        {"moved by the pitch", row, {{150, 0}, {300, 0}, {450, 0}}, {1, 2, 3}},
        {"moved by the pitch, and a new one",
         row,
         {{150, 0}, {300, 0}, {450, 0}, {600, 0}},
         {1, 2, 3, 0}},
        {"one inserted, others moved on",
         row,
         {{0, 0}, {300, 0}, {450, 0}, {150, 0}},
         {1, 2, 3, 0}},
        {"one put before the others, which were moved on",
         row,
         {{150, 0}, {300, 0}, {450, 0}, {0, 0}},
         {1, 2, 3, 0}},
        {"two inserted",
         longer,
         {{0, 0}, {300, 0}, {450, 0}, {750, 0}, {900, 0}, {150, 0}, {600, 0}},
         {1, 2, 3, 4, 5, 0, 0}},
        {"spread to half as much again",
         longer,
         {{0, 0}, {225, 0}, {450, 0}, {675, 0}, {900, 0}},
         {1, 2, 3, 4, 5}},
        {"spread to twice as much",
         longer,
         {{0, 0}, {300, 0}, {600, 0}, {900, 0}, {1200, 0}},
         {1, 2, 3, 4, 5}},
        {"the first put to the end", row, {{450, 0}, {150, 0}, {300, 0}}, {1, 2, 3}},
        {"deleted", row, {{150, 0}, {300, 0}}, {2, 3}},
        {"deleted, others moved a little", row, {{160, 0}, {310, 0}}, {2, 3}},
        {"deleted, another moved a little",
         longer,
         {{0, 0}, {300, 0}, {450, 0}, {615, 0}},
         {1, 3, 4, 5}},
        {"deleted, and a new one elsewhere", row, {{150, 0}, {300, 0}, {700, 0}}, {2, 3, 0}},
        {"a new one listed first", row, {{-150, 0}, {0, 0}, {150, 0}, {300, 0}}, {0, 1, 2, 3}},
        {"a new one listed first, another moved a little",
         row,
         {{-150, 0}, {0, 0}, {150, 0}, {315, 0}},
         {0, 1, 2, 3}},
        {"numbers exchanged", row, {{150, 0}, {0, 0}, {300, 0}}, {2, 1, 3}},
        {"numbers exchanged, another moved a little", row, {{150, 0}, {0, 0}, {315, 0}}, {2, 1, 3}},
        {"numbers exchanged, another moved away", row, {{150, 0}, {0, 0}, {700, 0}}, {2, 1, 3}},
        {"one moved away and listed between the others",
         row,
         {{0, 0}, {700, 0}, {150, 0}},
         {1, 3, 2}},
        {"counted from the other end, one moved away",
         longer,
         {{600, 0}, {450, 0}, {300, 900}, {150, 0}, {0, 0}},
         {5, 4, 3, 2, 1}},
        {"counted from the other end",
         longer,
         {{600, 0}, {450, 0}, {300, 0}, {150, 0}, {0, 0}},
         {5, 4, 3, 2, 1}},
        {"square counted from the other end",
         square,
         {{80, 80}, {0, 80}, {80, 0}, {0, 0}},
         {4, 3, 2, 1}},
        {"square turned", square, {{80, 0}, {80, 80}, {0, 0}, {0, 80}}, {2, 4, 1, 3}},
        {"square counted otherwise, one moved a little",
         square,
         {{80, 80}, {0, 84}, {80, 0}, {0, 0}},
         {4, 3, 2, 1}},
        {"all moved a little", square, {{5, 0}, {85, 0}, {5, 80}, {85, 80}}, {1, 2, 3, 4}},
        {"spread, without numbers",
         longer,
         {{0, 0}, {225, 0}, {450, 0}, {675, 0}, {900, 0}},
         {1, 2, 3, 4, 5},
         false},
        {"deleted, others moved a little, without numbers",
         row,
         {{160, 0}, {310, 0}},
         {2, 3},
         false},
        {"moved by nearly the pitch, without numbers",
         row,
         {{140, 0}, {290, 0}, {440, 0}},
         {1, 2, 3},
         false},
        {"the first deleted, and a new one at the end, without numbers",
         row,
         {{150, 0}, {300, 0}, {450, 0}},
         {2, 3, 0},
         false},
        {"row turned about its middle",
         row,
         {{300, 0}, {150, 0}, {0, 0}},
         {1, 2, 3},
         true,
         {-1, 0}},
        {"row turned about its middle, without numbers",
         row,
         {{300, 0}, {150, 0}, {0, 0}},
         {1, 2, 3},
         false,
         {-1, 0}},
        {"square turned about its middle",
         square,
         {{80, 0}, {80, 80}, {0, 0}, {0, 80}},
         {1, 2, 3, 4},
         true,
         {0, 1}},
        {"square turned about its middle, one moved a little",
         square,
         {{80, 80}, {0, 84}, {80, 0}, {0, 0}},
         {1, 2, 3, 4},
         true,
         {-1, 0}},
        {"square turned and moved",
         square,
         {{160, 0}, {160, 80}, {80, 0}, {80, 80}},
         {1, 2, 3, 4},
         true,
         {0, 1}},
        {"the first deleted, others moved up",
         longer,
         {GONE, {0, 0}, {150, 0}, {300, 0}, {450, 0}},
         {2, 3, 4, 5}},
        {"the second deleted, others moved up",
         longer,
         {{0, 0}, GONE, {150, 0}, {300, 0}, {450, 0}},
         {1, 3, 4, 5}},
    };
    // Returns the identifiers in the order in which the parts were added, one for each, as the
    // motor has a single body.
    const auto list = [&](const Places& places, bool isNumbered,
                          const std::pair<int, int>& axis = {1, 0}) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        ModelDocument& motor = model.addDocument(DocumentType::Part, "/cad/Motor.blkprt");
        addBlock(motor, 0.01, 0.01, 0.01);
        int number = 0;
        // Cosine and sine of a turn about z: {1, 0} for none, {0, 1} for a quarter and {-1, 0} for
        // a half.
        const double cosine = axis.first, sine = axis.second;
        for (const auto& place : places) {
            // "Motor:2-1" has a number of its own before that of the instance, "Motor-2" only the
            // latter. The number is raised before the check for GONE, which is what leaves the
            // gap.
            const QString name = QString(isNumbered ? "Motor:%1-1" : "Motor-%1").arg(++number);
            if (place == GONE) continue;
            // Nine values of rotation, then the place, converted from millimetres to metres, and
            // the scale 1.
            model.top()
                .add(motor, name,
                     {cosine, sine, 0, -sine, cosine, 0, 0, 0, 1, place.first * 0.001,
                      place.second * 0.001, 0, 1})
                .m_commonName = "Motor";
        }
        Export(model);
        std::vector<QString> identifiers;
        for (const CLitActorMesh* const mesh : GetMeshes(GetRoot()))
            identifiers.push_back(mesh->GetIdent());
        return identifiers;
    };
    for (const auto& [change, former, present, expected, isNumbered, axis] : cases) {
        const std::vector<QString> known = list(former, isNumbered);
        std::vector<int> found;
        // Turns each identifier into its former number, which is its position in the known list
        // plus 1. One that isn't there gives the size plus 1, with three known parts a 4.
        for (const QString& identifier : list(present, isNumbered, axis))
            found.push_back(int(std::ranges::find(known, identifier) - known.begin()) + 1);
        // Makes that value the 0 for new parts. No known part can have it, as their numbers end at
        // the size.
        std::ranges::replace(found, int(known.size()) + 1, 0);
        EXPECT_EQ(found, expected) << change;
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// A row that shifts by its own pitch may have moved, or may have lost its first part and got one
// at the end. The frame decides: if it shifts by the same amount, everything was moved.
TEST_F(LitFormerExportTest, EqualPartsWithoutNumbersGoWithTheWholeMachine) {
    const auto exportAt = [this](int frame, int motors) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        const auto add = [&](const QString& name, int number, int x, int y) {
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/" + name);
            addBlock(part, 0.01, 0.01, 0.01);
            model.top()
                .add(part, QStringLiteral("%1-%2").arg(name).arg(number), translation(x, y, 0))
                .m_commonName = name;
        };
        // At y 1, so it never has the key of a motor, and the tests below read only y 0.
        add("Frame", 1, frame, 1);
        for (int number = 1; number <= 3; ++number)
            add("Motor", number, motors + number, 0);
        return Export(model);
    };
    // Frame and motors both go 1 further, so the motors at 1, 2 and 3 are those at 2, 3 and 4 now.
    const Identifiers known = exportAt(0, 0), moved = exportAt(1, 1);
    for (const int x : {1000, 2000, 3000})
        EXPECT_EQ(moved.at({x + 1000, 0}), known.at({x, 0}));
    // The first one has gone, and there is a new one at the end. The frame was moved elsewhere.
    const Identifiers present = exportAt(5, 2);
    for (const int x : {3000, 4000})
        EXPECT_EQ(present.at({x, 0}), moved.at({x, 0}));
}

// Plate-1 to Plate-3 are different parts with bodies of the same names. Taking the number for a
// mere count of bodies would mix them up when the first is deleted.
TEST_F(LitFormerExportTest, ANumberAtTheEndOfAPartsNameIsntThatOfItsBody) {
    m_task.m_options.m_nIdentifierType = 1;
    const auto exportPlates = [this](const std::vector<int>& plates) {
        ModelDocument model(DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm"));
        int place = 0;
        for (const int plate : plates) {
            const QString name = QStringLiteral("Plate-%1").arg(plate);
            ModelDocument& part = model.addDocument(DocumentType::Part, "/cad/Part.blkprt");
            addBlock(part, 0.01, 0.01, 0.01 * plate).m_name = name;
            model.top().add(part, name + ":1-1", translation(++place, 0, 0)).m_commonName = name;
        }
        return Export(model);
    };
    const Identifiers known = exportPlates({1, 2, 3});
    // Places are counted anew, so Plate-2 goes from 2000 to 1000, where Plate-1 stood, and must
    // bring its identifier with it.
    EXPECT_EQ(exportPlates({2, 3}).at({1000, 0}), known.at({2000, 0}));
}

// Parts go and come back over several exports to one file. A part that returns gets its former
// identifier, and until then no new part may have it. This is also run with a document that was
// saved in the ordinary way after each export.
TEST_F(LitFormerExportTest, APartThatIsThereAgainHasItsIdentifierWhichNoOtherHadMeanwhile) {
    for (const auto& [type, isSaved] : {std::pair(0, false), {1, false}, {0, true}, {1, true}}) {
        m_task.m_options.m_nIdentifierType = type;
        m_bSavedByOthers = isSaved;
        Identifiers known = Export({1, 2, 3, 4});
        // Place 2 is missing three times before it returns, and 4 is missing until the end, while
        // 5 and 6 are added in between. The changing order also gives the screws other numbers.
        for (const std::vector<int>& places :
             {std::vector{1, 3}, {1, 3, 5}, {6, 1, 3, 5}, {6, 1, 2, 5}, {1, 2, 3, 4, 5, 6}})
            for (const auto& [place, identifier] : Export(places))
                EXPECT_EQ(known.try_emplace(place, identifier).first->second, identifier);
        std::set<QString> identifiers;
        for (const auto& [place, identifier] : known)
            identifiers.insert(identifier);
        // Six places in two groups. A new screw that had got the identifier of a missing one would
        // lower the number.
        EXPECT_EQ(identifiers.size(), 12u);

        const std::vector<Part> parts{
            {"", "Base-1", 0}, {"Unit-1", "Gear-1", 1}, {"Unit-1", "Gear-2", 2}};
        known = ExportGrouped(parts);
        // Removes the whole unit, whereas the second time the gears go one after the other. Either
        // way the complete list must give the first result again.
        ExportGrouped({parts[0]});
        EXPECT_EQ(ExportGrouped(parts), known);
        ExportGrouped({parts[0], parts[1]});
        ExportGrouped({parts[0]});
        EXPECT_EQ(ExportGrouped(parts), known);

        const Part cover{"", "Cover-1", 3};
        const QString identifier = ExportGrouped({parts[0], cover}).at({3000, 0});
        // The cover was removed before each attempt. As Cover-2 in another place it is a new part;
        // as Cover-1 it is known again even in another place, and although Cover-2 has been there
        // in the meantime.
        for (const Part& moved : {Part{"", "Cover-2", 4}, {"", "Cover-1", 5}}) {
            ExportGrouped({parts[0]});
            EXPECT_EQ(ExportGrouped({parts[0], moved}).at({moved.place * 1000, 0}) == identifier,
                      moved.name == cover.name);
        }

        // One of several.
        const Part screws[] = {{"", "Screw-1", 6}, {"", "Screw-2", 7}, {"", "Screw-3", 8}};
        const Identifiers all = ExportGrouped({screws[0], screws[1], screws[2]});
        ExportGrouped({screws[0], screws[2]});
        // Screw-2 returns at 9 instead of 7. The other two were there throughout, so its number is
        // enough to recognize it.
        EXPECT_EQ(ExportGrouped({screws[0], {"", "Screw-2", 9}, screws[2]}).at({9000, 0}),
                  all.at({7000, 0}));
        ASSERT_TRUE(QFile::remove(m_path));
    }
}

// The bracket goes first, then another part takes its name without moving. It was there all along,
// so it keeps its identifier and doesn't revive that of the one which has gone.
TEST_F(LitFormerExportTest, ARenamedPartStaysItselfWhenItGetsTheNameOfOneThatHasGone) {
    const Part base{"", "Base-1", 0}, bracket{"", "Bracket-1", 1}, other{"", "Bracket_new-1", 3};
    const Identifiers known = ExportGrouped({base, bracket, other});
    ExportGrouped({base, other});
    const Identifiers renamed = ExportGrouped({base, {"", "Bracket-1", 3}});
    EXPECT_EQ(renamed.at({3000, 0}), known.at({3000, 0}));
    // The former one is there again, too.
    EXPECT_EQ(ExportGrouped({base, {"", "Bracket-1", 3}, {"", "Bracket-2", 1}}), known);
}

// The counterpart to the renamed part: again a Bracket-1 appears where another part stood. But it
// is 0.02 long like the bracket that has gone, while the plate there was 0.01, so shape and name
// outweigh the place.
TEST_F(LitFormerExportTest, APartThatIsThereAgainHasItsShapeWhereAnotherOneStood) {
    const Part base{"", "Base-1", 0}, bracket{"", "Bracket-1", 1, 0.02}, other{"", "Plate-1", 3};
    const Identifiers known = ExportGrouped({base, bracket, other});
    ExportGrouped({base, other});
    EXPECT_EQ(ExportGrouped({base, {"", "Bracket-1", 3, 0.02}}).at({3000, 0}), known.at({1000, 0}));
}

} // namespace
