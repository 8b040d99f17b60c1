#include "core/payroll/events/remaining_absence.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

namespace ravo {

Demies demiesDe(const F_GHRSAL& e)
{
    const Demies entieres{2 * e.EV_PeriodeDebut, 2 * e.EV_PeriodeFin + 1};
    const Demies demies{entieres.debut + (e.EV_ApresMidi != 0), entieres.fin - (e.EV_Matin != 0)};
    return demies.debut <= demies.fin ? demies : entieres;
}

void setDemies(F_GHRSAL& e, Demies demies)
{
    const Demies avant = demiesDe(e);
    e.EV_PeriodeDebut = DayNumber(demies.debut / 2);
    e.EV_ApresMidi = Byte(demies.debut % 2);
    e.EV_PeriodeFin = DayNumber(demies.fin / 2);
    e.EV_Matin = Byte(demies.fin % 2 == 0);
    if (avant.debut != demies.debut)
        e.EV_HeureDebut = 0;
    if (avant.fin != demies.fin)
        e.EV_HeureFin = 0;
}

namespace {

// The part of its number that falls on these days.
double nombreEntre(ContexteEvaluation& contexte, F_GHRSAL entier, Demies demies)
{
    const Demies siennes = demiesDe(entier);
    const Demies communes{std::max(siennes.debut, demies.debut), std::min(siennes.fin, demies.fin)};
    const double nombre =
        entier.CT_Nombre.isCode() ? valeurEvenement(entier) : entier.CT_Nombre.value();
    if (communes == siennes)
        return nombre;
    entier.CT_Nombre = Operand::ofValue(nombre, Operand::Entered | NombrePartage);
    F_GHRSAL part = entier;
    setDemies(part, communes);
    partageSelonLesDates(contexte, entier, part);
    return part.CT_Nombre.value();
}

class Reste {
public:
    Reste(ContexteEvaluation& contexte, const F_GHRSAL& dite, const std::vector<F_GHRSAL>& payees)
        : contexte_(contexte), dite_(dite), demies_(demiesDe(dite)),
          prises_(demies_.fin - demies_.debut + 1)
    {
        for (const F_GHRSAL& payee : payees) {
            if (demiesDe(payee).touche(demies_))
                take(payee);
        }
    }

    std::vector<F_GHRSAL> parts()
    {
        if (std::ranges::count(prises_, true) == 0)
            return {dite_};
        std::vector<F_GHRSAL> parts;
        for (int rang = 0; rang < std::ssize(prises_); ++rang) {
            const int premier = rang;
            while (rang < std::ssize(prises_) && !prises_[rang])
                ++rang;
            if (rang > premier)
                add(parts, {demies_.debut + premier, demies_.debut + rang - 1});
        }
        shareNumber(parts);
        return parts;
    }

private:
    // What was given back since is to withhold again.
    void take(const F_GHRSAL& payee)
    {
        const Demies siennes = demiesDe(payee);
        const Demies communes{std::max(siennes.debut, demies_.debut),
                              std::min(siennes.fin, demies_.fin)};
        const std::vector<F_GHRSAL> duTemps = evenementsDeLaPeriode(
            contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
            {payee.EV_PeriodeDebut, payee.EV_PeriodeFin});
        const bool someBack =
            payee.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret ||
            std::ranges::any_of(duTemps, [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; });
        bool some = false;
        for (int demie = communes.debut; demie <= communes.fin; ++demie) {
            const auto jour = DayNumber(demie / 2);
            if (someBack && estRendu(contexte_, duTemps, payee.NE_CodeNature, jour))
                continue;
            prises_[demie - demies_.debut] = some = true;
        }
        if (some)
            nombrePris_ += nombreEntre(
                contexte_, payee.NE_CodeNature == dite_.NE_CodeNature ? payee : dite_, communes);
    }

    // The days off after a leave that was taken went with it.
    void add(std::vector<F_GHRSAL>& parts, Demies demies)
    {
        F_GHRSAL part = dite_;
        setDemies(part, demies);
        const F_GHR* nature = contexte_.donnees->nature(dite_.NE_CodeNature);
        if (nature && nature->NE_ImprimableBulletin &&
            prochainJourTravaille(contexte_, part.EV_PeriodeDebut) > part.EV_PeriodeFin)
            return;
        if (demies.debut != demies_.debut && demies.debut % 2 == 0)
            part.EV_FlagsControl.set(EtatEvenement::Suite);
        parts.push_back(part);
    }

    void shareNumber(std::vector<F_GHRSAL>& parts)
    {
        const F_GHR* nature = contexte_.donnees->nature(dite_.NE_CodeNature);
        const Operand& nombre = dite_.CT_Nombre;
        if (nombre.isCode() || (nature && nature->NE_NombreParJour))
            return;
        F_GHRSAL entiere = dite_;
        entiere.CT_Nombre.flags |= NombrePartage;
        const double reste = nombre.value() - nombrePris_;
        if (reste < NegligibleAbsence)
            return parts.clear();
        if (parts.size() == 1) {
            parts.front().CT_Nombre = Operand::ofValue(reste, nombre.flags | NombrePartage);
            return;
        }
        double ensemble = 0;
        for (F_GHRSAL& part : parts) {
            partageSelonLesDates(contexte_, entiere, part);
            ensemble += part.CT_Nombre.value();
        }
        // Typed hours may leave out a public holiday, of which each day then has its share.
        if (parts.empty() || std::abs(reste - ensemble) < NegligibleAbsence)
            return;
        Operand& most = std::ranges::max_element(parts, {}, [](const F_GHRSAL& part) {
                            return part.CT_Nombre.value();
                        })->CT_Nombre;
        most = Operand::ofValue(most.value() + reste - ensemble, most.flags);
    }

    ContexteEvaluation& contexte_;
    const F_GHRSAL& dite_;
    const Demies demies_;
    std::vector<bool> prises_;
    double nombrePris_ = 0;
};

} // namespace

std::vector<F_GHRSAL> partiesRestantes(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                                       const std::vector<F_GHRSAL>& payees)
{
    return Reste(contexte, dite, payees).parts();
}

std::vector<F_GHRSAL> resteDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                                      const std::vector<F_GHRSAL>& autres)
{
    std::vector<F_GHRSAL> parties = partiesRestantes(contexte, absence, autres);
    for (F_GHRSAL& partie : parties)
        partie.EV_FlagsControl.set(EtatEvenement::Suite,
                                   absence.EV_FlagsControl.test(EtatEvenement::Suite) &&
                                       partie.EV_PeriodeDebut == absence.EV_PeriodeDebut);
    return parties;
}

bool repeteSurtout(Periode connue, DayNumber debut)
{
    return 2 * daysBetween(connue.debut, debut) <= daysBetween(connue.debut, connue.fin) + 1;
}

bool ditLaSuite(const F_GHR& nature, Periode connue, DayNumber paye, DayNumber debut)
{
    return debut == DonneDebutDeMois(debut) || debut == addDays(paye, 1) ||
           (nature.NE_ArretsDeTravail != 0 && debut > paye && !repeteSurtout(connue, debut));
}

} // namespace ravo
