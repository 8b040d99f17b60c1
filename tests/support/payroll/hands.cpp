#include "support/payroll/hands.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/clocked_nights.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace ravo::test {

void lookAtEmployee(const QString& matricule, const std::function<void(SaisieSalarie&)>& look)
{
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    SaisieSalarie saisie(owner);
    ASSERT_TRUE(saisie.load());
    look(saisie);
}

void editEmployee(const QString& matricule, const std::function<void(SaisieSalarie&)>& change,
                  DayNumber from)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    SaisieSalarie saisie(owner);
    ASSERT_TRUE(saisie.load());
    change(saisie);
    ASSERT_TRUE(saisie.check().empty());
    ASSERT_FALSE(saisie.prepare());
    if (from != 0) {
        ASSERT_TRUE(saisie.situation());
        saisie.situation()->setDateEffet(addDays(from, -1));
    }
    ASSERT_TRUE(saisie.write(salaries.recordNumber()));
    saisie.finish();
}

void enterPayslip(const QString& matricule, const std::function<void(BulletinEnSaisie&)>& change)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    BulletinEnSaisie bulletin;
    ASSERT_TRUE(bulletin.load(salaries.recordNumber()));
    change(bulletin);
    ASSERT_TRUE(bulletin.save());
}

void createWeekPlanning(int numero, const std::array<THorairesJour, 7>& depuisLundi,
                        bool surLesFeries, const QString& libelle)
{
    F_PARFOR_GHR_PSEM modele;
    PARFOR_PrepareCleGHRPSEM(modele, numero);
    auto& semaine = modele.GS_.P_;
    semaine.Libelle = libelle;
    semaine.Jour_Ferie = semaine.Jour_Ferme = !surLesFeries;
    for (int rang = 0; rang < int(depuisLundi.size()); ++rang) {
        if (depuisLundi[rang] == THorairesJour())
            continue;
        const int jour = (rang + Lundi) % int(depuisLundi.size());
        semaine.JoursH_[jour] = depuisLundi[rang];
        semaine.Jours_[jour] = heuresDesHoraires(depuisLundi[rang]);
    }
    chomeSelonSesHeures(modele);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    *modeles = modele;
    ASSERT_TRUE(written(SCREER(modeles)) && accordePlanningDuModele(modele, true));
}

void constantIs(const char* code, double value)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    DetailConstante detail = readDetail(*constantes);
    changeValeurDuMois(*constantes, detail, Operand::ofValue(value));
    constantes->CT_DateModification = DonneDateDuJour();
    ASSERT_TRUE(written(SMODIFIER(constantes)) && writeDetail(*constantes, detail));
}

void forgetDatesOfRates()
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, "FIN_EMPLOI", 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    constantes->CT_TypeCst = ConstanteValeur;
    constantes->CT_Constante1 = Operand::ofValue(20991231);
    ASSERT_TRUE(written(SMODIFIER(constantes)));
}

void onTime(const QString& matricule, const TravailDeTemps& work)
{
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    LotDeTemps lot(owner);
    EXPECT_EQ(lot.process(work), IssueTemps::Fait) << lot.anomalies().join(' ').toStdString();
    lot.commit();
}

void isAbsent(const QString& matricule, const char* nature, Periode jours,
              std::optional<double> nombre, bool demiJournee)
{
    onTime(matricule, [=](ContexteEvaluation& contexte) {
        F_GHRSAL evenement;
        evenement.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
        giveNatureTo(evenement, *contexte.donnees->nature(nature));
        evenement.EV_PeriodeDebut = jours.debut;
        evenement.EV_PeriodeFin = evenement.EV_DateValidite = jours.fin;
        evenement.EV_Matin = demiJournee;
        if (nombre)
            evenement.CT_Nombre = Operand::ofValue(*nombre, Operand::Entered);
        else
            prendLesHeuresDeSesDates(contexte, evenement);
        return createEvenementSaisi(contexte, evenement, false);
    });
}

