#include "core/payroll/entry/given_values.h"

#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {

namespace {

constexpr int premierAutreCumul = 257;

int modeleDe(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_Salaire_.BulletinModele;
}

// Typed for this payslip alone: the next one starts without it.
bool isPourCeBulletin(ContexteEvaluation& contexte, PlaceDeValeur place)
{
    DonneesDePaie& donnees = *contexte.donnees;
    if (place.isCumul()) {
        const F_CST* cumul =
            place.numero < premierAutreCumul ? donnees.constanteDuCumul(place.numero) : nullptr;
        return cumul && isVariableDuMois(*cumul);
    }
    const Operand& parDefaut =
        operandeDeRubrique(*donnees.rubrique(place.numero), Element(place.element));
    return !(parDefaut.flags & IndicateurElement::Conserve);
}

template <DictionaryRecord R>
IssueDeValeur storeIn(Class_CumulSalarie& cumuls, int numero, const std::function<void(R&)>& fill)
{
    R* cumul = CSAL_X_Free_Cum2_Sal<R>(cumuls, numero);
    if (!cumul)
        return IssueDeValeur::BulletinPlein;
    fill(*cumul);
    return CSAL_X_Ecr_Cum2_Sal(cumuls, *cumul) ? IssueDeValeur::Enregistree
                                               : IssueDeValeur::BulletinPlein;
}

IssueDeValeur saisitCumul(Class_CumulSalarie& cumuls, int numero, const Operand& valeur)
{
    if (numero < premierAutreCumul)
        return storeIn<F_CUMSAL>(cumuls, numero,
                                 [&](F_CUMSAL& cumul) { cumul.VB_.ElementCum = valeur; });
    if (numero == NumeroCumul::Participation)
        return storeIn<F_CUMPARTSAL>(cumuls, numero, [&](F_CUMPARTSAL& cumul) {
            cumul.PB_Cumul_.ElementRepartition = valeur;
        });
    if (numero >= NumeroCumul::PremierCompteur && numero <= NumeroCumul::DernierCompteur &&
        !valeur.isCode())
        return storeIn<F_CUMCOMPTEURSAL>(cumuls, numero, [&](F_CUMCOMPTEURSAL& cumul) {
            cumul.VL_Cumul_.ResteAPrendre = valeur.value();
        });
    return IssueDeValeur::PlaceInconnue;
}

} // namespace

PlaceDeValeur placeCommune(ContexteEvaluation& contexte, PlaceDeValeur place)
{
    const F_RUB* rubrique = place.isCumul() ? nullptr : contexte.donnees->rubrique(place.numero);
    if (!rubrique)
        return place;
    const VariableDuNombre source =
        variableDuNombre(*contexte.donnees, *contexte.bulletin, modeleDe(contexte), *rubrique,
                         Element(place.element));
    return source.constante
               ? PlaceDeValeur{PlaceDeValeur::Cumul, int(source.constante->CT_Operande1)}
               : place;
}

Operand valeurSaisie(ContexteEvaluation& contexte, PlaceDeValeur place)
{
    return isPourCeBulletin(contexte, place) ? valeurPosee(contexte, place) : Operand();
}

Operand valeurPosee(ContexteEvaluation& contexte, PlaceDeValeur place)
{
    DonneesDePaie& donnees = *contexte.donnees;
    if (place.isCumul()) {
        const F_CUMSAL* cumul = isPourCeBulletin(contexte, place)
                                    ? CSAL_X_Lire_Cum_sal(*contexte.cumuls, place.numero)
                                    : nullptr;
        if (!cumul || !cumul->VB_.ElementCum.isEntered())
            return {};
        // A default comes back by itself, and may stand there as if it had been typed.
        Operand defaut =
            defautDuCumul(donnees, *donnees.constanteDuCumul(place.numero), modeleDe(contexte));
        defaut.flags = cumul->VB_.ElementCum.flags;
        return cumul->VB_.ElementCum == defaut ? Operand() : cumul->VB_.ElementCum;
    }
    const F_RUB& rubrique = *donnees.rubrique(place.numero);
    return LigneBulletin(*contexte.bulletin, rubrique).estActive()
               ? elementSaisi(donnees, *contexte.bulletin, *contexte.cumuls, modeleDe(contexte),
                              rubrique, Element(place.element))
               : Operand();
}

