#include "features/reports/hr/training/participation_list.h"

#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/standard_messages.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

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
enum Champ {
    CodeNature = 1,
    IntituleNature,
    Budget,
    BudgetDeductible,
    Reel,
    ReelDeductible,
    CoutSurPeriode,
    CoutDeductibleSurPeriode = 17
};
constexpr int champJours = 33;

bool isCoutSurPeriode(const F_CRT& champ)
{
    return champ.CR_Groupe == CoutsParNature &&
           (champ.CR_Numero == CoutSurPeriode || champ.CR_Numero == CoutDeductibleSurPeriode);
}

ValeurGA valeur(ValueRef champ)
{
    return {champ.number(), champ.text()};
}

} // namespace

void TObjetEditionGAFormation::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    etapes_.read();
}

void TObjetEditionGAFormation::EnregistreGestionnaires()
{
    TObjetEditionGASimple::EnregistreGestionnaires();
    etapes_.declare(*this);
    bind("ordre", ordre_);
}

Lancement TObjetEditionGAFormation::LanceImpression()
{
    if (TObjetEditionGASimple::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    if (actualiseCoutsDesSessions(
            [this](const F_FORMATION& session) { return keep(session, periode()); }))
        return Lancement::Continue;
    tell(MessageStandard::EcritureRefusee);
    return Lancement::Arret;
}

bool TObjetEditionGAFormation::keep(const F_FORMATION& session, const Periode& jours) const
{
    return session.FO_DateDebut >= jours.debut && session.FO_DateDebut <= jours.fin &&
           (etapes_.toutes() || etapes_.keep(session));
}

std::vector<TObjetEditionGAFormation::Ligne>
TObjetEditionGAFormation::lignesDe(const Inscription& inscription, bool parNature,
                                   const GardeCout& garde) const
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
        if (garde && !garde(cout))
            continue;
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
        if (garde && !garde(cout))
            continue;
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
    std::vector<Inscription> suivies =
        inscriptionsDe(salarie->SA_Matricule,
                       [&](const F_FORMATION& session) { return keep(session, colonne.periode); });
    if (ordre_ != Ordre::Date)
        std::ranges::stable_sort(suivies, {}, [this](const Inscription& inscription) {
            const F_FORMATION& session = inscription.session;
            return (ordre_ == Ordre::Session ? session.FO_Code
                    : ordre_ == Ordre::Stage ? session.ST_Stage
                                             : session.OF_Organisme)
                .text();
        });
    for (const Inscription& inscription : suivies)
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
    default:
        return isCoutSurPeriode(champ) ? std::nullopt
                                       : std::optional(ValeurGA{ligne.montant(champ.CR_Numero)});
    }
}

double TObjetEditionGAFormation::Ligne::montant(int champ) const
{
    switch (champ) {
    case Budget:
        return budget;
    case BudgetDeductible:
        return budgetDeductible;
    case Reel:
    case CoutSurPeriode:
        return reel;
    case ReelDeductible:
    case CoutDeductibleSurPeriode:
        return reelDeductible;
    default:
        return 0;
    }
}

// The cost of one nature, or of one group of natures. A line that is about a nature has its own
// alone.
std::optional<ValeurGA> TObjetEditionGAFormation::champDesigne(const F_CRT& champ,
                                                               const OptionsGA& options,
                                                               const FicheGA& fiche)
{
    constexpr int desGroupes = 10;
    // Without a period of its own, the cost of all his sessions is that of the line's.
    if (isCoutSurPeriode(champ) && options.periode == OptionsGA::Aucune &&
        std::size_t(fiche.rang) < lignes_.size())
        return ValeurGA{lignes_[fiche.rang].montant(champ.CR_Numero)};
    const int table = tableDuCout(champ);
    const QString code = options.code().trimmed();
    if (table == 0 || code.isEmpty() || std::size_t(fiche.rang) >= lignes_.size())
        return std::nullopt;
    const Ligne& ligne = lignes_[fiche.rang];
    const std::vector<Ligne> siennes =
        lignesDe(ligne.inscription, false, [&](const LigneDeCout& cout) {
            return (ligne.nature.isBlank() || cout.nature == ligne.nature) &&
                   (table == TypeTableGRH::NatureCout ? cout.nature : cout.regroupement)
                           .text()
                           .trimmed() == code;
        });
    return ValeurGA{siennes.front().montant(champ.CR_Numero % desGroupes)};
}

const AtStartUp atStartUp([] {
    constexpr int ecran = 9201;
    constexpr int droit = 19300;
    saveEdition({GenreEdition::FormationsGA,
                 ecran,
                 droit,
                 "",
                 fabriqueDe<TObjetEditionGAFormation>,
                 {.triDuGenerateur = true}});
    declareScreenSample(ecran, [] { LanceEditionParNumero(GenreEdition::FormationsGA, 1); });
});

} // namespace ravo
