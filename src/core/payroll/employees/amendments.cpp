#include "core/payroll/employees/amendments.h"

#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

constexpr double rounding = 0.01;

// A constant gives those of a full time.
double heures(const ValeursSalaire& valeurs)
{
    return valeurs.HoraireBase.isCode() ? Loi::heuresParMois : valeurs.HoraireBase.value();
}

bool memesHeures(const ValeursSalaire& a, const ValeursSalaire& b)
{
    return std::abs(heures(a) - heures(b)) < rounding;
}

std::vector<F_AVENANT> avenantsDe(const File<F_AVENANT>& fichier, int salarie, DayNumber embauche)
{
    std::vector<F_AVENANT> avenants;
    PrepareCleAvenant(*fichier, salarie, embauche);
    for (const F_AVENANT& avenant : recordsOf(fichier, 1, &F_AVENANT::SA_No_Salarie))
        avenants.push_back(avenant);
    return avenants;
}

} // namespace

Avenants::Avenants(FileOwner& owner, const F_RENSSAL& fiche, const ValeursSalaire& actuelles)
    : owner_(owner), fiche_(fiche), actuelles_(actuelles),
      avenants_(avenantsDe(ownerFile<F_AVENANT>(owner), fiche.SA_No_Salarie,
                           fiche.FP_Societe_.DateDEmbauche))
{
}

DayNumber Avenants::fin() const
{
    if (avenants_.empty() || avenants_.back().AV_Definitif ||
        premierJour() > avenants_.back().AV_Debut)
        return 0;
    return avenants_.back().AV_Fin;
}

bool Avenants::finitAvec(const ValeursSalaire& nouvelles) const
{
    if (fin() == 0 || memesHeures(nouvelles, actuelles_))
        return false;
    const std::optional<ValeursSalaire> contrat = valeursSansAvenant();
    return heures(nouvelles) < heures(contrat.value_or(actuelles_)) + rounding;
}

std::optional<Avenants::Contrat> Avenants::contrat() const
{
    const std::optional<ValeursSalaire> valeurs = valeursSansAvenant();
    if (!valeurs)
        return std::nullopt;
    Operand ValeursSalaire::*const paie =
        cumulDuSalaire(fiche_.FP_Salaire_.Type) == Cumul::SalaireHoraire
            ? &ValeursSalaire::SalaireHoraire
            : &ValeursSalaire::SalaireBase;
    const ValeursSalaire premieres = valeursAu(avenants_.back().AV_Debut).value_or(actuelles_);
    const double avant = (premieres.*paie).value(), maintenant = (actuelles_.*paie).value();
    return Contrat{heures(*valeurs),
                   ((*valeurs).*paie).value() * (avant > 0 ? maintenant / avant : 1)};
}

