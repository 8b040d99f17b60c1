#include "core/payroll/periods/dated_raise.h"

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

void paieALHeure(F_RENSSAL& fiche, bool aLHeure)
{
    auto& type = fiche.FP_Salaire_.Type;
    if ((type == TypeSalaire::Horaire) != aLHeure)
        type = aLHeure ? TypeSalaire::Horaire : TypeSalaire::Mensuel;
}

bool convient(ContexteEvaluation& contexte, const PaieConvenue& paie)
{
    paieALHeure(*contexte.fiche, paie.aLHeure);
    const int autre = paie.aLHeure ? Cumul::SalaireMensuel : Cumul::SalaireHoraire;
    if (F_CUMSAL* cumul = cumulAModifier(contexte, autre))
        cumul->VB_.ElementCum = Operand();
    for (const auto& [numero, valeur] :
         {std::pair(cumulDuSalaire(contexte.fiche->FP_Salaire_.Type), paie.salaire),
          {int(Cumul::HoraireContrat), paie.heures}}) {
        F_CUMSAL* cumul = valeur == 0 ? nullptr : cumulAModifier(contexte, numero);
        if (!cumul)
            return false;
        cumul->VB_.ElementCum = Operand::ofValue(valeur);
    }
    return true;
}

bool dateLAugmentation(ContexteEvaluation& contexte, DayNumber premierJour,
                       const Augmente& augmente)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    DescriptionChangement changement{
        .types = EnsembleHistoriques().set(TypeHistorique::Salaire),
        .date = addDays(premierJour, -1),
        .salaire = readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type).salaire};
    F_RENSSAL alors = fiche;
    HST_RestaureALaDate(contexte.fichiers, alors, changement.date, changement.types,
                        &changement.salaire);
    const auto raise = [&](F_HST_SALAIRE& ancien) {
        const bool aLHeure = ancien.AR_Salaire_.Type == TypeSalaire::Horaire;
        Operand& avant = aLHeure ? ancien.AR_SalaireHoraire : ancien.AR_SalaireBase;
        if (avant.isCode() || avant.value() == 0)
            return;
        const PaieConvenue paie = augmente({avant.value(), ancien.AR_HoraireBase.value(), aLHeure});
        avant = Operand();
        (paie.aLHeure ? ancien.AR_SalaireHoraire : ancien.AR_SalaireBase) =
            Operand::ofValue(paie.salaire);
        if (paie.aLHeure != aLHeure)
            ancien.AR_Salaire_.Type = paie.aLHeure ? TypeSalaire::Horaire : TypeSalaire::Mensuel;
        if (!ancien.AR_HoraireBase.isCode())
            ancien.AR_HoraireBase = Operand::ofValue(paie.heures);
    };
    return pourChaqueSalaireDepuis(contexte.fichiers, fiche, changement.date,
                                   [&](const File<F_HST_SALAIRE>& ancien) {
                                       if (ancien->AR_Date == changement.date)
                                           return written(SDETRUIRE(ancien));
                                       raise(*ancien);
                                       return written(SMODIFIER(ancien));
                                   }) &&
           HST_EcritHistoriques(contexte.fichiers, alors, changement);
}

bool oublieLesSalaires(ContexteEvaluation& contexte, Periode jours)
{
    return pourChaqueSalaireDepuis(contexte.fichiers, *contexte.fiche, jours.debut,
                                   [&](const File<F_HST_SALAIRE>& ancien) {
                                       return ancien->AR_Date >= jours.fin ||
                                              HST_JourDuNouveauSalaire(ancien) == ancien->AR_Date ||
                                              written(SDETRUIRE(ancien));
                                   });
}

std::optional<ContratDuJour> oublieLesSalairesDepuis(ContexteEvaluation& contexte,
                                                     DayNumber premierJour, Periode jours)
{
    std::optional<ContratDuJour> dernier;
    const auto valueOf = [&](const Operand& operande) {
        return CALCCST_CalculUneConstante(contexte, operande);
    };
    const bool isDone = pourChaqueSalaireDepuis(
        contexte.fichiers, *contexte.fiche, jours.debut, [&](const File<F_HST_SALAIRE>& ancien) {
            if (ancien->AR_Date >= jours.fin || HST_JourDuNouveauSalaire(ancien) < premierJour)
                return true;
            if (!dernier)
                dernier = {jours, valueOf(ancien->AR_HoraireBase), valueOf(ancien->AR_SalaireBase),
                           valueOf(ancien->AR_SalaireHoraire)};
            return written(SDETRUIRE(ancien));
        });
    return isDone ? dernier : std::nullopt;
}

ContratConnu contratConnuLe(ContexteEvaluation& contexte, DayNumber jour)
{
    F_RENSSAL alors = *contexte.fiche;
    ValeursSalaire valeurs = readValeursDuContrat(*contexte.cumuls, alors.FP_Salaire_.Type).salaire;
    HST_RestaureALaDate(contexte.fichiers, alors, addDays(jour, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs);
    return {valeurs, alors.FP_Salaire_.Type};
}

std::optional<ChangementDeplace> deplaceLeSalaire(ContexteEvaluation& contexte, DayNumber jour,
                                                  const ContratDuJour& moyen)
{
    const auto agreedOn = [&](DayNumber day) {
        const ValeursSalaire valeurs = contratConnuLe(contexte, day).valeurs;
        const auto valueOf = [&](const Operand& operande) {
            return CALCCST_CalculUneConstante(contexte, operande);
        };
        return ContratDuJour{moyen.jours, valueOf(valeurs.HoraireBase),
                             valueOf(valeurs.SalaireBase), valueOf(valeurs.SalaireHoraire)};
    };
    const auto [debut, fin] = moyen.jours;
    const DayNumber veille = addDays(debut, -1); // of a change that turns out to have been earlier
    const ContratDuJour avant = agreedOn(veille), apres = agreedOn(fin);
    const auto paie = apres.salaire != 0 ? &ContratDuJour::salaire : &ContratDuJour::tauxHoraire;
    const double part = (moyen.*paie - avant.*paie) / (apres.*paie - avant.*paie);
    int changes = 0;
    const bool isDone = pourChaqueSalaireDepuis(contexte.fichiers, *contexte.fiche, debut,
                                                [&](const File<F_HST_SALAIRE>& ancien) {
                                                    if (ancien->AR_Date >= fin)
                                                        return true;
                                                    ++changes;
                                                    ancien->AR_Date = addDays(jour, -1);
                                                    ancien->AR_DernierJour = true;
                                                    return written(SMODIFIER(ancien));
                                                });
    if (!isDone || changes != 1 || !(part > 0 && part < 1))
        return std::nullopt;
    const int days = int(std::round(part * (daysBetween(debut, fin) + 1)));
    return ChangementDeplace{apres, addDays(fin, 1 - days)};
}

} // namespace ravo
