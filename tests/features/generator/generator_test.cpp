// The dictionary, the selections and the lists of the report generator, against the payslips.
#include "features/reports/payroll/sample_reports.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/binder/record_columns.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/lists/column_definitions.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/letters/letter_templates.h"
#include "core/payroll/letters/zip_archive.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/generator/condition_screen.h"
#include "features/generator/documents.h"
#include "features/generator/list_bounds.h"
#include "features/generator/list_report.h"
#include "features/generator/merge_report.h"
#include "features/generator/registration.h"
#include "support/core/little_room.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

class Generator : public SampleReports {
protected:
    Generator()
    {
        registerReportGenerator();
        installDictionnaireGA();
        EXPECT_TRUE(loadDictionnaireGA());
        EXPECT_TRUE(opened(SCREERFICHIER(FETATS::table(), "RVO.FGA", 30)));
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

    static int addToCatalogue(const QString& nom, LigneGA ligne = LigneGA::Salarie,
                              bool parCaisse = false, Byte triEvenements = 0)
    {
        const File<FETATS> catalogue = openCatalogueGA();
        catalogue->ET_Nom = nom;
        catalogue->ET_Titre = "Brut et net";
        catalogue->ET_Type = Byte(ligne);
        openBornes(*catalogue, ligne);
        catalogue->ET_ParCaisse = parCaisse;
        catalogue->ET_TriEvenements = triEvenements;
        EXPECT_TRUE(written(SCREER(catalogue)));
        return int(catalogue.recordNumber());
    }

    static Sheet listOf(LigneGA ligne, const std::vector<ColonneGA>& colonnes,
                        bool parCaisse = false, Byte triEvenements = 0,
                        const Periode& jours = january)
    {
        ListeGA liste;
        liste.colonnes = colonnes;
        const QString nom = GA_NouveauNom(GenreDocumentGA::Liste);
        EXPECT_TRUE(GAEDITE_EnregistreListe(nom, liste));
        const int numero = addToCatalogue(nom, ligne, parCaisse, triEvenements);
        const auto edition = createEdition(editionDuDocument(*etatDuCatalogue(numero)), numero);
        edition->modePeriode = ModePeriode::Dates;
        edition->setPeriode(jours);
        return sheetOf(*edition);
    }
};

// A field that somebody adds to the record has no number there. Tables and payroll operands have no
// one value.
TEST_F(Generator, EveryFieldOfTheEmployeesRecordHasAWayToBeWritten)
{
    int unnumbered = 0;
    for (const RecordColumn& own : columnsOf(F_RENSSAL::table())) {
        if (own.field->count > 1 || own.field->type == FieldType::Operand)
            continue;
        const NamedField& named = namedField(own.name);
        const DefinedColumn column = colonneDuChamp(named);
        unnumbered += named.groupe == 0;
        EXPECT_FALSE(column.title.isEmpty()) << own.name.toStdString();
        EXPECT_NE(column.champ.TypeChamp, FieldKind::None) << own.name.toStdString();
    }
    EXPECT_GT(unnumbered, 0);
}

TEST_F(Generator, EveryFieldHasAValueForEveryEmployee)
{
    GeneratorFields fields;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
        fields.setEmployee(salarie);
        for (const F_CRT& entry : dictionnaireGA()) {
            if (isGroupe(entry))
                continue;
            const ValeurGA value = fields.value(champDe(entry), {});
            const bool isText = TypeValeurGA(entry.CR_Type) <= TypeValeurGA::Chaine;
            EXPECT_TRUE(isText || value.texte.isEmpty()) << qPrintable(entry.CR_Titre.text());
        }
    }
    EXPECT_EQ(field(31, 3).CR_Titre, "Nom");
    EXPECT_EQ(field(34, 5).CR_Historique, TypeHistorique::Affectation + 1);
    // The tree leads to every field, for one type of list or another.
    std::set<const F_CRT*> reached;
    const std::function<void(int, int)> walk = [&](int groupe, int ligne) {
        for (const F_CRT* entry : contenuDuGroupe(groupe, ligne)) {
            reached.insert(entry);
            if (isGroupe(*entry))
                walk(entry->CR_Code, ligne);
        }
    };
    for (int ligne = 0; ligne <= int(LigneGA::Evenement); ++ligne)
        walk(SourceGA::Racine, ligne);
    const auto hidden = std::ranges::count(dictionnaireGA(), '?', &F_CRT::CR_Etat);
    EXPECT_EQ(std::ssize(reached) + hidden, std::ssize(dictionnaireGA()));
}

