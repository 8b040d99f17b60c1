#include "features/employees/list/list_kinds.h"

#include "core/session/commands.h"
#include "toolkit/common/employee_actions.h"

#include <algorithm>

namespace ravo {
namespace {

using enum GenreListe;
namespace Action = ActionSalarie;

constexpr int plain = EcranListeSalaries;

// clang-format off
constexpr ProfilListe profils[] = {
    // kind               screen processing, Enter, print, right to tick, in the run only, main command
    {Fiches,                plain, 117, 0, Action::ImprimerFiche, {}, false, 117},
    {Acomptes,              400,   142, CommandeListe::SaisirAcompte, Action::ImprimerAcomptes,
                                        DroitListe::Acomptes, true, 142},
    {Bulletins,             307,   131, Action::SaisirBulletin, Action::ImprimerBulletins, {}, true, 131},
    {HistoriqueBulletins,   315,   171, Action::HistoriqueBulletins, Action::ImprimerCumuls, {}, false, 171},
    {HistoriqueBulletins,   378,   172, Action::HistoriqueCumuls, Action::ImprimerCumuls, {}, false, 172},
    {Registre,              plain, 117, 0, 0, {}, false, 202},
    {Participation,         543,   212, CommandeListe::SaisirParticipation, 0,
                                        DroitListe::Participation, false, 212},
    {ValeursRubriques,      532,   0},
    {Indicateurs,           plain, 217, Action::Indicateurs, 0, {}, false, 217},
    {HistoriqueIndicateurs, plain, 221, Action::HistoriqueIndicateurs, 0, {}, false, 221},
    {Temps,                 plain, 223, Action::Temps, 0, 22300, true, 223},
    {Prets,                 plain, 12,  Action::Prets, Action::ImprimerPrets, 1202, false, 12},
    {Formation,             plain, 260, 0, 0, 26002},
    {DemandesFormation,     plain, 282, 0, 0, 28202},
    {Participants,          plain, 260, 0, 0, 26002},
    {Calendriers,           plain, 362, 0, 0, {}, false, 362},
    {Compteurs,             plain, 363, 0, 0, {}, false, 363},
    {GrilleHeures,          plain, 299, Action::GrillePlanning, 0, 0, false, 299},
    {Planning,              plain, 372, Action::FeuilleDAbsences, 0, 37200, true, 372},
    {Entretiens,            plain, 400, Action::Entretiens, 0, {}, false, 400},
    {Carriere,              plain, 408, CommandeListe::Carriere, 0, {}, false, 408},
    {DeclarationEmbauche,   188,   117, Action::DeclarationEmbauche},
    {ChoixMultiple,         1376,  117, 0, 0, 0},
};
// clang-format on

// The navigation bar knows three of the lists by other numbers.
constexpr std::pair<int, int> synonyms[] = {{117, 70}, {131, 73}, {223, 74}};

std::vector<Travail> travauxDe(GenreListe genre)
{
    switch (genre) {
    case Acomptes:
        return {Travail::SaisieDesAcomptes};
    case Indicateurs:
    case HistoriqueIndicateurs:
        return {Travail::Indicateurs};
    case Temps:
        return {Travail::Temps};
    case Calendriers:
    case Compteurs:
        return {Travail::Planning};
    default:
        return {};
    }
}

std::vector<Prealable> prealablesDe(const ProfilListe& profil)
{
    constexpr int historiqueBulletins = 171;
    if (profil.commandePrincipale == historiqueBulletins)
        return {Prealable::FermerTout};
    switch (profil.genre) {
    case Bulletins:
        return {Prealable::Periode};
    case Registre:
        return {Prealable::FermerTout};
    case Acomptes:
    case Participation:
        return {Prealable::Societe};
    default:
        return {};
    }
}

} // namespace

ProfilListe profilDeListe(GenreListe genre, int ecran)
{
    const auto* found = std::ranges::find_if(profils, [&](const ProfilListe& profil) {
        return profil.genre == genre && profil.ecran == ecran;
    });
    if (found == std::end(profils))
        found = std::ranges::find(profils, genre, &ProfilListe::genre);
    ProfilListe profil = found == std::end(profils) ? profils[0] : *found;
    if (ecran != 0)
        profil.ecran = ecran;
    return profil;
}

void offerListsOf(int ouverture)
{
    for (const ProfilListe& profil : profils) {
        if (profil.ouverture != ouverture || profil.commandePrincipale == 0)
            continue;
        MainCommand command{.numero = profil.commandePrincipale,
                            .prealables = prealablesDe(profil),
                            .travaux = travauxDe(profil.genre),
                            .run = [&profil] { SAL_L_OuvreListe(profil.genre, profil.ecran); }};
        registerCommand(command);
        for (const auto& [numero, synonym] : synonyms) {
            command.numero = synonym;
            if (numero == profil.commandePrincipale)
                registerCommand(command);
        }
    }
}

} // namespace ravo
