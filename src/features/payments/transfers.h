// The transfers: their list, the files that banks read, one for each paying account, and the check
// of the bank details that they need.
#pragma once

#include "core/online/online_services.h"
#include "features/payments/payment_reports.h"

namespace ravo {

class TObjetVir : public TObjetEP {
public:
    static constexpr int National = int(FormatVirement::National), Sepa = int(FormatVirement::Sepa);
    enum Sortie { Fichier = 0, Essai = 1, Liste = 2 };

    int format = Sepa;
    int sortie = Fichier;
    bool sansSautDeLigne = false; // of the national file
    int natureOperation = 0;
    bool ibanDepuisRib = true; // an account that has only a RIB gets its IBAN
    QString libelleVirement;

    bool EvenementCommande(int commande) override;
    bool ConstruitSelection() override;

    // The file of a paying account, under the product folder.
    QString nomDuFichier(const CompteEmetteur& emetteur) const;
    // The same, or one beside it when there is such a file.
    QString nomLibre(const CompteEmetteur& emetteur) const;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    ValueRef AdresseChamps242(const DescripteurChamp& champ) override;
    std::set<int> modes() const override { return {ModePaiement::Virement}; }
    bool composeRangs() override;
    std::optional<Voie> voie() const override;
    // The national file has one for all.
    bool aSonJour() const override { return sortie == Liste || format == Sepa; }
    bool composePaiements() override;
    std::vector<std::vector<Paiement>> parLot(std::span<const Paiement> paiements) override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    // The label that people read on their bank statements.
    QString libelleDuMois(DayNumber jour) const;

    struct FichierEcrit {
        QString nom;
        QString bic;
        QString resume; // of what it pays
    };
    struct ErreurBanque {
        QString code;
        QString nom;
        int banque = 0;
        QString texte;
    };

    bool writeFichier() const { return !controle_ && sortie != Liste; }
    QString extension() const;
    bool preparesFiles();
    bool comptesComplets();
    bool confirmeLesComptesPartages() const;
    bool confirmeLesFichiers();
    bool composeFichier();
    void composeSepa(std::span<const Paiement> paiements);
    void composeNational(std::span<const Paiement> paiements);
    double montantDe(const Paiement& paiement) const;
    // Those who are not paid on the day of most others.
    QString autresJours() const;
    void showSepa(const Paiement& paiement);
    bool composeControle();
    void faultsOf(const CompteBancaire& compte, const QString& code, const QString& nom, int banque,
                  std::vector<ErreurBanque>& erreurs) const;
    void annonce(std::span<const FichierEcrit> ecrits, std::span<const Paiement> verses);
    void nommeLesMoisPrecedents() const;
    void EnvoieFichiers() const;
    ReponseEnLigne send(const FichierEcrit& ecrit) const;

    QString libellePropose_;
    bool controle_ = false;                       // of the bank details
    std::vector<std::vector<Paiement>> fichiers_; // those to write, by paying account
    std::vector<Paiement> verses_;                // by the files that are written
    std::size_t courant_ = 0;
    bool enSuite_ = false; // the run goes on with the next file
    bool envoie_ = false;  // to the banks, once they are all written
    std::vector<FichierEcrit> ecrits_;

    // What masks read.
    std::map<int, QString> champs_; // of group 242
    ErreurBanque erreur_;
    QString emetteurNational_;
    QString dateSurCinq_;
    QString lettreMonnaie_;
    QString codeOperation_;
    QString nomNational_;
    QString referenceNationale_;
    QString domiciliation_;
    QString centimes_;
};

// In the characters that every bank accepts.
QString texteBancaire(const QString& texte, bool avecApostrophes);

} // namespace ravo
