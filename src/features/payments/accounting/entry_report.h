// The accounting journal of the payroll, on paper, and its transfer to the accounting program. Only
// a transfer whose file is complete marks its payslips as booked.
#pragma once

#include "core/report-objects/computed_report.h"
#include "core/session/reservations.h"
#include "features/payments/accounting/pay_journal.h"

namespace ravo {

namespace GenreEdition {
constexpr int Ecritures = 8, EcrituresDetaillees = 16;
}

class TObjetEditionEcritures : public TObjetEditionCalculee {
public:
    bool avecFichier = true;      // without it, the transfer only prints, and books nothing
    bool marqueTransferes = true; // its payslips are booked: the next one leaves them out
    bool detaille = false;        // the journal shows what makes each amount

    // The file of that day's month, under the product folder.
    static QString fichierDeTransfert(DayNumber jour);

    bool ValideEvenement(const F_SAL&, bool) override { return true; }

protected:
    bool ConstruitSelection() override;
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    // A printed line: the values that masks name, and its block.
    struct Rang {
        int bloc = 0;
        QString journal = {};
        QString compte = {};
        QString intitule = {};
        QString marque = {}; // "X" with an auxiliary account, "A" for an analytic share
        QString auxiliaire = {};
        QString reference = {};
        QString libelle = {};
        Sens sens = Sens::Debit;
        double montant = 0;
        int axe = 0;
    };

    bool isTransfert() const { return genre == GenreEdition::Ecritures; }
    bool writeFichier() const { return isTransfert() && avecFichier; }
    bool composePiece(const PieceDePaie& piece);
    QString titreDe(const PieceDePaie& piece) const;
    void addEcriture(const PieceDePaie& piece, const EcritureDePaie& ecriture);
    void addSolde(const PieceDePaie& piece, double solde);
    void add(const Rang& rang);
    void display(const Rang& rang);
    bool equilibreLeFichier(const PieceDePaie& piece, double solde);
    // Keeps other transfers out until the payslips are marked. False, and says so, when another
    // user has booked some since they were read.
    bool reserve();
    [[nodiscard]] bool MarqueBulletinsTransferes();
    QString texte(const QString& modele, const EcritureDePaie& ecriture,
                  const PieceDePaie& piece) const;
    // That of the auxiliary account, if there is one.
    QString intituleDe(const QString& compte, const QString& auxiliaire = {});
    // The oldest month that has something to book, or for the journal all of them; as it is when
    // there is none.
    void proposeLeMois();
    QString forgottenItems() const;
    // What the entries leave out, and what the waiting account would take: asked before the file.
    double sansSection() const;
    bool confirmeLesEcarts() const;
    void conclut(int message, const QString& parametre = {}) const;

    std::unique_ptr<JournalDePaie> journal_;
    Reservation sorties_; // while the file is written
    ResteATransferer reste_;
    Rang rang_;
    QString sens_;
    QString date_;
    QString monnaie_;
    double debit_ = 0;
    double credit_ = 0;
    double debitPiece_ = 0;
    double creditPiece_ = 0;
    double totalDebit_ = 0;
    double totalCredit_ = 0;
    std::map<std::pair<QString, QString>, QString> intitules_;
};

// Asks before a file of entries takes the place of one that the accounting program may not have
// read.
bool confirmeLeRemplacement(const QString& fichier);

} // namespace ravo
