// What somebody is paid when he leaves, and what he owes. Each life gives the gross pay that the
// labour code asks for, worked out here from it, whenever his departure is noted: a month before,
// in its month, or once that is closed.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/schedule.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/calendar.h"
#include "support/payroll/month_fixture.h"

#include <QRegularExpression>
#include <cmath>

namespace ravo::test {
namespace {

constexpr int mensuelle = 300, variable = 305, exceptionnelle = 310, preavis = 530;
constexpr int heuresSup25 = 90;
constexpr int remboursement = 8600, instalment = 100;

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

// Everybody is hired on 1 January, and paid to the end of June if he comes back.
struct Vie {
    DayNumber date = day(30, 4);
    double salaire = 2600;
    double commissions = 0; // of each month
    double prime = 0;       // of each month, in proportion to the last one
    double heures = 0;      // of overtime, in April
    double pris = 0;        // days of leave, in February
    double preavis = 0;     // paid, and not worked
    double pret = 0;        // repaid by 100 a month from February on; his last payslip settles it
    double apres = 0;       // a bonus of the month after
    double heuresApres = 0; // overtime that is counted then
    bool finDeContrat = false; // its indemnity is due
    bool gardeSesConges = false;
    DayNumber retour = 0;
};
struct Depart {
    const char* matricule;
    const char* contrat;
    const char* motif;
    Vie vie = {};
};

const std::vector<Depart>& departs()
{
    static const std::vector<Depart> all{
        {"DEM", "CDI", "DEM"},
        {"DEMJOUR", "CDI", "DEM", {.date = day(10, 4)}},
        {"DEMPRIME", "CDI", "DEM", {.date = day(10, 4), .prime = 300}},
        {"DEMCONGE", "CDI", "DEM", {.pris = 6}},
        {"DEMPRET", "CDI", "DEM", {.pret = 1000}},
        {"DEMHEURE", "CDI", "DEM", {.heures = 8}},
        {"DEMHSUP", "CDI", "DEM", {.heuresApres = 8}},
        {"DEMTOUT",
         "CDI",
         "DEM",
         {.commissions = 400,
          .prime = 100,
          .heures = 8,
          .pris = 6,
          .pret = 700,
          .apres = 500,
          .heuresApres = 4}},
        {"LICPREAV", "CDI", "LIC", {.salaire = 2500, .preavis = 5000}},
        {"LICVARIA", "CDI", "LIC", {.salaire = 2000, .commissions = 900}},
        {"RUP", "CDI", "RUP"},
        {"RET", "CDI", "RET"},
        {"FAUTE", "CDI", "FAU"},
        {"CDD", "CDD", "FIN", {.salaire = 2000, .finDeContrat = true}},
        {"CDDPRIME", "CDD", "FIN", {.salaire = 2000, .apres = 500, .finDeContrat = true}},
        {"CDDTOUT",
         "CDD",
         "FIN",
         {.salaire = 2000,
          .prime = 100,
          .heures = 8,
          .pret = 500,
          .heuresApres = 4,
          .finDeContrat = true}},
        {"CDDDEM", "CDD", "DEM", {.salaire = 2000}},
        {"ETUDIANT", "VACANCES", "FIN", {.salaire = 2000}},
        {"EXTRA", "USAGE", "FIN", {.salaire = 2000}},
        {"TRANSFER", "CDI", "TRA", {.salaire = 2000, .gardeSesConges = true}},
        // Their next contract goes on from the former one, or starts anew.
        {"SUITE", "CDD", "POU", {.salaire = 2000, .gardeSesConges = true, .retour = day(1, 5)}},
        {"REVIENT", "CDI", "DEM", {.retour = day(15, 6)}},
        {"REVCDD", "CDD", "FIN", {.salaire = 2000, .finDeContrat = true, .retour = day(15, 6)}},
    };
    return all;
}

double cents(double amount)
{
    return std::round(amount * 100) / 100;
}

// The part of a month up to that day, or from it on, by its days from Monday to Friday.
double partDuMois(DayNumber depuis, DayNumber jusque)
{
    double ouvres = 0, duMois = 0;
    for (DayNumber jour = DonneDebutDeMois(depuis); jour <= DonneFinDeMois(depuis); ++jour) {
        const int rang = JourDeLaSemaine(jour);
        const bool works = rang != Samedi && rang != Dimanche;
        duMois += works;
        ouvres += works && jour >= depuis && jour <= jusque;
    }
    return ouvres / duMois;
}

// Articles L3121-36, L3141-3, 7, 24 and 28, L1234-5, L1242-16 and L1243-8 of the labour code.
double brutDu(const Vie& d)
{
    constexpr int joursOuvrables = 26;
    constexpr double heuresDuMois = 151.67, majoration = 1.25;
    const CalendarDate fin = DateDepuisJour(d.date);
    const double mois = fin.mois - 1 + partDuMois(DonneDebutDeMois(d.date), d.date);
    // Leave taken ahead is worth the tenth of what has earned it so far.
    const double mensuel = d.salaire + d.prime;
    const double jourMaintenu = mensuel / joursOuvrables;
    const double avance =
        d.pris * std::max(0., (mensuel + d.commissions) / 10 / 2.5 - jourMaintenu);
    const double heures = (d.heures + d.heuresApres) * majoration * cents(d.salaire / heuresDuMois);
    const double paie =
        cents(mensuel * mois) + cents(avance) + d.commissions * fin.mois + cents(heures);
    const double prime = d.finDeContrat ? cents((paie + d.apres) / 10) : 0;
    double total = paie + d.preavis + d.apres + prime;
    for (DayNumber mois = d.retour; mois != 0 && mois <= day(30, 6);
         mois = DonneFinDeMois(mois) + 1)
        total += cents(d.salaire * partDuMois(mois, DonneFinDeMois(mois)));
    if (d.gardeSesConges)
        return total;
    const int joursDuMois = DateDepuisJour(DonneFinDeMois(d.date)).jour;
    const double acquis = std::ceil(2.5 * (fin.mois - 1 + double(fin.jour) / joursDuMois) - 0.001);
    const double deCDD = d.finDeContrat ? d.apres : 0;
    const double jourAuDixieme = (paie + deCDD + prime) / 10 / acquis;
    return total + (acquis - d.pris) * std::max(jourMaintenu, jourAuDixieme) + d.preavis / 10;
}

class Departures : public MonthTest {
protected:
    void edit(const QString& matricule, const std::function<void(SaisieSalarie&)>& change)
    {
        select(matricule);
        SaisieSalarie saisie(owner());
        ASSERT_TRUE(saisie.load());
        change(saisie);
        EXPECT_TRUE(saisie.check().empty());
        ASSERT_FALSE(saisie.prepare());
        ASSERT_TRUE(saisie.write());
        saisie.finish();
        select(matricule);
    }