TEST_F(Generator, AListShowsThePayslipsAndTheirTotals)
{
    ListeGA liste;
    liste.colonnes = {column(1, field(31, 3)), column(2, field(33, 1)), cumul(3, "BRUT"),
                      cumul(4, "NET_PAYER"),   computed(5, "#3-#4"),    computed(6, "#3/0"),
                      computed(7, "#3/#3")};
    liste.colonnes.back().decimales = 3;
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));
    // Saved again, its columns keep their order and their calculation.
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", *GAEDITE_ChargeListe("LST00001")));
    const int numero = addToCatalogue("LST00001");

    const auto edition = createEdition(GenreEdition::ListeGA, numero);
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
        EXPECT_EQ(line[6], "1,000");
        grossOfSite[salarie.ET_Etablissement] += gross.at(code);
    }
    ASSERT_EQ(grossOfSite.size(), 2);
    for (const auto& [site, total] : grossOfSite)
        EXPECT_EQ(cents(sheet.row("Total " + site.trimmed())[2]), total);
    EXPECT_EQ(cents(sheet.row("Total général")[2]), sumOf(gross));
    EXPECT_EQ(sheet.row("Total général")[6], "1,000"); // a quotient of the totals

    QProcess python; // a reader that is not ours
    python.start("/usr/bin/python3",
                 {"-c", "import csv\n"
                        "rows = csv.reader(open('report.csv', encoding='cp1252'), delimiter=';')\n"
                        "print([row[2] for row in rows if 'Total' in row[0]][-1].strip('=\"'))"});
    ASSERT_TRUE(python.waitForFinished());
    EXPECT_EQ(cents(QString::fromUtf8(python.readAllStandardOutput()).trimmed()), sumOf(gross))
        << python.readAllStandardError().toStdString();
}

// Every company prints the same documents.
TEST_F(Generator, WhatTheCompanyLacksIsNamedBeforeItPrintsAsZero)
{
    ColonneGA item = column(3, field(24, 243));
    item.options.setOccurrence(9999);
    listOf(LigneGA::Salarie, {cumul(1, "BRUT"), computed(2, "&BRUT/2")});
    EXPECT_TRUE(user.messages.empty());
    listOf(LigneGA::Salarie,
           {cumul(1, "BRUT"), cumul(2, "PRIMEX"), item, computed(4, "&PRIMEY*2")});
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains("PRIMEX, 9999, PRIMEY"));
}

// Each column is rounded, and together they must still fit the page.
TEST_F(Generator, AListOfManyColumnsPrints)
{
    ListeGA liste;
    for (int numero = 1; numero <= 52; ++numero)
        liste.colonnes.push_back(column(numero, field(31, 3)));
    EXPECT_NE(GA_ConstruitMasque(liste, "Large"), "");
    EXPECT_FALSE(GA_TientSurUneFeuille(liste));
    // A data file has every value whole.
    EXPECT_EQ(listOf(LigneGA::Salarie, liste.colonnes).rows("CHARPENTIER"),
              Sheet({QStringList(52, "CHARPENTIER")}));
}

TEST_F(Generator, AColumnIsWrittenAsItAsks)
{
    ListeGA liste;
    liste.colonnes = {column(1, field(31, 5)), cumul(2, "BRUT")};
    liste.colonnes[0].ecriture = EcritureGA::Capitales;
    liste.colonnes[0].cadrage = CadrageGA::Droite;
    liste.colonnes[1].ecriture = EcritureGA::SansMilliers;
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));
    const std::optional<ListeGA> stored = GAEDITE_ChargeListe("LST00001");
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->colonnes[0].cadrage, CadrageGA::Droite);
    const QString mask = GA_SourceDuMasque(*stored, "Liste");
    EXPECT_TRUE(mask.contains("{c1 text upper}") && mask.contains("{c2 amount dec=2 plain"))
        << mask.toStdString();
}

