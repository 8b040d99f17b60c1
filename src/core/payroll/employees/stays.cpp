#include "core/payroll/employees/stays.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {
namespace {

EnsembleHistoriques kindsOfAStay()
{
    using namespace TypeHistorique;
    EnsembleHistoriques kinds;
    for (const int kind : {SecuriteSociale, Etablissement, Affectation, Contrat, Salaire, Conges,
                           InfosSociete, DADSU, Poste, BTP})
        kinds.set(kind);
    return kinds;
}

// The months that count for his seniority from the month after `jour` to that of `fin`, or to now.
float monthsAfter(DayNumber jour, DayNumber fin)
{
    const auto since = [](DayNumber day) {
        return day == 0 ? 0 : ancienneteEnMois(addDays(DonneFinDeMois(day), 1));
    };
    return float(since(jour) - since(fin));
}

using Seniority = std::pair<DayNumber, Real4*>; // since that day

std::array<Seniority, 4> seniorities(F_RENSSAL& fiche)
{
    auto& conges = fiche.FP_Conges_;
    return {{{fiche.FP_Societe_.DateAnciennete, &conges.AncienneteSociete},
             {fiche.FP_Etab_.DateDEntree, &conges.AncienneteEtab},
             {fiche.FP_Affectation_.DateEntree, &conges.AnciennetePoste},
             {fiche.FP_InfosDADSU_.DateEntreeProf, &fiche.FP_InfosDADSU_.AncienneteProf}}};
}

float monthsUntil(DayNumber jour, DayNumber since)
{
    return std::max(0.0F, float(ancienneteEnMois(since)) - monthsAfter(jour, 0));
}

// What goes with another value went with its former one, unless it was chosen apart.
void follow(auto& value, const auto& before, const auto& then)
{
    if (value == before)
        value = then;
}

F_ORG categorieDe(const F_RENSSAL& fiche)
{
    constexpr int categories = 3;
    const auto units = openFile<F_ORG>();
    return UTILGA_ChercheTable(units, categories, fiche.FP_Affectation_.Categorie) ? F_ORG(*units)
                                                                                   : F_ORG();
}

// No history has what some declarations call him. It follows his hours, his category and his
// contract, which have one, as far as it did so in his later record.
void followHistories(F_RENSSAL& fiche, const F_RENSSAL& later)
{
    const Byte exercice = fiche.FP_ModaliteDExerciceDuTravail;
    const Byte activite = fiche.FP_InfosDADSU_.CaractActivite;
    fiche.FP_ModaliteDExerciceDuTravail = later.FP_ModaliteDExerciceDuTravail;
    changeExerciceDuTravail(fiche, exercice);
    fiche.FP_InfosDADSU_.CaractActivite = activite;

    const auto& categorie = fiche.FP_Affectation_.Categorie;
    if (!categorie.isBlank() && categorie != later.FP_Affectation_.Categorie) {
        const F_ORG before = categorieDe(later), then = categorieDe(fiche);
        follow(fiche.FP_DAS_.CategProfessionnelle, before.OR_Nature, then.OR_Nature);
        follow(fiche.FP_DUCS_CategorieEffectifs, before.OR_DUCS, then.OR_DUCS);
        follow(fiche.FP_FORM_CategorieDeclaration, before.OR_FormationProfessionnelle,
               then.OR_FormationProfessionnelle);
    } else if (fiche.FP_Contrat_.Nature != later.FP_Contrat_.Nature ||
               fiche.FP_Salaire_.BulletinModele != later.FP_Salaire_.BulletinModele) {
        constexpr Byte employe = 2;
        follow(fiche.FP_DUCS_CategorieEffectifs, categorieDEffectif(later).value_or(employe),
               categorieDEffectif(fiche).value_or(employe));
    }
}

void restore(F_RENSSAL& fiche, DayNumber jour)
{
    const F_RENSSAL later = fiche;
    FileOwner histories;
    HST_RestaureALaDate(histories, fiche, addDays(jour, -1), kindsOfAStay());
    fiche.FP_Secu_ = later.FP_Secu_;
    fiche.FP_Secu_NoOrganisme = later.FP_Secu_NoOrganisme;
    // A job that was typed since was missing.
    if (fiche.FP_Affectation_.EmploiOccupe.isBlank())
        fiche.FP_Affectation_.EmploiOccupe = later.FP_Affectation_.EmploiOccupe;
    followHistories(fiche, later);
}

F_RENSSAL inStay(F_RENSSAL fiche, const TPresenceSociete& presence)
{
    if (presence.DateDEmbauche == fiche.FP_Societe_.DateDEmbauche)
        return fiche;
    const F_RENSSAL now = fiche;
    restore(fiche, presence.DateDepart);
    fiche.FP_Societe_ = presence;
    for (const auto& [since, months] : seniorities(fiche))
        *months = monthsUntil(presence.DateDepart, since);
    // A company that works in the building trade since has no history of it.
    auto& trade = fiche.FP_InfosBTP_;
    follow(trade.DateEmbauche, now.FP_Societe_.DateDEmbauche, presence.DateDEmbauche);
    follow(trade.Etablissement, now.FP_Etab_.Code, fiche.FP_Etab_.Code);
    // No history has the notice. The reason of his departure tells whether he had one.
    fiche.FP_DateNotificationRupture = 0;
    fiche.FP_DateDebutTypeDePreavis = fiche.FP_DateFinTypeDePreavis = 0;
    fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::Effectue);
    fiche.FP_Societe_.MotifDepart.clear();
    putMotifDeDepart(fiche, presence.MotifDepart);
    return fiche;
}

