// What a declaration owes, and its split over up to three accounts of the establishment.
#pragma once

#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/TModeArrondi.h"

#include <QString>

namespace ravo {

// Sums of amounts carry no binary noise.
double enCentimes(double montant);
double arrondiDUCS(double valeur, const TModeArrondi& mode);

// The attachment of an establishment to a fund; without one, what the fund itself says.
F_ETC rattachementDUCS(const QString& etablissement, int caisse);

struct ReglesPaiement {
    ReglesPaiement() = default;
    explicit ReglesPaiement(const F_ETC& rattachement)
        : banques(rattachement.EC_Banque_), arrondi(rattachement.EC_PDUCS_.Montant)
    {
    }

    std::array<TPaiementCaisse, 3> banques{};
    TModeArrondi arrondi;
};

// Whether the declaration pays through these accounts at all.
bool paieParBanque(const F_DUCS1& entete);
double totalDesPaiements(const F_DUCS1& entete);

// What its form asks for. That of a fund without a version is worked out as it prints, and none is
// stored.
double montantDemande(const F_DUCS1& entete, double sommeDesLignes);

// Fills the three payments from the accounts of the fund, for that amount.
void DUCS_E_RepartitBanques(F_DUCS1& entete, double montant, const ReglesPaiement& regles,
                            const QString& organisme);
// Gives them the day and the reference that follow from the declaration's period.
void datePaiements(F_DUCS1& entete, const QString& organisme);
// Shares the amount again over the payments as they are.
void recomputePaiements(F_DUCS1& entete, double montant, const ReglesPaiement& regles);
// Gives the last payment what the others leave, to the cent: a fund that rounds to the euro can
// still be owed cents, once an advance has been typed.
void soldePaiements(F_DUCS1& entete, double montant);

// D1_MontantAPayer, from the sum of the lines, and the payments with it. A declaration that owed
// nothing had none, and gets those of the fund.
void setMontantAPayer(F_DUCS1& entete, double sommeDesLignes);

// Follows a change of the lines, which now come to `somme`. An annual electronic declaration is
// told apart: it states what it owes as a regularisation or a balance.
void carryLignesModifiees(F_DUCS1& entete, double difference, double somme,
                          const QString& organisme);

// True for account 0.
bool DUCS_E_RIBComplet(const QString& etablissement, int numero);

// The reference of a payment by remittance (type "30").
QString referenceSociale(const F_DUCS1& entete, const QString& organisme);

} // namespace ravo
