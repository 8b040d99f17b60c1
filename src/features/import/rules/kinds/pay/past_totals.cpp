#include "features/import/rules/kinds/pay/past_totals.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "features/import/rules/kinds/pay/past_values.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

struct Periodes {
    double mois = 0;
    double trimestre = 0;
    double annee = 0;
};

template <typename Sums>
void remplaceTout(Sums& stored, const Sums& given)
{
    replace(stored.Mois, given.Mois);
    replace(stored.Trimestre, given.Trimestre);
    replace(stored.Annee, given.Annee);
}

// Totals that come from a closing are not replaced: the months that made them are on file.
bool hasClosedMonths(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_Salaire_.Clot & IndicateurCloture::DejaCloture;
}

template <typename Sums>
void add(Sums& sums, const Periodes& ecarts)
{
    sums.Mois += ecarts.mois;
    sums.Trimestre += ecarts.trimestre;
    sums.Annee += ecarts.annee;
}

bool ajouteAuCumul(ContexteEvaluation& contexte, int numero, const Periodes& ecarts)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return false;
    add(cumul->VB_.ValeurCum_, ecarts);
    return CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
}

// Whether the cumul was given apart, and not made up by the items that feed it. It stands then,
// whichever list was imported first.
bool isDonneApart(const ContexteEvaluation& contexte, int numero)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return false;
    const bool patronal = isCumulPatronal(numero);
    double ofItems = 0;
    const auto add = [&](int code, double montant) {
        if (const F_RUB* rubrique = contexte.donnees->rubrique(code))
            ofItems += sensDuCumul(*rubrique, numero) * montant;
    };
    for (const F_BNSSAL* line : contexte.bulletin->lignes<F_BNSSAL>())
        add(line->RB_Numero, patronal ? 0 : line->RB_Rub_.Val_Monsal_annee.get());
    for (const F_COTSAL* line : contexte.bulletin->lignes<F_COTSAL>()) {
        const auto& rub = line->CB_Rub_;
        add(line->CB_Numero, (patronal ? rub.Montantpar_ : rub.Montantsal_).Annee);
    }
    constexpr double cent = 0.01;
    return std::abs(cumul->VB_.ValeurCum_.Annee - ofItems) >= cent;
}

// Its ceiling alone may be that of another line, which may be corrected.
template <typename Totaux>
bool aDesMontants(const Totaux& rub)
{
    return rub.Basecal_.Annee != 0 || rub.Montantsal_.Annee != 0 || rub.Montantpar_.Annee != 0;
}

} // namespace

int takeOverLigne(ContexteEvaluation& contexte, const F_COTSAL& lue)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(lue.CB_Numero);
    if (!rubrique)
        return RubriqueInconnue;
    if (hasClosedMonths(contexte))
        return DejaCloture;
    constexpr int dernierCumul = 255;
    std::vector<int> nourris;
    for (int cumul = 1; cumul <= dernierCumul; ++cumul) {
        if (sensDuCumul(*rubrique, cumul) != 0 && !isDonneApart(contexte, cumul))
            nourris.push_back(cumul);
    }
    auto given = lue.CB_Rub_;
    Periodes salariale;
    Periodes patronale;
    if (rubrique->RU_type == RubriqueCotisation) {
        if (manqueLePlafond(contexte, *rubrique, given.Basecal_.Annee, given.Plafond_.Annee,
                            given.Assiette))
            return SansPlafond;
        F_COTSAL* line = contexte.bulletin->LigneLibre<F_COTSAL>(lue.CB_Numero);
        if (!line)
            return BulletinPlein;
        for (const auto periode :
             {&TValeursPeriodes::Mois, &TValeursPeriodes::Trimestre, &TValeursPeriodes::Annee})
            completeTranches(contexte, *rubrique, given.Plafond_.*periode,
                             given.RapportTB_.*periode, given.RapportTC_.*periode);
        auto& stored = line->CB_Rub_;
        remplaceTout(stored.Basecal_, given.Basecal_);
        remplaceTout(stored.Plafond_, given.Plafond_);
        remplaceTout(stored.Plancher_, given.Plancher_);
        remplaceTout(stored.RapportTB_, given.RapportTB_);
        remplaceTout(stored.RapportTC_, given.RapportTC_);
        replace(stored.Assiette, given.Assiette);
        salariale = {replace(stored.Montantsal_.Mois, given.Montantsal_.Mois),
                     replace(stored.Montantsal_.Trimestre, given.Montantsal_.Trimestre),
                     replace(stored.Montantsal_.Annee, given.Montantsal_.Annee)};
        patronale = {replace(stored.Montantpar_.Mois, given.Montantpar_.Mois),
                     replace(stored.Montantpar_.Trimestre, given.Montantpar_.Trimestre),
                     replace(stored.Montantpar_.Annee, given.Montantpar_.Annee)};
        contexte.bulletin->MarqueModifiee(*line);
        if (!std::isnan(given.Plafond_.Annee) && !std::isnan(given.Assiette)) {
            const auto of = stored;
            for (const F_RUB* other : autresDuPlafond(contexte, *rubrique)) {
                F_COTSAL* beside = contexte.bulletin->LigneLibre<F_COTSAL>(other->RU_Rubrique);
                if (!beside || aDesMontants(beside->CB_Rub_))
                    continue;
                beside->CB_Rub_.Plafond_ = of.Plafond_;
                beside->CB_Rub_.RapportTB_ = of.RapportTB_;
                beside->CB_Rub_.RapportTC_ = of.RapportTC_;
                beside->CB_Rub_.Assiette = of.Assiette;
                contexte.bulletin->MarqueModifiee(*beside);
            }
        }
    } else {
        F_BNSSAL* line = contexte.bulletin->LigneLibre<F_BNSSAL>(lue.CB_Numero);
        if (!line)
            return BulletinPlein;
        auto& stored = line->RB_Rub_;
        salariale = {replace(stored.Val_Monsal_Mois, given.Montantsal_.Mois),
                     replace(stored.Val_Monsal_Trim, given.Montantsal_.Trimestre),
                     replace(stored.Val_Monsal_annee, given.Montantsal_.Annee)};
        contexte.bulletin->MarqueModifiee(*line);
    }
    for (const int cumul : nourris) {
        const int sens = sensDuCumul(*rubrique, cumul);
        const Periodes& from = isCumulPatronal(cumul) ? patronale : salariale;
        if (!ajouteAuCumul(contexte, cumul,
                           {sens * from.mois, sens * from.trimestre, sens * from.annee}))
            return BulletinPlein;
    }
    return 0;
}

int takeOverCumul(ContexteEvaluation& contexte, const F_CUMSAL& lue)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(*contexte.cumuls, lue.VB_Numero);
    if (!contexte.donnees->constanteDuCumul(lue.VB_Numero))
        return ElementInconnu;
    if (hasClosedMonths(contexte))
        return DejaCloture;
    if (!cumul)
        return BulletinPlein;
    TValeursPeriodes& stored = cumul->VB_.ValeurCum_;
    const TValeursPeriodes& given = lue.VB_.ValeurCum_;
    replace(stored.Intermediaire, given.Intermediaire);
    replace(stored.Mois, given.Mois);
    replace(stored.Trimestre, given.Trimestre);
    replace(stored.Annee, given.Annee);
    return CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul) ? 0 : int(BulletinPlein);
}

} // namespace ravo
