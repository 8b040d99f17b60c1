// What somebody is paid when he leaves. Each life gives the gross pay that the labour code asks
// for, worked out here by hand, whenever his departure is noted: a month before, in its month, or
// once that is closed.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/employee_edit.h"
#include "core/runtime/calendar.h"
#include "support/payroll/month_fixture.h"

#include <cmath>

namespace ravo::test {
namespace {

constexpr int variable = 305, exceptionnelle = 310, preavis = 530;

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

// Everybody is hired on 1 January.
struct Depart {
    const char* matricule;
    const char* contrat;
    const char* motif;
    DayNumber date;
    double salaire = 2600;
    double commissions = 0;    // of each month
    double pris = 0;           // days of leave, in February
    double preavis = 0;        // paid, and not worked
    double apres = 0;          // a bonus of the month after
    bool finDeContrat = false; // its indemnity is due
    bool gardeSesConges = false;
};

const std::vector<Depart>& departs()
{
    static const std::vector<Depart> all{
        {"DEM", "CDI", "DEM", day(30, 4)},
        {"DEMJOUR", "CDI", "DEM", day(10, 4)},
        {"DEMCONGE", "CDI", "DEM", day(30, 4), 2600, 0, 6},
        {"LICPREAV", "CDI", "LIC", day(30, 4), 2500, 0, 0, 5000},
        {"LICVARIA", "CDI", "LIC", day(30, 4), 2000, 900},
        {"RUP", "CDI", "RUP", day(30, 4)},
        {"RET", "CDI", "RET", day(30, 4)},
        {"FAUTE", "CDI", "FAU", day(30, 4)},
        {"CDD", "CDD", "FIN", day(30, 4), 2000, 0, 0, 0, 0, true},
        {"CDDPRIME", "CDD", "FIN", day(30, 4), 2000, 0, 0, 0, 500, true},
        {"CDDDEM", "CDD", "DEM", day(30, 4), 2000},
        {"ETUDIANT", "VACANCES", "FIN", day(30, 4), 2000},
        {"EXTRA", "USAGE", "FIN", day(30, 4), 2000},
        {"SUITE", "CDD", "POU", day(30, 4), 2000, 0, 0, 0, 0, false, true},
        {"TRANSFER", "CDI", "TRA", day(30, 4), 2000, 0, 0, 0, 0, false, true},
    };
    return all;
}

double cents(double amount)
{
    return std::round(amount * 100) / 100;
}

// Articles L3141-3, 7, 24 and 28, L1234-5 and L1243-8 of the labour code.
double brutDu(const Depart& d)
{
    constexpr int joursOuvrables = 26;
    const CalendarDate fin = DateDepuisJour(d.date);
    const int joursDuMois = DateDepuisJour(DonneFinDeMois(d.date)).jour;
    int ouvres = 0, ouvresDuMois = 0;
    for (int jour = 1; jour <= joursDuMois; ++jour) {
        const int rang = JourDeLaSemaine(day(jour, fin.mois));
        const bool works = rang != Samedi && rang != Dimanche;
        ouvresDuMois += works;
        ouvres += works && jour <= fin.jour;
    }
    const double mois = fin.mois - 1 + double(ouvres) / ouvresDuMois;
    // Leave taken ahead is worth the tenth of what has earned it so far.
    const double jourMaintenu = d.salaire / joursOuvrables;
    const double avance = d.pris * (d.salaire / 10 / 2.5 - jourMaintenu);
    const double paie = cents(d.salaire * mois) + cents(avance) + d.commissions * fin.mois;
    const double prime = d.finDeContrat ? cents((paie + d.apres) / 10) : 0;
    const double total = paie + d.preavis + d.apres + prime;
    if (d.gardeSesConges)
        return total;
    const double acquis = std::ceil(2.5 * (fin.mois - 1 + double(fin.jour) / joursDuMois) - 0.001);
    const double jourAuDixieme = (paie + prime) / 10 / acquis;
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
            saisie.changeDepart(depart.date);
            carryDateDeDepart(saisie.fiche);
            saisie.fiche.FP_Societe_.MotifDepart =
                codeDeTableComplet(TypeTable::MotifDepart, depart.motif);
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

    // What all his payslips have paid, those of January to June.
    double brut(const QString& matricule)
    {
        const TValeursPeriodes totaux = totalsOf(matricule, Cumul::Brut);
        return totaux.Annee + totaux.Mois;
    }

    // `noteEn` is the month in which the user learns of the departures of April.
    void play(int noteEn)
    {
        for (const Depart& depart : departs()) {
            hirePaid(depart.matricule, depart.salaire);
            fiche().FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, depart.contrat);
            fiche().FP_Contrat_.DateDebutt = day(1, 1);
            save();
        }
        constexpr int avril = 4, fin = 7;
        for (int mois = 1; mois < fin; ++mois) {
            for (const Depart& depart : departs()) {
                const bool late = noteEn > avril;
                // His last days were paid whole: only who takes them back knows what is due.
                if (late && depart.date != DonneFinDeMois(depart.date))
                    continue;
                const QString matricule = depart.matricule;
                select(matricule);
                if (mois <= avril)
                    types(matricule, variable, depart.commissions);
                if (mois == 2 && depart.pris != 0) {
                    select(matricule);
                    enterCumul(Cumul::CongesPris, depart.pris);
                    save();
                }
                if (mois == noteEn)
                    leaves(depart);
                if (mois == std::max(noteEn, avril))
                    types(matricule, preavis, depart.preavis);
                const bool further = (mois == noteEn && late) || (mois == 5 && depart.apres != 0);
                if (further)
                    furtherPayslip(matricule, true);
                if (mois == 5)
                    types(matricule, exceptionnelle, depart.apres);
                if (mois == 6 && fiche().FP_Societe_.DateDepart != 0)
                    furtherPayslip(matricule, false);
            }
            runMonths(1);
        }
        for (const Depart& depart : departs()) {
            if (noteEn > avril && depart.date != DonneFinDeMois(depart.date))
                continue;
            // The price of a day is rounded, and shown on the payslip.
            EXPECT_NEAR(brut(depart.matricule), brutDu(depart), 0.06) << depart.matricule;
        }
    }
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

} // namespace
} // namespace ravo::test
