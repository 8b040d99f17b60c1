// The dictionary, the selections and the lists of the report generator, against the payslips.
#include "reports/payroll/sample_reports.h"

#include "database/own-format/own_files.h"
#include "datamodel/histories/history_kinds.h"
#include "payroll/selection/field_dictionary.h"
#include "payroll/selection/generator_evaluation.h"
#include "reports/generator/catalogue.h"
#include "reports/generator/condition_screen.h"
#include "reports/generator/list_report.h"
#include "reports/generator/registration.h"
#include "support/core/sandbox.h"

#include <QDir>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

class Generator : public SampleReports {
protected:
    Generator()
    {
        registerReportGenerator();
        installeDictionnaireGA();
        EXPECT_TRUE(chargeDictionnaireGA());
        EXPECT_TRUE(opened(SCREERFICHIER(FETATS::table(), "RVO.FGA", 10)));
    }
    ~Generator() override
    {
        SELGA_LibereSelection();
        SELGA_FermeListe();
    }

    static const F_CRT& field(int groupe, int numero)
    {
        const F_CRT* entry = entreeDictionnaire(groupe, numero);
        if (!entry)
            throw std::runtime_error("no such field");
        return *entry;
    }

    static ColonneGA column(int numero, const F_CRT& champ)
    {
        ColonneGA colonne = colonneSur(&champ);
        colonne.numero = numero;
        return colonne;
    }

    // Of January, whatever the report's period.
    static ColonneGA cumul(int numero, const char* code)
    {
        ColonneGA colonne = column(numero, field(12, 254));
        colonne.titre = code;
        colonne.options.designation =
            std::bit_cast<decltype(colonne.options.designation)>(ShortString<13>(code));
        colonne.options.periode = OptionsGA::Mois;
        colonne.options.numeroPeriode = 1;
        return colonne;
    }

    static ColonneGA computed(int numero, const char* expression)
    {
        ColonneGA colonne = colonneSur(nullptr);
        colonne.numero = numero;
        colonne.titre = "Calcul";
        colonne.calcul = expression;
        return colonne;
    }

    static ColonneGA cumulOfLine(int numero, const char* code)
    {
        ColonneGA colonne = cumul(numero, code);
        colonne.options.periode = OptionsGA::Aucune;
        return colonne;
    }

    static int addToCatalogue(const QString& nom, LigneGA ligne = LigneGA::Salarie)
    {
        const File<FETATS> catalogue = ouvreCatalogueGA();
        catalogue->ET_Nom = nom;
        catalogue->ET_Titre = "Brut et net";
        catalogue->ET_Type = Byte(ligne);
        EXPECT_TRUE(written(SCREER(catalogue)));
        return int(catalogue.recordNumber());
    }
};

TEST_F(Generator, EveryFieldHasAValueForEveryEmployee)
{
    GeneratorFields fields;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
        fields.setEmployee(salarie);
        for (const F_CRT& entry : dictionnaireGA()) {
            if (estGroupe(entry))
                continue;
            const ValeurGA value = fields.value(champDe(entry), {});
            const bool isText = TypeValeurGA(entry.CR_Type) <= TypeValeurGA::Chaine;
            EXPECT_TRUE(isText || value.texte.isEmpty()) << qPrintable(entry.CR_Titre.text());
        }
    }
    EXPECT_EQ(field(31, 3).CR_Titre, "Nom");
    EXPECT_EQ(field(34, 5).CR_Historique, TypeHistorique::Affectation + 1);
    // The tree leads to every field.
    std::size_t reached = 0;
    const std::function<void(int)> walk = [&](int groupe) {
        for (const F_CRT* entry : contenuDuGroupe(groupe)) {
            ++reached;
            if (estGroupe(*entry))
                walk(entry->CR_Code);
        }
    };
    walk(SourceGA::Racine);
    EXPECT_EQ(reached, dictionnaireGA().size());
}

