#include "features/ducs/rules/ducs_declared.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_register.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {
namespace {

bool sameSource(const F_DUCS1& entete, const F_DUCS1& autre)
{
    return entete.ET_Etablissement == autre.ET_Etablissement &&
           entete.EC_Caisse == autre.EC_Caisse && entete.D1_GroupeInterne == autre.D1_GroupeInterne;
}

std::vector<F_DUCS1> declarationsDeMemeSource(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    std::vector<F_DUCS1> found = registre.entetesDe(entete.ET_Etablissement, entete.EC_Caisse);
    std::erase_if(found, [&](const F_DUCS1& other) { return !sameSource(other, entete); });
    return found;
}

// A quarter stands for its months.
void keepLongest(std::vector<F_DUCS1>& parts)
{
    const std::vector<F_DUCS1> all = parts;
    std::erase_if(parts, [&](const F_DUCS1& part) {
        return std::ranges::any_of(all, [&](const F_DUCS1& other) {
            return !other.D1_DeclarationNeant && sameSource(other, part) && covers(other, part);
        });
    });
}

// Its lines by the group that now declares them.
std::map<QString, double> sumsByGroup(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    std::map<QString, double> sums;
    for (const F_DUCS2& ligne : registre.lignes(entete))
        sums[registre.tables().groupe(ligne)] += ligne.D2_Montant;
    return sums;
}

bool keepsItsGroup(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    const TablesDUCS& tables = registre.tables();
    const F_ETC* own = tables.rattachement(entete.ET_Etablissement, entete.EC_Caisse);
    if (!own || !tables.parGroupe(*own))
        return true;
    const std::map<QString, double> sums = sumsByGroup(entete, registre);
    return sums.empty() || sums.contains(entete.D1_GroupeInterne);
}

int periodiciteDe(const F_DUCS1& entete, const TablesDUCS& tables)
{
    if (const F_ETC* own = tables.rattachement(entete.ET_Etablissement, entete.EC_Caisse))
        return own->EC_PDUCS_.Periodicite;
    const F_KES* caisse = tables.caisse(entete.EC_Caisse);
    return caisse ? int(caisse->KE_DUCS_.P_.Periodicite) : int(PeriodiciteDUCS::Mois);
}

// Whether it took payslips of that period, though it may not count all of them yet. A quarter that
// was computed in its second month holds nothing of the third.
bool holds(const F_DUCS1& entete, const Periode& periode)
{
    const DayNumber last = entete.D1_.DateDeclaration;
    return last == 0 || !isBefore(last, std::min(periode.fin, finDesPaies()));
}

F_DUCS1 ofPeriod(F_DUCS1 entete, GenreDUCS genre, const Periode& periode)
{
    setPeriodeDUCS(entete, genre, periode);
    return entete;
}

Periode yearOf(const F_DUCS1& entete)
{
    return periodeContenant(PeriodeDUCS(entete).debut, GenreDUCS::Annee);
}

// The periods of the year that are in none of these declarations: quarters for a fund that declares
// them, unless one of the months is declared.
std::vector<F_DUCS1> leftOf(const F_DUCS1& annee, const std::vector<F_DUCS1>& declared,
                            GenreDUCS genre)
{
    constexpr int trimestres = 4;
    constexpr int moisParTrimestre = 3;
    std::vector<F_DUCS1> left;
    const CalendarDate start = DateDepuisJour(PeriodeDUCS(annee).debut);
    const auto isDeclared = [&](const F_DUCS1& period) {
        return std::ranges::any_of(declared, [&](const F_DUCS1& other) {
            return PeriodeDUCS(other) == PeriodeDUCS(period);
        });
    };
    for (int trimestre = 0; trimestre < trimestres; ++trimestre) {
        const int first = start.mois + trimestre * moisParTrimestre;
        const F_DUCS1 quarter = ofPeriod(annee, GenreDUCS::Trimestre,
                                         periodOfMonths(first, start.annee, moisParTrimestre));
        if (isDeclared(quarter))
            continue;
        std::vector<F_DUCS1> months;
        for (int mois = first; mois < first + moisParTrimestre; ++mois) {
            const F_DUCS1 month =
                ofPeriod(annee, GenreDUCS::Mois, periodOfMonths(mois, start.annee, 1));
            if (!isDeclared(month))
                months.push_back(month);
        }
        if (genre == GenreDUCS::Trimestre && months.size() == moisParTrimestre)
            months = {quarter};
        std::ranges::copy(months, std::back_inserter(left));
    }
    return left;
}

// Another program had to declare the fund's own periods that ended before the first month here.
// Such a period is declared only when it is asked for by itself.
void leaveOutTakenOver(PlanDUCS& plan, GenreDUCS genre, const TablesDUCS& tables)
{
    const DayNumber premier = premierMoisPaye();
    if (isBefore(PeriodeDUCS(plan.demandee).fin, premier))
        return;
    const DayNumber ici = periodeContenant(premier, genre).debut;
    const std::size_t all = plan.parties.size();
    const bool importee = tables.hasMoisRepris();
    if (importee)
        std::erase_if(plan.parties, [=](const PlanDUCS::Partie& partie) {
            return isBefore(partie.periode.fin, ici);
        });
    plan.declareeAilleurs = plan.parties.size() < all;
    for (PlanDUCS::Partie& partie : plan.parties) {
        partie.duDepuis = std::max(partie.periode.debut, ici);
        if (importee && isBefore(partie.periode.debut, ici)) {
            partie.periode.debut = ici;
            plan.declareeAilleurs = true;
        }
    }
}

bool deduitSesParties(const F_DUCS1& entete)
{
    return entete.D1_DUCSVersion == 0 || (entete.D1_TypeDUCSSpecifique & 1) == 0;
}

VersementsDUCS paidBefore(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    VersementsDUCS paid;
    for (const F_DUCS1& partie : dejaDeclare(entete, registre).parties) {
        if (!keepsItsGroup(partie, registre))
            continue;
        paid.acomptes += partie.D1_AcomptesVerses + registre.montantDemande(partie);
        paid.regularisations += partie.D1_RegulDiverses;
    }
    for (const F_DUCS1& autre : declareesAvantRegroupement(entete, registre)) {
        if (entete.IdDucs1 == 0 || entete.IdDucs1 == autre.D1_DUCSPrincipale)
            paid.acomptes += sumsByGroup(autre, registre)[entete.D1_GroupeInterne];
    }
    return paid;
}

// How many of the fund's periods are concerned, and the advances and adjustments that the other
// declarations of these have of their own.
std::pair<int, VersementsDUCS> takenForItsPeriods(const F_DUCS1& entete,
                                                  const RegistreDUCS& registre)
{
    const TablesDUCS& tables = registre.tables();
    const GenreDUCS fund = genreDePeriodicite(periodiciteDe(entete, tables));
    const GenreDUCS genre = std::max(fund, genreDeDeclaration(entete));
    const Periode own = PeriodeDUCS(entete);
    const Periode whole = periodeContenant(own.debut, genre);
    VersementsDUCS taken;
    for (const F_DUCS1& other : declarationsDeMemeSource(entete, registre)) {
        const Periode periode = PeriodeDUCS(other);
        if (periode == own || isBefore(periode.debut, whole.debut) ||
            isBefore(whole.fin, periode.fin) || other.D1_DeclarationNeant ||
            estRecapitulatif(other, tables))
            continue;
        const VersementsDUCS before = paidBefore(other, registre);
        taken.acomptes += other.D1_AcomptesVerses - before.acomptes;
        taken.regularisations += other.D1_RegulDiverses - before.regularisations;
    }
    const auto months = [](GenreDUCS each) {
        return each == GenreDUCS::Annee ? 12 : each == GenreDUCS::Trimestre ? 3 : 1;
    };
    return {months(genre) / months(fund), taken};
}

// Of an amount that the fund takes once at each period.
double excess(double amount, int periods, double taken)
{
    const double left = amount * periods - taken;
    return amount - std::clamp(left, std::min(amount, 0.0), std::max(amount, 0.0));
}

} // namespace

