#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/payroll/payslips/payslip_pages.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/platform/paths.h"
#include "core/printing/output/spool_bundle.h"
#include "core/runtime/amounts.h"
#include "support/core/little_room.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"
#include "support/print/printed_pdf.h"
#include "toolkit/preview/pdf.h"

#include <QDirIterator>
#include <QSemaphore>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

class Payslips : public MonthTest {
protected:
    BilanEdition issue() { return emetTousLesBulletins(folder, pdfOfSpool); }

    QStringList pdfFiles() const
    {
        QStringList names;
        for (QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();)
            names << QDir(folder).relativeFilePath(files.next());
        names.sort();
        return names;
    }

    QStringList pages() const { return pdfPages(folder + '/' + pdfFiles().last()); }

    std::vector<EcartDeCumul> gaps(const QString& matricule)
    {
        select(matricule);
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner(), donnees);
        return VERIFCUM_ChercheEcarts(salarie);
    }

    // The employee of files(), calculated and stored.
    ContenuBulletin content()
    {
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner(), donnees);
        return composeBulletin(salarie);
    }

    const QString folder = QDir::current().filePath("pdf");
};

// The amounts of a page of the official model, added up as its reader would.
struct PageRead {
    double gross = 0, salary = 0, employer = 0, relief = 0, reliefOfEmployer = 0, optional = 0,
           optionalOfEmployer = 0, others = 0, tax = 0;
    std::map<QString, LigneImprimee> lines;

    explicit PageRead(const ContenuBulletin& content)
    {
        using enum LigneImprimee::Genre;
        enum { Gross, Compulsory, Optional, Others, Tax } section = Gross;
        for (const LigneImprimee& line : content.lignes) {
            lines[line.libelle] = line;
            if (line.genre == TitreCotisations)
                section = Compulsory;
            else if (line.libelle.startsWith("EXONÉRATIONS"))
                std::tie(relief, reliefOfEmployer) = std::pair(line.gain, line.montantPatronal);
            else if (line.libelle.startsWith("COTISATIONS ET CONTRIBUTIONS SOCIALES FACULTATIVES"))
                section = Optional;
            else if (line.libelle.startsWith("REMBOURSEMENTS"))
                section = Others;
            else if (line.libelle.startsWith("IMPÔT SUR LE REVENU PRÉLEVÉ"))
                tax = line.gain;
            else if (line.genre == Rubrique)
                (section == Gross ? gross : others) += line.gain;
            else if (line.genre == Cotisation || line.genre == CotisationDuGroupe) {
                (section == Compulsory ? salary : optional) += line.gain;
                (section == Compulsory ? employer : optionalOfEmployer) += line.montantPatronal;
            }
        }
    }

    double amount(const QString& label) const
    {
        const auto line = lines.find(label);
        return line == lines.end() ? 0 : line->second.gain;
    }
};

TEST_F(Payslips, AmountsAreWrittenOutInFrench)
{
    const std::pair<double, const char*> cases[] = {
        {0.5, "Zéro euros cinquante centimes"},
        {-1.01, "Un euro un centime"},
        {71, "Soixante et onze euros"},
        {81.97, "Quatre-vingt-un euros quatre-vingt-dix-sept centimes"},
        {200, "Deux cents euros"},
        {1280, "Mille deux cent quatre-vingts euros"},
        {80100.8, "Quatre-vingt mille cent euros quatre-vingts centimes"},
        {200000000, "Deux cents millions d'euros"},
        {1001000021, "Un milliard un million vingt et un euros"}};
    for (const auto& [amount, words] : cases)
        EXPECT_EQ(SOMLET_MontantEnLettres(amount, {.monnaies = "euros", .centiemes = "centimes"}),
                  words);
    EXPECT_EQ(SOMLET_MontantEnLettres(
                  102, {.monnaies = "euros", .prefixe = ", ", .longueurMaximale = 12}),
              ", deux euros");

    EXPECT_EQ(SOMLET_LigneCheque("Zéro euros", 12, 1), "*ZERO EUROS*");
    EXPECT_EQ(SOMLET_LigneCheque("Zéro euros", 12, 2), "");
    EXPECT_EQ(SOMLET_LigneCheque("Deux cents euros", 11, 1), "*DEUX*");
    EXPECT_EQ(SOMLET_LigneCheque("Deux cents euros", 13, 2), "*EUROS*");
}

