// What the documents, certificates and contacts need of the sample companies.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/letters/address_book.h"

namespace ravo::sample {
namespace {

void addHealthService(PlanWriter& writer, const PlanEntry& entry)
{
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, inMask(NumeroMasque::Etablissement, entry.code)), entry);
    auto& service = site->ET_MedecineTrav_;
    site->ET_MedecineTrav_Externe = 1;
    service.nom = entry.title;
    read(entry, {{"code", into(service.code)},
                 {"rue", into(service.adresse)},
                 {"code-postal", into(service.CodePostal)},
                 {"commune", into(service.commune)}});
    require(written(SMODIFIER(site)), entry);
}

void copyEmployee(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause,
                  F_CONTACT& contact)
{
    PlanEntry employee = entry;
    employee.code = clause.word(0);
    readEmployee(writer, employee, LireSal::Fiche);
    const F_RENSSAL& fiche = *writer.file<F_RENSSAL>();
    const auto site = writer.file<F_ETA>();
    require(ChercheEtablissement(site, fiche.FP_Etab_.Code), entry);
    contact.CNT_TypeContact = 0;
    contact.SA_Matricule = fiche.SA_Matricule;
    contact.CNT_Civilite = fiche.FP_Identite_.Civilite;
    contact.CNT_Nom = fiche.FP_Identite_.Nom;
    contact.CNT_Prenom = fiche.FP_Identite_.Prenom;
    contact.CNT_Qualite = fiche.FP_Affectation_.EmploiOccupe;
    contact.CNT_Mel = fiche.FP_EMail.text();
    contact.ET_Code = site->ET_Code;
    contact.CNT_SIREN = site->ET_SIREN;
    contact.CNT_NIC = site->ET_NIC;
    contact.CNT_Adr = site->ET_Adr;
}

void addContact(PlanWriter& writer, const PlanEntry& entry)
{
    const auto societe = writer.file<F_PSC>();
    require(hasRecord(SPREMIERE(societe, 1)), entry);
    F_CONTACT contact;
    contact.CNT_CodeContact = entry.code;
    contact.CNT_Nom = entry.title;
    contact.CNT_TypeContact = 1;
    const auto role = [&](ShortString<10>& code) {
        return [&](const PlanClause&) { code = contact.CNT_CodeContact; };
    };
    read(entry,
         withAddress(contact.CNT_Adr, {{"matricule",
                                        [&](const PlanClause& clause) {
                                            copyEmployee(writer, entry, clause, contact);
                                        }},
                                       {"civilite", into(contact.CNT_Civilite)},
                                       {"prenom", into(contact.CNT_Prenom)},
                                       {"qualite", into(contact.CNT_Qualite)},
                                       {"courriel", into(contact.CNT_Mel)},
                                       {"siren", into(contact.CNT_SIREN)},
                                       {"nic", into(contact.CNT_NIC)},
                                       {"responsable", role(societe->PS_CodeContactResponsable)},
                                       {"ducs", role(societe->PS_CodeContactDUCS)},
                                       {"compte-rendu", role(societe->PS_CodeContactDestCRE)}}));
    writer.create(entry, contact);
    copyContact(*societe, contact, contact);
    require(written(SMODIFIER(societe)), entry);
    SocieteCourante->ChargeParametres();
}

void addStoppage(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Tout);
    auto& arret = writer.file<F_RENSSAL>()->FP_Arret[0];
    read(entry, {{"du", into(arret.Debut)}, {"au", into(arret.Fin)}});
    require(bool(saveSalarie(writer.files())), entry);
}

// The book is nobody's company, and may be there from an earlier sample.
void addAddress(PlanWriter&, const PlanEntry& entry)
{
    FADR adresse;
    adresse.AD_Nom = entry.code;
    adresse.AD_Nom2 = entry.title;
    read(entry, {{"rue", into(adresse.AD_Rue1)},
                 {"code-postal", into(adresse.AD_CodePostal)},
                 {"ville", into(adresse.AD_Ville)}});
    CarnetAdresses carnet;
    require(carnet.openFree(), entry);
    carnet.adresses()->AD_Nom = adresse.AD_Nom;
    require(found(SCHERCHER(carnet.adresses(), 1)) || carnet.add({adresse}), entry);
}

} // namespace

void addDocuments(Build& build)
{
    if (build.moment == Moment::Parameters && !build.annual())
        build.writeAll("documents/adresses.txt", addAddress);
    if (build.moment == Moment::Parameters)
        build.writeAll("documents/sante-au-travail.txt", addHealthService);
    if (build.inMonth(1))
        build.writeAll("documents/contacts.txt", addContact);
    if (build.inMonth(2) && !build.annual())
        build.writeAll("documents/arrets.txt", addStoppage);
}

} // namespace ravo::sample