TEST_F(Generator, ASelectionTotalsByAnyField)
{
    SelectionGA byAge;
    byAge.nbTris = 2;
    byAge.tousTris[0] = {.champ = champDe(field(102, 2)), .rupture = 1, .options = {}};
    byAge.tousTris[1] = {.champ = champDe(field(31, 1)), .options = {}};
    ASSERT_TRUE(SELGA_Ecrit("PARAGE", byAge));
    SELGA_AlloueSelection();

    ListeGA liste;
    liste.colonnes = {column(1, field(31, 3)), column(2, field(102, 2)), cumul(3, "BRUT")};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));
    const auto edition = createEdition(GenreEdition::ListeGA, addToCatalogue("LST00001"));
    edition->traitement.avecSelectionGA = true;
    edition->traitement.nomSelectionGA = "PARAGE";
    const Sheet sheet = sheetOf(*edition);

    std::map<QString, long long> grossOfAge;
    for (const QStringList& line : sheet) {
        if (line.size() == 3 && line[1].toInt() != 0)
            grossOfAge[line[1]] += cents(line[2]);
    }
    ASSERT_GT(grossOfAge.size(), 5);
    for (const auto& [age, total] : grossOfAge)
        EXPECT_EQ(cents(sheet.row("Total " + age)[2]), total) << qPrintable(age);
}

// A line for each item of each employee, then for each payslip.
TEST_F(Generator, ItemsAndPayslipsHaveTheirOwnLines)
{
    const Sheet items =
        listOf(LigneGA::Rubrique,
               {column(1, field(24, 33)), column(2, field(24, 243)), column(3, field(24, 236)),
                column(4, field(24, 237)), column(5, field(24, 1))});
    const Amounts gross = paidInJanuary(Cumul::Brut);
    long long salaries = 0;
    const Sheet lines = items.rows("Salaire de base");
    ASSERT_GT(lines.size(), 10);
    for (const QStringList& line : lines)
        salaries += cents(line[1]);
    EXPECT_EQ(salaries, 2 * cents(lines.back()[1])); // the last is the total
    EXPECT_EQ(lines.back().mid(2), QStringList({lines.back()[1], "", lines.front()[4]}));
    EXPECT_EQ(cents(items.rows("Total brut").back()[1]), sumOf(gross));
    const QStringList contribution = items.rows("CSG déductible").front();
    EXPECT_EQ(contribution[2], "");
    EXPECT_EQ(contribution[3], contribution[1]);

    ColonneGA day = column(1, field(47, 3));
    day.largeur = 30; // room for the caption of the total
    // Of two payslips of a month, each line has its own.
    const auto second = files.add<F_HAFF>();
    ASSERT_TRUE(hasRecord(SPREMIERE(second, 1)));
    second->HA_TypeDuBulletin = 1;
    ASSERT_TRUE(written(SCREER(second)));
    const auto its = files.add<F_HCUM>();
    SVIDER(its);
    PrepareCleHistoConstante(*its, second->SA_No_Salarie, Cumul::Brut, second->HA_Date, 1);
    its->HU_ValeurCumul = 150;
    ASSERT_TRUE(written(SCREER(its)));
    const Sheet payslips =
        listOf(LigneGA::Bulletin, {day, cumulOfLine(2, "BRUT"), cumulOfLine(3, "BRUT_EPARG")});
    EXPECT_EQ(payslips.rows("31/01/2026").size(), gross.size() + 1);
    for (const QStringList& line : payslips.rows("31/01/2026"))
        EXPECT_EQ(line[1], line[2]);
    EXPECT_EQ(cents(payslips.row("Total général")[1]), sumOf(gross) + 15000);
}