TEST_F(Payslips, TheOfficialModelAddsUpWhateverIsGroupedOrHidden)
{
    const std::function<void()> cases[] = {
        [&] { hirePaid("1", 2650); },
        [&] { // a manager above the ceiling, with a car and cover of his own
            hirePaid("2", 6500, ModeleCadre);
            enter(600, Element::MontantSalarial, 300);
            enter(8700, Element::TauxSalarial, 14.2);
        },
        [&] { // overtime, an advance beyond the pay, meal vouchers
            hirePaid("3", 1900);
            enterCumul(90, 12);
            enter(8500, Element::MontantSalarial, 2500);
            enter(8650, Element::Nombre, 18);
        },
        [&] { // pay and refunds that their items do not print
            hirePaid("4", 2100);
            for (const int code : {310, 8100}) {
                changeItem(code, [](F_RUB& item) { item.RU_imprimable = NonImprimee; });
                enter(code, Element::MontantSalarial, 77.77);
            }
        }};
    for (const auto& hire : cases) {
        hire();
        save();
        calculateAll();
        select(fiche().SA_Matricule);
        SCOPED_TRACE(fiche().SA_Matricule.text().toStdString());
        const PageRead page(content());
        constexpr double cent = 0.001;
        EXPECT_NEAR(page.gross, cumul(Cumul::Brut), cent);
        EXPECT_NEAR(page.amount("MONTANT BRUT"), cumul(Cumul::Brut), cent);
        EXPECT_NEAR(page.amount("TOTAL DES COTISATIONS ET CONTRIBUTIONS OBLIGATOIRES"), page.salary,
                    cent);
        EXPECT_NEAR(page.salary + page.relief + page.optional, cumul(Cumul::CotisationsSalariales),
                    cent);
        EXPECT_NEAR(page.employer + page.reliefOfEmployer + page.optionalOfEmployer,
                    cumul(Cumul::CotisationsPatronales), cent);
        const double beforeTax =
            page.gross - page.salary - page.relief - page.optional + page.others;
        EXPECT_NEAR(page.amount("MONTANT NET À PAYER AVANT IMPÔT SUR LE REVENU"), beforeTax, cent);
        EXPECT_NEAR(beforeTax - page.tax, cumul(Cumul::NetAPayer), cent);
        EXPECT_NEAR(page.amount("TOTAL VERSÉ PAR L'EMPLOYEUR"), cumul(Cumul::CoutTotal), cent);
    }
}

// The pay of a month by 151.67 would be no price of an hour.
TEST_F(Payslips, TellOfNoHoursWhenThereAreNone)
{
    constexpr Byte autre = 25, conventionDeForfait = 4, representant = 5;
    for (const auto& [activite, hours] :
         {std::pair(autre, 151.67), std::pair(conventionDeForfait, 0.),
          std::pair(representant, 0.)}) {
        SCOPED_TRACE(int(activite));
        hirePaid(QString::number(activite), 2100);
        fiche().FP_ModaliteDeLActivite = activite;
        save();
        calculateAll();
        select(fiche().SA_Matricule);
        const ContenuBulletin payslip = content();
        EXPECT_EQ(std::ranges::any_of(payslip.situation,
                                      [](const auto& each) { return each.titre == "Horaire"; }),
                  hours != 0);
        EXPECT_EQ(PageRead(payslip).lines["Salaire de base"].nombre, hours);
        EXPECT_EQ(payslip.cumuls.front().periode, hours);
    }
}

