/*
 * Checks how a document core treats its managers: replacing one cuts its tie to the core, errors
 * reach the error manager that is set, and writing yields one section per manager.
 */
#include "engine/document/LitVornic.h"

#include "engine/document/LitKUnitManager.h"
#include "Fennix/LitErrorManager.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

struct CountedErrors : CLitErrorManager {
    void OnError(CLitObject*, CLitError*) override { ++m_nErrors; }
    int m_nErrors = 0;
};

TEST(LitVornicTest, ManagersKnowTheirCoreUntilTheyLeaveIt) {
    const auto core = LitMake<CLitVornic>();
    ASSERT_TRUE(core->GetUnitManager());
    EXPECT_EQ(core->GetUnitManager()->GetVornic(), core.get());

    // Holds on to the old manager, so that it can still be asked for its core after being
    // replaced.
    const LitRef<CLitKUnitManager> former = core->GetUnitManager();
    core->SetManager<CLitKUnitManager>(LitMake<CLitKUnitManager>());
    EXPECT_NE(core->GetUnitManager(), former.get());
    EXPECT_EQ(former->GetVornic(), nullptr);
    EXPECT_EQ(core->GetUnitManager()->GetVornic(), core.get());
}

TEST(LitVornicTest, OnlyTheErrorManagerInPlaceHearsOfErrors) {
    const auto core = LitMake<CLitVornic>();
    const auto first = LitMake<CountedErrors>(), second = LitMake<CountedErrors>();
    const auto error = LitMake<CLitError>(CLitError::LIT_XML_FAILED);
    core->SetErrorManager(first);
    core->SetErrorManager(second);
    core->Send(&CLitIObsError::OnError, core.get(), error.get());
    // With no error manager set, the second error reaches neither counter, so second stays at 1.
    core->SetErrorManager(nullptr);
    core->Send(&CLitIObsError::OnError, core.get(), error.get());
    EXPECT_EQ(first->m_nErrors, 0);
    EXPECT_EQ(second->m_nErrors, 1);
}

TEST(LitVornicTest, EachManagerWritesOneSection) {
    const auto core = LitMake<CLitVornic>();
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("DocumentVRK");
    const platform::XmlElement written = root.appendElement("Server");
    written.setAttribute("Type", "CLitUnitManager");
    core->WriteManagers(root, nullptr);
    // A section of this type was there already, so the manager leaves it as it is and adds nothing
    // to it.
    EXPECT_FALSE(written.firstChild());

    written.remove();
    core->WriteManagers(root, nullptr);
    int sections = 0;
    // Once the empty section is gone, the manager writes its own, recognizable by its length unit.
    for (const platform::XmlElement& section : root.children("Server"))
        if (section.attribute("Type") == "CLitUnitManager") {
            ++sections;
            EXPECT_TRUE(section.child("Unit.Length"));
        }
    EXPECT_EQ(sections, 1);
}

} // namespace
