// A record that is imported again keeps what the file does not say of it.
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/printing/import/format_source.h"
#include "features/import/rules/import_run.h"
#include "support/core/sandbox.h"
#include "support/import/import_lines.h"
#include "support/payroll/payroll_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;

class ReplacedDetail : public PayrollTest {
protected:
    ReplacedDetail()
    {
        EXPECT_TRUE(installImportFormats());
        parametres.fichierImport = "données.txt";
        parametres.fichierDefinition = "STANDARD";
        parametres.mode = ModeImportation::Remplace;
        parametres.remplaceVentilations = 1;
        parametres.valeurConfirmation = this;
        parametres.procRapport = [](void* self, const LigneImportation& line) {
            static_cast<ReplacedDetail*>(self)->report += line.message.toStdString() + '\n';
        };
    }

    void import(const std::vector<std::pair<QString, Cells>>& lines)
    {
        QByteArray file;
        for (const auto& [list, cells] : lines)
            file += importLine(list, cells);
        writeFile("données.txt", file);
        report.clear();
        ASSERT_EQ(importeDonnees(parametres), 0) << report;
    }

    // What hangs on the records of the file, whatever its record numbers.
    std::vector<std::string> details()
    {
        std::vector<std::string> found;
        const auto add = [&]<typename R>(R) {
            for (const R& each : all<R>())
                found.emplace_back(reinterpret_cast<const char*>(&each) + sizeof(RecordPosition),
                                   sizeof each - sizeof(RecordPosition));
        };
        add(F_MONTANTDEF());
        add(F_CHOIX());
        add(F_CST_RUBRIQUE());
        add(F_CST_CUMUL());
        add(F_VAN());
        for (const PieceEcriture& piece : lisModeles(owner().files())) {
            for (const LigneEcriture& line : piece.lignes)
                found.push_back((line.ecriture.EG_CompteGeneral.text() + ' ' +
                                 QString::number(line.montants.size()))
                                    .toStdString());
        }
        const auto scale = readConstante("PALIERS");
        const DetailConstante rows = readDetail(scale.value_or(F_CST()));
        found.push_back(rows.incomplet ? "incomplete" : std::to_string(rows.bareme.size()));
        std::ranges::sort(found);
        return found;
    }

    TParamImportation parametres;
    std::string report;
};

TEST_F(ReplacedDetail, ComesBackUnlessTheFileGivesItWhole)
{
    hirePaid("0001", 2500);
    auto lines = linesOfACompany();
    const Cells scale = {{"Code", "PALIERS"}, {"Type", "3"},      {"Opérateur 1", "12"},
                         {"Valeur 1", "100"}, {"Valeur 3", "10"}, {"Valeur 4", "5"}};
    lines.push_back({"CO", scale});
    for (const char* rank : {"1", "2"})
        lines.push_back(
            {"CO", {{"Rang", rank}, {"Code", "PALIERS"}, {"Valeur 1", "50"}, {"Valeur 3", "7"}}});
    import(lines);
    const auto before = details();
    ASSERT_THAT(before, ::testing::Contains("4"));

    // Only their titles, as a workbook gives them.
    const std::pair<QString, Cells> titles[] = {
        {"MT", {{"Appartenance", "1"}, {"Code", "PRIMES"}, {"Intitulé", "Les primes"}}},
        {"QU", {{"Code", "TAILLE"}, {"Nature", "11"}, {"Réponse", "0"}, {"Intitulé", "Tailles"}}},
        {"CO", {{"Code", "FROID2"}, {"Type", "9"}, {"Intitulé", "Autre"}}},
        {"CO", {{"Code", "BRUT2"}, {"Type", "8"}, {"Intitulé", "Autre"}}},
        {"CO", {{"Code", "PALIERS"}, {"Type", "3"}, {"Intitulé", "Autre"}}}};
    for (const auto& title : titles) {
        import({title});
        EXPECT_EQ(details(), before) << title.first.toStdString() << report;
    }

    // With a line that is refused
    const std::pair<QString, Cells> refused[] = {
        {"MR", {{"Appartenance", "1"}, {"Montant", "PRIMES"}, {"Rubrique", "9998"}}},
        {"QC", {{"Question", "TAILLE"}, {"Numéro", "abc"}}},
        {"CR", {{"Constante", "FROID2"}, {"Rubrique", "9998"}}},
        {"CI", {{"Constante", "BRUT2"}, {"Cumul", "INCONNU"}}}};
    for (std::size_t i = 0; i < std::size(refused); ++i) {
        import({titles[i], refused[i]});
        EXPECT_EQ(details(), before) << refused[i].first.toStdString() << report;
        EXPECT_THAT(report, HasSubstr("il garde celui qu'il avait"));
    }
    // The mistyped part may be of the breakdown that the other line gives.
    const Cells pose{{"Code", "ATEL"}, {"Section", "POSE"}, {"Part", "60"}};
    for (const Cells& part :
         {Cells{{"Code", "ATEL"}, {"Section", "INCONNU"}, {"Part", "40"}},
          {{"Code", "ATLE"}, {"Section", "SCIAGE"}, {"Part", "40"}},
          {{"Code", "ATEL"}, {"Part", "40"}},
          {{"Code", "ATEL"}, {"Section", "SCIAGE"}, {"Part", "40"}, {"Plan", "9"}}}) {
        import({{"AD", pose}, { "AD", part }});
        EXPECT_EQ(details(), before) << report;
        EXPECT_THAT(report, HasSubstr("la répartition reste celle d'avant"));
    }
    import({{"EC",
             { {"Journal", "PAI"},
               {"Pièce", "1"},
               {"Compte", "641950"},
               { "Cumuls",
                 "BRUT" } }},
            { "EM",
              { {"Type", "0"},
                { "Élément",
                  "9998" } } }});
    EXPECT_EQ(details(), before) << report;
    EXPECT_THAT(report, ::testing::Not(::testing::ContainsRegex("créée|prise")));
}