TEST_F(Payslips, TheMemoCodeOfAnItemSaysItsLineElseItsFund)
{
    hirePaid("0001", 2000);
    const auto contribution = [&](int code, int fund, const char* memo) {
        defineItem(code, RubriqueCotisation, FormuleMontant, [=](F_RUB& item) {
            item.RU_Caisse = fund;
            item.RU_CodeMemo = memo;
        });
        enter(code, Element::MontantSalarial, code / 100.0);
    };
    contribution(6301, 3, ""); // the provident fund
    contribution(6302, 3, "CONV");
    contribution(6401, 4, "PREV"); // a code that is not one of the model's
    contribution(6402, 4, "RETSU");
    contribution(6403, 3, "TITRE"); // a line of the refunds
    defineItem(790, RubriqueBrut, FormuleMontant, [](F_RUB& item) {
        item.RU_Intitule = "Forfait de 218 jours";
        item.RU_imprimable = Commentaire;
    });
    line(790);
    changeItem(8600, [](F_RUB& item) { item.RU_CodeMemo = "TRANS"; });
    enter(8600, Element::MontantSalarial, 12.5);
    enter(8500, Element::MontantSalarial, 100);
    save();
    calculateAll();
    select("0001");
    const PageRead page(content());
    EXPECT_EQ(page.amount("Prévoyance, Incapacité, Invalidité, Décès, Autres"), 127.04);
    EXPECT_EQ(page.amount("Cotisations statutaires ou prévues par la convention collective"),
              63.02);
    EXPECT_EQ(page.amount("Complémentaire garanties frais de santé obligatoire"), 84.01);
    EXPECT_EQ(page.amount("Retraite supplémentaire"), 64.02);
    EXPECT_EQ(page.amount("Frais de transports"), -12.5);
    EXPECT_TRUE(page.lines.contains("Forfait de 218 jours"));
    EXPECT_EQ(page.amount("Autres : Acompte"), -100);
}

TEST_F(Payslips, ShowWhatTheCalculationTotalled)
{
    setParameters([](F_PAI& pai) { pai.PP_TypeBulletin = Byte(FormeBulletin::Detaillee); });
    const int numero = hirePaid("0001", 3000);
    changeItem(300, [](F_RUB& prime) { prime.RU_imprimable = NonImprimee; });
    enter(300, Element::MontantSalarial, 77);
    enter(310, Element::MontantSalarial, 250);
    addEvent("0200", {JourDepuisDate(5, 1, 2026), JourDepuisDate(6, 1, 2026)}, 2);
    create<F_HCOM>([&](F_HCOM& comment) {
        PrepareCleHistoCommentaire(comment, numero, 310, DateSansFin, 0, 0);
        comment.HM_Commentaire1 = "Sur &SAL_MENS";
    });
    setParameters([](F_PAI& pai) {
        pai.PP_BUL_Cst_ZonesLibres[1] = Cumul::BrutConges;
        pai.PP_BUL_Titre_ZonesLibre[1] = "Base des congés";
    });
    enterCumul(Cumul::ReposAcquis, 15);
    enterCumul(Cumul::ReposPris, 7);
    ListeResultat totals;
    ASSERT_TRUE(calculate(&totals));
    const auto shown = [](double amount) { return formatAmount(amount).simplified(); };
    const QString net = shown(cumul(Cumul::NetAPayer));
    save();
    calculateAll();

    EXPECT_EQ(issue().edites, 1);
    ASSERT_EQ(pages().size(), 1);
    EXPECT_THAT(pages()[0].simplified(),
                AllOf(Holds("Janvier 2026"), Holds("Prime exceptionnelle 250,00"),
                      Holds("Sur 3000"), Not(Holds("Prime mensuelle")),
                      Not(Holds("Heures supplémentaires")),
                      Holds("Salaire brut " + shown(totals.totalGains)),
                      Holds("contributions " + shown(totals.totalCotisationsSalariales) + ' ' +
                            shown(totals.totalCotisationsPatronales)),
                      Holds("du 05/01/2026 au 06/01/2026"), Holds("Base des congés"),
                      Holds("Repos dû (heures)"), Holds(net + " €"), Holds("Deux mille"),
                      Not(Holds("DUPLICATA"))));
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACloturer);
    EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, EtatPaie::ACloturer);
    EXPECT_TRUE(duplicataExiste(numero, 1));
}

TEST_F(Payslips, ABenefitInKindIsDeductedInSight)
{
    setParameters([](F_PAI& pai) { pai.PP_TypeBulletin = Byte(FormeBulletin::Detaillee); });
    hirePaid("0001", 2650);
    enter(600, Element::MontantSalarial, 300);
    save();
    calculateAll();
    issue();
    EXPECT_THAT(pages()[0].simplified(),
                AllOf(Holds("Salaire brut 2 950,00"),
                      Holds("Avantages en nature déjà reçus 300,00"), Holds("2 013,27 €")));
}