TEST_F(Generator, ContributionsAreTotalledByFund)
{
    const Sheet sheet =
        listOf(LigneGA::Rubrique, {column(1, field(24, 33)), column(2, field(24, 243))}, true);
    // Every contribution that the payslips keep, whatever its fund.
    std::map<int, int> fundOf;
    for (const F_RUB& item : records(files.add<F_RUB>(), 1)) {
        if (item.RU_Formule != FormuleTotal && item.RU_imprimable != Commentaire)
            fundOf[item.RU_Rubrique] = item.RU_Caisse;
    }
    std::map<int, long long> paid;
    for (const F_HCOT& line : records(files.add<F_HCOT>(), 1)) {
        if (line.HC_Date <= january.fin && fundOf.contains(line.HC_Rubrique))
            paid[fundOf[line.HC_Rubrique]] += cents(line.HC_Montant_Salarial);
    }
    std::erase_if(paid, [](const auto& fund) { return fund.second == 0; });
    // After the heading of the whole report, each fund has its total.
    const auto general = std::ranges::find_if(
        sheet, [](const QStringList& line) { return line.front() == u"Total général"; });
    ASSERT_NE(general, sheet.end());
    long long sum = 0;
    std::size_t funds = 0;
    for (auto line = general + 1; line != sheet.end(); ++line) {
        if (line->front().startsWith(u"Total ")) {
            sum += cents((*line)[1]);
            ++funds;
        }
    }
    EXPECT_EQ(funds, paid.size());
    EXPECT_EQ(sum,
              std::accumulate(paid.begin(), paid.end(), 0LL,
                              [](long long all, const auto& fund) { return all + fund.second; }));
}

TEST_F(Generator, CumulsHaveTheirOwnLines)
{
    ColonneGA value = column(2, field(12, 254));
    const Sheet sheet = listOf(LigneGA::Constante, {column(1, field(12, 12)), value});
    const auto rows = sheet.rows("Salaire brut"); // other titles begin alike
    const auto total = std::find_if(rows.rbegin(), rows.rend(), [](const QStringList& row) {
        return row[0] == "Salaire brut";
    });
    ASSERT_NE(total, rows.rend());
    EXPECT_EQ(cents((*total)[1]), sumOf(paidInJanuary(Cumul::Brut)));
}

TEST_F(Generator, AConstantThatIsADateIsWrittenAsOneAndHasNoTotal)
{
    const auto constantes = files.add<F_CST>();
    SVIDER(constantes);
    constantes->CT_Code = "ECHEANCE";
    constantes->CT_TypeCst = ConstanteDate;
    constantes->CT_Operande1 = int(FonctionDate::PlusMois);
    constantes->CT_Constante1 = Operand::ofValue(20260131);
    constantes->CT_Constante3 = Operand::ofValue(2);
    ASSERT_TRUE(written(SCREER(constantes)));
    const Sheet sheet =
        listOf(LigneGA::Salarie, {column(1, field(31, 3)), cumul(2, "ECHEANCE"), cumul(3, "BRUT")});
    EXPECT_EQ(sheet.row("CHARPENTIER")[1], "31/03/2026");
    EXPECT_EQ(sheet.row("Total général")[1], "");
}

TEST_F(Generator, AChangeOfSituationStartsALine)
{
    const auto salaries = files.add<F_SAL>();
    for (const F_SAL& salarie : records(salaries, 1)) {
        if (salarie.SA_Matricule.text().trimmed() == u"0005")
            LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche);
    }
    const File<F_RENSSAL> fiche = files.add<F_RENSSAL>();
    const QString now = fiche->FP_Affectation_.EmploiOccupe;
    F_RENSSAL before = *fiche;
    before.FP_Affectation_.EmploiOccupe = "Stagiaire";
    FileOwner owner;
    ASSERT_TRUE(
        HST_EcritHistoriques(owner, before,
                             {.types = EnsembleHistoriques().set(TypeHistorique::Affectation),
                              .date = JourDepuisDate(14, 1, 2026)}));

    const Sheet sheet =
        listOf(LigneGA::Changement,
               {column(1, field(31, 3)), column(2, field(34, 5)), column(3, field(101, 81)),
                column(4, field(101, 89)), cumulOfLine(5, "BRUT"), cumul(6, "BRUT")});
    const Sheet lines = sheet.rows(fiche->FP_Identite_.Nom);
    ASSERT_EQ(lines.size(), 2);
    EXPECT_THAT(lines[0].first(4), ElementsAre(fiche->FP_Identite_.Nom.text(), "Stagiaire",
                                               "01/01/2026", "14/01/2026"));
    EXPECT_THAT(lines[1].first(4),
                ElementsAre(fiche->FP_Identite_.Nom.text(), now, "15/01/2026", "31/01/2026"));
    // Each payslip is in one line only.
    EXPECT_EQ(cents(sheet.row("Total général")[4]), sumOf(paidInJanuary(Cumul::Brut)));
    // What both lines show is in the total once.
    EXPECT_EQ(lines[0][5], lines[1][5]);
    EXPECT_EQ(cents(sheet.row("Total général")[5]), sumOf(paidInJanuary(Cumul::Brut)));
}

