#include "core/datamodel/employee/paid_days.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_HST_ETABLISSEMENT.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <ranges>

namespace ravo {
namespace {

// A set of days, in stretches.
class Jours {
public:
    explicit Jours(Periode jours) { add(jours); }

    void remove(Periode jours)
    {
        if (jours.debut > jours.fin)
            return;
        // An end without a date has no day after it.
        for (const Periode& each : std::exchange(stretches_, {})) {
            if (each.debut < jours.debut)
                add({each.debut, std::min(each.fin, addDays(jours.debut, -1))});
            if (each.fin > jours.fin)
                add({std::max(each.debut, addDays(jours.fin, 1)), each.fin});
        }
    }
    const std::vector<Periode>& stretches() const { return stretches_; }

private:
    void add(Periode jours)
    {
        if (jours.debut <= jours.fin)
            stretches_.push_back(jours);
    }

    std::vector<Periode> stretches_;
};

bool paieDesJours(const F_HAFF& bulletin)
{
    return !(bulletin.HA_FlagsBulletin & bulletinSansJours);
}

Periode joursDe(const F_HAFF& bulletin)
{
    return {bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
}

// His stays in the company, in order. One that a return ended without a departure ends with the
// closing before it.
std::vector<Periode> sejours(const F_RENSSAL& fiche)
{
    std::vector<Periode> sejours;
    const auto add = [&](const auto& presence, DayNumber end) {
        const Periode sejour{presence.DateDEmbauche,
                             presence.DateDepart != 0 ? presence.DateDepart.get() : end};
        if (!sejours.empty() && !isBefore(sejours.back().fin, sejour.debut))
            sejours.pop_back(); // the same stay, as it was known later
        if (sejour.debut != 0)
            sejours.push_back(sejour);
    };
    const auto changes = openFile<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(*changes, fiche.SA_Matricule, PremierJour);
    for (const F_HST_INFOSSOCIETE& change : recordsOf(changes, 1, &F_HST_INFOSSOCIETE::SA_Matricule,
                                                      &F_HST_INFOSSOCIETE::ZR_AI_Entite)) {
        if (change.AI_Date == DateSansFin)
            break;
        add(change.AI_Societe_, change.AI_Date);
    }
    add(fiche.FP_Societe_, DateSansFin);
    return sejours;
}

std::vector<Periode> joursEnSommeil(const F_RENSSAL& fiche)
{
    std::vector<Periode> sommeils;
    const auto changes = openFile<F_HST_ETABLISSEMENT>();
    changes->SA_Matricule = fiche.SA_Matricule;
    changes->ZR_AE_Entite = TypeHistorique::Etablissement;
    changes->AE_Date = PremierJour;
    for (const F_HST_ETABLISSEMENT& change : recordsOf(
             changes, 1, &F_HST_ETABLISSEMENT::SA_Matricule, &F_HST_ETABLISSEMENT::ZR_AE_Entite)) {
        if (change.AE_Date == DateSansFin)
            break;
        if (change.AE_Etab_.MiseEnSommeil)
            sommeils.push_back({addDays(change.AE_DateDeDebut, 1), change.AE_Date});
    }
    return sommeils;
}

// In the order of their creation, the first payslip that was closed here is that of the oldest
// closing that was kept. Open ones may come before it, and those of another program, which some may
// lack.
DayNumber premierMoisPaye(const File<F_HAFF>& historique)
{
    for (Status read = SPREMIERE(historique, 0); hasRecord(read); read = SAVANCER(historique, 0)) {
        if (historique->HA_Date != DateSansFin && historique->HA_No_Cloture != 0)
            return DonneDebutDeMois(historique->HA_Date);
    }
    return 0;
}

bool hasWorkingDay(const Periode& jours)
{
    return daysBetween(jours.debut, jours.fin) >= 2 ||
           (JourDeLaSemaine(jours.debut) != Samedi && JourDeLaSemaine(jours.debut) != Dimanche) ||
           (JourDeLaSemaine(jours.fin) != Samedi && JourDeLaSemaine(jours.fin) != Dimanche);
}

std::vector<Periode> workingStretches(const Jours& jours)
{
    std::vector<Periode> stretches;
    std::ranges::copy_if(jours.stretches(), std::back_inserter(stretches), hasWorkingDay);
    return stretches;
}

} // namespace

JoursPayes::JoursPayes(const File<F_HAFF>& historique, int salarie, DayNumber depuis)
{
    // A payslip is filed under the day of its closing, which may come before its last day.
    constexpr int LongestDelay = 62;
    PrepareCleHistoAffectation(*historique, salarie, addDays(depuis, -LongestDelay), 0);
    for (const F_HAFF& bulletin : recordsOf(historique, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        bulletins_.push_back(bulletin);
    }
}

std::vector<Periode> JoursPayes::manquants(Periode jours) const
{
    Jours manquants{jours};
    for (const F_HAFF& bulletin : bulletins_) {
        if (paieDesJours(bulletin))
            manquants.remove(joursDe(bulletin));
    }
    return manquants.stretches();
}

DayNumber JoursPayes::dernier(DayNumber fin) const
{
    DayNumber last = 0;
    for (const F_HAFF& bulletin : bulletins_) {
        if (paieDesJours(bulletin) && bulletin.HA_DebutPaiement <= fin)
            last = std::max<DayNumber>(last, bulletin.HA_FinPaiement);
    }
    return last;
}

bool estDUnAncienSejour(const F_HAFF& bulletin, DayNumber embauche)
{
    return bulletin.HA_Embauche != 0 && bulletin.HA_Embauche < embauche &&
           (!paieDesJours(bulletin) || bulletin.HA_FinPaiement < embauche);
}

DayNumber dernierJourPaye(const F_RENSSAL& fiche)
{
    const auto& salaire = fiche.FP_Salaire_;
    if (salaire.DateDeCloture == 0)
        return 0;
    return JoursPayes(openFile<F_HAFF>(), fiche.SA_No_Salarie, salaire.DebutPeriodePaie)
        .dernier(salaire.FinPeriodePaie);
}

Periode joursAPayer(const File<F_HAFF>& historique, const F_RENSSAL& fiche, Periode periode)
{
    const auto nothing = [](DayNumber debut) { return Periode{debut, addDays(debut, -1)}; };
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart != 0 && isBefore(depart, periode.fin))
        periode.fin = depart;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    if (cloture == 0)
        return periode.debut <= periode.fin ? periode : nothing(periode.debut);
    // An individual closing moves his period on, and the month may have another payslip.
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (cloture >= mois.debut && periode.debut > mois.fin)
        return nothing(mois.debut);
    const std::vector<Periode> manquants =
        JoursPayes(historique, fiche.SA_No_Salarie, periode.debut).manquants(periode);
    return manquants.empty() ? nothing(periode.debut) : manquants.front();
}

JoursARegler joursARegler(const File<F_HAFF>& historique, const F_RENSSAL& fiche,
                          DayNumber debutDuBulletin)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const auto& presence = fiche.FP_Societe_;
    const auto isEarlier = [=](const F_HAFF& bulletin) { return bulletin.HA_Date < mois; };