TEST_F(Generator, AListShowsThePayslipsAndTheirTotals)
{
    ListeGA liste;
    liste.colonnes = {column(1, field(31, 3)), column(2, field(33, 1)), cumul(3, "BRUT"),
                      cumul(4, "NET_PAYER"),   computed(5, "#3-#4"),    computed(6, "#3/0")};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));
    // Saved again, its columns keep their order and their calculation.
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", *GAEDITE_ChargeListe("LST00001")));
    const int numero = addToCatalogue("LST00001");

    const auto edition = creeEdition(GenreEdition::ListeGA, numero);
    TRIS_AjouteCritereSansMarque(edition->traitement, GenreCritere::Etablissement, 1, false, true);

    const Sheet sheet = sheetOf(*edition);

    const Amounts gross = paidInJanuary(Cumul::Brut);
    const Amounts net = paidInJanuary(Cumul::NetAPayer);
    std::map<QString, long long> grossOfSite;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
        const QString code = salarie.SA_Matricule;
        if (!gross.contains(code))
            continue;
        LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche);
        const auto& identite = files.add<F_RENSSAL>()->FP_Identite_;
        const Sheet lines = sheet.rows(identite.Nom);
        ASSERT_EQ(lines.size(), 1) << qPrintable(identite.Nom.text());
        const QStringList line = lines.front();
        EXPECT_EQ(line[1], FormateDate(files.add<F_RENSSAL>()->FP_Societe_.DateDEmbauche));
        EXPECT_EQ(cents(line[2]), gross.at(code));
        EXPECT_EQ(cents(line[3]), net.at(code));
        EXPECT_EQ(cents(line[4]), gross.at(code) - net.at(code));
        EXPECT_EQ(line[5], "");
        grossOfSite[salarie.ET_Etablissement] += gross.at(code);
    }
    ASSERT_EQ(grossOfSite.size(), 2);
    for (const auto& [site, total] : grossOfSite)
        EXPECT_EQ(cents(sheet.row("Total " + site.trimmed())[2]), total);
    EXPECT_EQ(cents(sheet.row("Total général")[2]), sumOf(gross));
}

// A line for each item of each employee, then for each payslip.
TEST_F(Generator, ItemsAndPayslipsHaveTheirOwnLines)
{
    const auto run = [&](LigneGA ligne, const std::vector<ColonneGA>& colonnes) {
        ListeGA liste;
        liste.colonnes = colonnes;
        const QString nom = GA_NouveauNom(GenreDocumentGA::Liste);
        EXPECT_TRUE(GAEDITE_EnregistreListe(nom, liste));
        const auto edition = creeEdition(GenreEdition::ListeGA, addToCatalogue(nom, ligne));
        edition->modePeriode = ModePeriode::Dates;
        edition->fixePeriode(january);
        return sheetOf(*edition);
    };
    const Sheet items =
        run(LigneGA::Rubrique, {column(1, field(24, 33)), column(2, field(24, 243))});
    const Amounts gross = paidInJanuary(Cumul::Brut);
    long long salaries = 0;
    const Sheet lines = items.rows("Salaire de base");
    ASSERT_GT(lines.size(), 10);
    for (const QStringList& line : lines)
        salaries += cents(line[1]);
    EXPECT_EQ(salaries, 2 * cents(lines.back()[1])); // the last is the total

    const Sheet payslips =
        run(LigneGA::Bulletin, {column(1, field(47, 3)), cumulOfLine(2, "BRUT")});
    EXPECT_EQ(payslips.rows("31/01/2026").size(), gross.size());
    EXPECT_EQ(cents(payslips.row("Total général")[1]), sumOf(gross));
}

TEST_F(Generator, ADamagedListIsRefusedAndLeftAlone)
{
    ListeGA liste;
    liste.colonnes = {column(1, field(31, 3))};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00002", liste));
    const QByteArray whole = contentOf("GA/LST00002.TXT");
    for (const QByteArray& damaged :
         {whole.chopped(1), "XX" + whole.mid(2), QByteArray(whole).replace(50, 3, "999")}) {
        writeFile("GA/LST00002.TXT", damaged);
        EXPECT_FALSE(GAEDITE_ChargeListe("LST00002"));
        EXPECT_EQ(contentOf("GA/LST00002.TXT"), damaged);
    }
    EXPECT_FALSE(GAEDITE_ChargeListe("../GA/LST00002"));
    EXPECT_FALSE(GAEDITE_EnregistreListe("../X", liste));
}

TEST_F(Generator, Expressions)
{
    const auto terms = [](const QString& term) -> std::optional<double> {
        return term == "#1" ? std::optional(6.0) : std::nullopt;
    };
    for (const auto& [text, value] :
         std::map<QString, std::optional<double>>{{"2+3*#1", 20},
                                                  {"#1/4-1,5", 0},
                                                  {"#1-2-3", 1},
                                                  {"12/#1/2*3", 3},
                                                  {"#1/0", std::nullopt},
                                                  {"#2+1", std::nullopt}})
        EXPECT_EQ(calcule(text, terms), value) << qPrintable(text);
}

} // namespace
} // namespace ravo::test