TEST_F(Generator, EventsAreTotalledByNature)
{
    const Sheet sheet = listOf(LigneGA::Evenement,
                               {column(1, field(63, 1)), column(2, field(63, 3)),
                                column(3, field(63, 5)), cumulOfLine(4, "BRUT"), cumul(5, "BRUT")});
    std::map<QString, long long> expected;
    for (const F_GHRSAL& event : records(files.add<F_GHRSAL>(), 1)) {
        if (event.EV_PeriodeFin >= january.debut && event.EV_PeriodeFin <= january.fin &&
            !isCancelled(event))
            expected[event.NE_CodeNature] += cents(valeurEvenement(event));
    }
    ASSERT_FALSE(expected.empty());
    for (const auto& [nature, value] : expected) {
        const QStringList total = sheet.rows(nature).back();
        EXPECT_EQ(cents(total[2]), value) << qPrintable(nature);
        // Pay is that of the report's period, and not of the days that somebody was absent.
        EXPECT_GT(cents(total[3]), 0) << qPrintable(nature);
        EXPECT_EQ(total[3], total[4]) << qPrintable(nature);
    }
}

TEST_F(Generator, EventsMayBeSummedOrHaveALineForEachDay)
{
    const auto events = files.add<F_GHRSAL>();
    int leave = 0;
    for (F_GHRSAL& event : records(events, 1)) {
        if (event.NE_CodeNature == "0200" && event.EV_PeriodeFin <= january.fin) {
            event.GT_Affectation1 = "HALLES";
            ASSERT_TRUE(written(SMODIFIER(events)));
            leave += int(valeurEvenement(event));
        }
    }
    ASSERT_GT(leave, 1);
    const std::vector<ColonneGA> columns{column(1, field(63, 1)), column(2, field(63, 3)),
                                         column(3, field(63, 5)), column(4, field(63, 10))};
    const auto list = [&](int tri) {
        return listOf(LigneGA::Evenement, columns, false, Byte(tri + 1));
    };
    const Sheet days = list(TriEvenements::ParJour);
    EXPECT_EQ(std::ranges::count(days.rows("0200"), "1,00", [](auto& row) { return row[2]; }),
              leave);
    const Sheet groups = list(TriEvenements::ParAxe);
    EXPECT_EQ(groups.rows("0200").front()[3], "HALLES");
    EXPECT_TRUE(groups.rows("0110").empty());
    EXPECT_FALSE(groups.rows("Total").empty());
}

TEST_F(Generator, NoTypeOfListShowsAConfidentialEmployee)
{
    constexpr int imprimerUneListe = 19300;
    const auto salarie = files.add<F_SAL>();
    ChercheSalarie(salarie, "0010"); // he was ill in January
    salarie->SA_Confidentialite = 5;
    ASSERT_TRUE(written(SMODIFIER(salarie)));
    const QScopedValueRollback rights(currentRights());
    for (const LigneGA ligne : {LigneGA::Salarie, LigneGA::Rubrique, LigneGA::Constante,
                                LigneGA::Bulletin, LigneGA::Changement, LigneGA::Evenement}) {
        currentRights().set(imprimerUneListe, allRights);
        EXPECT_FALSE(listOf(ligne, {column(1, field(31, 3))}).rows("HAMON").empty());
        currentRights().set(imprimerUneListe, 0b11111);
        EXPECT_TRUE(listOf(ligne, {column(1, field(31, 3))}).rows("HAMON").empty());
    }
}

QString textOf(const QString& letter)
{
    const auto parts = readArchive(letter);
    return QString::fromUtf8(parts.value().value("word/document.xml"))
        .remove(QRegularExpression("<[^>]*>"));
}

