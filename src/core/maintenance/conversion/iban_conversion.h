// The bank details that the portal completes: a request holds French accounts, and its answer their
// IBANs and BICs.
#pragma once

#include "core/database/file_set.h"

#include <QStringList>

#include <optional>

namespace ravo {

struct ChoixDesComptes {
    bool salaries = true;
    bool etablissements = false; // with the accounts of their funds
    bool caisses = false;
    bool saufAvecBic = true;

    bool aucun() const { return !salaries && !etablissements && !caisses; }
};

class TIbanisation {
public:
    // Of this company; it comes back with the answer.
    static QString identifiant();

    // The number of accounts taken.
    int CollecteRIB(const ChoixDesComptes& choix);
    QString DonneTexteDemande() const;
    // Readable by its owner only.
    [[nodiscard]] bool EcritDemande(const QString& fichier) const;

    // Writes the accounts of an answer into the records, all together, and answers the lines of the
    // report. Nothing when it cannot be read or written: no record has changed.
    std::optional<QStringList> TraiteReponse(const QString& reponse);

private:
    struct Element {
        QString entite;
        QString tiers;
        QString reference;
        QString pays;
        QString rib;
        QString iban;
        QString bic = {};
        QString etat = {};
    };

    std::optional<std::vector<Element>> read(const QString& reponse, QString& owner) const;
    // Empty when the account was stored.
    QString MetAJourIBAN(const Element& element);

    FileOwner owner_;
    std::vector<Element> elements_;
};

} // namespace ravo
