// The receipt for all that an employee is owed when he leaves: the net amount of his last payslip,
// in figures and in words, and what it is made of.
#pragma once

#include "core/datamodel/records/F_SALIV_D.h"
#include "core/payroll/documents/employee_document.h"

namespace ravo {

class PaieDesDocuments;
struct BulletinDeDocument;

class SoldeDeToutCompte : public DocumentConserve<F_SALIV_D, GenreDocument::SoldeDeToutCompte> {
public:
    using DocumentConserve::DocumentConserve;

    enum ModePaiement { Cheque = 0, Especes = 1, Virement = 2 };

    F_RENSSAL sejour() const override;
    bool estDuDernierSejour() const override;
    void propose() override;
    void followFiche() override;
    void compute(bool nouveau) override;
    DayNumber jusquAu() const override { return image.SC_.SC_DernierJour; }
    DayNumber seulementApres() const override { return seulementApres_; }
    PayeEnsuite payeEnsuite() const override { return payeEnsuite_; }

    // One below 0 is what he owes.
    void setNet(double net);

protected:
    std::vector<SommeDite> sommes() const override;

private:
    void commence();
    std::span<const BulletinDeDocument> settled(const PaieDesDocuments& paie,
                                                std::span<const BulletinDeDocument> payslips,
                                                DayNumber left) const;
    void sumPayslips(const PaieDesDocuments& paie, std::span<const BulletinDeDocument> payslips,
                     bool keeps);
    // The words for the chosen way of paying.
    void describePaiement();

    Day seulementApres_;
    PayeEnsuite payeEnsuite_;
};

} // namespace ravo
