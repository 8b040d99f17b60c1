#include "features/ducs/rules/ducs_next_period.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_register.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {
namespace {

Periode lastEndedBy(DayNumber jour, GenreDUCS genre)
{
    const Periode periode = periodeContenant(jour, genre);
    return periode.fin == jour ? periode : periodeContenant(addDays(periode.debut, -1), genre);
}

// The periods of one fund at one establishment that have ended by a day, the oldest first.
class PeriodesFinies {
public:
    PeriodesFinies(std::vector<F_DUCS1> declarations, int caisse, GenreDUCS genre,
                   DayNumber jusquAu, const RegistreDUCS& registre)
        : jusquAu_(jusquAu), declarations_(std::move(declarations)),
          premiere_(premiereDeclaration(caisse, registre))
    {
        const TablesDUCS& tables = registre.tables();
        std::erase_if(declarations_,
                      [&](const F_DUCS1& entete) { return estRecapitulatif(entete, tables); });
        const Periode derniere = lastEndedBy(jusquAu, genre);
        const DayNumber annee = periodeContenant(dernierJourClos(), GenreDUCS::Annee).debut;
        const DayNumber depuis =
            std::max({premierMoisPaye(), premiere_,
                      premiere_ != 0 ? SocieteCourante->DonnePAI().DonneDatesPeriode(-1).debut
                                     : std::min(annee, derniere.debut)});
        for (Periode periode = derniere; !isBefore(periode.fin, depuis);
             periode = periodeContenant(addDays(periode.debut, -1), genre))
            periodes.insert(periodes.begin(), periode);
    }

    std::vector<Periode> periodes;

    bool estDejaDeclaree() const { return premiere_ != 0; }

    // One of before the first declaration is asked for by nobody.
    bool estTenu(DayNumber mois, bool neant) const
    {
        if (isBefore(mois, premiere_))
            return true;
        const DayNumber fin = DonneFinDeMois(mois);
        return std::ranges::any_of(declarations_, [&](const F_DUCS1& entete) {
            const Periode whole = PeriodeDUCS(entete);
            return !isBefore(mois, whole.debut) && !isBefore(whole.fin, fin) &&
                   !isBefore(bulletinsComptesJusquAu(entete), fin) &&
                   (neant || !entete.D1_DeclarationNeant);
        });
    }

    // Those of the period whose payslips may owe another amount than was counted.
    std::vector<F_DUCS1> aRevoir(const Periode& periode) const
    {
        std::vector<F_DUCS1> found;
        std::ranges::copy_if(declarations_, std::back_inserter(found), [&](const F_DUCS1& entete) {
            return PeriodeDUCS(entete) == periode && !estPurgee(entete) &&
                   (periode.fin == jusquAu_ || estARevoir(entete));
        });
        return found;
    }

    static bool aChange(const std::vector<F_DUCS1>& declarations, double total)
    {
        return std::ranges::any_of(declarations, [&](const F_DUCS1& entete) {
            const Byte flags = entete.ZR_D1_FlagInfosGenerales;
            return entete.D1_BulletinsJusquAu != 0
                       ? enCentimes(total - entete.D1_TotalBulletins) != 0
                       : (flags & calculeeEtIntacte) != 0 && !entete.D1_DeclarationNeant;
        });
    }

private:
    DayNumber jusquAu_;
    std::vector<F_DUCS1> declarations_;
    DayNumber premiere_;
};

template <typename Visit>
bool anyMonth(const Periode& periode, const Visit& visit)
{
    for (DayNumber mois = periode.debut; !isBefore(periode.fin, mois); mois = AjouteMois(mois, 1)) {
        if (visit(mois))
            return true;
    }
    return false;
}

} // namespace

