// One bank account as screens edit it and reports print it: a French RIB, from which the IBAN
// follows, or an IBAN typed in nine groups of four characters.
#pragma once

#include "core/datamodel/records/TRib.h"
#include "core/datamodel/records/TRibCFONB.h"
#include "core/forms/handlers.h"

#include <array>

namespace ravo {

class FileOwner;

// As it is written on paper: in groups of four.
QString ibanEnGroupes(const QString& iban);
// The same, of an account as it is stored; empty while the account is incomplete.
QString ibanDuCompte(FileOwner& owner, TRib rib, TRibCFONB cfonb);

// Also the field numbers that the two handlers expect.
namespace ZoneBancaire {
constexpr int CodeBanque = 1;
constexpr int CodeGuichet = 2;
constexpr int NumeroCompte = 3;
constexpr int CleRib = 4;
constexpr int PremierGroupe = 5;
constexpr int DernierGroupe = 13;
constexpr int IbanFormate = 14;
constexpr int Format = 20;
constexpr int Bic = 21;
constexpr int Pays = 22;
} // namespace ZoneBancaire

// What the warning about wrong check digits says.
namespace MessageCleIBAN {
constexpr int Compte = 459;
constexpr int PremierCompte = 460;
constexpr int SecondCompte = 461;
} // namespace MessageCleIBAN

// The two check digits of ISO 13616. Empty without a country, or when the account number holds
// anything but letters and digits.
QString cleIBAN(const QString& pays, const QString& compte);

class TIBANClass {
public:
    // The two groups belong to the caller's record, and must outlive this object.
    TIBANClass(TRib& rib, TRibCFONB& cfonb, int messageCle = MessageCleIBAN::Compte);
    // Null keeps the group that is bound.
    void Rattache(TRib* rib, TRibCFONB* cfonb);

    // For a binder; empty for an unknown zone.
    ValueRef DonneZone(int zone);

    bool DonneFormatIBAN() const { return rib_->Format == 1; }
    void FixeFormatIBAN(bool iban) { rib_->Format = iban; }
    QString DonneBIC() const { return rib_->Bic; }
    void FixeBIC(const QString& bic) { rib_->Bic = bic; }
    // Blanks between the groups are dropped.
    void FixeIBANTexte(const QString& iban);
    // From whoever gives one of the two accounts: transfers read either, so the other follows.
    void PrendIBAN(const QString& iban);
    void PrendRIB(FileOwner& owner);

    // Looks the account's country up in the company's table; call it when that changes.
    void ChargeCodePays(FileOwner& owner);
    const QString& codePays() const { return codePays_; }

    // Fills the groups from the record: after it is read, and after any change made to it directly.
    void DecomposeIBAN();
    // Before a change of format: to IBAN, the record takes the IBAN of the RIB; back, it loses it.
    void RecomposeIBAN(bool versIBAN);

    // Of the groups as they stand. An account that is not complete enough to have one gives none.
    QString DonneIBAN() const;
    QString DonneIBANFormate() const;
    QString DonneCleIBAN() const;

    // True also of a RIB, and of no account.
    bool CleIBANCorrecte() const;
    // Warns of wrong check digits; the user may keep those of an IBAN. A RIB must have its own key.
    enum class Controle { Correct = 0, Conserve = 1, Annule = 10 };
    Controle ControleCleIBAN();
    // Of a RIB: a missing key is filled in, a wrong one when the user agrees. False when it stays.
    bool ControleCleRIB();

    // Writes one zone into the record; ChangeZone also brings the groups up to date.
    void PlaceZone(int zone, const QString& texte);
    void ChangeZone(int zone, const QString& texte);

    // Field handlers: of zones 1 to 3 and 5 to 13, and of the RIB key.
    Answer ControleZoneIBAN(FieldCall& call);
    Answer GereChampRIB(FieldCall& call);

private:
    static constexpr int groupCount = 9;

    QString storedIBAN() const;
    // The record's own country, when it has one, must not contradict the account.
    void prendPays(const QString& iso);
    QString group(int index) const { return groupes_[index]; }
    Answer displayState(int zone);
    bool hasAccountNumber() const;
    bool isEmpty() const;

    TRib* rib_;
    TRibCFONB* cfonb_;
    int messageCle_;
    QString codePays_;
    std::array<ShortString<4>, groupCount> groupes_;
    ShortString<44> ibanFormate_;
};

// Within the European Economic Area, the IBAN of who pays or is paid says his bank (regulation
// 260/2012, article 5).
bool bicExige(const QString& iban);

// For an IBAN: false, with a message, when the BIC is of another country, or when a transfer needs
// one and the user wants to enter it.
bool ControleCoherenceIBAN(const TIBANClass& compte, const QString& bic);

// Whether an account that has moved to another bank still has the BIC of the one before.
bool gardeLeBicDAvant(const TRib& rib, const TRibCFONB& cfonb, const TRib& avant,
                      const TRibCFONB& cfonbAvant);
// False when the user wants to correct such a BIC.
bool ControleBicConserve(const TRib& rib, const TRibCFONB& cfonb, const TRib& avant,
                         const TRibCFONB& cfonbAvant);

} // namespace ravo
