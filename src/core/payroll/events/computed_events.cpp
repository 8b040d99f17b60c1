#include "core/payroll/events/computed_events.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/open_history.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

constexpr int LabelNotValued = 548;

} // namespace

bool hasAny(const F_GHRSAL& evenement, Flags flags)
{
    return std::ranges::any_of(flags, [&](int f) { return evenement.EV_FlagsControl.test(f); });
}

DayNumber endOfPeriod(DayNumber debut, const DescripteurPeriodicite& periodicite, DayNumber last)
{
    return periodicite.periodicite == Periodicite::Autre
               ? last
               : EVT_FinDePeriode(debut, periodicite, dernierJourDeSemaine());
}

bool isPaidEvent(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return evenement.EV_DateValidite < premierJourOuvert(nature, *contexte.fiche);
}

double sumOf(ContexteEvaluation& contexte, Events evenements, int option)
{
    double sum = 0;
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
        if (nature && isValued(evenement) && nature->NE_BaseDeCalcul.test(option))
            sum += evenement.EV_Valeur;
    }
    return sum;
}

void reportUnvalued(ContexteEvaluation& contexte, Events evenements, int option)
{
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && !isValued(e) && nature->NE_BaseDeCalcul.test(option))
            contexte.report(LibelleCodeC(LabelNotValued)
                                .arg(e.NE_CodeNature.text(), FormateDate(e.EV_PeriodeFin)));
    }
}

std::map<int, double> GHR_CumuleNaturesACumuler(ContexteEvaluation& contexte, Events evenements)
{
    std::map<int, double> cumuls;
    for (const F_GHRSAL& evenement : evenements) {
        if (!isValued(evenement) ||
            std::abs(evenement.EV_Valeur) < roundingStep(contexte.decimales.constante))
            continue;
        contexte.evenements.valeurEvenement = evenement.EV_Valeur;
        for (const auto& cible : contexte.donnees->accumulations(evenement.NE_CodeNature)) {
            if (cible.ACG_Type != VersCumul || cible.ACG_Constante == 0)
                continue;
            const Operand nombre = operandeDeLaCible(*contexte.donnees, cible);
            const bool given = nombre.isCode() || nombre.value() != 0;
            cumuls[cible.ACG_Constante] +=
                sensDeLAccumulation(cible) *
                (given ? valeurPour(contexte, evenement, nombre) : evenement.EV_Valeur.get());
        }
    }
    return cumuls;
}

F_GHRSAL createComputed(ContexteEvaluation& contexte, const ShortString<4>& code, Periode periode,
                        std::optional<double> valeur, int flag)
{
    const F_GHR* nature = contexte.donnees->nature(code);
    if (!nature) {
        contexte.report(programText(u"CAL08").arg(FormateDate(periode.debut), code.text()));
        return {};
    }
    F_GHRSAL evenement = evenementDuJour(contexte, *nature, periode.debut);
    giveNatureTo(evenement, *nature);
    if (valeur)
        evenement.CT_Nombre = Operand::ofValue(*valeur);
    evenement.EV_PeriodeFin = periode.fin;
    evenement.EV_DateValidite = validiteDuJour(nature, *contexte.fiche, periode.fin);
    evenement.EV_FlagsControl.set(flag);
    if (!createEvenement(contexte, evenement))
        return {};
    BilanEvenements bilan;
    EVT_TraiteUnEvenement(contexte, ModeEvenements::HeuresEtRepos, *nature, evenement, bilan);
    if (bilan.traite)
        EVT_CreeHistoriqueAffectation(contexte);
    if (evenement.EV_Valeur != 0)
        EVT_AjouteLigneJournal(
            contexte, GenreDeLigne::Evenement,
            programText(u"TPSCRE").arg(FormateDate(periode.debut), FormateDate(periode.fin),
                                       CALCCST_FormateReel(7, 2, evenement.EV_Valeur),
                                       nature->NE_Intitule.text()));
    return evenement;
}

void setFlag(ContexteEvaluation& contexte, F_GHRSAL& evenement, int flag, bool wanted)
{
    if (evenement.EV_FlagsControl.test(flag) == wanted)
        return;
    evenement.EV_FlagsControl.set(flag, wanted);
    // Another planning may count it in another way than it was told.
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    if (evenement.NoEnreg == 0 || !found(readRecord(evenements, evenement.NoEnreg)))
        return;
    F_GHRSAL telle = *evenements;
    telle.EV_FlagsControl.set(flag, wanted);
    reecritEvenement(contexte, telle);
}

std::optional<Periode> whileEmployed(const F_RENSSAL& fiche, Periode periode)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if ((depart != 0 && depart < periode.debut) ||
        (precedeSonContrat(fiche, periode.debut) && precedeSonContrat(fiche, periode.fin)))
        return std::nullopt;
    return Periode{periode.debut, depart != 0 ? std::min(depart, periode.fin) : periode.fin};
}

namespace {

void generate(ContexteEvaluation& contexte, const F_GHR& nature, Periode periode, Events all)
{
    const auto others = withoutOwn(contexte, all, [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == nature.NE_Code && hasAny(e, {EtatEvenement::CreeParLot});
    });
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!others || !worked || periode.fin < contexte.fiche->FP_Societe_.DateDEmbauche)
        return;
    const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, *others);
    const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
    const F_GHRSAL evenement =
        createComputed(contexte, nature.NE_Code, *worked, std::nullopt, EtatEvenement::CreeParLot);
    if (evenement.NoEnreg != 0 && evenement.EV_Valeur == 0)
        deleteEvenement(contexte, evenement);
}

// What earlier runs made of natures that are no longer automatic, and that no payslip has paid.
void removeObsolete(ContexteEvaluation& contexte, Periode range, const QStringList& naturesExclues)
{
    for (const F_GHRSAL& e : evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                 contexte.salarie->SA_No_Salarie, range)) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool automatic =
            nature && nature->NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique);
        if (hasAny(e, {EtatEvenement::CreeParLot}) && !automatic && !isPaidEvent(contexte, e) &&
            !naturesExclues.contains(e.NE_CodeNature.text()))
            removeEvenement(contexte, e);
    }
}

} // namespace

void GHR_RegenerationAutomatique(ContexteEvaluation& contexte, Periode range,
                                 const QStringList& naturesExclues)
{
    removeObsolete(contexte, range, naturesExclues);
    for (const F_GHR& nature : contexte.donnees->natures()) {
        if (!nature.NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique) ||
            naturesExclues.contains(nature.NE_Code.text()))
            continue;
        const DescripteurPeriodicite periodicite{Periodicite(nature.NE_PeriodiciteAuto)};
        forEachPeriod(
            contexte, {EVT_DebutDePeriode(periodicite.periodicite, range.debut), range.fin},
            periodicite,
            [&](Periode periode, Events all) { generate(contexte, nature, periode, all); });
    }
}

void removeEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    DonneesDePaie& donnees = *contexte.donnees;
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, evenement)) {
        const F_ACUMULERGHR* cible =
            isLigneDuJour(ligne) ? nullptr : accumulationDe(donnees, ligne);
        if (!cible)
            continue;
        const double valeur = -sensDeLAccumulation(*cible) * ligne.VG_Valeur;
        if (cible->ACG_Type == VersCumul)
            addToOpenCumul(contexte, cible->ACG_Constante, valeur, false);
        else if (const F_RUB* rubrique = donnees.rubrique(cible->ACG_Rubrique))
            addToOpenRubrique(contexte, *rubrique, Element(cible->ACG_Element.get()), valeur,
                              false);
    }
    deleteEvenement(contexte, evenement);
}

} // namespace ravo