// Else he would read that he owes days, beside those that he is earning.
TEST_F(Payslips, DaysTakenInAdvanceComeOffThoseThatHeIsEarning)
{
    hirePaid("0001", 2600);
    calculateAll();
    select("0001");
    auto& leave = files().add<F_RENSSAL>()->FP_Conges_;
    const std::array<double, 4> cases[] = {
        {-3, 5, 0, 2}, {-6, 5, -1, 0}, {4, 5, 4, 5}, {-3, 0, -3, 0}};
    const double earned = content().congesEnCours;
    for (const auto& [left, earning, leftShown, earningShown] : cases) {
        leave.ResteAPrendre = left;
        leave.AcquisEnCours = earning - earned;
        const ContenuBulletin payslip = content();
        EXPECT_EQ(payslip.congesRestants, leftShown) << left;
        EXPECT_EQ(payslip.congesEnCours, earningShown) << left;
    }
}

// Premiums, absences and their dates make no second page.
TEST_F(Payslips, AMonthOfManyLinesStaysOnOnePage)
{
    using enum LigneImprimee::Genre;
    hirePaid("0001", 2600);
    calculateAll();
    select("0001");
    ContenuBulletin payslip = content();
    std::vector<LigneImprimee>& lines = payslip.lignes;
    const auto salary = std::ranges::find(lines, Rubrique, &LigneImprimee::genre);
    lines.insert(salary, 12, {.libelle = "Majoration", .nombre = 7, .base = 12.5, .gain = 87.5});
    lines.push_back({.genre = TitreDesNotes, .libelle = "Informations"});
    lines.insert(lines.end(), 4, {.genre = Note, .libelle = "Absence du 01/02/2026"});
    ASSERT_TRUE(writePagesDuBulletin(payslip, "month.spo"));
    const std::optional<QByteArray> pdf = pdfOfSpool("month.spo", {});
    ASSERT_TRUE(pdf);
    writeFile("month.pdf", *pdf);
    EXPECT_THAT(pdfPages("month.pdf"), ElementsAre(Holds("Cumuls")));
}

TEST_F(Payslips, ALongOneGoesOnASecondPage)
{
    hirePaid("0001", 3000);
    for (int code = 701; code <= 738; ++code) {
        defineItem(code, RubriqueBrut, FormuleMontant, [](F_RUB& prime) {
            prime.RU_Elements_.MontantSal.flags = IndicateurElement::Totalise;
        });
        enter(code, Element::MontantSalarial, code);
    }
    save();
    calculateAll();
    issue();
    EXPECT_THAT(
        pages(),
        ElementsAre(AllOf(Holds("710,00"), Holds("Suite page suivante"), Not(Holds("NET À PAYER"))),
                    AllOf(Holds("BULLETIN DE PAIE"), Holds("OBLIGATOIRES Base Taux Salarié"),
                          Holds("CSG déductible"), Holds("NET À PAYER"))));
}

TEST_F(Payslips, FileNamesStayInTheFolderAndApart)
{
    setParameters([](F_PAI& pai) { pai.PP_ChoixSousRepertoire = 2; });
    for (const char* matricule : {"..", "A/1", "A_1"}) {
        hirePaid(matricule, 2000);
        fiche().FP_Identite_.Nom = "../Lévy";
        fiche().FP_Identite_.Prenom = "Zoé";
        save();
    }
    calculateAll();
    EXPECT_EQ(issue().pdf, 3);
    EXPECT_THAT(pdfFiles(), ElementsAre("%2E%2E/%2E%2E_-Levy-Zoe_2026-01_001.pdf",
                                        "A%2F1/A%2F1_-Levy-Zoe_2026-01_001.pdf",
                                        "A%5F1/A%5F1_-Levy-Zoe_2026-01_001.pdf"));
}

// An office has one folder for all its companies, where a digital vault takes them.
TEST_F(Payslips, WhoeverHasTwoEmployersHasAFileFromEach)
{
    hirePaid("0002", 2000);
    calculateAll();
    const QString other = productPath("AUTRE.RVB");
    closeCompany();
    ASSERT_TRUE(QFile::copy(companyPath(), other));
    for (int run = 0; run < 2; ++run) {
        for (const QString& path : {companyPath(), other}) {
            ASSERT_TRUE(openCompany(path));
            EXPECT_EQ(issue().pdf, 1);
            closeCompany();
        }
    }
    reopen();
    EXPECT_EQ(pdfFiles().size(), 2);
    EXPECT_THAT(pages()[0], Holds("NET À PAYER"));
}