// What a question asks may come in another order: an answer is the number of a choice.
TEST_F(ReplacedDetail, AChoiceThatSomebodyGaveKeepsItsNumber)
{
    hirePaid("0001", 2500);
    hirePaid("0002", 2500);
    const auto question = std::pair<QString, Cells>{
        "QU", {{"Code", "TAILLE"}, {"Nature", "11"}, {"Réponse", "0"}, {"Intitulé", "Taille"}}};
    const auto choice = [](const char* number, const char* text) {
        return std::pair<QString, Cells>{
            "QC", {{"Question", "TAILLE"}, {"Numéro", number}, {"Intitulé", text}}};
    };
    const auto answer = [](const char* employee, const char* text) {
        return std::pair<QString, Cells>{
            "RP", {{"Salarié", employee}, {"Question", "TAILLE"}, {"Réponse", text}}};
    };
    const auto expect = [this](std::initializer_list<const char*> choices, int first, int second) {
        std::vector<std::string> texts;
        for (const F_CHOIX& each : all<F_CHOIX>())
            texts.push_back(std::to_string(each.CHOIX_IndiceChoix) + ' ' +
                            each.CHOIX_IntituleReponse.text().toStdString());
        EXPECT_THAT(texts, ::testing::ElementsAreArray(choices)) << report;
        std::vector<double> answers;
        for (const F_REPONSE& each : all<F_REPONSE>())
            answers.push_back(each.REP_REPONSE);
        EXPECT_THAT(answers, ::testing::ElementsAre(first, second)) << report;
    };
    import({question, choice("1", "Petite"), choice("2", "Grande"), answer("0001", "Grande"),
            answer("0002", "Petite")});
    expect({"1 Petite", "2 Grande"}, 2, 1);
    import({question, choice("1", "Petit"), choice("2", "Moyenne"), choice("3", "Grande"),
            answer("0002", "Moyenne")});
    expect({"1 Petit", "2 Grande", "3 Moyenne"}, 2, 3);
    EXPECT_THAT(report, HasSubstr("réponses de quelqu'un : 2 Grande"));

    import({choice("2", "Petit")}); // with no line of the question
    expect({"1 Petit", "2 Grande", "3 Moyenne"}, 2, 3);
    EXPECT_THAT(report, HasSubstr("elle n'a pas été modifiée"));
}

} // namespace
} // namespace ravo::test
