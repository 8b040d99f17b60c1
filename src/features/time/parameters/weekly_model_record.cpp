// The records of a weekly model and of a weighting table: two grids of days.
#include "features/time/parameters/group_record.h"

#include "core/payroll/events/day_table.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/planning_changes.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {

namespace {

constexpr int tableJours = 6017; // Monday to Sunday, the public holiday, the closed day
constexpr int groupeJour = 211;
constexpr int HoursInADay = 24;
enum Ecran { ModeleHebdomadaire = 589, Ponderation };
enum Fonction { CreerModele = 2505, CreerPonderation };

// The grids start on Monday, the records on Saturday.
int storedDay(int row)
{
    return row < DaysInAWeek ? (Lundi + row) % DaysInAWeek : row;
}

class FicheModele : public FicheDeGroupe<F_PARFOR_GHR_PSEM> {
public:
    explicit FicheModele(const OptionsFiche& options) : FicheDeGroupe(options, CreerModele)
    {
        bind("jour", jour_);
        bind("pauseCalculee", pauseCalculee_);
        bindGroup(groupeJour, [this](int numero) {
            THorairesJour& h = horaires();
            return std::array<ValueRef, 9>{
                h.Debut, h.DebutTrav,        h.DebutDej,     h.FinDej,      h.FinTrav,
                h.Fin,   heures().Amplitude, heures().Pause, heures().HTrav}[numero - 1];
        });
        bindGroup(groupeJour + 1, [this](int numero) {
            totaux_ = {};
            for (const THeuresJour& jour : semaine_.Jours_)
                totaux_ = {totaux_.Amplitude + jour.Amplitude, totaux_.Pause + jour.Pause,
                           totaux_.HTrav + jour.HTrav};
            return std::array<ValueRef, 3>{totaux_.Amplitude, totaux_.Pause,
                                           totaux_.HTrav}[numero - 1];
        });
        onValidate(Horaire, [this](FieldCall& call) {
            return call.changed() ? followTimes(call) : Answer::Yes;
        });
        onValidate(Duree, [this](FieldCall& call) { return typeHours(call); });
        // Midnight, which would show as a day without an end.
        onValidate(FinDuJour, [this](FieldCall& call) {
            if (call.changed() && call.value.integer() == 0 && horaires().Debut != 0)
                call.value.setNumber(MinutesInADay);
            return Answer::YesRedisplay;
        });
        FIN_STD_DeclareCommande(commandeRecopier, [this] { return copyToWeekdays(); });
        whileSaving([this] {
            autresHeures_ = !creating() && heuresDeLaSemaine() != heuresAvant_;
            return accordePlanningDuModele(fiche, creating());
        });
        afterClosing([this](const CommandCall& call) {
            if (call.outcome == Outcome::Done && std::exchange(autresHeures_, false))
                annoncePlanningsGeneres();
        });
    }

private:
    enum Champ { Horaire = 39, Duree = 42, FinDuJour = 43 };
    static constexpr int commandeRecopier = 200;

    THorairesJour& horaires() { return semaine_.JoursH_[storedDay(rows_.current())]; }
    THeuresJour& heures() { return semaine_.Jours_[storedDay(rows_.current())]; }

    std::array<double, DaysInAWeek> heuresDeLaSemaine() const { return heuresDesJours(fiche); }

    std::pair<int, int> chomes() const { return {semaine_.Jour_Ferie, semaine_.Jour_Ferme}; }

    bool complete() override { return confirmeLesMaxima() && confirmeLePasse(); }

    // An arrival without a departure counts until midnight.
    bool confirmeLesMaxima()
    {
        constexpr int parJour = 12, parSemaine = 48;
        const auto heures = heuresDeLaSemaine();
        const double jour = std::ranges::max(heures);
        const double semaine = std::accumulate(heures.begin(), heures.end(), 0.0);
        if ((jour <= parJour && semaine <= parSemaine) || (!creating() && heures == heuresAvant_))
            return true;
        return MAIN_AfficheBoite(Boite::Question, programText(u"TPSMAX").arg(formatAmount(semaine),
                                                                             formatAmount(jour))) ==
               Reponse::Oui;
    }

    // The weeks of the past follow the model too, and their absences may still be to pay.
    bool confirmeLePasse()
    {
        return creating() || heuresDeLaSemaine() == heuresAvant_ || !desMoisSontPayes() ||
               MAIN_AfficheBoite(Boite::Question, programText(u"TPSPAS")) == Reponse::Oui;
    }

    void newRecord() override
    {
        FicheDeGroupe::newRecord();
        if (!copying())
            semaine_.Jour_Ferie = semaine_.Jour_Ferme = 1;
    }