TEST_F(Payslips, OneThatChangedWhileItWasPrintedIsNotReadyToClose)
{
    const int changed = hirePaid("0001", 2000);
    hirePaid("0002", 2000);
    calculateAll();
    FileOwner printing;
    EditionDesBulletins edition(printing);
    for ([[maybe_unused]] const F_SAL& salarie : records(printing.files().add<F_SAL>(), 1))
        ASSERT_TRUE(edition.prepare());

    select("0001");
    enter(310, Element::MontantSalarial, 100);
    save();
    calculateAll();

    EXPECT_THAT(edition.commit(true).refus, ElementsAre(AllOf(Holds("0001"), Holds("a changé"))));
    EXPECT_EQ(stateOf("0001"), EtatPaie::Calcule);
    EXPECT_FALSE(duplicataExiste(changed, 1));
    EXPECT_EQ(stateOf("0002"), EtatPaie::ACloturer);
}

class PayslipsWithDuplicateFiles : public OnTheEngine, public Payslips {};

TEST_F(PayslipsWithDuplicateFiles, NoneIsReadyToCloseWithoutItsDuplicate)
{
    const int numero = hirePaid("0001", 2000);
    calculateAll();
    ASSERT_TRUE(QDir().mkpath(cheminDuplicata(numero, 1)));
    EXPECT_THAT(issue().refus, ElementsAre(Holds("duplicata")));
    EXPECT_EQ(stateOf("0001"), EtatPaie::Calcule);
}

TEST_F(Payslips, TheProgramStaysAliveDuringConversionsAndMayStopThem)
{
    hirePaid("0001", 2650);
    for (int other = 2; other <= 9; ++other) // one more than can be converted at once
        hirePaid(QString("000%1").arg(other), 2000);
    calculateAll();
    QSemaphore started, mayEnd;
    EditionDesBulletins edition(owner(), [&](const QString& spool, const QString& title) {
        started.release();
        mayEnd.acquire();
        return pdfOfSpool(spool, title);
    });
    for ([[maybe_unused]] const F_SAL& salarie : records(files().add<F_SAL>(), 1))
        edition.prepare(folder);
    started.acquire();
    int calls = 0;
    edition.attendLesPdf([&](int, int) {
        if (++calls == 2)
            mayEnd.release(9);
        return false;
    });

    EXPECT_THAT(edition.commit(false).refus,
                ::testing::Contains(AllOf(Holds("0009"), Holds("arrêtée"))));
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACloturer);
    EXPECT_EQ(stateOf("0009"), EtatPaie::Calcule);
    // The lines of that gross among the reference payslips.
    EXPECT_THAT(pdfPages(folder + '/' + pdfFiles().first())[0].simplified(),
                AllOf(Holds("6,90 182,85"), Holds("0,40 10,60"), Holds("6,80 178,41"),
                      Holds("2,90 76,09")));
}

