// Overtime and the compensatory rest that it earns: the same screen.
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/runtime/dates.h"
#include "features/month/time/time_batch_screen.h"
#include "features/month/time/time_batches.h"
#include "features/time/parameters/time_fields.h"

namespace ravo {

namespace {

constexpr int ecranHeuresSup = 878;
enum Droit { HeuresSup = 28300, Repos = 28400 };
enum Libelle { FinHeuresSup = 555, FinRepos, HeuresSupDejaFaites = 562, ReposDejaFait };

class EcranHeuresSup : public EcranDeTemps {
public:
    explicit EcranHeuresSup(bool repos)
        : EcranDeTemps(Population::DansLaPaie, repos ? FinRepos : FinHeuresSup), repos_(repos)
    {
        Get_PARFOR(0, groupe_.heuresSup);
        Get_PARFOR(0, groupe_.repos);
        jusquAu_ = finDePeriode(0);
        bind("individuel", individuel_);
        bind("jusquAu", jusquAu_);
        onValidate(individuel_, [this](FieldCall& call) {
            if (call.value.integer() == 0)
                jusquAu_ = finDePeriode(0);
            return Answer::YesRedisplay;
        });
        champSi(
            *this, jusquAu_, [this] { return individuel_; },
            [this](FieldCall& call) {
                const DayNumber fin = finDePeriode(DayNumber(call.value.integer()));
                if (call.value.integer() == 0 || fin == 0)
                    return Answer::No;
                call.value.setNumber(fin);
                return Answer::Yes;
            });
    }

    void init() override
    {
        EcranDeTemps::init();
        FIN_STD_FixeTitre(ecran(), programText(repos_ ? u"TPSTRC" : u"TPSTHS"));
    }

private:
    // That of group 0; each employee then has his own.
    DayNumber finDePeriode(DayNumber jour) const
    {
        return EVT_PeriodeHeuresSup(
                   repos_ ? periodiciteDe(groupe_.repos) : periodiciteDe(groupe_.heuresSup), jour)
            .fin;
    }

    QString periodeTraitee() const override { return surLaPeriode(jusquAu_.get()); }

    bool travaille(ContexteEvaluation& contexte) override
    {
        const F_RENSSAL& fiche = *contexte.fiche;
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
        const DayNumber jour = individuel_ ? jusquAu_.get() : DayNumber(0);
        const Periode periode =
            repos_ ? periodeDuRepos(fiche, groupe, jour) : periodeDesHeuresSup(fiche, groupe, jour);
        if (!repos_)
            regleLesHeuresSupPassees(contexte, groupe);
        if (periode.fin < periode.debut) {
            const DayNumber dernier = addDays(periode.debut, -1);
            return !isBefore(dernier,
                             fiche.FP_Societe_.DateDEmbauche) && // else his first week isn't over
                   dejaEnregistre(contexte, repos_ ? ReposDejaFait : HeuresSupDejaFaites, dernier);
        }
        if (repos_)
            GHR_TraiteRCSalarie(contexte, groupe, periode);
        else
            GHR_TraiteHSSalarie(contexte, groupe, periode);
        return true;
    }

    const bool repos_;
    ParametresHeuresSup groupe_;
    bool individuel_ = false;
    Day jusquAu_;
};

} // namespace

void GHR_LanceHeuresSupplementaires()
{
    LanceEcranEdition<EcranHeuresSup>(ecranHeuresSup, HeuresSup, false);
}

void GHR_LanceReposCompensateur()
{
    LanceEcranEdition<EcranHeuresSup>(ecranHeuresSup, Repos, true);
}

} // namespace ravo
