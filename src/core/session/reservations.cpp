#include "core/session/reservations.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/session/records/F_INSTANCE.h"

#include <map>
#include <set>

namespace ravo {
namespace {

using Numbers = std::set<int>;
using Conflict = std::function<bool(const F_INSTANCE& candidate, const F_INSTANCE& held)>;

constexpr int employeesFile = 5;

// What makes each function wait. The rules are not all symmetric.
Numbers conflictsOf(int numero)
{
    static const Numbers payslipWork = {133, 140, 170, 218, 219, 231, 236, 237, 283,
                                        284, 293, 361, 362, 363, 364, 458, 2007};
    // clang-format off
    static const std::map<int, Numbers> table = {
        {2000, {133, 140, 170, 237, 456, 2007}},
        {2007, {2250, 2251}},
        {2024, {223, 231, 232, 236, 283, 284, 293, 458}},
        {2200, {2220}}, {2220, {2200}},
        {2201, {2221}}, {2221, {2201}},
        {2202, {2222}}, {2222, {2202}},
        {2203, {2213, 2214}}, {2213, {2203}}, {2214, {2203}},
        {2210, {2230}}, {2230, {2210}},
        {2211, {2231}}, {2231, {2211}},
        {2212, {2232}}, {2232, {2212}},
        {2250, payslipWork}, {2251, payslipWork},
        {2252, {74, 223}},
        {2509, {379}}, {2510, {379}},
        {2530, {2531}}, {2531, {2530}},
        {2532, {2532}}, {2534, {2534}},
    };
    // clang-format on
    const auto found = table.find(numero);
    return found == table.end() ? Numbers() : found->second;
}

int fileOfFunction(int numero)
{
    static const std::map<int, int> files = {{2013, 2},  {2014, 2}, {2015, 2},  {2016, 2},
                                             {2017, 4},  {2018, 5}, {2019, 24}, {2020, 12},
                                             {2025, 64}, {2026, 62}};
    const auto found = files.find(numero);
    return found == files.end() ? 0 : found->second;
}

int positionIn(const FileOwner& owner, int file)
{
    return file == 0 ? 0 : int(OFIC_DonneFichier(owner, file).recordNumber());
}

// A user never conflicts with himself.
DemandeTraitement against(int numero, Conflict conflict)
{
    return {numero, [conflict = std::move(conflict)](const auto& candidate, const auto& held) {
                return held.IN_Utilisateur != candidate.IN_Utilisateur && conflict(candidate, held)
                           ? Verdict::Conflit
                           : Verdict::Compatible;
            }};
}

DemandeTraitement against(int numero, Numbers numbers)
{
    return against(numero, [numbers = std::move(numbers)](const auto&, const F_INSTANCE& held) {
        return numbers.contains(held.IN_Numero);
    });
}

Reservation reserveListed(int numero)
{
    return MAIN_Reserve(against(numero, conflictsOf(numero)));
}

Reservation reserveRecord(int numero, int position, const Numbers& others)
{
    DemandeTraitement demande = against(numero, [&](const auto&, const F_INSTANCE& held) {
        return (held.IN_Numero == numero && held.IN_Valeur == position) ||
               others.contains(held.IN_Numero);
    });
    demande.valeur = position;
    return MAIN_Reserve(demande);
}

DemandeTraitement wholeProgram()
{
    DemandeTraitement demande = against(2500, [](const auto&, const auto&) { return true; });
    demande.general = true;
    return demande;
}

} // namespace

Reservation ReserveTraitementListe(int numero)
{
    return reserveListed(numero);
}

Reservation ReserveTraitement(int numero)
{
    return reserveListed(numero);
}

Reservation ReserveTraitementCompatible(int numero)
{
    return reserveListed(numero);
}

Reservation ReserveTraitement2007()
{
    return reserveListed(2007);
}

Reservation ReserveTraitement2024()
{
    return reserveListed(2024);
}

Reservation ReserveFonction(int numero)
{
    return MAIN_Reserve(against(numero, Numbers{numero}));
}

Reservation ReserveSorties()
{
    constexpr int sorties = 2535;
    return ReserveFonction(sorties);
}

Reservation ReserveFonctionSansExclusif(int numero)
{
    return MAIN_Reserve(against(numero, Numbers{133, 140}));
}

Reservation ReserveTraitementHors266Et276(int numero)
{
    return MAIN_Reserve({numero, [](const auto&, const F_INSTANCE& held) {
                             return held.IN_Numero == 266 || held.IN_Numero == 276
                                        ? Verdict::Conflit
                                        : Verdict::Compatible;
                         }});
}

Reservation ReserveFonctionDossier(int numero)
{
    DemandeTraitement demande = against(numero, Numbers{numero});
    demande.proprietaire = PRCI_CodeSociete();
    if (!PRCI_AutreTraitement(demande.proprietaire, numero) || !GSOC_BasesOuvertes())
        return MAIN_Reserve(demande);

    // The other user may be replacing the company's file.
    const QString path = GSOC_CheminBase();
    GSOC_FermeBases();
    Reservation reservation = MAIN_Reserve(demande);
    return openBases(nullptr, path) ? std::move(reservation) : Reservation();
}

Reservation ReserveFiche(const FileOwner& owner, int numero)
{
    return reserveRecord(numero, positionIn(owner, fileOfFunction(numero)),
                         {163, 164, 165, 166, 167, 168, 180, 181, 182, 183, 184, 185, 197, 198});
}

Reservation ReserveFonctionEnregistrement(const FileOwner& owner, int numero)
{
    return reserveRecord(numero, positionIn(owner, employeesFile), {});
}

Reservation ReserveProgrammeExclusif()
{
    return MAIN_Reserve(wholeProgram());
}

Reservation ReserveSocieteExclusive()
{
    return MAIN_Reserve(against(2501, [](const auto&, const F_INSTANCE& held) {
        return !held.IN_Proprietaire.isBlank() && held.IN_Numero != NumeroSession;
    }));
}

Reservation TesteProgrammeExclusif()
{
    return PRCI_DebutTraitement(wholeProgram());
}

Reservation EnregistreTraitement2533()
{
    return PRCI_DebutTraitement({.numero = 2533, .general = true});
}

Reservation ReserveTraitement2009()
{
    return PRCI_DebutTraitement(against(
        2009, [](const auto&, const F_INSTANCE& held) { return held.IN_Numero != NumeroSession; }));
}

} // namespace ravo
