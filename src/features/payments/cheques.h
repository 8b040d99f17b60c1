// The cheques that pay salaries and advances, each with its letter or alone.
#pragma once

#include "features/payments/payment_reports.h"

namespace ravo {

class TObjetChe : public TObjetPaiements {
public:
    int disposition = 0; // with a letter, or the cheque alone
    QString lieu;

protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    std::set<int> modes() const override { return {ModePaiement::Cheque}; }
    std::optional<Voie> voie() const override { return Voie::Paiement; }
    bool composePaiements() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    std::function<void()> noteDesCheques() const;

    QString adresse_; // his, and that of who pays him
    QString adresseEmetteur_;
    QString appel_; // "Madame"
    QString chiffres_;
    QString premiereLigne_;
    QString secondeLigne_;
};

// "***1234,56**", so that nothing can be added to the amount of a cheque.
QString entreAsterisques(QString texte, int largeur);

} // namespace ravo