    // Days off are ticked beside the hours that are worked on them. A model of old keeps what it
    // has until it is changed.
    void beforeWrite() override
    {
        FicheDeGroupe::beforeWrite();
        if (creating() || heuresDeLaSemaine() != heuresAvant_ || chomes() != chomesAvant_)
            chomeSelonSesHeures(fiche);
    }

    void recordLoaded() override
    {
        FicheDeGroupe::recordLoaded();
        heuresAvant_ = heuresDeLaSemaine();
        chomesAvant_ = chomes();
        pauseCalculee_ = true;
        pausesSaisies_ = {};
        for (int jour = 0; jour < DaysInAWeek; ++jour)
            pauseCalculee_ &=
                heuresDesHoraires(semaine_.JoursH_[jour]).Pause == semaine_.Jours_[jour].Pause;
    }

    // Until they are typed, the day starts and ends with the work.
    Answer followTimes(const FieldCall& call)
    {
        THorairesJour& h = horaires();
        const auto follow = [&call](auto& duJour, auto& duTravail) {
            const bool followed =
                call.field.donnee == ValueRef(duTravail) && call.before.integer() == duJour;
            if (duJour == 0 || followed)
                duJour = duTravail;
        };
        follow(h.Debut, h.DebutTrav);
        follow(h.Fin, h.FinTrav);
        const THeuresJour calculees = heuresDesHoraires(h);
        const bool ofTheBreak =
            call.field.donnee == ValueRef(h.DebutDej) || call.field.donnee == ValueRef(h.FinDej);
        // A break that was typed stays until its times give a longer one.
        bool& typed = pausesSaisies_[storedDay(rows_.current())];
        if (typed && ofTheBreak && calculees.Pause >= heures().Pause)
            typed = false;
        const double pause =
            pauseCalculee_ && !typed ? calculees.Pause.get() : heures().Pause.get();
        heures() = {calculees.Amplitude, pause, std::max(calculees.Amplitude - pause, 0.0)};
        return Answer::YesRedisplay;
    }

    Answer typeHours(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        if (call.value.number() < 0 || call.value.number() > HoursInADay)
            return refuseAvec(call, programText(u"TPS24H"));
        if (call.field.donnee == ValueRef(heures().Pause)) {
            pausesSaisies_[storedDay(rows_.current())] =
                call.value.number() >= heuresDesHoraires(horaires()).Pause;
            if (heures().Amplitude != 0)
                heures().HTrav = std::max(heures().Amplitude - call.value.number(), 0.0);
        }
        return Answer::YesRedisplay;
    }

    ScreenAnswer copyToWeekdays()
    {
        for (int jour = Lundi; jour <= Vendredi; ++jour) {
            semaine_.JoursH_[jour] = horaires();
            semaine_.Jours_[jour] = heures();
            pausesSaisies_[jour] = pausesSaisies_[storedDay(rows_.current())];
        }
        return ScreenAnswer::Redisplay;
    }

    decltype(F_PARFOR_GHR_PSEM::GS_.P_)& semaine_ = fiche.GS_.P_;
    MemoryRows rows_{*this, 1, [] { return DaysInAWeek; },
                     [this](int row) { jour_ = LibelleCodeTable(tableJours, row + 1); }};
    QString jour_;
    std::array<double, DaysInAWeek> heuresAvant_{};
    std::pair<int, int> chomesAvant_;
    bool autresHeures_ = false; // the save gives another week to whoever follows this model
    bool pauseCalculee_ = true;
    std::array<bool, DaysInAWeek> pausesSaisies_{}; // rather than worked out from their times
    THeuresJour totaux_;
};

class FichePonderation : public FicheDeGroupe<F_PARFOR_GHR_TCOEF> {
public:
    explicit FichePonderation(const OptionsFiche& options)
        : FicheDeGroupe(options, CreerPonderation)
    {
        bind("jour", jour_);
        bindGroup(groupeJour, [this](int numero) {
            TPonderationJour& p = fiche.GP_.Coef_.Jours_TH_[storedDay(rows_.current())];
            return std::array<ValueRef, 6>{
                p.DJ_DT, p.DT_DD, p.DD_FD, p.FD_FT, p.FT_FJ, p.FJ_DJ}[numero - 1];
        });
        onValidate(1, [](FieldCall& call) { return CST_ControleCodeConstante(call); });
    }

private:
    MemoryRows rows_{*this, 1, [this] { return int(fiche.GP_.Coef_.Jours_TH_.size()); },
                     [this](int row) { jour_ = LibelleCodeTable(tableJours, row + 1); }};
    QString jour_;
};

} // namespace

void openModeleHebdomadaire(const OptionsFiche& options)
{
    openFiche<FicheModele>(ModeleHebdomadaire, options);
}

void openPonderation(const OptionsFiche& options)
{
    openFiche<FichePonderation>(Ponderation, options);
}

} // namespace ravo
