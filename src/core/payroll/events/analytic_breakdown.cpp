#include "core/payroll/events/analytic_breakdown.h"

#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"

namespace ravo {

namespace {

constexpr Byte ConstantBreakdown = 3;
constexpr int LastAxis = 10;

std::vector<F_VAN> linesOf(ContexteEvaluation& contexte, int kind, const ShortString<13>& key)
{
    const auto ventilations = contexte.donnees->file<F_VAN>();
    PrepareCleVentilation(*ventilations, kind, key, 0, 0, {});
    std::vector<F_VAN> lines;
    for (const F_VAN& line :
         recordsOf(ventilations, 1, &F_VAN::VA_Ventilation, &F_VAN::VA_CptGeneraux))
        lines.push_back(line);
    return lines;
}

template <typename Predicate>
void deleteLines(ContexteEvaluation& contexte, int kind, const Predicate& doomed)
{
    const auto ventilations = contexte.donnees->file<F_VAN>();
    for (const F_VAN& line : linesOf(contexte, kind, contexte.salarie->SA_Matricule)) {
        *ventilations = line;
        if (doomed(line) && !written(SDETRUIRE(ventilations)))
            contexte.reportEcritureRefusee(ventilations);
    }
}

// These two are 0 when the nature does not break that down.
int analyticItem(const F_GHR& nature)
{
    return nature.NE_BaseDeCalcul.test(OptionNature::VentileRubrique)
               ? nature.RU_RubriqueAnalytique.get()
               : 0;
}

int analyticConstant(const F_GHR& nature)
{
    if (!nature.NE_BaseDeCalcul.test(OptionNature::VentileConstante))
        return 0;
    const EnsembleCumuls sets{nature.NE_CstesAnalytiques, nature.NE_CstesAnalytiquesBis,
                              nature.NE_CstesAnalytiquesUtilis};
    for (int classe = 0; classe < int(sets.size()); ++classe) {
        for (int indice = CumulsParClasse - 1; indice >= 0; --indice) {
            if (sets[classe].test(indice))
                return BSEL_D_NumeroCumul(classe, indice);
        }
    }
    return 0;
}

class Breakdown {
public:
    Breakdown(ContexteEvaluation& contexte, const F_GHR& nature, const F_GHRSAL& evenement,
              bool provisoire)
        : contexte_(contexte), nature_(nature), evenement_(evenement),
          mark_(provisoire ? ventilationProvisoire : 0), item_(analyticItem(nature)),
          constant_(analyticConstant(nature))
    {
    }

    void run()
    {
        if (item_ == 0 && constant_ == 0)
            return;
        if (nature_.NE_Axes.test(0)) {
            const int source = nature_.NE_AffectationAnalytique;
            for (const F_VAN& share : table(
                     source == 0 ? CriterePlan::Nature : CriterePlan::Affectation + source - 1, 0))
                AjouteLigne(0, share.VA_CptAnalytique, share.VA_Pourcentage);
        }
        const auto axes = contexte_.donnees->file<F_AXE>();
        for (int axe = 1; axe <= LastAxis; ++axe) {
            PrepareCleAxe(*axes, axe);
            if (nature_.NE_Axes.test(axe) && found(SCHERCHER(axes, 1)) && axes->AXE_NombreDePlans)
                compose(*axes, 0, {}, 100);
        }
    }

private:
    // The shares that a criterion gives the event within one plan.
    std::vector<F_VAN> table(int criterion, int plan) const
    {
        const std::array keys{evenement_.GT_Affectation1, evenement_.GT_Affectation2,
                              evenement_.GT_Affectation3, evenement_.GT_Affection4,
                              ShortString<13>(nature_.NE_Code)};
        if (std::size_t(criterion - CriterePlan::Affectation) >= keys.size())
            return {};
        std::vector<F_VAN> shares =
            linesOf(contexte_,
                    criterion == CriterePlan::Nature ? GenreVentilation::Nature
                                                     : GenreVentilation::Affectation,
                    keys[criterion - CriterePlan::Affectation]);
        // Two assignments may have the same code, each with its own shares.
        std::erase_if(shares, [=](const F_VAN& share) {
            return share.AXE_Code != plan || (criterion != CriterePlan::Nature &&
                                              share.RU_Rubrique % TableTemps::SecondeSerie !=
                                                  criterion - CriterePlan::Affectation);
        });
        return shares;
    }

