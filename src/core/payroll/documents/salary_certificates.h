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

    F_RENSSAL sejour() const override;
    void propose() override;
    void compute(bool nouveau) override;
    void compacte() override;
    DayNumber jusquAu() const override { return image.FM_.AM_Fin; }
    std::optional<Periode> arretCorrige() const override
    {
        return ravo::arretCorrige(dossier, atteste());
    }
    DayNumber incompletAvant() const override { return incompletAvant_; }
    DayNumber incompletDepuis() const override { return image.FM_.AM_Debut; }
    DayNumber sansHeuresJusquAu() const override { return sansHeuresJusquAu_; }

    ArretAtteste atteste() const { return {image.FM_.AM_DernierJour, image.FM_.AM_JourReprise}; }
    // The days of the allowances follow, unless the user typed others.
    void corrige(const ArretAtteste& atteste);
    // Whether he is back follows the day of the signature, unless the user said otherwise.
    void signeLe(DayNumber jour) override;

    // The three reference periods follow the last day of work and the kind of pay.
    void proposePeriodes();
    void proposeReference();
    // The days for which the employer, who keeps the salary, receives the allowances, and his bank.
    void proposeSubrogation();

protected:
    std::vector<SommeDite> sommes() const override;

private:
    using Zones = F_SALIV_B::T_FM_;

    void commence();
    void suitLeMaintien();
    bool isPerPayslip() const;
    void sumCases(const Zones& avant, const PaieDesDocuments& paie, bool nouveau);
    // What was typed and no payslip gives, from the certificate as it was.
    void keepLines(const Zones& avant, const PaieDesDocuments& paie);
    int rankOf(const Periode& jours) const;
    void sumPayslips(const PaieDesDocuments& paie);
    bool estComptePourSesPremiersJours(const PaieDesDocuments& paie);
    void proposeDuree();

    Day incompletAvant_;
    Day sansHeuresJusquAu_;
};

class AttestationAccident : public DocumentConserve<F_SALIV_F, GenreDocument::AttestationAccident> {
public:
    using DocumentConserve::DocumentConserve;

    // AAT_TypePaie: how often he is paid, and so what the reference period is.
    enum TypePaie { Mensuelle, Bimensuelle, Hebdomadaire, Trimestrielle, AuMois, Annuelle };
    enum TypeAttestation { Accident, MaladieProfessionnelle };

    F_RENSSAL sejour() const override;
    void propose() override;
    void compute(bool nouveau) override;
    void compacte() override;
    DayNumber jusquAu() const override { return image.AAT_.AAT_Fin; }
    // The gross of the reference period.
    double paie() const;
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
    void signeLe(DayNumber jour) override;

    void proposeReference();
    // The days and the bank of an employer who receives the allowances, or neither.
    void proposeSubrogation();

protected:
    std::vector<SommeDite> sommes() const override;

private:
    using Zones = F_SALIV_F::T_AAT_;

    void commence();
    void suitLeMaintien();
    bool estDUneAnnee() const; // which has the months between his seasons too
    void proposeReferenceOfAnArrival();
    Periode periodeParPaies(int nombre) const;
    void sumReference(const PaieDesDocuments& paie);
    void sumBackPay(const PaieDesDocuments& paie);
    void proposeAbsences(const PaieDesDocuments& paie);
    // What was typed and no payslip gives, from the certificate as it was.
    void keepReference(const Zones::T_AAT_TabSalRef_& typed, const PaieDesDocuments& paie);
    void keepBackPay(const Zones& avant, const PaieDesDocuments& paie);
    void keepAbsences(const Zones& avant);

    Day incompletAvant_;
};

} // namespace ravo
