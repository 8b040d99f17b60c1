#include "core/database/file_set.h"

#include "support/core/sandbox.h"
#include "support/database/test_dictionary.h"

namespace ravo::test {
namespace {

class FileSets : public testing::Test {
protected:
    TestCompany company;
};

TEST_F(FileSets, ACompanyFilledThroughASetIsTheSameOnceReopened)
{
    FileOwner owner;
    const auto employees = owner.files().add<TestEmployee>();
    const auto lines = owner.files().add(1110).as<TestLine>();
    const TestEmployee* boundByAScreen = &*employees;
    addEmployee(employees, "B");
    addEmployee(employees, "A");
    const TestEmployee stored = *employees;
    lines->Montant = 12.5;
    ASSERT_TRUE(written(SCREER(lines)));
    int& temporary = owner.temporaries().add<int>(200) = 7;

    OFIC_FermeFichiers(owner);
    EXPECT_FALSE(employees);
    company.reopen();
    OFIC_RouvreFichiers(owner);

    EXPECT_EQ(temporary, 0);
    EXPECT_EQ(SPREMIERE(employees, 1), Status::Read);
    EXPECT_EQ(std::memcmp(boundByAScreen, &stored, sizeof stored), 0);
    EXPECT_EQ(addEmployee(employees, "C"), 3u);
    EXPECT_EQ(employees->Numero, 3);
    SPREMIERE(OFIC_DonneFichier<TestLine>(owner), 1);
    EXPECT_EQ(lines->Montant, 12.5);
}

TEST_F(FileSets, LookupsFindTheFirstHolderOfTheRightKind)
{
    FileOwner owner;
    EXPECT_FALSE(OFIC_AjouteFichier(owner, 5));
    RecordFile twice;
    {
        TBaseF first(&owner, {5, 99});
        TBaseF second(&owner, {5, 13});
        twice = first.add(5);
        EXPECT_EQ(OFIC_DonneFichier(owner, 5), twice);
        EXPECT_NE(second.DonneFichier(5), twice);
        EXPECT_EQ(OFIC_DonneBaseF(owner, 13), &second);
        EXPECT_FALSE(first.DonneFichier(99));

        second.AjouteObjet(std::make_unique<QString>("kept"), ObjectNumber::Control);
        second.AjouteObjet(std::make_unique<QString>("dropped"), ObjectNumber::Control);
        EXPECT_EQ(*OFIC_DonneObjet<QString>(owner, ObjectNumber::Control), "kept");
        EXPECT_EQ(OFIC_DonneObjet<int>(owner, ObjectNumber::Control), nullptr);
    }
    EXPECT_FALSE(twice);
    EXPECT_EQ(owner.temporaries().AjouteTemporaire(13).size(), sizeof(TestChild));
    EXPECT_FALSE(OFIC_DonneFichier(owner, 13));
    EXPECT_FALSE(OFIC_DonneFichierTemporaire(owner, 13).empty());
}

struct RecordScreen : FileOwner {
    using FileOwner::FileOwner;
    TBaseF set{this};
    File<TestEmployee> employee = set.add<TestEmployee>(Position::OnParent);
};

TEST_F(FileSets, AChildOpensOnItsParentsRecordAndRefreshesItOnClosing)
{
    FileOwner list;
    const auto listed = list.files().add<TestEmployee>();
    addEmployee(listed, "C");
    addEmployee(listed, "B", "Avant");
    const auto edit = [&](const QString& name) {
        RecordScreen screen(&list);
        EXPECT_EQ(screen.employee->Matricule.text(), "B");
        screen.employee->Nom = name;
        ASSERT_TRUE(written(SMODIFIER(screen.employee)));
    };

    edit("Sans marque");
    EXPECT_EQ(listed->Nom.text(), "Avant");
    OFIC_MarqueFichiersProprietaire(list, {5});
    edit("Après");
    EXPECT_EQ(listed->Nom.text(), "Après");
    SAVANCER(listed, 1);
    EXPECT_EQ(listed->Matricule.text(), "C");
}

TEST_F(FileSets, AChildMayOutliveItsParent)
{
    auto parent = std::make_unique<FileOwner>();
    parent->files().add(5);
    parent->files().MarqueFichiers({5});
    parent->temporaries().add<int>(200) = 42;
    RecordScreen child(parent.get());
    const int& copy = child.temporaries().add<int>(200);
    child.temporaries().CopieEnregistrement(200, 100, true);
    EXPECT_EQ(copy, 42);

    parent.reset();
    EXPECT_EQ(child.parentOwner(), nullptr);
    EXPECT_FALSE(OFIC_DonneFichierParent(child, 5));
}

} // namespace
} // namespace ravo::test