    // As a rule nothing has changed since his last payslip, and nothing is missing after it.
    const JoursPayes recents(historique, fiche.SA_No_Salarie, std::min(debutDuBulletin, mois));
    const auto anciens = recents.bulletins() | std::views::reverse;
    const auto dernier = std::ranges::find_if(anciens, isEarlier);
    if (dernier != anciens.end() && presence.DateDepart == 0 && paieDesJours(*dernier) &&
        dernier->HA_Embauche == presence.DateDEmbauche &&
        recents.manquants({dernier->HA_DebutPaiement, addDays(debutDuBulletin, -1)}).empty())
        return {};

    const DayNumber premier = premierMoisPaye(historique);
    if (premier == 0)
        return {};
    const JoursPayes tous(historique, fiche.SA_No_Salarie, premier);
    // Somebody who was paid, and has no payslip, has lost them to a purge. It spares others.
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber premierConnu =
        tous.bulletins().empty() && cloture != 0 ? std::max(premier, addDays(cloture, 1)) : premier;
    const std::vector<Periode> stays = sejours(fiche);
    const std::vector<Periode> sommeils = joursEnSommeil(fiche);
    JoursARegler aRegler;

    for (const Periode& stay : stays) {
        Jours impayes(
            {std::max(stay.debut, premierConnu), std::min(stay.fin, addDays(debutDuBulletin, -1))});
        for (const Periode& sommeil : sommeils)
            impayes.remove(sommeil);
        for (const F_HAFF& bulletin : tous.bulletins()) {
            if (!paieDesJours(bulletin))
                continue;
            impayes.remove(joursDe(bulletin));
            // It was closed over the days that were missing before it, if he was known to be there.
            const DayNumber connue = bulletin.HA_Embauche != 0
                                         ? bulletin.HA_Embauche.get()
                                         : tous.bulletins().front().HA_DebutPaiement.get();
            if (isEarlier(bulletin))
                impayes.remove({stay == stays.back() ? connue : std::min(connue, stay.debut),
                                addDays(bulletin.HA_DebutPaiement, -1)});
        }
        std::ranges::copy(workingStretches(impayes), std::back_inserter(aRegler.impayes));
    }

    // A contract may end and another begin in one month, with no history of the first: its last
    // payslip knew it.
    std::vector<Periode> contrats = stays;
    for (const F_HAFF& bulletin : tous.bulletins()) {
        if (bulletin.HA_Embauche != 0 && bulletin.HA_FinPaiement < presence.DateDEmbauche &&
            bulletin.HA_FinPaiement >= DonneDebutDeMois(presence.DateDEmbauche))
            contrats.push_back({bulletin.HA_Embauche, bulletin.HA_FinPaiement});
    }
    for (const F_HAFF& bulletin : tous.bulletins()) {
        if (!paieDesJours(bulletin) || bulletin.HA_DebutPaiement == 0)
            continue;
        Jours enTrop(joursDe(bulletin));
        for (const Periode& contrat : contrats)
            enTrop.remove(contrat);
        for (const F_HAFF& suivant : tous.bulletins()) {
            if (!isEarlier(suivant))
                continue;
            // That one knew that he had left, or was not there yet.
            const DayNumber limite =
                paieDesJours(suivant) && suivant.HA_Embauche != 0
                    ? std::min(suivant.HA_Embauche, suivant.HA_DebutPaiement).get()
                    : suivant.HA_DebutPaiement.get();
            enTrop.remove({PremierJour, addDays(limite, -1)});
        }
        std::ranges::copy(workingStretches(enTrop), std::back_inserter(aRegler.enTrop));
    }
    return aRegler;
}

} // namespace ravo