bool covers(const F_DUCS1& entete, const F_DUCS1& autre)
{
    const Periode whole = PeriodeDUCS(entete);
    const Periode part = PeriodeDUCS(autre);
    return whole != part && !isBefore(part.debut, whole.debut) && !isBefore(whole.fin, part.fin);
}

bool resumeSonAnnee(const F_DUCS1& entete, const TablesDUCS& tables)
{
    const int periodicite = periodiciteDe(entete, tables);
    return demandeRecapitulatif(periodicite) || demandeRegularisation(periodicite);
}

bool estRecapitulatif(const F_DUCS1& entete, const TablesDUCS& tables)
{
    if (genreDeDeclaration(entete) != GenreDUCS::Annee)
        return false;
    // Those of older versions are known by their fund alone.
    return isAnnualEDI(entete.D1_TypeDUCS) ||
           (entete.ZR_D1_FlagInfosGenerales & recapitulative) != 0 ||
           ((entete.ZR_D1_FlagInfosGenerales & calculeeEtIntacte) == 0 &&
            demandeRecapitulatif(periodiciteDe(entete, tables)));
}

bool estRegularisation(const F_DUCS1& entete, const TablesDUCS& tables)
{
    return genreDeDeclaration(entete) == GenreDUCS::Annee &&
           demandeRegularisation(periodiciteDe(entete, tables));
}

