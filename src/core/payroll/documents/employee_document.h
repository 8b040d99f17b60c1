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
//
// Working one that was kept out again replaces what payslips give, and leaves the rest as it was
// typed. The image can't say which is which: the company's items and his payslips do.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/known_stoppages.h"

#include <functional>
#include <set>

namespace ravo {

// What a document says that he was paid, under a name of its own.
struct SommeDite {
    QString nom;
    double montant = 0;
};

// Where a document and his payslips say different things.
struct EcartDePaie {
    QString nom;
    double ici = 0;
    double bulletins = 0;
};

// Pay that a document leaves out, since it comes after its last day.
struct PayeEnsuite {
    DayNumber date = 0; // of the first payslip that has some; 0 for none
    double brut = 0;    // of all of them
};

// A document beside his payslips as they now are.
struct ControleDePaie {
    std::vector<EcartDePaie> ecarts;
    DayNumber payeEnsuite = 0; // of the first payslip whose pay nobody has added to it; else 0
};

class DocumentSalarie {
public:
    explicit DocumentSalarie(DossierSalarie& dossier) : dossier(dossier) {}
    virtual ~DocumentSalarie() = default;

    DossierSalarie& dossier;

    // His record in the stay that it is about, which he may have left for another one.
    virtual F_RENSSAL sejour() const { return dossier.fiche(); }
    // Takes his establishment of then into the dossier: the masks and the signature show it.
    void readSonEtablissement() { dossier.readEtablissement(sejour().FP_Etab_.Code); }

    // Takes the one that was kept. False when there is none: the image stays as it is.
    virtual bool load() { return false; }
    // Whether the one that was loaded is about his last hiring or departure, as a new one would be.
    virtual bool estDuDernierSejour() const { return true; }
    // The dates and choices that a new one starts from.
    virtual void propose() {}
    // Takes the dates that were corrected in his record since this one was kept.
    virtual void followFiche() {}
    // Works the amounts out, from those dates; a new one also gets all its other zones.
    virtual void compute(bool nouveau) = 0;
    // What the last calculation left as it was typed, as no payslip gives it, in French.
    QStringList gardes() const;
    // Whether working it out again would change an amount. The document stays as it is.
    virtual ControleDePaie controle() { return {}; }
    // Closes up the empty lines of its tables, before it is printed.
    virtual void compacte() {}
    // In the caller's transaction, if any. False when nothing was written.
    [[nodiscard]] virtual bool save() { return true; }
    // It is handed out, whether it is kept or not. False when a write failed.
    [[nodiscard]] virtual bool noteSortie() { return true; }
    virtual DayNumber date() const = 0;
    virtual void signeLe(DayNumber /*jour*/) {}
    // The last day whose pay it needs.
    virtual DayNumber jusquAu() const { return 0; }
    // The day that the user is asked for.
    virtual DayNumber jourDemande() const { return jusquAu(); }
    // From when it needed his pay and had it, when payslips are missing before that; else 0.
    virtual DayNumber incompletAvant() const { return 0; }
    // The first day of that pay, when it needs no other.
    virtual DayNumber incompletDepuis() const { return 0; }
    // The last day of the months that were imported without their hours; else 0.
    virtual DayNumber sansHeuresJusquAu() const { return 0; }
    virtual PayeEnsuite payeEnsuite() const { return {}; }
    // The date of a payslip from after his departure, when it tells of that one alone; else 0.
    virtual DayNumber seulementApres() const { return 0; }
    // The stoppage that it is about, when its days are no longer those of the document.
    virtual std::optional<Periode> arretCorrige() const { return {}; }

protected:
    // When he came back after the stay that the day belongs to; 0 while he hasn't.
    DayNumber retourApres(DayNumber jour) const;

    virtual std::vector<SommeDite> sommes() const { return {}; }
    // The end of the last month that was forgotten among those that another program paid, and that
    // these lines don't have either; else 0.
    template <typename Lines>
    DayNumber oublieAvant(const F_RENSSAL& sejour, const Lines& lines,
                          const Periode& reference) const
    {
        for (const DayNumber mois : moisOublies(sejour, reference) | std::views::reverse) {
            if (std::ranges::none_of(lines, [=](const auto& line) {
                    return line.PeriodeDebut != 0 && line.PeriodeDebut <= DonneFinDeMois(mois) &&
                           line.PeriodeFin >= mois;
                }))
                return AjouteMois(mois, 1);
        }
        return 0;
    }
    // Names an amount, or a month, that stays as it was typed.
    void garde(const QString& nom, double montant);
    void gardeMois(DayNumber jour);
    // `avant` is what it said before it was worked out again.
    ControleDePaie compare(const std::vector<SommeDite>& avant) const;
    void forgetGardes();

private:
    QStringList sommesGardees_;
    std::set<DayNumber> moisGardes_; // their first days
};

// Today, or the day of a departure to come: its papers are handed over then, as it is paid.
DayNumber jourDeRemise(DayNumber depart);

// That stay of his with its days before a transfer, whose pay his papers have too: the contract is
// the same (article L1224-1).
F_RENSSAL contratEntier(const F_RENSSAL& fiche, F_RENSSAL sejour);

// "mars 2026"
QString moisEnLettres(DayNumber jour);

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
    void signeLe(DayNumber jour) override { setDate(jour); }

    ControleDePaie controle() override
    {
        const R avant = image;
        const std::vector<SommeDite> dites = sommes();
        compute(false);
        const ControleDePaie result = compare(dites);
        image = avant;
        return result;
    }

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
void signe(Zones& zones, DocumentSalarie& document)
{
    document.readSonEtablissement();
    const F_PSC& societe = parametresSociete();
    zones.NomSoussigne = societe.PS_NomResponsable;
    zones.PrenomSoussigne = societe.PS_Responsable;
    zones.QualiteSoussigne = societe.PS_QualiteResponsable;
    zones.LieuAttestation = document.dossier.etablissement().ET_Adr.Commune;
}

// Somebody else, whom the user chose among the contacts.
template <typename Zones>
void signeParContact(Zones& zones, const F_CONTACT& contact)
{
    zones.NomSoussigne = nomDuContact(contact);
    zones.PrenomSoussigne = contact.CNT_Prenom;
    zones.QualiteSoussigne = contact.CNT_Qualite;
}

// Since when a table knows each month, the last one below: from the first that a payslip gives,
// back over those that were typed. 0 when it knows none.
template <typename Lines>
DayNumber connuSansTrouDepuis(const Lines& lines, DayNumber premierPaye)
{
    auto line = std::ranges::find_if(lines, [=](const auto& each) {
        return each.PeriodeDebut != 0 && each.PeriodeDebut >= premierPaye;
    });
    if (line == lines.end())
        return 0;
    while (line != lines.begin() && std::prev(line)->PeriodeDebut != 0)
        --line;
    return line->PeriodeDebut;
}

// Moves the lines up over those that are empty.
template <typename Lines, typename IsEmpty>
void closeUp(Lines& lines, IsEmpty isEmpty)
{
    const auto rest = std::ranges::stable_partition(lines, std::not_fn(isEmpty));
    std::ranges::fill(rest, std::ranges::range_value_t<Lines>{});
}

} // namespace ravo
