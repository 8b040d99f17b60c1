#include "core/datamodel/binder/record_columns.h"
#include "core/forms/handler_tables.h"
#include "core/forms/lists/list_properties.h"
#include "core/printing/import/format_source.h"
#include "core/printing/import/line_import.h"
#include "core/printing/mask/mask_descriptor.h"
#include "core/runtime/dates.h"
#include "core/runtime/exceptions.h"
#include "job_fixture.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using D = MaskDescriptor;

QByteArray field(FieldKind kind, int width, int number, int handler = 0)
{
    const D line =
        D().set(D::Kind, kind).set(D::Width, width).set(D::File, 5).set(D::Field, number);
    return '@' + D(line).setWord(D::Handler, handler).raw().toByteArray() + "\r\n";
}

QByteArray selector(const QByteArray& key)
{
    return '@' + D().set(D::Kind, '$').set(D::Width, key.size()).raw().toByteArray() + key + "\r\n";
}

class Import : public testing::Test {
protected:
    Import()
    {
        demande.champs = [this](const DescripteurChamp& champ) {
            return std::array<ValueRef, 5>{ValueRef(), name, count, day, amount}[champ.CodeChamp];
        };
        demande.finDeFiche = [this](bool refused) {
            const QString value =
                amount.isCode() ? amount.code().text() : QString::number(amount.value());
            seen << (refused ? "refused"
                             : QStringList{IMPORTE_CleDeLaFiche(), name, QString::number(count),
                                           FormateDate(day), value}
                                   .join(' ')
                                   .simplified());
            return answer;
        };
        demande.recoitRapport = [this](const LigneRapport& line, int error) {
            if (error != ErreurImport::BorneDuRapport)
                errors << QString("%1:%2 %3").arg(line.numero).arg(line.colonne).arg(error);
            EXPECT_EQ(line.message.isEmpty(), error == 999 || error == ErreurImport::BorneDuRapport)
                << error;
        };
        writeFile("imports/ESSAI.dti", twoLayouts);
    }

    ResultatImportation run(const QByteArray& data)
    {
        writeFile("data.txt", data);
        seen.clear();
        errors.clear();
        return IMPORTE_LanceImportation(demande);
    }

    // The width 13 puts a carriage return in the descriptor.
    const QByteArray twoLayouts = selector("S") + field(FieldKind::Text, 6, 1, 7) + "|\r\n" +
                                  field(FieldKind::Byte, 3, 2) + "@X\r\n" + selector("V") +
                                  field(FieldKind::Date, 8, 3) + field(FieldKind::Constant, 13, 4) +
                                  "@X\r\n";
    RecordedInteraction user;
    DemandeImportation demande{.format = "ESSAI", .fichier = "data.txt"};
    ShortString<5> name;
    Byte count = 0;
    Day day;
    Operand amount;
    int answer = SuiteImport::Continuer;
    QStringList seen;
    QStringList errors;
};

TEST_F(Import, EachLineFindsItsLayoutAndABlankKeepsTheValue)
{
    EXPECT_EQ(run("S\xC9lise |  3 and more\r\n\r\nV15/01/26450\nSPaul\rV        SMIC\n\x1A"),
              ResultatImportation::Faite);
    EXPECT_THAT(seen, ElementsAre("S Élise 3 0", "V Élise 3 15/01/2026 450",
                                  "S Paul 3 15/01/2026 450", "V Paul 3 15/01/2026 SMIC"));
    EXPECT_THAT(errors, ElementsAre("1:12 23"));

    // What is left of a line may be another layout.
    run("SAnne  |  4V02/02/26\nSLise  |  5   ");
    EXPECT_THAT(seen, ElementsAre("V Anne 4 02/02/2026 SMIC", "S Lise 5 02/02/2026 SMIC"));
    EXPECT_THAT(errors, IsEmpty());
}

// The title of its field is all that a column needs.
TEST_F(Import, AListEndsWithTheColumnsOfItsRecordThatItDoesNotName)
{
    writeFile("essai.txt", "liste XX | Essai | F_COL\n    IDCC | F_COL.CO_CodeDADSU | 1072\n");
    QStringList columns;
    const std::vector<ListeImport> lists = readImportFormat("essai.txt");
    for (const auto& [title, field] : lists.at(0).champs)
        columns << QString("%1 %2").arg(title).arg(field.LG);
    EXPECT_THAT(columns,
                ElementsAre("IDCC 4", "Code de la convention 10", "Convention collective 60",
                            "Intitulé abrégé de la convention 40"));
    writeFile("essai.txt", "liste XX | Essai | F_COL\n"
                           "    Code de la convention | F_COL.CO_CodeDADSU | 1072\n");
    EXPECT_THROW(readImportFormat("essai.txt"), SourceError);

    // And all that the choice of a list's columns needs, beside the list's own.
    declareRecordColumns();
    TProperty code;
    code.champ.NomDonnee = "F_COL.CO_Code";
    columns.clear();
    for (const TProperty& property : readListProperties({"F_COL"}, {code}))
        columns << property.longName;
    EXPECT_THAT(columns,
                ElementsAre("", "Convention collective", "Intitulé abrégé de la convention",
                            "Identifiant de la convention"));
}