double valeurDejaComptee(ContexteEvaluation& contexte, PlaceDeValeur place)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const bool isBack = fiche.FP_Societe_.DateDEmbauche > fiche.FP_Salaire_.DateDeCloture;
    if (isBack || !isPourCeBulletin(contexte, place))
        return 0;
    if (place.isCumul())
        return CALCCST_LitValeurCumul(contexte, place.numero, ValeurCumul::Mois);
    const LigneBulletin ligne(*contexte.bulletin, *contexte.donnees->rubrique(place.numero));
    const auto totaux = ligne.totaux(Element::MontantSalarial);
    return totaux ? totaux->mois : 0;
}

ComparaisonAuMoisDAvant compareAuMoisDAvant(ContexteEvaluation& contexte, PlaceDeValeur place,
                                            const Operand& valeur)
{
    using enum ComparaisonAuMoisDAvant;
    const DayNumber cloture = contexte.fiche->FP_Salaire_.DateDeCloture;
    if (cloture == 0)
        return PremierMois;
    // Two months with four Saturdays have the same hours.
    const bool suitLeCalendrier = place.isCumul() && (place.numero == Cumul::HeuresPeriode ||
                                                      place.numero == Cumul::CongesAcquis);
    if (valeur.isCode() || valeur.value() == 0 || suitLeCalendrier ||
        !isPourCeBulletin(contexte, place))
        return NeDitRien;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {AjouteMois(DonneDebutDeMois(cloture), -1), cloture});
    const auto hasIt = [&](const BulletinPaye& paye) {
        constexpr double negligible = 0.005;
        double sienne = 0;
        if (const auto cumul = paye.cumuls.find(place.numero); place.isCumul())
            sienne = cumul == paye.cumuls.end() ? 0 : cumul->second;
        else if (const LignePayee* ligne = paye.ligne(place.numero))
            sienne = ligne->valeurs.at(std::size_t(place.element));
        return std::abs(sienne - valeur.value()) < negligible;
    };
    const auto bulletins = paie.bulletins();
    if (bulletins.empty() || !hasIt(bulletins.back()))
        return Autre;
    return std::ranges::any_of(bulletins.first(bulletins.size() - 1), hasIt) ? NeDitRien : LaMeme;
}

IssueDeValeur saisitValeur(ContexteEvaluation& contexte, PlaceDeValeur place, const Operand& valeur,
                           bool gardeLeMontant)
{
    if (contexte.salarie->SA_MiseEnSommeil && isPourCeBulletin(contexte, place))
        return IssueDeValeur::EnSommeil;
    if (place.isCumul())
        return saisitCumul(*contexte.cumuls, place.numero, valeur);
    DonneesDePaie& donnees = *contexte.donnees;
    const F_RUB& rubrique = *donnees.rubrique(place.numero);
    const auto element = Element(place.element);
    if (!rubrique.RU_activite)
        return IssueDeValeur::RubriqueDesactivee;
    if (!LigneBulletin(*contexte.bulletin, rubrique).estActive() &&
        !activateRubrique(*contexte.bulletin, rubrique))
        return IssueDeValeur::BulletinPlein;
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    const VariableDuNombre source =
        variableDuNombre(donnees, *contexte.bulletin, modeleDe(contexte), rubrique, element);
    if (source.fermee)
        return IssueDeValeur::NombreDeVariable;
    if (source.constante && !saisitNombre(*contexte.cumuls, *source.constante, valeur))
        return IssueDeValeur::BulletinPlein;
    const DayNumber debut = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    ligne.operande(element) =
        source.constante ? Operand() : saisiePour(*contexte.fiche, debut, valeur);
    if (!gardeLeMontant && rubrique.RU_type != RubriqueCotisation &&
        element < Element::MontantSalarial)
        ligne.operande(Element::MontantSalarial) = {};
    if (!ligne.store())
        return IssueDeValeur::BulletinPlein;
    proposeMaintienAvec(donnees, *contexte.bulletin, rubrique, element, valeur);
    return IssueDeValeur::Enregistree;
}

} // namespace ravo
