#include "core/payroll/events/event_valuation.h"

#include "core/datamodel/events/event_values.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/worked_shifts.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

Valorisation valuationOf(ContexteEvaluation& contexte, const F_GHR& nature,
                         const F_GHRSAL& evenement)
{
    const auto lignes = contexte.donnees->file<F_VALEURSGHRSAL>();
    const auto evaluate = [&contexte, &evenement, lignes](const Operand& operande) {
        const F_VALEURSGHRSAL ligne = *lignes;
        const QScopedValueRollback seen(contexte.evenements.valorisation, &ligne);
        return valeurPour(contexte, evenement, operande);
    };
    return {evenement, &nature, *contexte.fiche, lignes, evaluate};
}

void GHR_ValoriseEtEcrit(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL& evenement)
{
    DonneesDePaie& donnees = *contexte.donnees;
    evenement.EV_Valeur = valueEvenement(contexte, nature, evenement);
    contexte.evenements.valeurEvenement = evenement.EV_Valeur;
    if (evenement.EV_Valeur == 0)
        return;
    for (const F_ACUMULERGHR& cible : donnees.accumulations(nature.NE_Code)) {
        if (cible.ACG_Type == VersCumul && cible.ACG_Constante != 0 && sensDeLAccumulation(cible))
            writeValorisations(contexte, nature, evenement, cible);
    }
    const F_ACUMULERGHR* cible = premiereRubrique(donnees, nature.NE_Code);
    if (cible && rubriqueAlimentee(donnees, cible->ACG_Rubrique, cible->ACG_Element))
        writeValorisations(contexte, nature, evenement, *cible);
}

} // namespace

double valeurPour(ContexteEvaluation& contexte, const F_GHRSAL& evenement, const Operand& operande)
{
    const QScopedValueRollback seen(contexte.evenements.evenement, &evenement);
    // What is given back has the price at which a closed payslip withheld it.
    const auto planning =
        planningConnu(contexte, valeurEvenement(evenement) < 0 ? PostesConnus::QuandPayes
                                                               : PostesConnus::Aujourdhui);
    return CALCCST_CalculUneConstante(contexte, operande);
}

double valueEvenement(ContexteEvaluation& contexte, const F_GHR& nature, const F_GHRSAL& evenement)
{
    const Valorisation valorisation = valuationOf(contexte, nature, evenement);
    const std::optional<double> valeur = GHR_ValoriseEvenement(valorisation, evenement.CT_Nombre);
    if (!valeur)
        contexte.reportEcritureRefusee(valorisation.valeurs);
    return valeur.value_or(0);
}

void writeValorisations(ContexteEvaluation& contexte, const F_GHR& nature,
                        const F_GHRSAL& evenement, const F_ACUMULERGHR& cible)
{
    const Valorisation valorisation = valuationOf(contexte, nature, evenement);
    if (!GHR_EcritValorisations(valorisation, cible, operandeDeLaCible(*contexte.donnees, cible),
                                true))
        contexte.reportEcritureRefusee(valorisation.valeurs);
}

void valoriseA(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL evenement, double valeur)
{
    constexpr double negligible = 0.005;
    if (std::abs(evenement.EV_Valeur - valeur) > negligible)
        evenement.EV_FlagsControl.set(EtatEvenement::CompteEnHeuresSup, false);
    const Operand nombre = std::exchange(evenement.CT_Nombre, Operand::ofValue(valeur));
    GHR_ValoriseEtEcrit(contexte, nature, evenement);
    evenement.CT_Nombre = nombre;
    reecritEvenement(contexte, evenement);
}

Operand operandeDeLaCible(DonneesDePaie& donnees, const F_ACUMULERGHR& cible)
{
    const Operand& own = cible.ACG_Nombre;
    if (cible.ACG_Type != VersCumul || own.kind != Operand::Literal || own.value() != 0)
        return own;
    const F_CST* cumul = donnees.constanteDuCumul(cible.ACG_Constante);
    return cumul ? cumul->CT_Constante2 : own;
}

F_GHRSAL evenementDuJour(const ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour)
{
    F_GHRSAL evenement;
    PrepareCleEvenement(evenement, contexte.salarie->SA_No_Salarie, nature.NE_Code, jour, 0);
    evenement.EV_PeriodeFin = evenement.EV_DateValidite = jour;
    evenement.CT_Nombre = nature.NE_NombreDefaut;
    evenement.CT_Nombre.flags &= Byte(~Operand::Entered);
    return evenement;
}

bool createEvenement(ContexteEvaluation& contexte, F_GHRSAL& evenement)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    *evenements = evenement;
    if (!GHR_CreeEvenement(evenements, contexte.donnees->horodatage)) {
        contexte.reportEcritureRefusee(evenements);
        return false;
    }
    evenement = *evenements;
    return true;
}

void deleteEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    if (!EVT_SupprimeEvenement(*contexte.donnees, evenement))
        contexte.reportEcritureRefusee(contexte.donnees->file<F_GHRSAL>());
}

bool deleteValorisations(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const auto valeurs = contexte.donnees->file<F_VALEURSGHRSAL>();
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, evenement)) {
        if (!found(readRecord(valeurs, ligne.NoEnreg)) || !written(SDETRUIRE(valeurs))) {
            contexte.reportEcritureRefusee(valeurs);
            return false;
        }
    }
    return true;
}

void roundHoraires(ContexteEvaluation& contexte, F_GHRSAL& evenement, const F_GHR& nature)
{
    GHR_ArrondiHorairesEvenement(
        [&](const Operand& pas) { return CALCCST_CalculUneConstante(contexte, pas); }, evenement,
        nature);
}

bool reecritEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    *evenements = evenement;
    return saveEvent(contexte, evenements);
}

} // namespace ravo