    void leaves(const Depart& depart)
    {
        edit(depart.matricule, [&](SaisieSalarie& saisie) {
            saisie.changeDepart(depart.vie.date);
            carryDateDeDepart(saisie.fiche);
            saisie.fiche.FP_Societe_.MotifDepart =
                codeDeTableComplet(TypeTable::MotifDepart, depart.motif);
        });
    }

    void comesBack(const Depart& depart)
    {
        edit(depart.matricule, [&](SaisieSalarie& saisie) {
            saisie.changeEmbauche(depart.vie.retour);
            if (depart.vie.gardeSesConges)
                saisie.fiche.FP_Contrat_.Nature =
                    codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        });
    }

    void furtherPayslip(const QString& matricule, bool open)
    {
        edit(matricule, [=](SaisieSalarie& saisie) {
            saisie.fiche.FP_EtatPaieComplementaire =
                open ? EtatComplementaire::EnCours : EtatComplementaire::Aucun;
        });
    }

    void types(const QString& matricule, int rubrique, double montant)
    {
        if (montant == 0)
            return;
        select(matricule);
        enter(rubrique, Element::MontantSalarial, montant);
        save();
    }
    void typesCumul(const QString& matricule, int cumul, double nombre)
    {
        if (nombre == 0)
            return;
        select(matricule);
        enterCumul(cumul, nombre);
        save();
    }

    void lends(const Depart& depart)
    {
        F_PRET pret;
        pret.SA_Matricule = depart.matricule;
        pret.PR_MontantPret = depart.vie.pret;
        pret.PR_NbreEcheance = int(depart.vie.pret / instalment);
        pret.PR_MontantEcheance = instalment;
        pret.PR_DatePremierEcheance = day(28, 2);
        pret.RU_RubriqueRembourse = remboursement;
        ASSERT_TRUE(createPret(pret));
        DemandeDecision demande{.decision = DecisionPret::Deblocage};
        demande.effet = day(28, 2);
        EXPECT_TRUE(decidePrets({pret.PR_NoPret}, demande).isEmpty());
        prets_[depart.matricule] = pret.PR_NoPret;
    }

    // What all his payslips have paid, those of January to June.
    double brut(const QString& matricule)
    {
        const TValeursPeriodes totaux = totalsOf(matricule, Cumul::Brut);
        return totaux.Annee + totaux.Mois;
    }

    double owedBy(const Depart& depart)
    {
        const auto prets = openFile<F_PRET>();
        PrepareClePretNumero(*prets, prets_.at(depart.matricule));
        EXPECT_TRUE(found(SCHERCHER(prets, 1)));
        return situationDuPret(*prets, echeancesDe(openFile<F_AMORTIS>(), prets->PR_NoPret)).due;
    }