bool bringsClock(ContexteEvaluation& contexte, const std::vector<ClockedLine>& lines, bool isOnCall)
{
    std::vector<F_GHRSAL> all;
    for (const auto& [day, start, end] : lines) {
        F_GHRSAL& hours = all.emplace_back();
        giveNatureTo(hours, *contexte.donnees->nature(ShortString<4>("1000")));
        hours.EV_PeriodeDebut = hours.EV_PeriodeFin = hours.EV_DateValidite = day;
        hours.EV_HeureDebut = Int16(start);
        hours.EV_HeureFin = Int16(end);
        hours.CT_Nombre = Operand::ofValue(DureeEnHeures(start, end), Operand::Entered);
    }
    rattacheLesFinsDeNuit(contexte, all);
    if (isOnCall)
        reconnaitLesInterventions(contexte, all);
    std::map<DayNumber, std::vector<F_GHRSAL>> days;
    for (const F_GHRSAL& hours : all)
        days[hours.EV_PeriodeDebut].push_back(hours);
    std::vector<F_GHRSAL> entered;
    return std::ranges::all_of(days,
                               [&](const auto& day) {
                                   return enregistreLaJournee(
                                       contexte, day.second,
                                       interventionsGardees(contexte, day.second), entered);
                               }) &&
           finishSaisie(contexte, entered);
}

F_RUB itemOf(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    EXPECT_TRUE(found(SCHERCHER(rubriques, 2)));
    return *rubriques;
}

Geste clocked(const std::vector<ClockedLine>& lines, bool isOnCall)
{
    return [=](const QString& matricule) {
        onTime(matricule, [&](ContexteEvaluation& contexte) {
            return bringsClock(contexte, lines, isOnCall);
        });
    };
}

Geste hired(DayNumber date, std::optional<double> impot, double salaire)
{
    return [=](const QString& matricule) {
        FileOwner owner;
        EXPECT_TRUE(embaucheSalarie(owner.files(), {.matricule = matricule,
                                                    .nom = "VIE",
                                                    .salaire = salaire,
                                                    .date = date,
                                                    .impot = impot}));
    };
}

Geste edited(const std::function<void(SaisieSalarie&)>& change, DayNumber from)
{
    return [=](const QString& matricule) { editEmployee(matricule, change, from); };
}

Geste hireDateIs(DayNumber date)
{
    return edited([=](SaisieSalarie& saisie) { saisie.changeEmbauche(date); });
}

// 0 takes it back.
Geste leavesOn(DayNumber date, const char* motif)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeDepart(date);
        if (date != 0 && !departReporte(saisie.fiche))
            carryDateDeDepart(saisie.fiche);
        saisie.fiche.FP_Societe_.MotifDepart = date == 0 ? "" : motif;
    });
}

Geste furtherPayslip(bool open)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_EtatPaieComplementaire =
            open ? etatComplementairePour(saisie.fiche) : EtatComplementaire::Aucun;
    });
}

Geste salaryIs(double salaire)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
    });
}

Geste hoursAre(double horaire, double salaire)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(horaire, Operand::Entered);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
        saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase); // as his record does
    });
}

Geste fixedTermUntil(DayNumber fin)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
        saisie.fiche.FP_Contrat_.DateFint = fin;
    });
}

Geste typed(int item, Element element, double value)
{
    return [=](const QString& matricule) {
        enterPayslip(matricule, [=](BulletinEnSaisie& bulletin) {
            const F_RUB rubrique = itemOf(item);
            EXPECT_TRUE(bulletin.addRubrique(rubrique));
            bulletin.enter(rubrique, element, Operand::ofValue(value, Operand::Entered));
        });
    };
}

// Among the variables of the month.
Geste typed(int cumul, double value)
{
    return [=](const QString& matricule) {
        enterPayslip(matricule, [=](BulletinEnSaisie& bulletin) {
            EXPECT_TRUE(bulletin.enterOneCumul(cumul, Operand::ofValue(value, Operand::Entered)));
        });
    };
}

// Gives his payslip that period.
Geste periodIs(Periode periode)
{
    return [=](const QString& matricule) {
        enterPayslip(matricule, [=](BulletinEnSaisie& bulletin) {
            bulletin.entete.debut = periode.debut;
            bulletin.entete.fin = bulletin.entete.dateDePaie = periode.fin;
        });
    };
}

void closesAloneOn(const QString& matricule, DayNumber date)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    BulletinEnSaisie bulletin;
    ASSERT_TRUE(bulletin.load(salaries.recordNumber()) && bulletin.compute());
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    Transaction printing;
    ASSERT_TRUE(markBulletinEdite(owner.files()) && printing.commit());
    ClotureParLot cloture(owner, {.mode = ModeCloture::Individuelle, .date = date});
    const IssueCloture issue = cloture.BCLO_G_ClotureSalarie();
    EXPECT_TRUE(issue == IssueCloture::Cloture || issue == IssueCloture::Complete);
    EXPECT_TRUE(cloture.commit());
}

} // namespace ravo::test