DayNumber premiereDeclaration(int caisse, const RegistreDUCS& registre)
{
    DayNumber first = 0;
    for (const F_DUCS1& entete : registre.entetesDe(caisse)) {
        const DayNumber debut = PeriodeDUCS(entete).debut;
        if (!estRecapitulatif(entete, registre.tables()))
            first = first == 0 ? debut : std::min(first, debut);
    }
    return first;
}

Periode dernierePeriodeFinie(GenreDUCS genre)
{
    return lastEndedBy(dernierJourClos(), genre);
}

bool estARevoir(const F_DUCS1& entete)
{
    return (entete.ZR_D1_FlagInfosGenerales & bulletinsARevoir) != 0;
}

bool estComplete(const F_DUCS1& entete)
{
    return !isBefore(bulletinsComptesJusquAu(entete), PeriodeDUCS(entete).fin);
}

bool estEnvoyee(const F_DUCS1& entete)
{
    const Byte flags = entete.ZR_D1_FlagInfosGenerales;
    return (flags & transmise) != 0 ||
           (entete.D1_BulletinsJusquAu == 0 && (flags & calculeeEtIntacte) != 0 &&
            !entete.D1_DeclarationNeant &&
            isBefore(PeriodeDUCS(entete).fin,
                     dernierePeriodeFinie(genreDeDeclaration(entete)).debut));
}

bool estRemise(const F_DUCS1& entete)
{
    return estEnvoyee(entete) || (entete.ZR_D1_FlagInfosGenerales & imprimee) != 0;
}

DayNumber premierMoisADeclarer(const F_DUCS1& source, GenreDUCS genre, const RegistreDUCS& registre)
{
    const PeriodesFinies finies(registre.entetesDe(source.ET_Etablissement, source.EC_Caisse),
                                source.EC_Caisse, genre, finDesPaies(), registre);
    for (const Periode& periode : finies.periodes) {
        const bool mayChange =
            !isBefore(periode.fin, dernierJourClos()) || !finies.aRevoir(periode).empty();
        if (mayChange ||
            anyMonth(periode, [&](DayNumber mois) { return !finies.estTenu(mois, true); }))
            return periode.debut;
    }
    return addDays(finDesPaies(), 1);
}

PeriodesADeclarer periodesADeclarer(const F_DUCS1& source, GenreDUCS genre, const DusParMois& dus,
                                    DayNumber jusquAu, const RegistreDUCS& registre)
{
    std::vector<F_DUCS1> declarations =
        registre.entetesDe(source.ET_Etablissement, source.EC_Caisse);
    std::erase_if(declarations, [&](const F_DUCS1& entete) {
        return entete.D1_GroupeInterne != source.D1_GroupeInterne;
    });
    const PeriodesFinies finies(std::move(declarations), source.EC_Caisse, genre, jusquAu,
                                registre);

    PeriodesADeclarer reste;
    for (const Periode& periode : finies.periodes) {
        double total = 0;
        const bool left = anyMonth(periode, [&](DayNumber mois) {
            const auto du = dus.find(mois);
            if (du == dus.end())
                return false;
            total += du->second.total;
            return du->second.declare && !finies.estTenu(mois, false);
        });
        const std::vector<F_DUCS1> aRevoir = finies.aRevoir(periode);
        if (!left && !finies.aChange(aRevoir, total)) {
            if (!isBefore(dernierJourClos(), periode.fin))
                std::ranges::copy_if(aRevoir, std::back_inserter(reste.confirmees), estARevoir);
            continue;
        }
        F_DUCS1& entete = reste.suivantes.emplace_back(source);
        setPeriodeDUCS(entete, genre, periode);
    }
    if (reste.suivantes.empty())
        return reste;
    if (!finies.estDejaDeclaree()) {
        reste.anterieures = std::exchange(reste.suivantes, {reste.suivantes.back()});
        reste.anterieures.pop_back();
    }
    reste.prochaine = reste.suivantes.front();
    reste.suivantes.erase(reste.suivantes.begin());
    return reste;
}

} // namespace ravo
