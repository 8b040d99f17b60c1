// The controls of events, and of the planning: a report of what exceeds its threshold.
#include "core/datamodel/company/company.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_controls.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/dates.h"
#include "features/month/time/time_batch_screen.h"
#include "features/month/time/time_batches.h"
#include "features/time/parameters/control_page.h"
#include "features/time/parameters/period_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

enum Ecran { DesEvenements = 617, DesSeuils = 1019, DuPlanning = 1036 };
enum Droit { Evenements = 23100, Planning = 36400 };
constexpr int libelleFin = 543;
constexpr int commandeSeuils = 203;

class EcranControle : public EcranDeTemps {
public:
    explicit EcranControle(ControleDuTemps controle, int seul = 0)
        : EcranDeTemps(Population::DansLaPaie, libelleFin,
                       [seul](const F_SAL& candidat) {
                           return seul == 0 || candidat.SA_No_Salarie == seul;
                       }),
          controle_(controle)
    {
        avecCompteRendu = true;
        nommeLesFaits = false;
        prendsLeMois();
        bind("debut", debut_);
        bind("fin", fin_);
        bind("toutesNatures", toutesNatures_);
        bind("trace", trace_);
        onField(debut_, {.display = showsDate, .validate = [this](FieldCall& call) {
                             return saisieDebut(call, fin_, poussee_);
                         }});
        onField(fin_, {.display = showsDate,
                       .validate = [this](FieldCall& call) { return saisieFin(call, debut_); }});
        offreDExclureDesNatures();
        FIN_STD_DeclareCommande(commandeSeuils, [this] {
            showSeuils();
            return ScreenAnswer::Stay;
        });
    }

    void showSeuils() { WINSTD_OuvreEcranStandard(*this, DesSeuils); }

private:
    void prendsLeMois() final
    {
        const Periode mois = EVT_PeriodeEnregistrement();
        debut_ = mois.debut;
        fin_ = mois.fin;
    }

    QString periodeTraitee() const override { return surLaPeriode(Periode{debut_, fin_}); }

    bool travaille(ContexteEvaluation& contexte) override
    {
        const Periode periode{debut_, fin_};
        EVT_InitContexteEvaluation(contexte, fin_, periode);
        EVT_TraiteEvenementsSalarie(contexte, {.mode = controle_ == ControleDuTemps::Evenements
                                                           ? ModeEvenements::ControleEvenements
                                                           : ModeEvenements::ControleFeuilleDeTemps,
                                               .periode = periode,
                                               .controles = &parametres_,
                                               .toutesNatures = toutesNatures_,
                                               .naturesExclues = naturesExclues,
                                               .trace = trace_});
        return true;
    }

    // Which day, week or weeks exceed, and by how much.
    QString ligneDuRapport(const ContexteEvaluation& contexte, const QString& ligne) override
    {
        if (contexte.lot->genreDeLigne == GenreDeLigne::FinDeControle)
            return {};
        const auto* total = contexte.evenements.totalControle;
        if (!total)
            return ligne;
        const DayNumber jour = total->first.jour;
        const QString valeur = ligne.contains(debutDeTrace)
                                   ? ligne.simplified()
                                   : programText(u"TPSCTV").arg(
                                         ligne.trimmed(), CALCCST_FormateReel(0, 2, total->second));
        if (jour == 0)
            return valeur;
        if (contexte.lot->genreDeLigne == GenreDeLigne::Fenetre)
            return programText(u"TPSCTF").arg(FormateDate(jour), FormateDate(contexte.finPeriode),
                                              valeur);
        const bool isDay = contexte.lot->genreDeLigne == GenreDeLigne::Jour;
        return programText(isDay ? u"TPSCTJ" : u"TPSCTS").arg(FormateDate(jour), valeur);
    }

    const ControleDuTemps controle_;
    Day debut_;
    Day fin_;
    PushedEnd poussee_;
    // The hours worked are in the grid, whose natures are otherwise left to the weekly screen.
    bool toutesNatures_ = controle_ == ControleDuTemps::Evenements;
    bool trace_ = false;
    ParametresControle parametres_ = parametresDeControle();
    PageDesControles page_{*this, parametres_};
};

} // namespace

void GHR_LanceControleFeuilleTemps(ControleDuTemps controle, const F_SAL* seul)
{
    const bool events = controle == ControleDuTemps::Evenements;
    LanceEcranEdition<EcranControle>(events ? DesEvenements : DuPlanning,
                                     events ? Evenements : Planning, controle,
                                     seul ? seul->SA_No_Salarie.get() : 0);
}

void declareControlSamples()
{
    declareScreenSample(DesSeuils, [] { EcranControle(ControleDuTemps::Evenements).showSeuils(); });
}

} // namespace ravo
