// The planning of the employees, generated from their weekly models.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/time_generation.h"
#include "features/month/time/planning_weeks.h"
#include "features/month/time/time_batch_screen.h"
#include "features/month/time/time_batches.h"
#include "features/time/parameters/time_fields.h"

namespace ravo {

namespace {

constexpr int ecranPlanning = 1020;
constexpr int droitPlanning = 36100;
constexpr int messageSansNature = 381;
constexpr int libelleFin = 559;
enum Champ { Date = 48, Semaine = 52 };

class EcranPlanning : public EcranDeTemps {
public:
    EcranPlanning() : EcranDeTemps(Population::Tous, libelleFin)
    {
        showRange();
        bind("debut", debut_);
        bind("fin", fin_);
        bind("semaineDebut", semaineDebut_.numero);
        bind("anneeDebut", semaineDebut_.annee);
        bind("semaineFin", semaineFin_.numero);
        bind("anneeFin", semaineFin_.annee);
        bind("heures", heures_);
        bind("depuisEnregistrement", depuisEnregistrement_);
        askBefore(messageSansNature, [] { return parametresTemps().NatureHTrav.isBlank(); });
        onField(Date, {.display = showsDate,
                       .validate = [this](FieldCall& call) { return takeDay(call); }});
        onField(Semaine, {.display = showsDate,
                          .validate = [this](FieldCall& call) { return takeWeek(call); }});
    }

private:
    Answer takeDay(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const auto jour = DayNumber(call.value.integer());
        const bool first = call.field.donnee == ValueRef(debut_);
        if (jour == 0 || !(first ? range_.setDebut(jour) : range_.setFin(jour)))
            return refuseAvec(call, programText(jour == 0 ? u"TPSDAT"
                                                : first   ? u"TPSTOT"
                                                          : u"TPSFIN"));
        showRange();
        call.value.setNumber(first ? debut_ : fin_);
        return Answer::YesRedisplay;
    }

    Answer takeWeek(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const ValueRef& edited = call.field.donnee;
        const bool isYear =
            edited == ValueRef(semaineDebut_.annee) || edited == ValueRef(semaineFin_.annee);
        const bool first =
            edited == ValueRef(semaineDebut_.annee) || edited == ValueRef(semaineDebut_.numero);
        SemaineDePlanning semaine = first ? semaineDebut_ : semaineFin_;
        (isYear ? semaine.annee : semaine.numero) = int(call.value.integer());
        if (first)
            range_.setDebut(semaine);
        else
            range_.setFin(semaine);
        showRange();
        const SemaineDePlanning& shown = first ? semaineDebut_ : semaineFin_;
        call.value.setNumber(isYear ? shown.annee : shown.numero);
        return Answer::YesRedisplay;
    }

    void showRange()
    {
        debut_ = range_.jours().debut;
        fin_ = range_.jours().fin;
        semaineDebut_ = range_.debut();
        semaineFin_ = range_.fin();
    }

    static IntervalleDePlanning month()
    {
        return {parametresPaie().PP_AnneeEnCours, SocieteCourante->DonnePAI().DonneMoisDePaie()};
    }

    void prendsLeMois() override { range_ = month(); }

    QString periodeTraitee() const override { return surLaPeriode(range_.jours()); }

    bool travaille(ContexteEvaluation& contexte) override
    {
        GHR_GenereEtValoriseTemps(contexte, {.periode = range_.jours(),
                                             .automatique = true,
                                             .depuisDernierEnregistrement = !depuisEnregistrement_,
                                             .valoriserTemps = heures_});
        const auto planning = contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
        const auto& presence = contexte.fiche->FP_Societe_;
        const bool isAway =
            contexte.fiche->FP_Etab_.MiseEnSommeil || presence.DateDEmbauche > range_.jours().fin ||
            (presence.DateDepart != 0 && presence.DateDepart < range_.jours().debut);
        if (!isAway &&
            evenementsFinissant(planning, contexte.salarie->SA_No_Salarie, range_.jours()).empty())
            contexte.report(programText(u"TPSPLV"));
        return true;
    }

    IntervalleDePlanning range_ = month();
    Day debut_;
    Day fin_;
    SemaineDePlanning semaineDebut_;
    SemaineDePlanning semaineFin_;
    bool heures_ = true;
    bool depuisEnregistrement_ = false; // whatever the first day
};

} // namespace

void GHR_LancePlanning()
{
    LanceEcranEdition<EcranPlanning>(ecranPlanning, droitPlanning);
}

} // namespace ravo