bool estIntacte(const F_DUCS1& entete, const TablesDUCS& tables)
{
    const Byte flags = entete.ZR_D1_FlagInfosGenerales;
    if (estRemise(entete))
        return false;
    if (estRecapitulatif(entete, tables)) // made of other declarations, not of payslips
        return (flags & calculeeEtIntacte) != 0 || (flags & recapitulative) == 0;
    return (flags & calculeeEtIntacte) != 0 && !estPurgee(entete);
}

bool estSeulementImprimee(const F_DUCS1& entete, const TablesDUCS& tables)
{
    F_DUCS1 avant = entete;
    avant.ZR_D1_FlagInfosGenerales &= Byte(~imprimee);
    return (entete.ZR_D1_FlagInfosGenerales & imprimee) != 0 && estIntacte(avant, tables);
}

bool estPurgee(const F_DUCS1& entete)
{
    return (entete.ZR_D1_FlagInfosGenerales & bulletinsPurges) != 0;
}

DejaDeclare dejaDeclare(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    DejaDeclare deja;
    const Periode periode = PeriodeDUCS(entete);
    for (const F_DUCS1& other : declarationsDeMemeSource(entete, registre)) {
        const bool same = PeriodeDUCS(other) == periode;
        if (estRecapitulatif(other, registre.tables())) {
            if (same)
                deja.recapitulatif = other;
        } else if (same)
            deja.propre = other;
        else if (covers(entete, other))
            deja.parties.push_back(other);
        else if (covers(other, entete) && !other.D1_DeclarationNeant && holds(other, periode))
            deja.plusLongues.push_back(other);
    }
    keepLongest(deja.parties);
    return deja;
}

