// The declarations that a print or an electronic file takes, ready to be written. Several headers
// that one establishment deposits with the same fund make one declaration.
#pragma once

#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_range.h"

namespace ravo {

struct SelectionDUCS {
    enum Sortie { Papier, EDI, Toutes };

    PlageDUCS plage = {};
    GenreDUCS genre = GenreDUCS::SelonCaisse; // then every period
    Periode periode = {};
    Sortie sortie = Papier;
    bool annuelleUrssaf = false;
    bool annuelleAssedic = false;
    // A file leaves these out, unless they are asked for: they would be paid twice, or in part.
    bool inachevees = false;
    bool envoyees = false;
    // Forms that are printed already, unless their amount has changed since.
    bool imprimees = false;

    bool retient(const F_DUCS1& entete, const F_ETA& etablissement, const F_KES& caisse) const;
};

struct PartieDUCS {
    F_DUCS1 entete;
    F_ETA etablissement;
    std::vector<F_DUCS2> lignes;
};

struct PaiementDUCS {
    QString type;
    QString role; // whose account it is: "BF" the fund's, "OR" the establishment's
    double montant = 0;
    QString devise;
    DayNumber date = 0;
    TObjetDUCS::Reference reference;
    TRibCFONB compte;
    QString iban; // or the French number, of an account that has no country
    QString titulaire;
};

struct DeclarationDUCS {
    F_KES caisse;
    F_ETC rattachement; // of the establishment that deposits
    F_ETA declarant;
    std::vector<PartieDUCS> parties;
    std::vector<PaiementDUCS> paiements;
    double cotisations = 0;
    double acomptes = 0;
    double regularisations = 0;
    double aPayer = 0;

    const F_DUCS1& entete() const { return parties.front().entete; }
    QString organisme() const { return caisse.KE_DUCS_.CodeOrganisme; }
    // Whether rates and amounts are declared at all.
    bool avecMontants() const;
};

// What a file leaves out of its selection, although it would take it if it were asked to.
struct LaisseesDUCS {
    std::vector<F_DUCS1> inachevees; // that don't count every payslip of their period
    std::vector<F_DUCS1> envoyees;   // that an earlier file had
};
LaisseesDUCS declarationsLaissees(const SelectionDUCS& selection);

// By fund, then by the establishment that deposits.
std::vector<DeclarationDUCS> declarationsRetenues(const SelectionDUCS& selection);
// Of those days, the ones that no print or file can take: their fund or their establishment is
// gone.
QStringList declarationsOrphelines(const SelectionDUCS& selection);

} // namespace ravo
