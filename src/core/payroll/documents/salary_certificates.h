// The employer's salary certificates for the daily allowances: after an illness or a birth, and
// after a work accident.
#pragma once

#include "core/datamodel/records/F_SALIV_B.h"
#include "core/datamodel/records/F_SALIV_F.h"
#include "core/payroll/documents/certified_stoppage.h"
#include "core/payroll/documents/employee_document.h"

namespace ravo {

class AttestationMaladie : public DocumentConserve<F_SALIV_B, GenreDocument::AttestationMaladie> {
public:
    using DocumentConserve::DocumentConserve;

    // AM_TypePaie
    enum TypePaie { Mensuelle = 0, ParBulletin = 1, ParBulletinLong = 2, Annuelle = 3 };
    // AM_CerfaL
    enum Formulaire { Ancien = 0, Detaille = 1, Courant = 2 };
    // AM_MotifArret
    enum Motif { Maladie = 1, Maternite = 2, Paternite = 3 };

    void propose() override;
    void compute(bool nouveau) override;
    void compacte() override;
    DayNumber jusquAu() const override { return image.FM_.AM_Fin; }
    double paie() const override;
    std::optional<Periode> arretCorrige() const override
    {
        return ravo::arretCorrige(dossier, atteste());
    }
    DayNumber incompletAvant() const override { return incompletAvant_; }
    DayNumber sansHeuresJusquAu() const override { return sansHeuresJusquAu_; }

    ArretAtteste atteste() const { return {image.FM_.AM_DernierJour, image.FM_.AM_JourReprise}; }
    // The days of the allowances follow, unless the user typed others.
    void corrige(const ArretAtteste& atteste);

    // The three reference periods follow the last day of work and the kind of pay.
    void proposePeriodes();
    void proposeReference();
    // The days for which the employer, who keeps the salary, receives the allowances, and his bank.
    void proposeSubrogation();

private:
    void commence();
    void sumPayslips(const PaieDesDocuments& paie);
    void proposeDuree();

    Day incompletAvant_;
    Day sansHeuresJusquAu_;
};

class AttestationAccident : public DocumentConserve<F_SALIV_F, GenreDocument::AttestationAccident> {
public:
    using DocumentConserve::DocumentConserve;

    // AAT_TypePaie: how often he is paid, and so what the reference period is.
    enum TypePaie { Mensuelle, Bimensuelle, Hebdomadaire, Trimestrielle, AuMois, Annuelle };

    void propose() override;
    void compute(bool nouveau) override;
    void compacte() override;
    DayNumber jusquAu() const override { return image.AAT_.AAT_Fin; }
    double paie() const override;
    std::optional<Periode> arretCorrige() const override
    {
        return ravo::arretCorrige(dossier, atteste());
    }
    DayNumber incompletAvant() const override { return incompletAvant_; }

    ArretAtteste atteste() const
    {
        return {image.AAT_.AAT_DernierJourTravaille, image.AAT_.AAT_DateRepriseTravail};
    }
    // The days of the allowances follow, unless the user typed others or receives none.
    void corrige(const ArretAtteste& atteste);

    void proposeReference();
    // The days and the bank of an employer who receives the allowances, or neither.
    void proposeSubrogation();

private:
    void commence();
    Periode periodeParPaies(int nombre) const;
    void sumReference(const PaieDesDocuments& paie);
    void sumBackPay(const PaieDesDocuments& paie);
    void proposeAbsences(const PaieDesDocuments& paie);

    Day incompletAvant_;
};

} // namespace ravo