std::vector<F_DUCS1> declareesAvantRegroupement(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    const TablesDUCS& tables = registre.tables();
    std::vector<F_DUCS1> joined;
    std::set<Int32> counted; // with what they have deducted themselves
    const Periode periode = PeriodeDUCS(entete);
    const auto look = [&](const QString& etablissement, int caisse, bool here) {
        for (const F_DUCS1& other : registre.entetesDe(etablissement, caisse)) {
            const bool part = covers(entete, other);
            if ((!part && PeriodeDUCS(other) != periode) || estRecapitulatif(other, tables))
                continue;
            if (here && (sameSource(other, entete) || keepsItsGroup(other, registre))) {
                if (part)
                    counted.insert(other.IdDucs1);
            } else if (sumsByGroup(other, registre).contains(entete.D1_GroupeInterne)) {
                counted.insert(other.IdDucs1);
                joined.push_back(other);
            }
        }
    };
    look(entete.ET_Etablissement, entete.EC_Caisse, true);
    for (const F_ETC& rattachement : tables.declaresA(entete.ET_Etablissement, entete.EC_Caisse)) {
        // Its own place may still declare for others, and then deducts it.
        if (tables.declaresA(rattachement.ET_Code, rattachement.EC_NoCaisse).empty())
            look(rattachement.ET_Code, rattachement.EC_NoCaisse, false);
    }
    std::erase_if(joined, [&](const F_DUCS1& other) {
        return other.D1_DUCSPrincipale != 0 && counted.contains(other.D1_DUCSPrincipale);
    });
    keepLongest(joined);
    return joined;
}

VersementsDUCS versementsDesParties(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    if (!deduitSesParties(entete))
        return {};
    VersementsDUCS versements = paidBefore(entete, registre);
    const F_ETC* own = registre.tables().rattachement(entete.ET_Etablissement, entete.EC_Caisse);
    if (own && (own->EC_AcomptesVerses != 0 || own->EC_Regularisation != 0)) {
        const auto [periods, taken] = takenForItsPeriods(entete, registre);
        versements.acomptes -= excess(own->EC_AcomptesVerses, periods, taken.acomptes);
        versements.regularisations -=
            excess(own->EC_Regularisation, periods, taken.regularisations);
    }
    versements.acomptes = enCentimes(versements.acomptes);
    versements.regularisations = enCentimes(versements.regularisations);
    return versements;
}

void noteRegroupees(const F_DUCS1& entete, const F_DUCS1& principale, RegistreDUCS& registre)
{
    if (!deduitSesParties(entete))
        return;
    F_DUCS1 computed = entete;
    computed.IdDucs1 = 0;
    for (F_DUCS1& other : declareesAvantRegroupement(computed, registre)) {
        other.D1_DUCSPrincipale = principale.IdDucs1;
        registre.change(other);
    }
}

std::optional<F_DUCS1> principaleDUCS(const F_DUCS1& entete, const RegistreDUCS& registre)
{
    if (entete.D1_DUCSPrincipale == 0)
        return std::nullopt;
    const std::vector<F_DUCS1> all = registre.entetes();
    const auto principale =
        std::ranges::find(all, entete.D1_DUCSPrincipale.get(),
                          [](const F_DUCS1& other) { return other.IdDucs1.get(); });
    return principale == all.end() ? std::nullopt : std::optional(*principale);
}

void deduitParties(F_DUCS1& entete, const RegistreDUCS& registre)
{
    const VersementsDUCS versements = versementsDesParties(entete, registre);
    entete.D1_AcomptesVerses += versements.acomptes;
    entete.D1_RegulDiverses += versements.regularisations;
}

