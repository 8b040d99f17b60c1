#include "core/payroll/employees/past_salary.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <array>
#include <vector>

namespace ravo {
namespace {

using Valeur = Operand ValeursSalaire::*;
constexpr std::array<Valeur, 4> toutes{&ValeursSalaire::SalaireBase,
                                       &ValeursSalaire::SalaireHoraire,
                                       &ValeursSalaire::HoraireBase, &ValeursSalaire::HoraireHebdo};

bool same(Operand a, const Operand& b)
{
    a.flags = b.flags;
    return a == b;
}

ValeursSalaire valeursDe(const F_HST_SALAIRE& ancien)
{
    return {ancien.AR_SalaireBase, ancien.AR_SalaireHoraire, ancien.AR_HoraireBase,
            ancien.AR_HoraireHebdo};
}

// What he earned from that day on, with the first day of each.
std::vector<std::pair<DayNumber, ValeursSalaire>> salairesDepuis(FileOwner& owner,
                                                                 const F_RENSSAL& fiche,
                                                                 const ValeursSalaire& actuelles,
                                                                 DayNumber premierJour)
{
    std::vector<std::pair<DayNumber, ValeursSalaire>> salaires;
    DayNumber debut = premierJour;
    pourChaqueSalaireDepuis(owner, fiche, premierJour, [&](const File<F_HST_SALAIRE>& ancien) {
        salaires.emplace_back(debut, valeursDe(*ancien));
        debut = HST_JourDuNouveauSalaire(*ancien);
        return true;
    });
    salaires.emplace_back(debut, actuelles);
    return salaires;
}

double prixDeLHeure(const ValeursSalaire& valeurs, int type)
{
    if (cumulDuSalaire(type) == Cumul::SalaireHoraire)
        return valeurs.SalaireHoraire.value();
    const Operand& heures = valeurs.HoraireBase;
    const double parMois = heures.isCode() ? Loi::heuresParMois : heures.value();
    return parMois > 0 ? valeurs.SalaireBase.value() / parMois : 0;
}

} // namespace

bool pourChaqueSalaireDepuis(FileOwner& owner, const F_RENSSAL& fiche, DayNumber date,
                             const std::function<bool(const File<F_HST_SALAIRE>&)>& visit)
{
    const RecordFile historique =
        HST_PrepareCle(owner, TypeHistorique::Salaire, fiche.SA_Matricule, date);
    const File<F_HST_SALAIRE> ancien = historique.as<F_HST_SALAIRE>();
    std::vector<RecordNumber> lignes;
    for (Status status = SCHERCHER(historique, 1);
         hasRecord(status) && ancien->SA_Matricule == fiche.SA_Matricule;
         status = SAVANCER(historique, 1)) {
        if (ancien->AR_Date != DateSansFin) // an open record is no change
            lignes.push_back(historique.recordNumber());
    }
    return std::ranges::all_of(lignes, [&](RecordNumber ligne) {
        return found(readRecord(historique, ligne)) && visit(ancien);
    });
}

DayNumber finDuSalaireDAvant(FileOwner& owner, const F_RENSSAL& fiche,
                             Operand ValeursSalaire::*valeur, double montant)
{
    DayNumber fin = 0;
    pourChaqueSalaireDepuis(owner, fiche, PremierJour, [&](const File<F_HST_SALAIRE>& ancien) {
        const Operand avant = valeursDe(*ancien).*valeur;
        if (!avant.isCode() && avant.value() == montant)
            fin = HST_JourDuNouveauSalaire(*ancien);
        return true;
    });
    return fin;
}

bool aChangeDeSalaireApres(FileOwner& owner, const F_RENSSAL& fiche, DayNumber premierJour)
{
    return !pourChaqueSalaireDepuis(owner, fiche, premierJour, [](const auto&) { return false; });
}

bool changeSalairesDepuis(FileOwner& owner, const F_RENSSAL& fiche, const ValeursSalaire& actuelles,
                          DayNumber premierJour, const std::function<void(ValeursSalaire&)>& change)
{
    DescriptionChangement avant{.types = EnsembleHistoriques().set(TypeHistorique::Salaire),
                                .date = addDays(premierJour, -1),
                                .salaire = actuelles};
    const RecordFile historique =
        HST_PrepareCle(owner, TypeHistorique::Salaire, fiche.SA_Matricule, avant.date);
    if (!historique)
        return false;
    if (!found(SCHERCHER(historique, 1))) {
        F_RENSSAL alors = fiche;
        HST_RestaureALaDate(owner, alors, avant.date, avant.types, &avant.salaire);
        if (!HST_EcritHistoriques(owner, alors, avant))
            return false;
    }
    return pourChaqueSalaireDepuis(owner, fiche, premierJour,
                                   [&](const File<F_HST_SALAIRE>& ancien) {
                                       ValeursSalaire valeurs = valeursDe(*ancien);
                                       change(valeurs);
                                       ancien->AR_SalaireBase = valeurs.SalaireBase;
                                       ancien->AR_SalaireHoraire = valeurs.SalaireHoraire;
                                       ancien->AR_HoraireBase = valeurs.HoraireBase;
                                       ancien->AR_HoraireHebdo = valeurs.HoraireHebdo;
                                       return written(SMODIFIER(ancien));
                                   });
}

bool dateSonSalaire(FileOwner& owner, const F_RENSSAL& fiche, DayNumber poste)
{
    constexpr int recentMonths = 3;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (AjouteMois(poste, recentMonths) > mois)
        return true;
    F_RENSSAL alors = fiche;
    HST_RestaureALaDate(owner, alors, poste,
                        EnsembleHistoriques().set(TypeHistorique::Affectation));
    return AjouteMois(poste, Loi::moisReclamables) > mois &&
           alors.FP_Affectation_.DateEntree != poste;
}

// Whether just these were agreed from just that day on: a list that has them says nothing new.
bool repete(FileOwner& owner, const F_RENSSAL& fiche, const ValeursSalaire& actuelles,
            const ValeursSalaire& valeurs, DayNumber premierJour)
{
    const auto salaires = salairesDepuis(owner, fiche, actuelles, addDays(premierJour, -1));
    return salaires.size() > 2 && salaires[1].first == premierJour &&
           std::ranges::all_of(toutes,
                               [&](Valeur v) { return same(valeurs.*v, salaires[1].second.*v); });
}

// One that is better paid than the newer salary takes its place.
std::optional<SalairePasse> retireSalairePasse(FileOwner& owner, const F_RENSSAL& lue,
                                               F_RENSSAL& fiche, const ValeursSalaire& lues,
                                               ValeursSalaire& valeurs)
{
    const DayNumber depuis = fiche.FP_Affectation_.DateEntree;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const int type = fiche.FP_Salaire_.Type;
    if (depuis == lue.FP_Affectation_.DateEntree || depuis <= addDays(embauche, 1) ||
        embauche != lue.FP_Societe_.DateDEmbauche || type != lue.FP_Salaire_.Type ||
        fiche.FP_Societe_.DateDepart != lue.FP_Societe_.DateDepart ||
        std::ranges::all_of(toutes, [&](Valeur v) { return same(valeurs.*v, lues.*v); }) ||
        (!dateSonSalaire(owner, lue, depuis) && !repete(owner, lue, lues, valeurs, depuis)))
        return std::nullopt;
    const auto salaires = salairesDepuis(owner, lue, lues, depuis);
    if (salaires.size() < 2)
        return std::nullopt;
    ValeursSalaire alors = salaires.front().second;
    SalairePasse passe{{depuis, DateSansFin}, alors};
    ValeursSalaire gardees = valeurs;
    for (const Valeur valeur : toutes) {
        if (same(valeurs.*valeur, lues.*valeur))
            continue;
        const auto next = std::ranges::find_if(salaires, [&](const auto& salaire) {
            return !same(salaire.second.*valeur, alors.*valeur);
        });
        if (next == salaires.end())
            return std::nullopt;
        passe.valeurs.*valeur = valeurs.*valeur;
        (passe.valeurs.*valeur).flags = 0;
        passe.jours.fin = std::min(passe.jours.fin, addDays(next->first, -1));
        gardees.*valeur = lues.*valeur;
    }
    constexpr double rounding = 0.005;
    if (prixDeLHeure(passe.valeurs, type) > prixDeLHeure(lues, type) + rounding)
        return std::nullopt;
    valeurs = gardees;
    fiche.FP_Affectation_.DateEntree = lue.FP_Affectation_.DateEntree;
    fiche.FP_ModaliteDExerciceDuTravail = lue.FP_ModaliteDExerciceDuTravail;
    return passe;
}

bool ecritSalairePasse(FileOwner& owner, F_RENSSAL& fiche, const ValeursSalaire& actuelles,
                       const SalairePasse& passe)
{
    const ValeursSalaire alors =
        salairesDepuis(owner, fiche, actuelles, passe.jours.debut).front().second;
    std::array<bool, toutes.size()> isOver{};
    noteSalaireRevu(fiche, passe.jours.debut);
    return changeSalairesDepuis(owner, fiche, actuelles, passe.jours.debut,
                                [&](ValeursSalaire& valeurs) {
                                    for (std::size_t rang = 0; rang < toutes.size(); ++rang) {
                                        const Valeur valeur = toutes[rang];
                                        isOver[rang] |= !same(valeurs.*valeur, alors.*valeur);
                                        if (!isOver[rang])
                                            valeurs.*valeur = passe.valeurs.*valeur;
                                    }
                                });
}

bool corrigeSalaireAu(ContexteEvaluation& contexte, DayNumber jour, double salaire, double heures)
{
    constexpr double halfACent = 0.005;
    bool isFirst = true;
    return pourChaqueSalaireDepuis(
        contexte.fichiers, *contexte.fiche, jour, [&](const File<F_HST_SALAIRE>& ancien) {
            if (!std::exchange(isFirst, false))
                return true;
            const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
            bool changed = false;
            const auto put = [&](Operand& operande, double valeur) {
                if (valeur == 0 ||
                    std::abs(CALCCST_CalculUneConstante(contexte, operande) - valeur) < halfACent)
                    return;
                operande = Operand::ofValue(valeur);
                changed = true;
            };
            put(isByTheHour ? ancien->AR_SalaireHoraire : ancien->AR_SalaireBase, salaire);
            put(ancien->AR_HoraireBase, heures);
            return !changed || written(SMODIFIER(ancien));
        });
}

void noteSalaireRevu(F_RENSSAL& fiche, DayNumber premierJour)
{
    Day& depuis = fiche.FP_SalaireRevuDepuis;
    if (premierJour <= fiche.FP_Salaire_.DateDeCloture)
        depuis = depuis == 0 ? premierJour : std::min(depuis.get(), premierJour);
}

} // namespace ravo
