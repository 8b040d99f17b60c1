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
    DayNumber jourDe(const Paiement& paiement) const override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    struct Ligne {
        QString date;
        QString compte;
        QString marque;
        QString auxiliaire;
        QString libelle;
        QString sens;
        double montant = 0;
    };

    void add(const Ligne& ligne);
    QString compteDesAcomptes();
    QString libelle() const;
    // The accounts of those who are paid on that day, then those that pay.
    void debite(std::span<const Paiement> paiements, const QString& date);
    void credite(std::span<const Paiement> paiements, const QString& date, const QString& treasury);

    Ligne ligne_;
    QString journal_;
    QString reference_;
    int axe_ = 0;
};

} // namespace ravo