// Two homonyms, whose name has a ";", each get their own letter.
TEST_F(Generator, EachEmployeeGetsHisLetter)
{
    const File<F_RENSSAL> fiche = files.add<F_RENSSAL>();
    std::map<QString, long long> gross = paidInJanuary(Cumul::Brut);
    const auto employees = files.add<F_SAL>();
    for (const char* code : {"0003", "0005"}) {
        for (const F_SAL& salarie : records(employees, 1)) {
            if (salarie.SA_Matricule.text().trimmed() == QLatin1String(code))
                break;
        }
        LIRE_SAL(files, employees->SA_No_Salarie, LireSal::Fiche);
        employees->SA_Nom = fiche->FP_Identite_.Nom = "MARTIN ; FILS";
        employees->SA_Prenom = fiche->FP_Identite_.Prenom = "Claude";
        employees->SA_Etat_Paie = EtatPaie::Calcule;
        ASSERT_TRUE(written(SMODIFIER(employees)) && written(SMODIFIER(fiche)));
    }
    ListeGA liste;
    liste.genre = GenreDocumentGA::Fusion;
    liste.colonnes = {column(1, field(31, 1)), cumulOfLine(2, "BRUT")};
    liste.colonnes[0].nomFusion = "CODE";
    liste.colonnes[1].nomFusion = "BRUT";
    ASSERT_TRUE(GAEDITE_EnregistreListe("FUS00001", liste));
    const File<FETATS> catalogue = openCatalogueGA();
    catalogue->ET_Genre = liste.genre;
    catalogue->ET_Nom = "FUS00001";
    ASSERT_TRUE(written(SCREER(catalogue)));
    writeFile(
        "modele.docx",
        letterTemplate("{CODE}|{SALFICHE_Nom}|{BRUT}|{SALBULL_BRUT_EPARG}|{SALBULL_NET_A_PAYER}|"));
    QDir().mkdir("lettres");

    const auto edition = createEdition(GenreEdition::Publipostage);
    auto& merge = dynamic_cast<TObjetEditionPublipostage&>(*edition);
    merge.modele = QDir().absoluteFilePath("modele.docx");
    merge.document = QDir().absoluteFilePath("lettres/Brut.docx");
    merge.avecListe = merge.unParSalarie = merge.avecPartis = true;
    merge.liste = "FUS00001";
    merge.nommage = TObjetEditionPublipostage::Nommage::NomPrenom;
    merge.modePeriode = ModePeriode::Dates;
    merge.setPeriode(january);
    ASSERT_EQ(merge.execute(), ResultatEdition::Faite);

    std::set<QString> toCalculate;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie == EtatPaie::ACalculer)
            toCalculate.insert(salarie.SA_Matricule.text().trimmed());
    }
    const QStringList letters = QDir("lettres").entryList(QDir::Files);
    std::map<QString, long long> written;
    for (const QString& letter : letters) {
        const QString text = textOf("lettres/" + letter);
        const QStringList values = text.split(u'|');
        ASSERT_EQ(values.size(), 6) << qPrintable(text);
        EXPECT_EQ(letter.contains("MARTIN"), values[1] == "MARTIN ; FILS");
        EXPECT_EQ(values[3] == programText(u"LETCAL"), toCalculate.contains(values[0].trimmed()));
        EXPECT_EQ(values[4].trimmed(), "");
        if (cents(values[2]) != 0)
            written[values[0]] = cents(values[2]);
    }
    EXPECT_EQ(letters.filter("MARTIN").size(), 2);
    EXPECT_EQ(written, gross);
    // January's letters show the payslip of February there, and the list's column January's.
    EXPECT_TRUE(std::ranges::any_of(user.messages, [](const auto& message) {
        return message.text().contains("bulletin en cours") &&
               message.text().contains("SALBULL_BRUT_EPARG");
    }));
    // The last value is of no constant.
    EXPECT_THAT(user.messages.back().text().toStdString(),
                ::testing::HasSubstr("SALBULL_NET_A_PAYER"));

    // Of the open month, whoever has no payslip yet is told so, and no zero.
    merge.modePeriode = ModePeriode::Mois;
    merge.document = QDir().absoluteFilePath("lettres/Fevrier.docx");
    ASSERT_EQ(merge.execute(), ResultatEdition::Faite);
    std::set<QString> waiting;
    for (const QString& letter : QDir("lettres").entryList({"Fevrier*"})) {
        const QStringList values = textOf("lettres/" + letter).split(u'|');
        if (values[2] == programText(u"LETCAL"))
            waiting.insert(values[0].trimmed());
    }
    EXPECT_EQ(waiting, toCalculate);

    // All together they take the name that was typed, but not that of other letters unasked.
    merge.document = QDir().absoluteFilePath("lettres/Brut.docx");
    merge.unParSalarie = false;
    const QByteArray earlier = "the letters of January", model = contentOf("modele.docx");
    writeFile("lettres/Brut.docx", earlier);
    EXPECT_EQ(merge.execute(), ResultatEdition::NonLancee);
    EXPECT_EQ(contentOf("lettres/Brut.docx"), earlier);
    user.answers = {0};
    EXPECT_EQ(merge.execute(), ResultatEdition::Faite);
    EXPECT_NE(contentOf("lettres/Brut.docx"), earlier);
    merge.document = merge.modele;
    user.answers = {0};
    EXPECT_EQ(merge.execute(), ResultatEdition::NonLancee);
    EXPECT_EQ(contentOf("modele.docx"), model);
}

