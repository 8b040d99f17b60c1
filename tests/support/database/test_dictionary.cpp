#include "support/database/test_dictionary.h"

#include <gtest/gtest.h>

namespace ravo::test {

namespace {

using enum FieldType;

constexpr KeySegment firstField[] = {{0}};
constexpr KeySegment firstTwoFields[] = {{0}, {1}};
constexpr IndexDescription uniquePair[] = {{firstTwoFields, true}};

constexpr FieldDescription employeeFields[] = {
    {"Matricule", String, 4, 11},
    {"Nom", String, 15, 21},
    {.name = "Numero", .type = Integer, .offset = 36, .size = 4, .counter = true},
    {"Superieur", Code, 40, 2},
    {"Entree", Date, 42, 2},
    {"Salaire", FieldType::Real, 44, 8},
};
constexpr KeySegment byNom[] = {{1}};
constexpr KeySegment bySuperieur[] = {{3}, {5, true}};
constexpr KeySegment byEntree[] = {{4}};
constexpr IndexDescription employeeIndexes[] = {
    {firstField, true}, {byNom}, {bySuperieur}, {byEntree}};
constexpr TableDescription employees{
    "F_SAL", "Salariés", "T_SAL", "", 10, 5, sizeof(TestEmployee), employeeFields, employeeIndexes};

constexpr FieldDescription childFields[] = {{"Salarie", Code, 4, 2}, {"Prenom", String, 6, 21}};
constexpr TableDescription children{"F_ENF", "Enfants",         "T_ENF",     "",        11,
                                    13,      sizeof(TestChild), childFields, uniquePair};

constexpr FieldDescription lineFields[] = {
    {"Salarie", Code, 4, 2}, {"Rubrique", Code, 6, 2}, {"Montant", FieldType::Real, 8, 8}};
constexpr TableDescription lines{"F_BNSSAL", "Lignes",         "T_BNSSAL", "RVO52A",  110,
                                 0,          sizeof(TestLine), lineFields, uniquePair};

constexpr const TableDescription* tables[] = {&employees, &children, &lines};
constexpr ConfigurationRecord configuration[] = {
    {"TIREX1", "ERVB;I1024;M1;NVRD1;R0;"},
    {"FIC00 ", "N2;"},
    {"FIC01A", "P5;DSALARIE;C1;E10;N1;"},
    {"FIC02A", "P13;DENFANT;C1;E11;N1;"},
    {"KQV10 ", "1023"},
    {"KQV20 ", "1024"},
    {"KQTF01", "1;Société;*.RVB;O;O;"},
    {"KQTF05", "5;Plan de paie standard;*.SPP;N;O;"},
};
constexpr Dictionary dictionary{"VRD1", 1024, fileVersion(2, 0), tables, configuration};

} // namespace

const TableDescription& TestEmployee::table()
{
    return employees;
}

const TableDescription& TestChild::table()
{
    return children;
}

const TableDescription& TestLine::table()
{
    return lines;
}

const Dictionary& testDictionary()
{
    return dictionary;
}

TestCompany::TestCompany(const Dictionary& dictionary)
{
    GSOC_Initialise(dictionary);
    EXPECT_TRUE(createBases(nullptr, path));
    reopen();
}

void TestCompany::reopen()
{
    EXPECT_TRUE(openBases(nullptr, path));
}

RecordNumber addEmployee(const File<TestEmployee>& file, const QString& matricule,
                         const QString& nom)
{
    SVIDER(file);
    file->Matricule = matricule;
    file->Nom = nom;
    EXPECT_EQ(SCREER(file), Status::Done) << matricule.toStdString();
    return file.recordNumber();
}

QStringList matricules(const File<TestEmployee>& file, int index)
{
    QStringList codes;
    for (const TestEmployee& employee : records(file, index))
        codes << employee.Matricule;
    return codes;
}

} // namespace ravo::test
