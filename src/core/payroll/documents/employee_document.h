// The certificates and declarations that an employer hands out or files. Each is an image that is
// worked out from the employee's records and his pay, corrected by the user, printed, and kept: an
// employee has one of each kind, which a new one replaces.
//
//     AttestationChomage attestation(dossier);
//     if (!attestation.load())
//         attestation.propose();            // the dates that it starts from
//     attestation.compute(true);
//     attestation.image.FA_.DernierJour     // what the screen and the mask show
//     attestation.save();
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/events/known_stoppages.h"

#include <functional>

namespace ravo {

class DocumentSalarie {
public:
    explicit DocumentSalarie(DossierSalarie& dossier) : dossier(dossier) {}
    virtual ~DocumentSalarie() = default;

    DossierSalarie& dossier;

    // Takes the one that was kept. False when there is none: the image stays as it is.
    virtual bool load() { return false; }
    // The dates and choices that a new one starts from.
    virtual void propose() {}
    // Takes the dates that were corrected in his record since this one was kept.
    virtual void followFiche() {}
    // Works the amounts out, from those dates; a new one also gets all its other zones.
    virtual void compute(bool nouveau) = 0;
    // Closes up the empty lines of its tables, before it is printed.
    virtual void compacte() {}
    // In the caller's transaction, if any. False when nothing was written.
    [[nodiscard]] virtual bool save() { return true; }
    virtual DayNumber date() const = 0;
    // The last day whose pay it needs.
    virtual DayNumber jusquAu() const { return 0; }
    // The day that the user is asked for.
    virtual DayNumber jourDemande() const { return jusquAu(); }
    // From when it needed his pay and had it, when payslips are missing before that; else 0.
    virtual DayNumber incompletAvant() const { return 0; }
    // The last day of the months that were imported without their hours; else 0.
    virtual DayNumber sansHeuresJusquAu() const { return 0; }
    // The pay that it tells of, in one amount: it shows whether his payslips have changed since.
    virtual double paie() const { return 0; }
    // What the end of the contract gives, in it: no former month that is missing changes that.
    virtual double sommesDeFin() const { return 0; }
    // The date of a payslip that pays him after its last day, and is left out; else 0.
    virtual DayNumber payeEnsuite() const { return 0; }
    // The date of a payslip from after his departure, when it tells of that one alone; else 0.
    virtual DayNumber seulementApres() const { return 0; }
    // The stoppage that it is about, when its days are no longer those of the document.
    virtual std::optional<Periode> arretCorrige() const { return {}; }
};

template <DictionaryRecord R, GenreDocument genre>
class DocumentConserve : public DocumentSalarie {
public:
    using DocumentSalarie::DocumentSalarie;

    R image{};

    bool load() override
    {
        const File<R> file = openFile<R>();
        if (!find(file))
            return false;
        image = *file;
        return true;
    }

    bool save() override
    {
        const File<R> file = openFile<R>();
        const bool exists = find(file);
        const RecordPosition position = exists ? file->NoEnreg : RecordPosition();
        *file = image;
        file->NoEnreg = position;
        head(*file).SA_No_Salarie = dossier.salarie().SA_No_Salarie;
        head(*file).Entite = genre;
        return written(exists ? SMODIFIER(file) : SCREER(file));
    }

    DayNumber date() const override { return head(const_cast<R&>(image)).DateAttestation; }

protected:
    void setDate(DayNumber date) { head(image).DateAttestation = date; }

private:
    static TEnteteDocument& head(R& record) { return reinterpret_cast<TEnteteDocument&>(record); }

    bool find(const File<R>& file) const
    {
        SVIDER(file);
        const int numero = dossier.salarie().SA_No_Salarie;
        head(*file).SA_No_Salarie = numero;
        head(*file).Entite = genre;
        head(*file).DateAttestation = PremierJour;
        return hasRecord(SCHERCHER(file, 1)) && head(*file).SA_No_Salarie == numero &&
               head(*file).Entite == genre;
    }
};

// The company's person in charge, at the employee's establishment.
template <typename Zones>
void signe(Zones& zones, const DossierSalarie& dossier)
{
    const F_PSC& societe = parametresSociete();
    zones.NomSoussigne = societe.PS_NomResponsable;
    zones.PrenomSoussigne = societe.PS_Responsable;
    zones.QualiteSoussigne = societe.PS_QualiteResponsable;
    zones.LieuAttestation = dossier.etablissement().ET_Adr.Commune;
}

// Somebody else, whom the user chose among the contacts.
template <typename Zones>
void signeParContact(Zones& zones, const F_CONTACT& contact)
{
    zones.NomSoussigne = nomDuContact(contact);
    zones.PrenomSoussigne = contact.CNT_Prenom;
    zones.QualiteSoussigne = contact.CNT_Qualite;
}

// Moves the lines up over those that are empty.
template <typename Lines, typename IsEmpty>
void closeUp(Lines& lines, IsEmpty isEmpty)
{
    const auto rest = std::ranges::stable_partition(lines, std::not_fn(isEmpty));
    std::ranges::fill(rest, std::ranges::range_value_t<Lines>{});
}

} // namespace ravo