    // An account is made of one fragment from each plan of the axis.
    void compose(const F_AXE& axe, std::size_t rank, const QString& account, double percentage)
    {
        if (rank == std::min<std::size_t>(axe.AXE_NombreDePlans, axe.AXE_Plans.size())) {
            AjouteLigne(axe.AXE_Code, account, percentage);
            return;
        }
        const auto plans = contexte_.donnees->file<F_PLAN>();
        PrepareClePlan(*plans, axe.AXE_Plans[rank]);
        if (!found(SCHERCHER(plans, 1)))
            return;
        const F_PLAN plan = *plans;
        if (plan.PLAN_Critere < CriterePlan::Affectation || plan.PLAN_Critere == CriterePlan::Libre)
            compose(axe, rank + 1, account + QString(plan.PLAN_Format_.Longueur, '?'), percentage);
        for (const F_VAN& share : table(plan.PLAN_Critere, plan.PLAN_Code))
            compose(axe, rank + 1, account + share.VA_CptAnalytique.text(),
                    percentage * share.VA_Pourcentage / 100);
    }

    // What the event gave that item or cumul; its own value when it gave it nothing.
    double valueFor(int type, int cumul, int rubrique) const
    {
        std::optional<double> sum;
        for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte_.donnees, evenement_)) {
            if (ligne.VG_Type == type && ligne.VG_Constante == cumul &&
                ligne.VG_Rubrique == rubrique)
                sum = sum.value_or(0) + ligne.VG_Valeur;
        }
        return sum.value_or(evenement_.EV_Valeur);
    }

    void AjouteLigne(int axe, const QString& account, double percentage)
    {
        if (item_ != 0)
            add(GenreVentilation::RubriqueDuSalarie, axe, account, item_,
                nature_.NE_RepartitionRubrique,
                valueFor(VersRubrique, 0, item_) * percentage / 100);
        if (constant_ != 0)
            add(GenreVentilation::CumulDuSalarie, axe, account, constant_, ConstantBreakdown,
                valueFor(VersCumul, constant_, 0) * percentage / 100);
    }

    void add(int kind, int axe, const QString& account, int code, Byte type, double value)
    {
        F_VAN line;
        PrepareCleVentilationAxe(line, kind, contexte_.salarie->SA_Matricule, 0, code, account,
                                 axe);
        line.ZR_VA_FlagInfosGenerales = mark_;
        for (const F_VAN& stored : linesOf(contexte_, kind, line.VA_CptGeneraux)) {
            if (stored.VA_CptAnalytique == line.VA_CptAnalytique && stored.VA_NoOrdre == 0 &&
                stored.AXE_Code == axe && stored.RU_Rubrique == code &&
                vientDesEvenements(stored) &&
                (stored.ZR_VA_FlagInfosGenerales & ventilationProvisoire) == mark_)
                line = stored;
        }
        line.VA_TypeVentilation = type;
        line.VA_Valeur += value;

        const auto ventilations = contexte_.donnees->file<F_VAN>();
        *ventilations = line;
        saveEvent(contexte_, ventilations);
    }

    ContexteEvaluation& contexte_;
    const F_GHR& nature_;
    const F_GHRSAL& evenement_;
    const Byte mark_;
    const int item_;
    const int constant_;
};

} // namespace

void EVT_VentileEvenement(ContexteEvaluation& contexte, const F_GHR& nature,
                          const F_GHRSAL& evenement, bool provisoire)
{
    Breakdown(contexte, nature, evenement, provisoire).run();
}

void EVT_AnnuleVentilation(ContexteEvaluation& contexte, const F_GHR& nature)
{
    for (const auto& target :
         {std::pair(GenreVentilation::RubriqueDuSalarie, analyticItem(nature)),
          std::pair(GenreVentilation::CumulDuSalarie, analyticConstant(nature))}) {
        if (target.second == 0)
            continue;
        deleteLines(contexte, target.first, [&](const F_VAN& line) {
            return line.RU_Rubrique == target.second && nature.NE_Axes.test(line.AXE_Code) &&
                   vientDesEvenements(line);
        });
    }
}

void deleteVentilationsProvisoires(ContexteEvaluation& contexte)
{
    for (const int kind : {GenreVentilation::RubriqueDuSalarie, GenreVentilation::CumulDuSalarie})
        deleteLines(contexte, kind, [](const F_VAN& line) {
            return line.ZR_VA_FlagInfosGenerales & ventilationProvisoire;
        });
}

} // namespace ravo