// In January the past year's months are printed, and not those that have begun.
TEST_F(Generator, AListOfTheMonthsIsThatOfTheYearItIsPrintedFor)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.fiche().PP_AnneeEnCours = 2027;
    ASSERT_TRUE(pai.Sauve());
    const Periode lastYear{january.debut, JourDepuisDate(31, 12, 2026)};
    const long long gross = sumOf(paidInJanuary(Cumul::Brut));
    const ColonneGA name = column(1, field(31, 3)), named = cumul(2, "BRUT");
    ColonneGA current = cumul(3, "BRUT"), ofItsYear = cumul(4, "BRUT");
    current.options.numeroPeriode = 0;
    ofItsYear.options.anneesAvant = 1;
    const auto totals = [&](const ColonneGA& other) {
        const QStringList total =
            listOf(LigneGA::Salarie, {name, named, other}, false, 0, lastYear).row("Total");
        return std::pair(cents(total[1]), cents(total[2]));
    };
    EXPECT_EQ(totals(current), std::pair(gross, 0LL));
    EXPECT_EQ(totals(ofItsYear), std::pair(0LL, gross)) << "it says the year itself";
}

// Whichever write fails, and wherever the program stops, the list is the old one or the new.
TEST_F(Generator, ASaveIsWholeOrLeavesTheOldList)
{
    ListeGA older, newer;
    older.colonnes = {column(1, field(31, 3)), column(2, field(33, 1))};
    newer.colonnes = {column(1, field(31, 5)), column(2, field(31, 3)), computed(3, "1+1")};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00003", older));
    const auto titles = [] {
        QStringList read;
        if (const auto liste = GAEDITE_ChargeListe("LST00003")) {
            for (const ColonneGA& colonne : liste->colonnes)
                read << colonne.titre.text();
        }
        return read;
    };
    const QStringList before = titles();
    ASSERT_EQ(before.size(), 2);
    const auto save = [&] { return GAEDITE_EnregistreListe("LST00003", newer); };
    const auto isOld = [&] { EXPECT_EQ(titles(), before); };
    {
        const LittleRoom room(1000);
        EXPECT_FALSE(save());
    }
    isOld();
    EXPECT_GT(killAtEachWrite(save, isOld), 2);
    EXPECT_EQ(titles(), QStringList({"Prénom", "Nom", "Calcul"}));
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00003", older));
    EXPECT_GT(failEachWrite(save, isOld), 2);
}

// A list screen may take its columns from a document.
TEST_F(Generator, AScreenReadsTheColumnsThatTheDesignerWrote)
{
    ListeGA liste;
    liste.genre = GenreDocumentGA::Ecran;
    liste.colonnes = {column(1, field(31, 3)), column(2, field(33, 1))};
    ASSERT_TRUE(GAEDITE_EnregistreListe("SCR00007", liste));
    const std::vector<DefinedColumn> columns = ChargeParametrage(7).value();
    ASSERT_EQ(columns.size(), 2);
    EXPECT_EQ(columns[1].title, "Date d'embauche");
    EXPECT_EQ(columns[1].champ.TypeChamp, FieldKind::Date);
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
        EXPECT_EQ(compute(text, terms), value) << qPrintable(text);
}

} // namespace
} // namespace ravo::test
