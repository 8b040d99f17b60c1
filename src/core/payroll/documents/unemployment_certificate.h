// The employer's certificate for the unemployment insurance: the last twelve months' pay, the last
// month, the bonuses and the indemnities of the departure.
#pragma once

#include "core/datamodel/records/F_SALIV_A.h"
#include "core/payroll/documents/employee_document.h"

namespace ravo {

class PaieDesDocuments;
struct BulletinDeDocument;
struct BulletinsDuDepart;

// What the end of a contract gives right to, in the order of choice list 6224.
struct IndemniteDeRupture {
    Real F_SALIV_A::T_FA_::*zone;
    bool legale;
};
std::span<const IndemniteDeRupture> indemnitesDeRupture();

class AttestationChomage : public DocumentConserve<F_SALIV_A, GenreDocument::FicheAssedic> {
public:
    using DocumentConserve::DocumentConserve;

    F_RENSSAL sejour() const override;
    bool estDuDernierSejour() const override;
    void propose() override;
    void followFiche() override;
    void compute(bool nouveau) override;
    void compacte() override;
    bool load() override;
    bool save() override;
    // Its number becomes the company's last one, unless that is beyond it already.
    bool noteSortie() override;
    // The end of the contract, months later when he was ill until then, pays its indemnities.
    DayNumber jusquAu() const override;
    DayNumber jourDemande() const override { return image.FA_.DernierJour; }
    DayNumber incompletAvant() const override { return incompletAvant_; }
    DayNumber sansHeuresJusquAu() const override { return sansHeuresJusquAu_; }
    PayeEnsuite payeEnsuite() const override { return payeEnsuite_; }

    // The totals follow an amount that the user corrects: `zone` is one of the image, and still
    // holds the former value.
    void corrigeIndemnite(const ValueRef& zone, double montant);

    // The reason why his hours aren't the establishment's follows them, unless the user chose it.
    void motiveHoraire();

    // The company's next number when another certificate has this one; 0 when none has.
    int numeroSuivant() const;

protected:
    std::vector<SommeDite> sommes() const override;

private:
    using Zones = F_SALIV_A::T_FA_;

    void commence();
    void clearAmounts();
    // `avant` is the document as it was, unless it is a new one.
    void computeMonths(const PaieDesDocuments& paie, const TPresenceSociete& presence,
                       const BulletinsDuDepart& siens, const Zones* avant);
    // What was typed and no payslip gives, from the document as it was.
    void keepMonths(const Zones& avant, const PaieDesDocuments& paie, const Periode& sejour,
                    DayNumber fin);
    void keepLastMonth(const Zones& avant);
    void keepIndemnities(const Zones& avant, const PaieDesDocuments& paie, bool isPaid);
    void keepBonuses(const Zones& avant, const PaieDesDocuments& paie, DayNumber depuis);
    DayNumber lastWithoutHours(const PaieDesDocuments& paie, DayNumber fin) const;
    void totalIndemnities();
    void proposeFor(const F_RENSSAL& sejour);
    void proposeHours(double monthly);
    void proposeFunds(const BulletinDeDocument& bulletin);
    void sumTwelveMonths(const PaieDesDocuments& paie, const TPresenceSociete& presence,
                         DayNumber fin);
    // To that of a month which he left at its end.
    void sumCorrections(const PaieDesDocuments& paie, const TPresenceSociete& presence,
                        const BulletinsDuDepart& siens);
    void sumLastMonth(const PaieDesDocuments& paie, const TPresenceSociete& presence,
                      const BulletinsDuDepart& siens);
    void sumEndOfContract(const PaieDesDocuments& paie,
                          const std::vector<BulletinDeDocument>& bulletins);
    // What he had above the law is no legal indemnity, and puts his allowances off.
    void separateWhatTheLawDoesntGive(const std::vector<BulletinDeDocument>& bulletins);
    void sumBonuses(const PaieDesDocuments& paie, const TPresenceSociete& presence, DayNumber fin);
    // After the last payslips whose wages and whose indemnities count.
    PayeEnsuite leftOut(const PaieDesDocuments& paie, DayNumber salaires, DayNumber indemnites,
                        DayNumber retour) const;

    Day incompletAvant_;
    Day sansHeuresJusquAu_;
    PayeEnsuite payeEnsuite_;
    int numeroPris_ = 0; // with which it was kept or printed
};

} // namespace ravo