TEST_F(Payslips, ConversionsRunTogetherAndTheirFilesComeInOrder)
{
    QSemaphore laterDone;
    FileDeConversion queue([&](const QString& spool, const QString&) {
        if (spool == "0")
            EXPECT_TRUE(laterDone.tryAcquire(10, 20'000));
        else
            laterDone.release();
        return spool.toLatin1();
    });
    for (int rank = 0; rank < 100; ++rank)
        queue.add({QString::number(rank), folder + (rank <= 10 ? "/first" : "/others"), {}});
    queue.wait();
    EXPECT_TRUE(contentOf(folder + "/first").startsWith("10%"));
    EXPECT_TRUE(contentOf(folder + "/others").startsWith("99%"));
}

TEST_F(Payslips, OnlyAWholeDuplicateJoinsTheOthers)
{
    const int numero = hirePaid("0001", 2650);
    calculateAll();
    setParameters([](F_PAI& pai) { pai.PP_GestionDuplicatas = 1; });
    ASSERT_EQ(emetTousLesBulletins().edites, 1);
    const QByteArray whole = readDuplicata(numero, 1).value_or("");
    QByteArray twoAnnounced = whole;
    twoAnnounced.replace(13, 5, "    3");

    LiasseDeSpools liasse("liasse.spo");
    EXPECT_FALSE(liasse.add(twoAnnounced));
    for (qsizetype lost = 1; lost <= whole.size(); lost += 1 + lost / 8)
        EXPECT_FALSE(liasse.add(whole.chopped(lost))) << lost;
    // An altered one may be taken, if the next still starts a page of its own.
    int taken = 0;
    for (qsizetype place = EnteteSpool::Size; place < whole.size(); place += 397) {
        QByteArray altered = whole;
        altered[place] = char(~altered[place]);
        taken += liasse.add(altered);
    }
    ASSERT_TRUE(liasse.add(whole));
    const std::optional<SpoolFile> spool = liasse.finish();
    ASSERT_TRUE(convertSpoolToPdf(spool->path(), "liasse.pdf"));
    EXPECT_EQ(pdfPages("liasse.pdf").size(), taken + 1);

    // With no room for two in one, each stays where it is.
    LotDeDuplicatas second;
    second.prepare(numero, 2, whole);
    ASSERT_TRUE(second.write(numero) && second.finish());
    {
        const LittleRoom disk(rlim_t(whole.size()) + 100);
        EXPECT_FALSE(ClasseDuplicataCloture(numero, 2, 1));
    }
    EXPECT_EQ(readDuplicata(numero, 1), whole);
    EXPECT_EQ(readDuplicata(numero, 2), whole);
    EXPECT_TRUE(ClasseDuplicataCloture(numero, 2, 1));
    EXPECT_FALSE(duplicataExiste(numero, 1));
    EXPECT_GT(readDuplicata(numero, 2).value_or("").size(), whole.size());
}

TEST_F(Payslips, TwoOfOneDateShareADuplicateThatHoldsBoth)
{
    setParameters([](F_PAI& pai) { pai.PP_TypeDeCloture = 0; });
    const int numero = hirePaid("0001", 2650);
    for (const double prime : {0, 500}) {
        enter(310, Element::MontantSalarial, prime);
        save();
        calculateAll();
        ASSERT_EQ(emetTousLesBulletins().edites, 1);
        select("0001");
        ClotureParLot cloture(
            owner(), {.mode = ModeCloture::Individuelle, .date = JourDepuisDate(31, 1, 2026)});
        cloture.BCLO_G_ClotureSalarie();
        ASSERT_TRUE(cloture.commit());
        select("0001");
    }
    EXPECT_FALSE(duplicataExiste(numero, 1));
    const QByteArray both = readDuplicata(numero, 2).value_or("");
    EXPECT_EQ(EnteteSpool::decode(both.left(EnteteSpool::Size))->pageCounter, 3);
    EXPECT_EQ(all<F_HAFF>().at(0).HA_FinPaiement, JourDepuisDate(31, 1, 2026));
}

// Paid and closed alone when he left, he has nothing more to come at the end of the month.
TEST_F(Payslips, WhoeverLeftWithHisOwnHasNoSecondEmptyOne)
{
    hirePaid("0001", 2650);
    hirePaid("0002", 2650);
    leavesOn(JourDepuisDate(16, 1, 2026))("0002");
    closesAloneOn("0002", JourDepuisDate(16, 1, 2026));
    calculateAll();
    const BilanEdition bilan = issue();
    EXPECT_EQ(bilan.edites, 1);
    EXPECT_EQ(pdfFiles().size(), 1);
    EXPECT_EQ(bilan.dejaPayes.size(), 1);
    EXPECT_TRUE(closeMois().moisCloture);
}

TEST_F(Payslips, VerificationFindsNoGapAllYearAndMendsAnAlteredTotal)
{
    hirePaid("0001", 5000, ModeleCadre);
    for (int month = 1; month <= 13; ++month) {
        calculateAndPrint();
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_THAT(gaps("0001"), IsEmpty()) << month << gaps("0001")[0].libelle.toStdString();
        ASSERT_TRUE(openNextMonth());
        ASSERT_THAT(gaps("0001"), IsEmpty()) << month << gaps("0001")[0].libelle.toStdString();
    }

    calculateAndPrint();
    select("0001");
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    const auto year = [&](int numero) -> Real& {
        return CSAL_X_Free_Cum_sal(salarie.cumuls, numero)->VB_.ValeurCum_.Annee;
    };
    year(Cumul::Brut) = 1;
    year(Cumul::ReposAcquis) = 42; // typed: it has no history
    salarie.cumuls.markAllModified();
    const auto found = VERIFCUM_ChercheEcarts(salarie);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].historique, 5000);

    ASSERT_TRUE(VERIFCUM_RegulariseSalarie(salarie) && salarie.write());
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, 5000);
    EXPECT_EQ(totalsOf("0001", Cumul::ReposAcquis).Annee, 42);
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
}

} // namespace
} // namespace ravo::test
