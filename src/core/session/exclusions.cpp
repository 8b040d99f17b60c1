#include "core/session/exclusions.h"

#include "core/session/commands.h"

#include <algorithm>
#include <vector>

namespace ravo {
namespace {

using enum Travail;
using Travaux = std::vector<Travail>;

// Whichever came first.
constexpr std::pair<Travail, Travail> exclusions[] = {
    {Bulletins, FicheDuPlan},         {Acomptes, Acomptes},       {Acomptes, SaisieDesAcomptes},
    {Ventilation, Ventilation},       {Indicateurs, Indicateurs}, {CumulsDAS, CumulsDAS},
    {CumulsDAS, PanneauDAS},          {Temps, CalendrierSociete}, {SaisieTemps, CalendrierSociete},
    {Planning, GenerationDuPlanning},
};

// The first waits for the second, which has a list of its own (reservations.cpp).
constexpr std::pair<Travail, Travail> attentes[] = {
    {LectureDuPlan, SuppressionDansLePlan},
    {Questionnaires, ReponsesAuQuestionnaire},
    {Temps, GrilleOuverte},
};

// The reservations that commands wait for.
enum Traitement {
    SuppressionPlan = 2000,
    CorrectionHistorique = 2009,
    PremiereVentilation = 2013,
    DerniereVentilation = 2020,
    SaisieSurGrille = 2024,
    FicheRubrique = 2250,
    FicheConstante = 2251,
    TablesDuTemps = 2252,
    SocieteExclusive = 2501,
    ReponsesDeLaSociete = 2509,
    ReponsesDuBulletin = 2510,
    LotDeSocietes = 2533,
};

Travaux travauxDuTraitement(int numero)
{
    switch (numero) {
    case SuppressionPlan:
        return {SuppressionDansLePlan};
    case CorrectionHistorique:
    case SocieteExclusive:
        return {Seul};
    case SaisieSurGrille:
        return {GrilleOuverte};
    case FicheRubrique:
    case FicheConstante:
        return {FicheDuPlan};
    case TablesDuTemps:
        return {CalendrierSociete};
    case ReponsesDeLaSociete:
    case ReponsesDuBulletin:
        return {ReponsesAuQuestionnaire};
    default:
        return numero >= PremiereVentilation && numero <= DerniereVentilation ? Travaux{Ventilation}
                                                                              : Travaux();
    }
}

Travaux travauxDe(int numero, bool modeSQL)
{
    const MainCommand* command = findCommand(numero);
    if (!command)
        return travauxDuTraitement(numero);
    return modeSQL && command->libreSurServeur ? Travaux() : command->travaux;
}

bool fait(const Travaux& travaux, Travail travail)
{
    return std::ranges::find(travaux, travail) != travaux.end();
}

} // namespace

bool doitAttendre(int nouveau, int existant, bool modeSQL)
{
    const Travaux siens = travauxDe(nouveau, modeSQL);
    const Travaux autres = travauxDe(existant, modeSQL);
    const auto listed = [](const auto& pairs, const Travaux& one, const Travaux& other) {
        return std::ranges::any_of(pairs, [&](const auto& pair) {
            return fait(one, pair.first) && fait(other, pair.second);
        });
    };
    return fait(siens, Seul) || fait(autres, Seul) ||
           (nouveau == existant && fait(siens, UneFois)) || listed(exclusions, siens, autres) ||
           listed(exclusions, autres, siens) || listed(attentes, siens, autres);
}

bool takeSociete(int numero, bool modeSQL)
{
    enum Commande {
        ReorganiserLesFichiers = 46,
        ParametresSociete = 120,
        ParametresPaie = 127,
        CloturerLeMois = 139,
        OuvrirLeMois = 141,
        VerifierLesCumuls = 195,
        Importer = 196,
        MotDePasse = 233,
        ParametresTemps = 234,
        ConvertirLaMonnaie = 384,
    };
    switch (numero) {
    case ParametresSociete:
    case ParametresPaie:
    case ParametresTemps:
        return !modeSQL;
    case ReorganiserLesFichiers:
    case CloturerLeMois:
    case OuvrirLeMois:
    case VerifierLesCumuls:
    case Importer:
    case MotDePasse:
    case ConvertirLaMonnaie:
    case LotDeSocietes:
        return true;
    default:
        return false;
    }
}

} // namespace ravo
