// The weeks of one employee: those of his model planning, and the ones that are his own.
#include "features/time/parameters/table_fields.h"
#include "features/time/planning/working_time.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planning_and_contract.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "features/time/parameters/tables.h"
#include "features/time/parameters/time_fields.h"
#include "features/time/parameters/year_weeks.h"
#include "features/time/planning/shown_employee.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/refusals.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Ecran { Planning = 1021, ChoixDuPlanning };
constexpr int groupeTextes = 210;

class PlanningSalarie : public ContexteStandard {
public:
    explicit PlanningSalarie(const DemandeSalarie& demande) : montre_(*this, demande)
    {
        bindTexts(*this, groupeTextes, [this](int numero) {
            const QString code = montre_.fiche->FP_GHR_CodePAM;
            if (code.trimmed().isEmpty())
                return numero == 1 ? programText(u"TPSAUC") : QString();
            return numero == 1 ? code : intituleTableTemps(TableTemps::Plannings, code);
        });
        montre_.change = [this] { semaines_.load(planning()); };
        montre_.peutQuitter = [this] {
            return montre_.consultation || !semaines_.modifiees() ||
                   askBeforeLosing([this] { return save(); });
        };
        semaines_.load(planning());
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            save();
            return ScreenAnswer::Redisplay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        ecran().FixeEnConsultation(montre_.consultation);
    }

private:
    PlanningAnnuel planning() const
    {
        const QString code = montre_.fiche->FP_GHR_CodePAM;
        const auto modele = readTableTemps(TableTemps::Plannings, code);
        return {TypeCalendrier::PlanningSalarie, modele ? modele->GT_ModeleHebdoDefaut : 0,
                modele ? code : QString(), montre_.salarie->SA_No_Salarie};
    }

    bool save()
    {
        const bool saved =
            montre_.travaille([this](ContexteEvaluation&) { return semaines_.save(planning()); });
        if (saved) {
            semaines_.enregistrees();
            if (hasJoursGeneres(montre_.salarie->SA_No_Salarie))
                MAIN_AfficheBoite(Boite::Information, programText(u"SALPLA"));
        }
        return saved;
    }

    SalarieMontre montre_;
    SemainesDeLAnnee semaines_{*this};
};

// The weeks whose overtime is counted together with that of this day.
Periode semainesEnsemble(ContexteEvaluation& contexte, DayNumber jour)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const bool areMany = periodiciteDe(groupe.heuresSup).periodicite == Periodicite::Semaine &&
                         !estParSemaine(fiche, groupe, jour);
    return areMany ? periodeReglee(fiche, groupe, jour).jours
                   : Periode{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
}

// A planning that starts within a week joins its days to those of the last one, whose hours
// together may be overtime that he never works. As many as either has in its own weeks are paid.
QString semaineDesDeuxPlannings(ContexteEvaluation& contexte, DayNumber depuis)
{
    const Periode semaines = semainesEnsemble(contexte, depuis);
    const double legales = 35. * (daysBetween(semaines.debut, semaines.fin) + 1) / DaysInAWeek;
    const DayNumber dimanche = DonneDimancheDeLaSemaine(depuis);
    const HeuresPrevues prevues(contexte, semaines);
    double heures = 0, duNouveau = 0, deLAncien = 0;
    for (const DayNumber jour : joursDe(semaines)) {
        // Later weeks may have hours of their own.
        const double nouvelles =
            prevues.selonLePlanDu(isBefore(dimanche, jour) ? jour : depuis, jour);
        duNouveau += nouvelles;
        deLAncien += prevues.selonLePlanDu(addDays(depuis, -1), jour);
        heures += isBefore(jour, depuis) ? prevues.employe(jour) : nouvelles;
    }
    return heures <= std::max({legales, duNouveau, deLAncien})
               ? QString()
               : programText(u"SALDEU").arg(FormateDate(semaines.debut), FormateDate(semaines.fin),
                                            formatAmount(heures));
}

} // namespace

void OuvrePlanningAnnuelSalarie(const DemandeSalarie& demande)
{
    OuvreEcran(Planning, std::make_shared<PlanningSalarie>(demande), {.workspace = true});
}

void changeLePlanningDesMarques(const DemandeSalarie& demande)
{
    const EnsembleMarques salaries = salariesDe(demande);
    QString code;
    QString noms = designationDe(salaries);
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    Day depuis = mois;
    const auto choix = std::make_shared<ContexteStandard>();
    choix->bind("salaries", noms);
    choix->bind("depuis", depuis);
    // A day that is paid already is told too: its remark says how to settle it.
    choix->onValidate(depuis, [mois](FieldCall& call) {
        constexpr int aYear = 12;
        const auto jour = DayNumber(call.value.integer());
        return jour >= AjouteMois(mois, -aYear)
                   ? Answer::Yes
                   : refuseAvec(call, programText(jour == 0 ? u"TPSDAT" : u"TPSANC"));
    });
    choix->bind("planning", code);
    bindTexts(*choix, groupeTextes,
              [&](int) { return intituleTableTemps(TableTemps::Plannings, code); });
    choix->onValidate(code, [](FieldCall& call) {
        if (needsCheck(call))
            call.value.setText(codeOuIntitule(TableTemps::Plannings, call.value.text()));
        const Answer answer = saisieTableTemps(call, TableTemps::Plannings);
        return accepts(answer) && call.changed() ? Answer::YesRedisplay : answer;
    });
    choix->FIN_STD_DeclareCommande(Commande::Valider, [&code] {
        if (!code.trimmed().isEmpty())
            return ScreenAnswer::Close;
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSPLM"));
        return ScreenAnswer::FirstField;
    });
    if (OuvreEcran(ChoixDuPlanning, choix, {.alwaysModal = true}) != Commande::Valider)
        return;

    const ShortString<4> planning = code;
    handleMarques(salaries, [&](ContexteEvaluation& contexte) {
        F_RENSSAL& fiche = *contexte.fiche;
        // The day that is proposed says nothing new of who follows it already.
        if (fiche.FP_GHR_CodePAM == planning)
            return depuis == mois || dateSonPlanning(fiche, depuis);
        const bool kept = gardeSesSemainesAvant(fiche, depuis, planning);
        fiche.FP_GHR_CodePAM = planning;
        QStringList remarques = gardeDeSonAncienPlanning(fiche, depuis);
        if (const auto donne = readTableTemps(TableTemps::Plannings, code))
            remarques << autresHeuresQueSonContrat(contexte, *donne)
                      << semaineDesDeuxPlannings(contexte, std::max<DayNumber>(depuis, mois));
        remarques.removeAll(QString());
        for (const QString& remarque : remarques)
            contexte.report(remarque);
        return kept;
    });
    // The next ones to be marked get another planning, and these keep theirs.
    demande.marques->clear();
}

} // namespace ravo
