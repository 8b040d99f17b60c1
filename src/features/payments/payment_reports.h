// What the payments of salaries and of advances share, and their statement: cheques.h, transfers.h
// and payment_entries.h have the others. What really pays is remembered, and the next run proposes
// the rest; a list pays nobody.
#pragma once

#include "core/report-objects/computed_report.h"
#include "core/session/reservations.h"
#include "features/payments/payment_list.h"

namespace ravo {

namespace GenreEdition {
constexpr int EtatDesPaiements = 7, Cheques = 9, Virements = 10, PontBancaire = 11,
              EtatDesAcomptes = 15, ChequesAcomptes = 18, VirementsAcomptes = 19,
              PontBancaireAcomptes = 20;
} // namespace GenreEdition

class TObjetPaiements : public TObjetEditionCalculee {
public:
    bool bulletinEnCours = true;
    bool avecHistorique = false; // the payslips closed within the period too
    int acompte = 0;             // the number, from 0, of the advance to pay
    Day datePaiement;
    bool compteUnique = false; // one account of the company pays everybody

    bool EvenementCommande(int commande) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool ConstruitSelection() override;
    bool composeRangs() override;
    void TesteSelection(ScreenAnswer& reponse) override;

    bool isAcompte() const;
    bool isEtat() const; // a list that pays nobody
    // The payment modes of the run.
    virtual std::set<int> modes() const;
    virtual bool composePaiements() = 0;
    // What a success of the run gives out; nothing for a list or a test file.
    virtual std::optional<Voie> voie() const { return std::nullopt; }
    // What goes out and is refused together: the payments of one account.
    virtual std::vector<std::vector<Paiement>> parLot(std::span<const Paiement> paiements);
    // Whether each is paid on the day that its payslip says, unless another one is typed; else all
    // are on the one that the user sees.
    virtual bool aSonJour() const { return false; }
    virtual DayNumber jourDe(const Paiement& paiement) const;
    std::map<DayNumber, std::vector<Paiement>> parJour(std::span<const Paiement> paiements) const;
    // Puts a payment and its accounts where masks find them.
    void display(const Paiement& paiement);
    void showEmetteur(const CompteEmetteur& emetteur);
    // As it is stored, or as the user has changed it for this run.
    std::optional<F_RIB> readCompte(FileOwner& owner, const CompteEmetteur& emetteur) const;
    // Reads again what these rest on, and keeps other payments out until they are noted. False, and
    // says so, when somebody has paid them meanwhile, or changed what they are.
    bool reserve(std::span<const Paiement> paiements);
    // To remember, on the payslips and the advances, once these have gone out. An entry has the day
    // of its file.
    std::function<void()> noteDe(std::vector<Paiement> paiements) const;
    // Tells who is concerned; false when nobody is.
    static bool name(int message, const RemarquesPaiement& salaries);
    // The same, once, of those who have that remark.
    bool nomme(RemarquePaiement::Motif motif);
    // Asks before closed payslips of several months are paid together, since one may have been
    // paid, and before an advance that the payslip doesn't take back is paid a second time.
    bool confirmeLesMois(std::span<const Paiement> paiements) const;
    // "Banque de l'Ouest : 12 paiements, 30 748,24 €"
    QString resume(std::span<const Paiement> paiements, double total) const;

    std::shared_ptr<ListeDesPaiements> liste_;
    Reservation sorties_; // while a file is written and noted
    Paiement paiement_;
    CompteBancaire emetteur_;
    QString compteEmetteur_; // as users know it
    bool dateTapee_ = false;
    std::optional<CompteEmetteur> compteChoisi_;

private:
    // Tells once who is not paid, and why; false when there is nothing to tell.
    bool nommeLesNonPayes();
    void chooseCompte();
    Answer changeDate(const FieldCall& call);
    Answer changeAvecHistorique(const FieldCall& call);
    void proposeLeMoisClos();
    // Those of the payslips that the window asks for, with how many each has.
    std::map<DayNumber, int> joursDesBulletins() const;
    // What the window shows is the day that the run will use.
    void proposeLeJour();
    void proposeLeJourDesBulletins();
    // Asks whether what has gone out is to go out again, and a difference now.
    void gardeLeReste();
    bool refait(std::span<const Paiement> paiements) const;
    // Each names the parts that are in that doubt, and leaves them out unless the user wants them.
    void confirmeLesDifferences();
    void confirmeLesAutresModes();
    QStringList partsEnDoute(Doute doute) const;
    void ecarteLesParts(Doute doute);

    // What was chosen before the closed month was proposed, for whoever ticked that by mistake.
    struct ChoixAvant {
        ModePeriode mode;
        bool enCours;
        Periode propose;
    };
    std::optional<ChoixAvant> avant_;

    // Which payslips the proposed day comes from; they are not read again for each redisplay.
    struct JourPropose {
        bool enCours;
        bool historique;
        DayNumber mois;

        bool operator==(const JourPropose&) const = default;
    };
    std::optional<JourPropose> propose_;
    bool ontPlusieursJours_ = false;
    QString chacunSonJour_;

    F_RIB compte_; // the one that pays everybody
    QString titreCompte_;
    QString iban_;
    QString ibanEmetteur_;
    QString tireSur_;
    QString modeEnLettres_;
    QString autreMode_;
};

// The list of the payments, by mode and by paying account.
class TObjetEP : public TObjetPaiements {
protected:
    void EnregistreGestionnaires() override;
    bool composePaiements() override;
    std::set<int> modes() const override;
    bool aSonJour() const override { return true; }

    // One group: a heading, its payments and their total.
    void composeGroupe(std::span<const Paiement> paiements);

    std::array<bool, ModePaiement::Nombre> modesChoisis_{true, true, true, true, true};

private:
    QString jours_; // on which these are paid
    QString jour_;  // of one, when they have several
    bool plusieursJours_ = false;
    double montantTotal_ = 0;
    int nombre_ = 0;
    std::array<QString, ModePaiement::Nombre> libellesDesModes_;
};

// The payments are made, and were not noted.
constexpr int messageNonNotes = 5638;

// "310126" for 31 January 2026.
QString dateSurSix(DayNumber jour);

} // namespace ravo
