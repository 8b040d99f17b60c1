#include "features/ducs/rules/computation/undeclared.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "features/ducs/rules/computation/payslips.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"

namespace ravo {
namespace {

struct DusDeSource {
    SourceDUCS source;
    DusParMois mois;
};
using DusParSource = std::map<SourceDUCS::Cle, DusDeSource>;

DusParMois& dusDe(DusParSource& dus, const SourceDUCS& source)
{
    return dus.try_emplace(source.cle(), source, DusParMois()).first->second.mois;
}

void addDus(DusParSource& dus, const PaieDUCS& paie, const PorteeDUCS& portee)
{
    for (const F_RUB& rubrique : portee.tables.cotisations) {
        const F_KES* caisse = portee.tables.caisse(rubrique.RU_Caisse);
        const F_ETC* rattachement =
            portee.tables.rattachement(paie.site.ET_Code, rubrique.RU_Caisse);
        if (!caisse || !portee.options.plage.contient(*caisse) || !rattachement ||
            !portee.tables.estDeclaree(rubrique))
            continue;
        const CotisationsDues cotisations = paie.cotisations(rubrique, portee.options.periode);
        if (cotisations.empty())
            continue;
        DusParMois& mois = dusDe(dus, portee.sourceDe(rubrique, *rattachement));
        for (const CotisationDue& cotisation : cotisations) {
            DuAuxCaisses& du = mois[DonneDebutDeMois(cotisation.date)];
            du.total += cotisation.montant;
            du.declare |= enCentimes(cotisation.montant) != 0;
        }
    }
}

// Nothing when a payslip cannot be read.
std::optional<DusParSource> readSources(const PorteeDUCS& portee, const RegistreDUCS& registre)
{
    DusParSource sources;
    if (readPaies(portee.options.plage, portee.options.periode, portee.tables,
                  [&](const PaieDUCS& paie) { addDus(sources, paie, portee); }))
        return std::nullopt;
    // Nobody may be paid any more for what was declared.
    for (const F_DUCS1& entete : registre.entetes()) {
        const std::optional<SourceDUCS> source = portee.sourceDe(entete);
        if (source && (!isBefore(PeriodeDUCS(entete).fin, dernierJourClos()) || estARevoir(entete)))
            dusDe(sources, *source);
    }
    return sources;
}

PeriodesADeclarer resteDe(const DusDeSource& dus, DayNumber jusquAu, RegistreDUCS& registre)
{
    const auto& [source, mois] = dus;
    PeriodesADeclarer reste =
        periodesADeclarer(source.entete, source.genre, mois, jusquAu, registre);
    for (F_DUCS1& confirmee : reste.confirmees) { // it need not be compared again
        confirmee.ZR_D1_FlagInfosGenerales &= Byte(~bulletinsARevoir);
        registre.change(confirmee);
    }
    // Of the open month there is nothing to declare before its payslips are calculated.
    const bool attend = jusquAu != dernierJourClos() && !mois.contains(DonneDebutDeMois(jusquAu));
    return attend ? PeriodesADeclarer() : reste;
}

// The period that goes on, of a source that owes something for it. Nothing when it is declared.
std::optional<F_DUCS1> enCours(const DusDeSource& dus, const RegistreDUCS& registre)
{
    const auto owes = [](const auto& mois) { return mois.second.declare; };
    const auto reversed = dus.mois | std::views::reverse;
    const auto last = std::ranges::find_if(reversed, owes);
    if (last == reversed.end())
        return std::nullopt;
    const Periode periode = periodeContenant(last->first, dus.source.genre);
    const F_DUCS1 entete = dus.source.declarationDe(periode);
    const bool goesOn = isBefore(dernierJourClos(), periode.fin);
    return goesOn && !dejaDeclare(entete, registre).propre ? std::optional(entete) : std::nullopt;
}

// A fund or an establishment that was left during the year has nothing to declare for its last
// period. Its year is summed up, or settled, with those that go on.
void addThoseLeft(PorteeDUCS& portee, const RegistreDUCS& registre)
{
    std::set<DayNumber> years; // that the run ends
    for (const Periode& periode : portee.periodes | std::views::values) {
        const Periode year = periodeContenant(periode.fin, GenreDUCS::Annee);
        if (periode.fin == year.fin)
            years.insert(year.debut);
    }
    std::map<SourceDUCS::Cle, Periode> left;
    for (const F_DUCS1& entete : registre.entetes()) {
        const std::optional<SourceDUCS> source = portee.sourceDe(entete);
        const Periode year = periodeContenant(PeriodeDUCS(entete).debut, GenreDUCS::Annee);
        if (!source || !years.contains(year.debut) || portee.periodes.contains(source->cle()) ||
            !resumeSonAnnee(entete, registre.tables()))
            continue;
        const Periode last = periodeContenant(year.fin, source->genre);
        const DejaDeclare deja = dejaDeclare(source->declarationDe(last), registre);
        if (!deja.propre && deja.plusLongues.empty())
            left.emplace(source->cle(), last);
    }
    for (const auto& [cle, last] : left) {
        Periode& ensemble = portee.options.periode;
        ensemble = {std::min(ensemble.debut, last.debut), std::max(ensemble.fin, last.fin)};
    }
    portee.periodes.merge(left);
}

} // namespace

Periode periodeADeclarer(const PorteeDUCS& portee, const RegistreDUCS& registre)
{
    const TablesDUCS& tables = portee.tables;
    const PlageDUCS& plage = portee.options.plage;
    Periode periode = SocieteCourante->DonnePAI().DonneMoisDePaie();
    for (const F_ETC& rattachement : tables.rattachements()) {
        const F_ETA* site = tables.etablissement(rattachement.ET_Code);
        const F_KES* caisse = tables.caisse(rattachement.EC_NoCaisse);
        if (!site || !caisse || !plage.contient(*site) || !plage.contient(*caisse) ||
            !std::ranges::any_of(tables.cotisations, [&](const F_RUB& rubrique) {
                return rubrique.RU_Caisse == rattachement.EC_NoCaisse;
            }))
            continue;
        F_DUCS1 source;
        source.ET_Etablissement = tables.declarant(rattachement)->ET_Code;
        source.EC_Caisse = TablesDUCS::caisseDeclarante(rattachement);
        const GenreDUCS genre = portee.genreDe(rattachement);
        periode.debut = std::min({periode.debut, premierMoisADeclarer(source, genre, registre),
                                  periodeContenant(periode.fin, genre).debut});
    }
    return periode;
}

std::optional<BilanDUCS::Issue> choosePeriodes(PorteeDUCS& portee, RegistreDUCS& registre,
                                               BilanDUCS& bilan)
{
    const std::optional<DusParSource> sources = readSources(portee, registre);
    if (!sources)
        return BilanDUCS::Echec;
    Periode& ensemble = portee.options.periode;
    for (const DayNumber jusquAu : {dernierJourClos(), finDesPaies()}) {
        ensemble = {finDesPaies(), 0};
        bilan.aVenir.clear();
        for (const auto& [cle, dus] : *sources) {
            const PeriodesADeclarer reste = resteDe(dus, jusquAu, registre);
            if (!reste.prochaine) {
                if (const std::optional<F_DUCS1> next = enCours(dus, registre))
                    bilan.aVenir.push_back(*next);
                continue;
            }
            const Periode periode = PeriodeDUCS(*reste.prochaine);
            portee.periodes.emplace(cle, periode);
            ensemble = {std::min(ensemble.debut, periode.debut),
                        std::max(ensemble.fin, periode.fin)};
            std::ranges::copy(reste.suivantes, std::back_inserter(bilan.suivantes));
            std::ranges::copy(reste.anterieures, std::back_inserter(bilan.anterieures));
        }
        if (ensemble.fin != 0) {
            if (jusquAu == dernierJourClos() || portee.sitesACalculer.empty())
                addThoseLeft(portee, registre);
            return std::nullopt;
        }
    }
    if (!sources->empty())
        bilan.toutDeclare = portee.sitesACalculer.empty() ? finDesPaies() : dernierJourClos();
    else // of a first month, whose payslips may still be to calculate
        bilan.periode = SocieteCourante->DonnePAI().DonneMoisDePaie();
    return BilanDUCS::Rien;
}

std::vector<F_DUCS1> resteADeclarer()
{
    const TablesDUCS tables;
    RegistreDUCS registre(tables);
    if (registre.entetes().empty())
        return {};
    PorteeDUCS portee({.plage = PlageDUCS::entiere()}, tables);
    portee.options.periode = periodeADeclarer(portee, registre);
    const std::optional<DusParSource> sources =
        portee.readRubriquesPayees() ? readSources(portee, registre) : std::nullopt;
    std::vector<F_DUCS1> left;
    for (const auto& [cle, dus] : sources.value_or(DusParSource())) {
        const PeriodesADeclarer reste = resteDe(dus, dernierJourClos(), registre);
        if (reste.prochaine)
            left.push_back(*reste.prochaine);
        std::ranges::copy(reste.suivantes, std::back_inserter(left));
    }
    return left;
}

} // namespace ravo