TEST_F(Import, AFaultyFieldRefusesItsRecordByLineAndColumn)
{
    demande.obligatoire = [](const DescripteurChamp& champ) { return champ.CodeChamp == 4; };
    run("SA     |300\nSA     |12a\nV31/02/0512,5,0\nZ\nV15/01/26\nSTROPLG\nSBon");
    EXPECT_THAT(errors,
                ElementsAre("1:9 2", "2:9 1", "3:2 4", "3:10 1", "4:1 20", "5:10 21", "6:2 22"));
    EXPECT_EQ(seen.count("refused"), 6);
    EXPECT_THAT(seen.last().toStdString(), testing::StartsWith("S Bon"));
}

TEST_F(Import, AHandlerSkipsWarnsOrRefuses)
{
    const HandlerScope scope;
    SAISVARS_AjouteProcChamp(7, [](FieldCall& call) {
        if (call.event == FieldEvent::Print4)
            return yesIf(IMPORTE_TexteDuChamp() != "skip");
        IMPORTE_FixeErreur(999);
        return yesIf(call.value.text() == "warn");
    });
    run("Swarn\nSskip\nSno");
    EXPECT_THAT(seen, ElementsAre("S warn 0 0", "S warn 0 0", "refused"));
    EXPECT_THAT(errors, ElementsAre("1:2 999", "3:2 999"));
}

TEST_F(Import, ASingleLayoutIsReadInBlocksOrByLinesWithTabs)
{
    writeFile("imports/ESSAI.dti",
              field(FieldKind::Text, 4, 1) + " \r\n" + field(FieldKind::Byte, 2, 2));
    writeFile("PARAMIMPEXP.INI", "[Import Formats fixes]\nESSAI=OEM\n");
    run("Zo\x82   1Marc 22");
    EXPECT_THAT(seen, ElementsAre("Zoé 1 0", "Marc 22 0"));

    demande.parLignes = demande.tabulations = true;
    run("Al\t7\r\n\t8\r\nMarcelline Desbordes\t9\r\n");
    EXPECT_THAT(seen, ElementsAre("Al 7 0", "Al 8 0", "refused")); // too long, with nothing shifted
}

TEST_F(Import, TheCallerStopsOrSuspends)
{
    answer = SuiteImport::Arreter;
    EXPECT_EQ(run("SA\nSB\n"), ResultatImportation::Faite);
    EXPECT_EQ(seen.size(), 1);

    answer = SuiteImport::Continuer + SuiteImport::Suspendre;
    TravailImportation travail;
    seen.clear();
    IMPORTE_LanceImportation(travail, demande);
    EXPECT_THAT(seen, ElementsAre("S A 0 0"));
    IMPORTE_LanceImportation(travail);
    IMPORTE_LanceImportation(travail);
    EXPECT_THAT(seen, ElementsAre("S A 0 0", "S B 0 0"));
    EXPECT_FALSE(travail);
}

TEST_F(Import, WhatCannotBeReadIsRefusedBeforeAnyRecord)
{
    EXPECT_EQ(run("SÉlise"), ResultatImportation::NonLancee);
    for (const QByteArray& format : {twoLayouts.left(40), field(FieldKind::Double, 5, 2),
                                     field(FieldKind::Date, 8, 1), QByteArray()}) {
        writeFile("imports/ESSAI.dti", format);
        EXPECT_EQ(run("SA"), ResultatImportation::NonLancee);
    }
    writeFile("imports/ESSAI.dti", twoLayouts);
    demande.fichier = "absent.txt";
    EXPECT_EQ(run("SA"), ResultatImportation::NonLancee);
    EXPECT_EQ(user.errors.size(), 6);
}

TEST_F(Import, AnExceptionIsAFailure)
{
    demande.finDeFiche = [](bool) -> int { throw std::runtime_error("no"); };
    EXPECT_EQ(run("SA"), ResultatImportation::Echouee);
    EXPECT_EQ(user.errors.size(), 1);
}

} // namespace
} // namespace ravo::test