F_RENSSAL asOf(F_RENSSAL stay, DayNumber jour)
{
    F_RENSSAL end = stay;
    const TPresenceSociete& presence = end.FP_Societe_;
    if (presence.DateDEmbauche == 0 || (presence.DateDepart != 0 && presence.DateDepart <= jour))
        return stay;
    restore(stay, jour);
    stay.FP_Societe_ = presence;
    // One that was typed stays.
    const auto atTheEnd = seniorities(end);
    for (std::size_t rank = 0; const auto& [since, months] : seniorities(stay)) {
        const auto& [sinceAtTheEnd, monthsAtTheEnd] = atTheEnd[rank++];
        *months = since == sinceAtTheEnd
                      ? std::max(0.0F, *monthsAtTheEnd - monthsAfter(jour, presence.DateDepart))
                      : monthsUntil(jour, since);
    }
    return stay;
}

// A stay that was told late comes before one that he was paid for.
bool mayPrecedeAnother(const F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && depart < jour;
}

} // namespace

std::vector<TPresenceSociete> presencesDe(const F_RENSSAL& fiche, Periode jours)
{
    std::vector<TPresenceSociete> stays;
    if (fiche.FP_Societe_.DateDEmbauche != 0)
        stays.push_back(fiche.FP_Societe_);
    if (!stays.empty() &&
        (stays.back().DateDEmbauche > jours.debut || mayPrecedeAnother(fiche, jours.fin))) {
        std::vector<TPresenceSociete> known;
        const auto history = openFile<F_HST_INFOSSOCIETE>();
        HST_PrepareCleInfosSociete(history, fiche.SA_Matricule, 0);
        for (const F_HST_INFOSSOCIETE& each :
             recordsOf(history, 1, &F_HST_INFOSSOCIETE::SA_Matricule))
            known.push_back(each.AI_Societe_);
        // What was known last of each comes last.
        for (const TPresenceSociete& past : known | std::views::reverse) {
            const Periode days{past.DateDEmbauche, past.DateDepart};
            if (past.DateDepart != 0 && std::ranges::none_of(stays, [&](const auto& stay) {
                    return estPresent(stay, days);
                }))
                stays.push_back(past);
        }
    }
    std::erase_if(stays,
                  [&](const TPresenceSociete& presence) { return !estPresent(presence, jours); });
    std::ranges::sort(stays, {}, [](const auto& stay) { return stay.DateDEmbauche.get(); });
    return stays;
}

