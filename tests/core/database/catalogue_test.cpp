// The configuration records of the database layer.
#include "core/database/company/catalogue.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using Records = std::vector<ConfigurationRecord>;

TEST(Catalogue, GroupsRecordsIntoEntries)
{
    const Records records{{"FIC05B", "DSALARIE.DAT;G3;ignored"}, {"FIC00", "N3;O7;"},
                          {"FIC05A", "P12;DAUTRE;S24;"},         {"FIC06A", "P13;D???SALA;O;"},
                          {"TIREX3", "ESPPX;I9;NVRD1;"},         {"KQV101", "1000"}};
    const Catalogue catalogue =
        Catalogue::parse(records, {.programPrefix = "RVO", .temporaryFiles = true});

    ASSERT_EQ(catalogue.files.size(), 3u);
    const CatalogueEntry& first = catalogue.files[0];
    EXPECT_EQ(std::tuple(first.fileNumber, first.name, first.extension, first.group, first.options),
              std::tuple(12, "SALARIE", "DAT", 3, 4));
    EXPECT_EQ(catalogue.files[1].name, "RVOSALA");
    EXPECT_EQ(catalogue.header.at('O'), 7);
    EXPECT_EQ(catalogue.header.at('F'), 306);
    EXPECT_EQ(catalogue.databases.at(3).extension, "SPP");
    EXPECT_EQ(catalogue.versions.at(versionKey(fileVersion(10, 12))), 1000);
}

TEST(Catalogue, NamesTheFaultyField)
{
    const std::pair<ConfigurationRecord, std::string> cases[] = {
        {{"FIC00A", "N0;"}, "GS1"},
        {{"FIC00A", "N151;"}, "GS2"},
        {{"FIC01A", "S01;"}, "GS2 9"},
        {{"FIC01A", "Px;"}, "GS2 8"},
        {{"FIC01A", "DBIENTROPLONG;"}, "GS2 5"},
        {{"TIREX1", "ERVB;NVRD1;"}, "GS2 TIREX 11 - ID_Version = 0"},
        {{"TIREX6", "ERVB;I1;NVRD1;"}, "GS2 TIREX6"},
    };
    for (const auto& [record, fault] : cases) {
        const Records records{{"FIC00", "N1;"}, record};
        EXPECT_THAT([&] { Catalogue::parse(records, {}); },
                    testing::ThrowsMessage<ConfigurationError>(fault));
    }
}

} // namespace
} // namespace ravo::test