PlanDUCS planDUCS(const F_DUCS1& demandee, DayNumber fin, const RegistreDUCS& registre)
{
    const TablesDUCS& tables = registre.tables();
    PlanDUCS plan{.demandee = demandee};
    const Periode periode = PeriodeDUCS(demandee);
    const F_DUCS1 annee = ofPeriod(demandee, GenreDUCS::Annee, yearOf(demandee));
    const int periodicite = periodiciteDe(demandee, tables);
    const GenreDUCS genre = genreDePeriodicite(periodicite);
    const bool settles = demandeRegularisation(periodicite);
    const bool endsYear = periode.fin == PeriodeDUCS(annee).fin;
    const DejaDeclare deja = dejaDeclare(demandee, registre);
    const DejaDeclare duringYear = dejaDeclare(annee, registre);

    // The last period of a year that is settled becomes the year's.
    const bool becomesYear = settles && endsYear &&
                             (!deja.propre || estIntacte(*deja.propre, tables) ||
                              genreDeDeclaration(demandee) == GenreDUCS::Annee);
    const bool apart = !becomesYear && (deja.propre || deja.plusLongues.empty());
    if (apart) {
        // What is declared up to a later day is not replaced by a part of itself.
        const DayNumber known = deja.propre ? deja.propre->D1_.DateDeclaration.get() : DayNumber();
        plan.parties.push_back(
            {demandee, {periode.debut, std::min(periode.fin, std::max(fin, known))}});
    }
    for (const F_DUCS1& other : deja.plusLongues) {
        const GenreDUCS longer = genreDeDeclaration(other);
        if (!settles || longer != GenreDUCS::Annee)
            plan.parties.push_back(
                {ofPeriod(demandee, longer, PeriodeDUCS(other)), PeriodeDUCS(other)});
    }
    plan.dejaDeclaree =
        !deja.plusLongues.empty() && !(becomesYear && genreDeDeclaration(demandee) == genre);

    if (settles && (endsYear || duringYear.propre)) {
        plan.annee = annee;
        std::vector<F_DUCS1> declared = duringYear.parties;
        std::erase_if(declared, [&](const F_DUCS1& other) {
            return other.D1_DeclarationNeant || (becomesYear && PeriodeDUCS(other) == periode);
        });
        if (apart)
            declared.push_back(demandee);
        for (const F_DUCS1& left : leftOf(annee, declared, genre))
            plan.parties.push_back({left, PeriodeDUCS(left), true});
    } else if (!duringYear.propre && genreDeDeclaration(demandee) != GenreDUCS::Annee &&
               ((demandeRecapitulatif(periodicite) && endsYear) || duringYear.recapitulatif)) {
        plan.recapitulatif = annee;
    }
    leaveOutTakenOver(plan, genre, tables);
    return plan;
}

std::vector<F_DUCS1> reclameesApresPurge(DayNumber limite)
{
    const TablesDUCS tables;
    // On paper every fund may have one, electronically these two kinds alone.
    const auto aRecapitulatif = [&](const F_DUCS1& entete) {
        const F_KES* caisse = tables.caisse(entete.EC_Caisse);
        const QString organisme = caisse ? caisse->KE_DUCS_.CodeOrganisme.text() : QString();
        return demandeRecapitulatif(periodiciteDe(entete, tables)) &&
               (isPaper(entete.D1_TypeDUCS) || TObjetDUCS::EstURSSAF(organisme) ||
                TObjetDUCS::EstASSEDIC(organisme));
    };
    std::vector<F_DUCS1> claimed;
    const RegistreDUCS registre(tables);
    for (const F_DUCS1& entete : declarationsAPurger(limite)) {
        const GenreDUCS own = genreDeDeclaration(entete);
        if (own == GenreDUCS::Annee || entete.D1_DeclarationNeant)
            continue;
        const int periodicite = periodiciteDe(entete, tables);
        const GenreDUCS genre = genreDePeriodicite(periodicite);
        const auto isAwaited = [&](GenreDUCS longer, const Periode& periode) {
            const DejaDeclare deja = dejaDeclare(ofPeriod(entete, longer, periode), registre);
            return (!deja.propre && !deja.recapitulatif) || isBefore(limite, periode.fin);
        };
        const Periode quarter = TObjetDates::DonneBornesPeriode(TypePeriode::Trimestre,
                                                                PeriodeDUCS(entete).debut, false);
        const bool byYear = genre == GenreDUCS::Annee || aRecapitulatif(entete) ||
                            demandeRegularisation(periodicite);
        if ((own == GenreDUCS::Mois && genre == GenreDUCS::Trimestre &&
             isAwaited(GenreDUCS::Trimestre, quarter)) ||
            (byYear && isAwaited(GenreDUCS::Annee, yearOf(entete))))
            claimed.push_back(entete);
    }
    return claimed;
}

} // namespace ravo
