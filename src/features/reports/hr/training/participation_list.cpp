#include "features/reports/hr/training/participation_list.h"

#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/training/sessions.h"

namespace ravo {
namespace {

// Of the fields that are not stored as they print.
enum Groupe {
    Sessions = 81,
    Participants,
    Stages,
    Durees = 156,
    Absences = 157,
    CoutsParNature = 161
};
enum Champ { CodeNature = 1, IntituleNature, Budget, BudgetDeductible, Reel, ReelDeductible };
constexpr int champJours = 33;

ValeurGA valeur(ValueRef champ)
{
    return {champ.number(), champ.text()};
}

} // namespace

std::vector<TObjetEditionGAFormation::Ligne>
TObjetEditionGAFormation::lignesDe(const Inscription& inscription, bool parNature) const
{
    std::vector<Ligne> lignes;
    const auto ligneDe = [&](const LigneDeCout& cout) -> Ligne& {
        const ShortString<10> nature = parNature ? cout.nature : ShortString<10>();
        const auto known = std::ranges::find(lignes, nature, &Ligne::nature);
        return known != lignes.end() ? *known : lignes.emplace_back(Ligne{inscription, nature});
    };
    const F_FORMATION& session = inscription.session;
    const int inscrits = std::max(TActualisationCout::CompteParticipants(session.FO_Code), 1);
    for (const LigneDeCout& cout : coutsDeLaSession(session.FO_Code)) {
        Ligne& ligne = ligneDe(cout);
        const auto part = [&](Cout::Montant montant) {
            return ArrondiSelonDecimales(GenreDecimales::Montants,
                                         cout.montants[montant] / inscrits);
        };
        if (cout.collectif) {
            ligne.budget += part(Cout::Budget);
            ligne.budgetDeductible += part(Cout::BudgetDeductible);
            ligne.reel += part(Cout::Reel);
            ligne.reelDeductible += part(Cout::ReelDeductible);
        } else {
            ligne.budget += cout.montants[Cout::BudgetIndividuel];
            ligne.budgetDeductible += cout.montants[Cout::BudgetIndividuelDeductible];
        }
    }
    for (const LigneDeCout& cout : coutsDuParticipant(inscription.fiche.IdPartic)) {
        Ligne& ligne = ligneDe(cout);
        ligne.reel += cout.montants[Cout::ReelIndividuel];
        ligne.reelDeductible += cout.montants[Cout::ReelIndividuelDeductible];
    }
    if (lignes.empty())
        lignes.push_back({inscription});
    return lignes;
}

std::vector<FicheGA> TObjetEditionGAFormation::fichesDe(Colonne& colonne)
{
    const bool parNature = std::ranges::any_of(liste_->colonnes, [](const ColonneGA& each) {
        return each.champ && each.champ->CR_Groupe == CoutsParNature &&
               each.champ->CR_Numero <= IntituleNature;
    });
    lignes_.clear();
    for (const Inscription& inscription :
         inscriptionsDe(salarie->SA_Matricule, [&](const F_FORMATION& session) {
             return session.FO_DateDebut >= colonne.periode.debut &&
                    session.FO_DateDebut <= colonne.periode.fin;
         }))
        std::ranges::move(lignesDe(inscription, parNature), std::back_inserter(lignes_));
    std::vector<FicheGA> fiches;
    for (std::size_t rang = 0; rang < lignes_.size(); ++rang)
        fiches.push_back({.rang = int(rang)});
    return fiches;
}

std::optional<ValeurGA> TObjetEditionGAFormation::champDeLaFiche(const F_CRT& champ,
                                                                 const FicheGA& fiche)
{
    if (std::size_t(fiche.rang) >= lignes_.size())
        return std::nullopt;
    Ligne& ligne = lignes_[fiche.rang];
    F_FORMATION& session = ligne.inscription.session;
    switch (int(champ.CR_Groupe)) {
    case Sessions:
        return valeur(ResoutChampFormation(session, champ.CR_Numero));
    case Participants:
        return valeur(ResoutChampParticipant(ligne.inscription.fiche, champ.CR_Numero));
    case Stages: {
        F_STAGE stage = stageDe(session.ST_Stage);
        return valeur(ResoutChampStage(stage, champ.CR_Numero));
    }
    case Durees:
        return ValeurGA{champ.CR_Numero == champJours ? TotalJoursConvention(session)
                                                      : TotalHeuresConvention(session)};
    case Absences:
        return ValeurGA{TotalHeuresAbsenceConvention(session)};
    case CoutsParNature:
        break;
    default:
        return std::nullopt;
    }
    switch (int(champ.CR_Numero)) {
    case CodeNature:
        return ValeurGA{0, ligne.nature};
    case IntituleNature:
        return ValeurGA{0, intituleGRH(TypeTableGRH::NatureCout, ligne.nature)};
    case Budget:
        return ValeurGA{ligne.budget};
    case BudgetDeductible:
        return ValeurGA{ligne.budgetDeductible};
    case Reel:
        return ValeurGA{ligne.reel};
    case ReelDeductible:
        return ValeurGA{ligne.reelDeductible};
    default:
        return std::nullopt;
    }
}

} // namespace ravo