// None if his record has them since.
std::optional<ValeursSalaire> Avenants::valeursAu(DayNumber jour) const
{
    ValeursSalaire valeurs;
    F_RENSSAL alors = fiche_;
    HST_RestaureALaDate(owner_, alors, addDays(jour, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs);
    return valeurs == ValeursSalaire() ? std::nullopt : std::optional(valeurs);
}

// Those before the latest one, or before the first of several in a row.
std::optional<ValeursSalaire> Avenants::valeursSansAvenant() const
{
    std::optional<ValeursSalaire> valeurs;
    for (auto avenant = avenants_.rbegin(); avenant != avenants_.rend(); ++avenant) {
        const std::optional<ValeursSalaire> avant = valeursAu(addDays(avenant->AV_Debut, -1));
        if (!avant)
            break;
        valeurs = avant;
        const auto precedent = std::next(avenant);
        if (precedent == avenants_.rend() || precedent->AV_Definitif ||
            !memesHeures(*avant, valeursAu(precedent->AV_Debut).value_or(actuelles_)))
            break;
    }
    return valeurs;
}

DayNumber Avenants::premierJour() const
{
    const DayNumber embauche = fiche_.FP_Societe_.DateDEmbauche;
    for (DayNumber date = DateSansFin - 1;; date = addDays(date, -1)) {
        date = HST_ChercheALaDate(owner_, TypeHistorique::Salaire, fiche_, date);
        if (date <= embauche)
            return embauche;
        const RecordFile historique =
            HST_OuvreHistoriqueSalarie(owner_, TypeHistorique::Salaire, fiche_.SA_Matricule);
        ValeursSalaire avant;
        avant.HoraireBase = historique.as<F_HST_SALAIRE>()->AR_HoraireBase;
        if (!memesHeures(avant, actuelles_))
            return addDays(date, 1);
    }
}

QString Avenants::planningDAvant() const
{
    return avenants_.empty() ? QString() : avenants_.back().AV_Planning.text().trimmed();
}

bool Avenants::putFin(DayNumber fin, const QString& planning)
{
    const DayNumber debut = premierJour();
    const bool known = !avenants_.empty() && avenants_.back().AV_Debut == debut;
    if (known && fin == 0) // the days that are paid had it
        return finish(
            std::min(avenants_.back().AV_Fin.get(), fiche_.FP_Salaire_.DateDeCloture.get()), true);
    if (!known && !avenants_.empty() && avenants_.back().AV_Fin >= debut &&
        !finish(addDays(debut, -1), avenants_.back().AV_Definitif))
        return false;
    // Of several in a row, the first one came after his own.
    const bool follows = !known && !avenants_.empty() && !avenants_.back().AV_Definitif &&
                         addDays(avenants_.back().AV_Fin, 1) >= debut;
    return fin < debut || write(debut, fin, false, follows ? planningDAvant() : planning);
}

bool Avenants::write(DayNumber debut, DayNumber fin, bool definitif, const QString& planning)
{
    const File<F_AVENANT> fichier = ownerFile<F_AVENANT>(owner_);
    PrepareCleAvenant(*fichier, fiche_.SA_No_Salarie, debut);
    const bool known = found(SCHERCHER(fichier, 1));
    if (!known) {
        PrepareCleAvenant(*fichier, fiche_.SA_No_Salarie, debut);
        fichier->AV_Planning = planning;
    }
    fichier->AV_Fin = fin;
    fichier->AV_Definitif = definitif;
    return written(known ? SMODIFIER(fichier) : SCREER(fichier));
}

// The latest one. Ended before it began, it never was.
bool Avenants::finish(DayNumber fin, bool definitif)
{
    const DayNumber debut = avenants_.back().AV_Debut;
    if (fin >= debut)
        return write(debut, fin, definitif);
    const File<F_AVENANT> fichier = ownerFile<F_AVENANT>(owner_);
    PrepareCleAvenant(*fichier, fiche_.SA_No_Salarie, debut);
    return !found(SCHERCHER(fichier, 1)) || written(SDETRUIRE(fichier));
}

bool Avenants::augmente(DayNumber debut) const
{
    const std::optional<ValeursSalaire> avant = valeursAu(addDays(debut, -1));
    return !avant || heures(valeursAu(debut).value_or(actuelles_)) > heures(*avant);
}

double sansAvenant(ContexteEvaluation& contexte, Periode jours,
                   const std::function<double(Periode)>& valeur,
                   const std::function<int(Periode)>& nombre)
{
    if (jours.debut == 0 || jours.fin < jours.debut)
        return valeur(jours);
    const auto augmente = [&](const F_AVENANT& avenant) {
        const F_RENSSAL& fiche = *contexte.fiche;
        return Avenants(contexte.fichiers, fiche,
                        readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type).salaire)
            .augmente(avenant.AV_Debut);
    };
    double somme = 0;
    const auto add = [&](Periode siens) {
        if (siens.debut > siens.fin)
            return;
        const double part = siens == jours ? 1 : double(nombre(siens)) / nombre(jours);
        somme += part == 0 ? 0 : valeur(siens) * part;
    };
    DayNumber debut = jours.debut;
    for (const F_AVENANT& avenant :
         avenantsDe(contexte.donnees->file<F_AVENANT>(), contexte.fiche->SA_No_Salarie, 0)) {
        if (avenant.AV_Fin < debut || avenant.AV_Debut > jours.fin || !augmente(avenant))
            continue;
        add({debut, addDays(avenant.AV_Debut, -1)});
        debut = addDays(avenant.AV_Fin, 1);
    }
    add({debut, jours.fin});
    return somme;
}

} // namespace ravo
