/*
 * Checks how the folders of a data path set come together from its defaults and from an XML file.
 * A fresh set is filled by LoadFile, and FoldersOf turns the list of a kind into plain strings to
 * compare. Folders of the common list are expected in the lists of the other kinds too.
 */
#include "engine/settings/preferences/LitDataPathSet.h"

#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

namespace {

class LitDataPathSetTest : public ::testing::Test {
protected:
    // A kind without a list gives an empty result, just like a kind whose list is empty.
    static QStringList FoldersOf(const CLitDataPathSet& set, std::int32_t kind) {
        QStringList folders;
        if (const auto* list = set.GetList(kind))
            for (const LitRef<CLitPropDataPath>& entry : list->GetValue())
                folders.append(entry->GetValue());
        return folders;
    }

    UserFolder m_user;
};

TEST_F(LitDataPathSetTest, common_folders_reach_the_lists_of_their_kinds) {
    const LitRef set = LitMake<CLitDataPathSet>();
    const QStringList own = FoldersOf(*set, LIT_PATH_PROFILE);
    ASSERT_EQ(own.size(), 2);
    EXPECT_EQ(own[0], own[1] + "/Profiles");
    EXPECT_EQ(FoldersOf(*set, LIT_PATH_STYLE), own);
    EXPECT_EQ(FoldersOf(*set, LIT_PATH_PRODUCT), QStringList());

    m_user.write("paths.xml", R"(<Paths><DataPath.CommonGlobalList>
        <Path0 Value="/data" Description="All"/></DataPath.CommonGlobalList>
        <DataPath.ProductList><Path0 Value="/products"/><Path1 Value="/data"/>
        </DataPath.ProductList></Paths>)");
    // Once more changes nothing.
    for (int i = 0; i < 2; ++i) {
        set->LoadFile(m_user.path("paths.xml"), false);
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_GLOBAL), QStringList("/data"));
        // "/data" is common and also named in the product list. It still appears once, after
        // "/products".
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_PRODUCT), QStringList({"/products", "/data"}));
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_GEOMETRY), QStringList("/data"));
        // 99 falls under DataPath.Others and has just the common folder.
        EXPECT_EQ(FoldersOf(*set, 99), QStringList("/data"));
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_PROFILE), QStringList("/data") + own);
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_FILTER), QStringList("/data") + own);
        EXPECT_EQ(FoldersOf(*set, LIT_PATH_TEXTURE).value(0), "/data");
    }

    const QStringList before = FoldersOf(*set, LIT_PATH_PRODUCT);
    // A file that isn't there leaves the lists as the last load made them.
    set->LoadFile(m_user.path("missing.xml"), false);
    EXPECT_EQ(FoldersOf(*set, LIT_PATH_PRODUCT), before);
}

TEST_F(LitDataPathSetTest, kinds_have_their_labels) {
    EXPECT_EQ(GetDataPathKindInfo(99).key, "DataPath.Others");
    EXPECT_EQ(GetDataPathLabel(LIT_PATH_VIEW), "Views");
    EXPECT_EQ(GetDataPathLabel(LIT_PATH_VIEW_PROFILE), "Views");
}

} // namespace