F_RENSSAL sejourDu(const F_RENSSAL& fiche, DayNumber jour)
{
    if (fiche.FP_Societe_.DateDEmbauche <= jour && !mayPrecedeAnother(fiche, jour))
        return fiche;
    for (const TPresenceSociete& presence : presencesDe(fiche) | std::views::reverse) {
        if (presence.DateDEmbauche <= jour)
            return inStay(fiche, presence);
    }
    F_RENSSAL before = fiche;
    before.FP_Societe_ = {};
    return before;
}

F_RENSSAL ficheAuJour(const F_RENSSAL& fiche, DayNumber jour)
{
    return asOf(sejourDu(fiche, jour), jour);
}

std::vector<F_RENSSAL> sejoursEntre(const F_RENSSAL& fiche, Periode jours)
{
    std::vector<F_RENSSAL> stays;
    for (const TPresenceSociete& presence : presencesDe(fiche, jours))
        stays.push_back(asOf(inStay(fiche, presence), jours.fin));
    return stays;
}

F_RENSSAL sejourQuitte(const F_RENSSAL& fiche)
{
    if (fiche.FP_Societe_.DateDepart != 0)
        return fiche;
    const std::vector<TPresenceSociete> stays = presencesDe(fiche);
    return stays.size() < 2 ? fiche : inStay(fiche, *std::prev(stays.end(), 2));
}

DayNumber entreeDuSejour(const F_RENSSAL& fiche, const F_RENSSAL& sejour)
{
    const auto& presence = sejour.FP_Societe_;
    const DayNumber embauche = presence.DateDEmbauche;
    const DayNumber anciennete = presence.DateAnciennete;
    const auto isTransferred = [](const F_RENSSAL& each) {
        return each.FP_Etab_.TypeDEntree.text().trimmed() == entreeParTransfert;
    };
    // Another establishment since has an entry of its own.
    return anciennete != 0 && anciennete < embauche &&
                   (isTransferred(sejour) || isTransferred(ficheAuJour(fiche, embauche)))
               ? anciennete
               : embauche;
}

std::optional<Periode> sejourEntier(const F_RENSSAL& fiche, Periode jours)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const Periode sejour{fiche.FP_Societe_.DateDEmbauche,
                         depart != 0 ? depart : fiche.FP_Contrat_.DateFint.get()};
    return sejour.fin != 0 && sejour.debut >= jours.debut && sejour.fin <= jours.fin
               ? std::optional(sejour)
               : std::nullopt;
}

bool estPresent(const TPresenceSociete& presence, DayNumber jour)
{
    return estPresent(presence, {jour, jour});
}

bool estPresent(const TPresenceSociete& presence, Periode jours)
{
    return presence.DateDEmbauche != 0 && presence.DateDEmbauche <= jours.fin &&
           (presence.DateDepart == 0 || presence.DateDepart >= jours.debut);
}

bool estProlongeDepuisSonDepart(const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    return presence.DateDepart != 0 && presence.DateDepart < fiche.FP_Contrat_.DateFint &&
           presence.MotifDepart.text().trimmed() == "FIN" && isFixedTerm(fiche);
}

bool estParti(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && isBefore(depart, DonneDateDuJour());
}

QString presenceEnMots(const F_RENSSAL& fiche)
{
    const TPresenceSociete& presence = fiche.FP_Societe_;
    const QString embauche = FormateDate(entreeDuSejour(fiche, fiche));
    return estParti(fiche) ? programText(u"LETPAR").arg(embauche, FormateDate(presence.DateDepart))
                           : programText(u"LETPRE").arg(embauche);
}

} // namespace ravo
