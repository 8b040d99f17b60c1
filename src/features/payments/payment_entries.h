// The entries of the transfers, for the accounting program: "TRANSFERT/PONTCPT.PNM".
#pragma once

#include "features/payments/payment_reports.h"

namespace ravo {

class TObjetLB : public TObjetPaiements {
protected:
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    std::set<int> modes() const override { return {ModePaiement::Virement}; }
    std::optional<Voie> voie() const override { return Voie::Ecriture; }
    bool composePaiements() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    struct Ligne {
        QString compte;
        QString marque;
        QString auxiliaire;
        QString libelle;
        QString sens;
        double montant = 0;
    };

    void add(const Ligne& ligne);
    QString compteDesAcomptes();
    // The accounts of those who are paid, then those that pay.
    void debite(const QString& libelle);
    void credite(const QString& treasury, const QString& libelle);

    Ligne ligne_;
    QString journal_;
    QString date_;
    QString reference_;
    int axe_ = 0;
};

} // namespace ravo
