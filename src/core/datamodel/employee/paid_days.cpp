#include "core/datamodel/employee/paid_days.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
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

// By the closing of its month, or later within another that is over. One of this month may pay a
// forgotten one, and leave another before that.
bool estDUnMoisClos(const F_HAFF& bulletin, DayNumber mois)
{
    const int retard = bulletin.HA_FlagsBulletin >> bitDuRetard;
    return bulletin.HA_Date < mois &&
           (retard == 0 || retard == plusLongRetard ||
            AjouteMois(DonneDebutDeMois(bulletin.HA_Date), retard) < mois);
}

// His stays in the company, in order. One that a return ended without a departure ends with the
// closing before it.
std::vector<Periode> sejours(const F_RENSSAL& fiche)
{
    std::vector<Periode> sejours;
    const auto add = [&](const auto& presence, DayNumber end) {
        const Periode sejour{presence.DateDEmbauche,
                             presence.DateDepart != 0 ? presence.DateDepart.get() : end};
        // The same stay, as it was known later. One that was told late may come before others.
        while (!sejours.empty() && !isBefore(sejours.back().fin, sejour.debut) &&
               !isBefore(sejour.fin, sejours.back().debut))
            sejours.pop_back();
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

DayNumber debutDuMois()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

// Those of `jours` that he was there for, and that none of his payslips has paid.
std::vector<Periode> joursImpayes(const F_RENSSAL& fiche, const std::vector<Periode>& stays,
                                  const std::vector<F_HAFF>& bulletins, const Periode& jours,
                                  const JoursDeTravail& hasWorkingDay)
{
    const std::vector<Periode> sommeils = joursEnSommeil(fiche);
    const DayNumber mois = debutDuMois();
    std::vector<Periode> found;
    for (const Periode& stay : stays) {
        Jours impayes({std::max(stay.debut, jours.debut), std::min(stay.fin, jours.fin)});
        for (const Periode& sommeil : sommeils)
            impayes.remove(sommeil);
        for (const F_HAFF& bulletin : bulletins) {
            if (!paieDesJours(bulletin))
                continue;
            impayes.remove(joursDe(bulletin));
            // It was closed over the days that were missing before it, if he was known to be there.
            const DayNumber appris = fiche.FP_SejourApprisDepuis;
            const bool isLate = appris != 0 && stay.debut >= appris && stay != stays.back();
            const DayNumber connue = bulletin.HA_Embauche != 0
                                         ? bulletin.HA_Embauche.get()
                                         : bulletins.front().HA_DebutPaiement.get();
            if (estDUnMoisClos(bulletin, mois) && !isLate)
                impayes.remove({stay == stays.back() ? connue : std::min(connue, stay.debut),
                                addDays(bulletin.HA_DebutPaiement, -1)});
        }
        // Who came for these days alone is due them.
        std::ranges::copy_if(
            impayes.stretches(), std::back_inserter(found),
            [&](const Periode& each) { return hasWorkingDay(each) || each == stay; });
    }
    return found;
}

// A later one knew that he was there after all, and has given back what this one had taken.
bool estDementi(const F_HAFF& bulletin, const std::vector<F_HAFF>& bulletins)
{
    return std::ranges::any_of(bulletins, [&](const F_HAFF& suivant) {
        const bool commenceAvant = suivant.HA_Embauche < bulletin.HA_Embauche &&
                                   suivant.HA_FinPaiement >= bulletin.HA_Embauche;
        const DayNumber dernier =
            suivant.HA_Depart != 0 ? suivant.HA_Depart.get() : suivant.HA_FinPaiement.get();
        const bool estReste = suivant.HA_Embauche == bulletin.HA_Embauche &&
                              bulletin.HA_Depart != 0 && bulletin.HA_Depart < dernier;
        return suivant.HA_No_Cloture > bulletin.HA_No_Cloture && suivant.HA_Embauche != 0 &&
               (commenceAvant || estReste);
    });
}

// A payslip that knew of his departure before its own last day has taken back what those before it
// had paid after that. The departure may have been brought forward since.
bool aRepris(const F_HAFF& suivant, const F_HAFF& bulletin)
{
    return suivant.HA_Depart != 0 && suivant.HA_Depart < suivant.HA_FinPaiement &&
           bulletin.HA_Embauche <= suivant.HA_Depart &&
           std::pair(bulletin.HA_Date, bulletin.HA_TypeDuBulletin) <=
               std::pair(suivant.HA_Date, suivant.HA_TypeDuBulletin);
}

// Those that his payslips have paid, and that are in none of his contracts.
std::vector<Periode> joursEnTrop(const F_RENSSAL& fiche, std::vector<Periode> contrats,
                                 const std::vector<F_HAFF>& bulletins,
                                 const JoursDeTravail& hasWorkingDay, ReprisCeMois repris)
{
    // A contract may end and another begin in one month, with no history of the first: its last
    // payslip knew it.
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    for (const F_HAFF& bulletin : bulletins) {
        if (bulletin.HA_Embauche != 0 && bulletin.HA_FinPaiement < embauche &&
            bulletin.HA_FinPaiement >= DonneDebutDeMois(embauche))
            contrats.push_back({bulletin.HA_Embauche, bulletin.HA_FinPaiement});
    }
    const DayNumber mois = debutDuMois();
    std::vector<F_HAFF> suivants = bulletins;
    std::erase_if(suivants, [&](const F_HAFF& each) { return estDementi(each, bulletins); });
    std::vector<Periode> found;
    for (const F_HAFF& bulletin : bulletins) {
        const bool isElsewhere = bulletin.HA_No_Cloture == 0; // by another program
        if (isElsewhere || !paieDesJours(bulletin) || bulletin.HA_DebutPaiement == 0)
            continue;
        Jours enTrop(joursDe(bulletin));
        for (const Periode& contrat : contrats)
            enTrop.remove(contrat);
        for (const F_HAFF& suivant : suivants) {
            if (aRepris(suivant, bulletin)) {
                if (suivant.HA_Date >= mois && repris == ReprisCeMois::Comptes)
                    continue;
                enTrop.remove({PremierJour, addDays(suivant.HA_Embauche, -1)});
                enTrop.remove({addDays(suivant.HA_Depart, 1), suivant.HA_FinPaiement});
            }
            if (suivant.HA_Date >= mois || (!paieDesJours(suivant) && suivant.HA_Depart != 0))
                continue;
            // That one knew that he had left, or was not there yet.
            const DayNumber limite =
                paieDesJours(suivant) && suivant.HA_Embauche != 0
                    ? std::min(suivant.HA_Embauche, suivant.HA_DebutPaiement).get()
                    : suivant.HA_DebutPaiement.get();
            enTrop.remove({PremierJour, addDays(limite, -1)});
        }
        std::ranges::copy_if(enTrop.stretches(), std::back_inserter(found), hasWorkingDay);
    }
    return found;
}

DayNumber finDe(DayNumber depart)
{
    return depart == 0 ? DateSansFin : depart;
}

std::optional<Periode> sejourConnu(const F_RENSSAL& fiche, const std::vector<F_HAFF>& bulletins)
{
    const auto dernier = std::ranges::max_element(
        bulletins, {}, [](const F_HAFF& bulletin) { return int(bulletin.HA_No_Cloture); });
    if (dernier == bulletins.end() || dernier->HA_Embauche == 0 ||
        (dernier->HA_Depart == 0 && !paieDesJours(*dernier))) // an older one kept no departure
        return std::nullopt;
    const auto& presence = fiche.FP_Societe_;
    const Periode connu{dernier->HA_Embauche, finDe(dernier->HA_Depart)};
    return connu.debut > finDe(presence.DateDepart) || connu.fin < presence.DateDEmbauche
               ? std::nullopt
               : std::optional(connu);
}

// Each payslip settles what those before it had paid, by the dates that it knows. So what the last
// one knew to be outside his contract has been taken back, though it turns out to be in it.
std::vector<Periode> joursARendre(const F_RENSSAL& fiche, const std::vector<F_HAFF>& bulletins,
                                  const JoursDeTravail& hasWorkingDay)
{
    const std::optional<Periode> lu = sejourConnu(fiche, bulletins);
    if (!lu)
        return {};
    const Periode connu = *lu;
    const auto& presence = fiche.FP_Societe_;
    const Periode sejour{presence.DateDEmbauche, finDe(presence.DateDepart)};
    std::vector<Periode> found;
    for (const F_HAFF& bulletin : bulletins) {
        const bool isOfFormerStay = std::ranges::any_of(bulletins, [&](const F_HAFF& each) {
            return each.HA_Embauche == bulletin.HA_Embauche && each.HA_Depart != 0 &&
                   each.HA_Depart < connu.debut;
        });
        if (!paieDesJours(bulletin) || bulletin.HA_DebutPaiement == 0 || isOfFormerStay)
            continue;
        Jours repris(
            {std::max({sejour.debut, bulletin.HA_DebutPaiement.get(), bulletin.HA_Embauche.get()}),
             std::min(sejour.fin, bulletin.HA_FinPaiement.get())});
        repris.remove(connu);
        std::ranges::copy_if(repris.stretches(), std::back_inserter(found), hasWorkingDay);
    }
    return found;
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

std::vector<Periode> joursSuspendus(const F_RENSSAL& fiche)
{
    std::vector<Periode> suspendus;
    for (const Periode& sommeil : joursEnSommeil(fiche)) {
        const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, sommeil.debut);
        std::ranges::copy(payes.manquants(sommeil), std::back_inserter(suspendus));
    }
    return suspendus;
}

std::vector<Periode> sansLesJoursSuspendus(const F_RENSSAL& fiche, Periode jours)
{
    Jours restants(jours);
    for (const Periode& suspendus : joursSuspendus(fiche))
        restants.remove(suspendus);
    return restants.stretches();
}

DayNumber dernierJourPaye(const F_RENSSAL& fiche)
{
    const auto& salaire = fiche.FP_Salaire_;
    if (salaire.DateDeCloture == 0)
        return 0;
    return JoursPayes(openFile<F_HAFF>(), fiche.SA_No_Salarie, salaire.DebutPeriodePaie)
        .dernier(salaire.FinPeriodePaie);
}

std::optional<Periode> sejourConnu(const F_RENSSAL& fiche)
{
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (cloture == 0)
        return std::nullopt;
    const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, cloture);
    std::optional<Periode> connu = sejourConnu(fiche, payes.bulletins());
    // An older payslip kept no departure, but settled the week that it cut.
    if (connu && connu->fin == DateSansFin && depart != 0 && payes.dernier(DateSansFin) == depart &&
        fiche.FP_GHR_DateDerEnregHS >= depart)
        connu->fin = depart;
    return connu;
}

DayNumber premierJourAPlanifier(const F_RENSSAL& fiche)
{
    return std::max(debutDuMois(), addDays(dernierJourPaye(fiche), 1));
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
                          DayNumber debutDuBulletin, const JoursDeTravail& hasWorkingDay,
                          ReprisCeMois repris)
{
    // As a rule nothing has changed since his last payslip, and nothing is missing after it.
    const auto& presence = fiche.FP_Societe_;
    const DayNumber mois = debutDuMois();
    const JoursPayes recents(historique, fiche.SA_No_Salarie, std::min(debutDuBulletin, mois));
    const auto anciens = recents.bulletins() | std::views::reverse;
    const auto dernier = std::ranges::find_if(
        anciens, [=](const F_HAFF& bulletin) { return estDUnMoisClos(bulletin, mois); });
    if (fiche.FP_SejourApprisDepuis == 0 && dernier != anciens.end() && presence.DateDepart == 0 &&
        paieDesJours(*dernier) && dernier->HA_Embauche == presence.DateDEmbauche &&
        recents.manquants({dernier->HA_DebutPaiement, addDays(debutDuBulletin, -1)}).empty())
        return {};

    const DayNumber debut = debutDesBulletins();
    if (debut == 0)
        return {};
    const JoursPayes tous(historique, fiche.SA_No_Salarie, debut);
    const std::vector<Periode> stays = sejours(fiche);
    return {joursImpayes(fiche, stays, tous.bulletins(), {debut, addDays(debutDuBulletin, -1)},
                         hasWorkingDay),
            joursEnTrop(fiche, stays, tous.bulletins(), hasWorkingDay, repris),
            joursARendre(fiche, tous.bulletins(), hasWorkingDay)};
}

double moisDe(const std::vector<Periode>& periodes)
{
    double total = 0;
    for (const Periode& jours : periodes) {
        for (DayNumber mois = DonneDebutDeMois(jours.debut); mois != 0 && mois <= jours.fin;
             mois = AjouteMois(mois, 1)) {
            const DayNumber fin = DonneFinDeMois(mois);
            const int nombre =
                daysBetween(std::max(mois, jours.debut), std::min(fin, jours.fin)) + 1;
            total += double(nombre) / (daysBetween(mois, fin) + 1);
        }
    }
    return total;
}

} // namespace ravo
