// Valuing events, recording them on the payslips, taking a recording back, generating the automatic
// ones and purging the old.
#include "features/month/time/time_batches.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_generation.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/month/time/leave_list.h"
#include "features/month/time/time_batch_screen.h"
#include "features/time/parameters/natures.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

// clang-format off
enum Ecran { Valorisation = 578, Enregistrement, Generation = 894, Purge = 1018, Desenregistrement = 1098,
             DeversementDesConges = 1541, CompteursDeConges = 6000, PurgeDesConges };
enum Droit { DeValoriser = 23100, DEnregistrer = 23200, DeGenerer = 29300, DePurger = 33600,
             DeDesenregistrer = 38300, DeDeverserLesConges = 50700, DeCompterLesConges = 50800,
             DePurgerLesConges = 50900 };
enum Message { HorsDuMois = 359, MoisFerme = 370, ConfirmeEnregistrement = 378, PurgeTropTardive = 382,
               ConfirmeDesenregistrement = 386 };
enum Libelle { FinDEnregistrement = 545, FinDesEvenements = 554, DejaFait = 561, CongesDeverses = 6000,
               CompteursAJour };
// clang-format on

// A run on the events up to a day.
class EcranJusquAu : public EcranDeTemps {
protected:
    EcranJusquAu(Population population, int libelleDeFin)
        : EcranDeTemps(population, libelleDeFin), jusquAu(EVT_PeriodeEnregistrement().fin)
    {
        bind("jusquAu", jusquAu);
        onField(jusquAu, {.display = showsDate, .validate = [](FieldCall& call) {
                              return yesIf(call.value.integer() != 0);
                          }});
    }

    void prendsLeMois() override { jusquAu = EVT_PeriodeEnregistrement().fin; }

    // False, and the reason is told, when his events are recorded beyond that day.
    bool resteAFaire(ContexteEvaluation& contexte) const
    {
        const DayNumber enregistre = contexte.fiche->FP_GHR_DateDerEnreg;
        return jusquAu > enregistre || dejaEnregistre(contexte, DejaFait, enregistre);
    }

    QString periodeTraitee() const override { return surLaPeriode(jusquAu.get()); }

    Day jusquAu;
};

class EcranValorisation : public EcranJusquAu {
public:
    EcranValorisation() : EcranJusquAu(Population::Tous, FinDesEvenements)
    {
        bind("grille", grille_);
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        if (!resteAFaire(contexte))
            return false;
        valueEvenements(contexte, jusquAu);
        if (grille_)
            GHR_GenereEtValoriseTemps(
                contexte, {.periode = {debutDeLaGenerationAutomatique(contexte), jusquAu}});
        return true;
    }

    bool grille_ = true;
};

