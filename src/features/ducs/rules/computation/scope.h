// What a run is about: which declaration takes what a payslip owes, and which one takes the place
// of a stored one.
#pragma once

#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_register.h"

namespace ravo {

// An establishment, a fund and an internal group that declare together, period by period.
struct SourceDUCS {
    F_DUCS1 entete; // without a period
    GenreDUCS genre = GenreDUCS::Mois;

    using Cle = std::pair<CleDUCS, GenreDUCS>;
    Cle cle() const { return {cleDUCS(entete), genre}; }
    F_DUCS1 declarationDe(const Periode& periode) const;
};

class PorteeDUCS {
public:
    PorteeDUCS(const OptionsDUCS& options, const TablesDUCS& tables);

    // With the establishments and funds that are declared together. The period holds those of all
    // the sources.
    OptionsDUCS options;
    const TablesDUCS& tables;
    // A fund that does not exist is in no range: a run on all of them names it.
    const bool toutesLesCaisses;
    // With SelonCaisse, the period of each source that has one left.
    std::map<SourceDUCS::Cle, Periode> periodes;
    // Once the period is known: what is gathered by group is declared at another establishment only
    // if the item is paid there. False when the payslips cannot be read.
    [[nodiscard]] bool readRubriquesPayees();
    // Where somebody's payslip of the month has no contributions yet.
    const std::set<QString> sitesACalculer;

    GenreDUCS genreDe(const F_ETC& rattachement) const;
    GenreDUCS genreDe(const F_KES& caisse) const;

    // What declares that item, paid at the establishment of the attachment.
    SourceDUCS sourceDe(const F_RUB& rubrique, const F_ETC& rattachement) const;
    // What declares now what that declaration did; none when the run has another scope.
    std::optional<SourceDUCS> sourceDe(const F_DUCS1& entete) const;

    // A declaration is of a whole period: it holds what comes before the day typed too.
    Periode periodeDe(GenreDUCS genre) const;
    // What this run declares for it; none when nothing is left.
    std::optional<Periode> periodeDe(const SourceDUCS& source) const;
    // The declaration of that period that has the source of this one.
    std::optional<F_DUCS1> demandee(const F_DUCS1& entete) const;

private:
    const F_ETA& declarant(const F_RUB& rubrique, const F_ETC& rattachement) const;

    std::set<std::pair<int, QString>> rubriquesPayees_; // each with the establishment that pays it
};

} // namespace ravo
