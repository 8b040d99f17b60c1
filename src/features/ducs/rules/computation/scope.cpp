#include "features/ducs/rules/computation/scope.h"

#include "features/ducs/rules/computation/payslips.h"

namespace ravo {
namespace {

bool coversEveryFund(const PlageDUCS& plage)
{
    const PlageDUCS whole = PlageDUCS::entiere();
    return plage.premiereCaisse == whole.premiereCaisse &&
           plage.derniereCaisse == whole.derniereCaisse;
}

} // namespace

F_DUCS1 SourceDUCS::declarationDe(const Periode& periode) const
{
    F_DUCS1 declaration = entete;
    setPeriodeDUCS(declaration, genre, periode);
    return declaration;
}

PorteeDUCS::PorteeDUCS(const OptionsDUCS& asked, const TablesDUCS& tables)
    : options(asked), tables(tables), toutesLesCaisses(coversEveryFund(asked.plage)),
      sitesACalculer(ravo::sitesACalculer())
{
    if (!asked.neant)
        options.plage = asked.plage.avecRegroupements(tables);
}

GenreDUCS PorteeDUCS::genreDe(const F_KES& caisse) const
{
    return options.genre != GenreDUCS::SelonCaisse
               ? options.genre
               : genreDePeriodicite(caisse.KE_DUCS_.P_.Periodicite);
}

GenreDUCS PorteeDUCS::genreDe(const F_ETC& rattachement) const
{
    if (options.genre != GenreDUCS::SelonCaisse)
        return options.genre;
    const int caisse = TablesDUCS::caisseDeclarante(rattachement);
    if (const F_ETC* own = tables.rattachement(rattachement.ET_Code, caisse))
        return genreDePeriodicite(own->EC_PDUCS_.Periodicite);
    const F_KES* fiche = tables.caisse(caisse);
    return fiche ? genreDe(*fiche) : genreDePeriodicite(rattachement.EC_PDUCS_.Periodicite);
}

bool PorteeDUCS::readRubriquesPayees()
{
    const bool parGroupe = std::ranges::any_of(tables.rattachements(), [this](const F_ETC& each) {
        return tables.rupture(each) == RuptureDUCS::GroupeInterne &&
               tables.declarant(each) != tables.etablissement(each.ET_Code);
    });
    return !parGroupe ||
           !readPaies(options.plage, options.periode, tables, [this](const PaieDUCS& paie) {
               for (const BulletinPaye& bulletin : paie.paie.bulletins()) {
                   for (const LignePayee& ligne : bulletin.lignes)
                       rubriquesPayees_.emplace(ligne.rubrique,
                                                bulletin.affectation.ET_Etablissement);
               }
           });
}

const F_ETA& PorteeDUCS::declarant(const F_RUB& rubrique, const F_ETC& rattachement) const
{
    const F_ETA& site = *tables.etablissement(rattachement.ET_Code);
    const F_ETA& candidate = *tables.declarant(rattachement);
    const int rupture = tables.rupture(rattachement);
    if (rupture == RuptureDUCS::Societe && site.ET_Code != rattachement.EC_CodeEtabDeposant) {
        const QString start = options.plage.premierEtablissement;
        const F_ETA* first = tables.etablissement(start);
        return &candidate != &site && candidate.ET_Code.text() >= start ? candidate
               : first                                                  ? *first
                                                                        : site;
    }
    const bool takesPart =
        &candidate != &site && options.plage.contient(candidate) &&
        (rupture != RuptureDUCS::GroupeInterne ||
         rubriquesPayees_.contains({rubrique.RU_Rubrique, candidate.ET_Code.text()}));
    return takesPart ? candidate : site;
}

SourceDUCS PorteeDUCS::sourceDe(const F_RUB& rubrique, const F_ETC& rattachement) const
{
    const F_ETA& site = declarant(rubrique, rattachement);
    SourceDUCS source{.genre = genreDe(rattachement)};
    source.entete.ET_CodeAPE = site.ET_APE;
    source.entete.ET_Etablissement = site.ET_Code;
    source.entete.EC_Caisse = TablesDUCS::caisseDeclarante(rattachement);
    if (tables.parGroupe(rattachement))
        source.entete.D1_GroupeInterne = rubrique.RU_GroupeInterneDUCS;
    return source;
}

std::optional<SourceDUCS> PorteeDUCS::sourceDe(const F_DUCS1& entete) const
{
    const F_ETA* site = tables.etablissement(entete.ET_Etablissement);
    const F_KES* caisse = tables.caisse(entete.EC_Caisse);
    const bool kind = entete.D1_TypeDUCS == TypeDUCS::Papier || entete.D1_TypeDUCS == TypeDUCS::EDI;
    if (!kind || !site || !caisse || !options.plage.contient(*site) ||
        !options.plage.contient(*caisse))
        return std::nullopt;
    const F_ETC* rattachement = tables.rattachement(site->ET_Code, entete.EC_Caisse);
    SourceDUCS source{.genre = rattachement ? genreDe(*rattachement) : genreDe(*caisse)};
    source.entete.ET_CodeAPE = site->ET_APE; // what was paid under another code is deducted
    source.entete.ET_Etablissement = site->ET_Code;
    source.entete.EC_Caisse = caisse->KE_Code;
    source.entete.D1_GroupeInterne = entete.D1_GroupeInterne;
    return source;
}

Periode PorteeDUCS::periodeDe(GenreDUCS genre) const
{
    return {periodeContenant(options.periode.debut, genre).debut, options.periode.fin};
}

std::optional<Periode> PorteeDUCS::periodeDe(const SourceDUCS& source) const
{
    if (options.genre != GenreDUCS::SelonCaisse)
        return periodeDe(source.genre);
    const auto own = periodes.find(source.cle());
    return own == periodes.end() ? std::nullopt : std::optional(own->second);
}

std::optional<F_DUCS1> PorteeDUCS::demandee(const F_DUCS1& entete) const
{
    const std::optional<SourceDUCS> source = sourceDe(entete);
    const std::optional<Periode> periode = source ? periodeDe(*source) : std::nullopt;
    return periode ? std::optional(source->declarationDe(*periode)) : std::nullopt;
}

} // namespace ravo