class EcranEnregistrement : public EcranJusquAu {
public:
    EcranEnregistrement() : EcranJusquAu(Population::Actifs, FinDEnregistrement)
    {
        avecCompteRendu = true;
        bind("recalcul", recalcul_);
        bind("chacunSaDate", chacunSaDate_);
        bind("finHeuresSup", finHeuresSup_);
        bind("finRepos", finRepos_);
        Get_PARFOR(0, groupe_.heuresSup);
        Get_PARFOR(0, groupe_.repos);
        showPeriodes(jusquAu);
        visibleIf(champPeriodes, [this] { return recalcul_; });
        onValidate(recalcul_, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(champExclusion, [this] { return recalcul_; });
        offreDExclureDesNatures(naturesAvec(OptionNature::GenerationAutomatique));
        askBefore(ConfirmeEnregistrement);
        onValidate(jusquAu, [this](FieldCall& call) {
            const auto jour = DayNumber(call.value.integer());
            if (call.changed() && jour != 0 &&
                !contient(SocieteCourante->DonnePAI().DonneMoisDePaie(), jour))
                MAIN_AfficheMessage(Boite::Information, HorsDuMois);
            if (jour == 0)
                return Answer::No;
            showPeriodes(jour);
            return Answer::YesRedisplay;
        });
    }

private:
    static constexpr int champExclusion = 52;
    static constexpr int champPeriodes = 53;

    // Those of group 0; each employee then has his own.
    void showPeriodes(DayNumber jour)
    {
        const auto periodes =
            EVT_PeriodeReposCompensateur(groupe_.heuresSup, groupe_.repos, jour, false);
        finHeuresSup_ = periodes ? periodes->heuresSup.fin : DayNumber(0);
        finRepos_ = periodes ? periodes->repos.fin : DayNumber(0);
    }

    bool travaille(ContexteEvaluation& contexte) override
    {
        return GHR_ClotureSalarie(contexte, {.date = jusquAu,
                                             .recalcul = recalcul_,
                                             .naturesExclues = naturesExclues,
                                             .chacunSaDate = chacunSaDate_});
    }

    bool recalcul_ = true;
    bool chacunSaDate_ = parametresTemps().EnregistrementIndividuel;
    ParametresHeuresSup groupe_;
    Day finHeuresSup_;
    Day finRepos_;
};

class EcranDesenregistrement : public EcranDeTemps {
public:
    EcranDesenregistrement() : EcranDeTemps(Population::Enregistres, FinDesEvenements)
    {
        avecCompteRendu = true;
        askBefore(ConfirmeDesenregistrement);
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        return GHR_DesenregistreSalarie(contexte);
    }
};

class EcranGeneration : public EcranJusquAu {
public:
    EcranGeneration() : EcranJusquAu(Population::Actifs, FinDesEvenements)
    {
        offreDExclureDesNatures(naturesAvec(OptionNature::GenerationAutomatique));
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        if (!resteAFaire(contexte))
            return false;
        GHR_RegenerationAutomatique(contexte, {debutDeLaGenerationAutomatique(contexte), jusquAu},
                                    naturesExclues);
        return true;
    }
};

bool confirmePurge(QStringView question, DayNumber jusquAu)
{
    return MAIN_AfficheBoite(Boite::Question, programText(question).arg(FormateDate(jusquAu))) ==
           Reponse::Oui;
}

class EcranPurge : public EcranDeTemps {
public:
    EcranPurge() : EcranDeTemps(Population::DansLaPaie, FinDesEvenements)
    {
        bind("jusquAu", jusquAu_);
        onValidate(jusquAu_, [this](FieldCall& call) {
            if (call.value.integer() <= dernier_)
                return yesIf(call.value.integer() != 0);
            MAIN_AfficheMessage(Boite::Information, PurgeTropTardive, FormateDate(dernier_));
            return Answer::No;
        });
        confirme = [this] { return confirmePurge(u"TPSPUE", jusquAu_); };
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        // Another company may be behind the one that the day was typed for.
        GHR_PurgeSalarie(contexte, std::min(jusquAu_.get(), GHR_DatePurgeParDefaut()));
        return true;
    }

    const DayNumber dernier_ = GHR_DatePurgeParDefaut();
    Day jusquAu_ = dernier_;
};

// --- Leave requests

class EcranDesConges : public EcranDeTemps {
protected:
    // Only the employees who have such requests up to that day.
    EcranDesConges(int libelleDeFin, DayNumber jour, bool deversees)
        : EcranDeTemps(Population::DansLaPaie, libelleDeFin,
                       [this, deversees, demandes = openFile<FWF_CONGE>()](const F_SAL& candidat) {
                           return (!tempsPartiel || aTempsPartiel(candidat)) &&
                                  !demandesDeConge(demandes, candidat.SA_Matricule, deversees,
                                                   jusquAu)
                                       .empty();
                       })
    {
        avecCompteRendu = true;
        jusquAu = jour;
        bind("jusquAu", jusquAu);
        onValidate(jusquAu, [this](FieldCall& call) { return takeDay(call); });
    }

    Answer takeDay(FieldCall& call)
    {
        if (call.changed())
            selectionModifiee();
        return yesIf(call.value.integer() != 0);
    }