    void expectRepaid(const Depart& depart)
    {
        EXPECT_EQ(owedBy(depart), 0);
        select(depart.matricule);
        EXPECT_DOUBLE_EQ(line(remboursement).totaux(Element::MontantSalarial)->annee,
                         depart.vie.pret);
    }

    // `noteEn` is the month in which the user learns of the departures of April.
    void play(int noteEn)
    {
        constexpr int avril = 4, fin = 7;
        const bool late = noteEn > avril;
        const std::vector<Depart>& theirs = departs();
        for (const Depart& depart : theirs) {
            hirePaid(depart.matricule, depart.vie.salaire);
            fiche().FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, depart.contrat);
            fiche().FP_Contrat_.DateDebutt = day(1, 1);
            save();
            types(depart.matricule, mensuelle, depart.vie.prime);
            if (depart.vie.pret != 0)
                lends(depart);
        }
        for (int mois = 1; mois < fin; ++mois) {
            for (const Depart& depart : theirs) {
                const QString matricule = depart.matricule;
                const bool keepsOn = depart.vie.gardeSesConges && depart.vie.retour != 0;
                select(matricule);
                if (mois <= avril)
                    types(matricule, variable, depart.vie.commissions);
                if (mois == 2)
                    typesCumul(matricule, Cumul::CongesPris, depart.vie.pris);
                if (mois == avril) {
                    typesCumul(matricule, heuresSup25, depart.vie.heures);
                    types(matricule, mensuelle,
                          depart.vie.prime *
                              partDuMois(DonneDebutDeMois(depart.vie.date), depart.vie.date));
                }
                if (mois == noteEn)
                    leaves(depart);
                const int dernier = std::max(noteEn, avril);
                if (mois == dernier) {
                    types(matricule, preavis, depart.vie.preavis);
                    // January has no instalment.
                    types(matricule, remboursement,
                          depart.vie.pret != 0 ? depart.vie.pret - instalment * (dernier - 2) : 0);
                }
                const bool paidLater = depart.vie.apres != 0 || depart.vie.heuresApres != 0;
                if (!keepsOn && ((mois == noteEn && late) || (mois == 5 && paidLater)))
                    furtherPayslip(matricule, true);
                if (mois == 5) {
                    types(matricule, exceptionnelle, depart.vie.apres);
                    typesCumul(matricule, heuresSup25, depart.vie.heuresApres);
                    if (depart.vie.prime != 0) { // or the further payslip would have it too
                        select(matricule);
                        enter(mensuelle, Element::MontantSalarial, 0);
                        save();
                    }
                }
                if (mois == 6 && fiche().FP_Societe_.DateDepart != 0)
                    furtherPayslip(matricule, false);
                if (depart.vie.retour != 0 && mois == DateDepuisJour(depart.vie.retour).mois)
                    comesBack(depart);
            }
            runMonths(1);
        }
        for (const Depart& depart : theirs) {
            SCOPED_TRACE(depart.matricule);
            // The price of a day is rounded, and shown on the payslip.
            EXPECT_NEAR(brut(depart.matricule), brutDu(depart.vie), 0.06);
            if (depart.vie.pret != 0)
                expectRepaid(depart);
            // Those of a whole year of reference, and of June.
            if (depart.vie.gardeSesConges && depart.vie.retour != 0) {
                select(depart.matricule);
                const auto& conges = fiche().FP_Conges_;
                EXPECT_DOUBLE_EQ(conges.ResteAPrendre + conges.AcquisEnCours, 13 + 2.5);
            }
        }
    }

private:
    std::map<QString, int> prets_;
};

TEST_F(Departures, NotedAMonthBefore)
{
    play(3);
}

TEST_F(Departures, NotedInTheirMonth)
{
    play(4);
}

TEST_F(Departures, NotedOnceTheirMonthIsClosed)
{
    play(5);
}

TEST_F(Departures, EachOfTheirPayslipsRepaysWhatTheLawAllowsOfALoan)
{
    constexpr double first = 251.42;
    const Depart her{"PRET", "CDI", "DEM", {.date = day(16, 2), .pret = 600}};
    hirePaid(her.matricule, 2233);
    lends(her);
    runMonths(1);
    leaves(her);
    types(her.matricule, remboursement, first);
    runMonths(1);
    furtherPayslip(her.matricule, true);
    types(her.matricule, variable, 420);
    const auto asked = QRegularExpression("permet de retenir ([0-9,]+)").match(remarksOfAll());
    ASSERT_TRUE(asked.hasMatch());
    const double allowed = asked.captured(1).replace(',', '.').toDouble();
    types(her.matricule, remboursement, allowed);
    EXPECT_FALSE(remarksOfAll().contains("permet de retenir"));
    runMonths(1);
    EXPECT_DOUBLE_EQ(owedBy(her), cents(600 - first - allowed));
}

} // namespace
} // namespace ravo::test