    Day jusquAu;
    bool tempsPartiel = false; // the part-timers alone

private:
    bool aTempsPartiel(const F_SAL& candidat)
    {
        constexpr int tempsPartielDeLaDas = 2;
        return LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche) &&
               apart_.add<F_RENSSAL>()->FP_DAS_.Cipdz == tempsPartielDeLaDas;
    }

    TBaseF apart_;
};

class EcranDeversement : public EcranDesConges {
public:
    explicit EcranDeversement(int etape)
        : EcranDesConges(CongesDeverses, EVT_PeriodeEnregistrement().fin, false), etape_(etape)
    {
        bind("tempsPartiel", tempsPartiel);
        onValidate(tempsPartiel, [this](FieldCall& call) {
            if (call.changed())
                selectionModifiee();
            return Answer::YesRedisplay;
        });
        for (const auto& [commande, variante] :
             {std::pair(Liste, TObjetConge::Liste), {Apercu, TObjetConge::Apercu}})
            FIN_STD_DeclareCommande(commande, [variante = variante] {
                LanceEditionParNumero(GenreEdition::DemandesDeConges, variante);
                return ScreenAnswer::Stay;
            });
        for (const auto& [commande, pas] :
             {std::pair(Commande::Suivante, 1), {Commande::Precedente, -1}})
            FIN_STD_DeclareCommande(commande, [pas = pas, this] {
                SUNT_ChangeEcranActif(etape_ += pas);
                return ScreenAnswer::Stay;
            });
    }

private:
    enum Commandes { Apercu = 233, Liste };

    int etape_; // one of three screens: whom, what, and the transfer

    bool travaille(ContexteEvaluation& contexte) override
    {
        return GHR_DeverseConges(contexte, jusquAu);
    }
};

class EcranPurgeDesConges : public EcranDesConges {
public:
    EcranPurgeDesConges() : EcranDesConges(FinDesEvenements, GHR_DatePurgeDesConges(), true)
    {
        avecCompteRendu = false;
        onValidate(jusquAu, [this, last = GHR_DatePurgeDesConges()](FieldCall& call) {
            if (call.value.integer() <= last)
                return takeDay(call);
            MAIN_AfficheMessage(Boite::Information, PurgeTropTardive, FormateDate(last));
            return Answer::No;
        });
        confirme = [this] { return confirmePurge(u"TPSPUC", jusquAu); };
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        return GHR_PurgeConges(contexte, std::min(jusquAu.get(), GHR_DatePurgeDesConges()));
    }
};

class EcranCompteurs : public EcranDeTemps {
public:
    EcranCompteurs() : EcranDeTemps(Population::DansLaPaie, CompteursAJour)
    {
        avecCompteRendu = true;
    }

private:
    bool travaille(ContexteEvaluation& contexte) override
    {
        return GHR_MetAJourCompteurs(contexte);
    }
};

} // namespace

void GHR_DeverseLesConges(int etape)
{
    const int ecran = DeversementDesConges + etape;
    LanceEcranEdition<EcranDeversement>(ecran, DeDeverserLesConges, ecran);
}

void GHR_PurgeLesConges()
{
    LanceEcranEdition<EcranPurgeDesConges>(PurgeDesConges, DePurgerLesConges);
}

void GHR_CompteLesConges()
{
    LanceEcranEdition<EcranCompteurs>(CompteursDeConges, DeCompterLesConges);
}

void GHR_LanceValorisation()
{
    LanceEcranEdition<EcranValorisation>(Valorisation, DeValoriser);
}

void GHR_LanceCloture()
{
    if (parametresPaie().PP_Mois_Ouvert)
        LanceEcranEdition<EcranEnregistrement>(Enregistrement, DEnregistrer);
    else
        MAIN_AfficheMessage(Boite::Information, MoisFerme);
}

void GHR_LanceDesenregistrement()
{
    LanceEcranEdition<EcranDesenregistrement>(Desenregistrement, DeDesenregistrer);
}

void GHR_LanceGenerationAuto()
{
    LanceEcranEdition<EcranGeneration>(Generation, DeGenerer);
}

void GHR_LancePurge()
{
    LanceEcranEdition<EcranPurge>(Purge, DePurger);
}

} // namespace ravo
