#include "core/datamodel/links/contact_copies.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/choice_tables.h"

namespace ravo {
namespace {

constexpr int tableCivilites = 22;

QString siret(const F_CONTACT& contact)
{
    return contact.CNT_SIREN.text() + contact.CNT_NIC.text();
}

QString countryName(const QString& code)
{
    const auto countries = openFile<F_TAB>();
    return TABLE_ChercheCode(countries, TypeTable::Pays, code) ? countries->TA_Intitule.text()
                                                               : QString();
}

void copyResponsible(F_PSC& company, const F_CONTACT& before, const F_CONTACT& contact)
{
    company.PS_NomResponsable = nomDuContact(contact);
    company.PS_Responsable = contact.CNT_Prenom.text();
    company.PS_QualiteResponsable = contact.CNT_Qualite.text();
    // A number of the company's own stays.
    if (company.PS_Telephone == before.CNT_Adr.Telephone1)
        company.PS_Telephone = contact.CNT_Adr.Telephone1;
}

void copyDucs(F_PSC& company, const F_CONTACT& contact)
{
    const TAdresse& address = contact.CNT_Adr;
    company.PS_ResponsableDUCS1 = contact.CNT_Nom.text();
    company.PS_CiviliteResponsableDUCS = contact.CNT_Civilite;
    company.PS_PrenomResponsableDUCS = contact.CNT_Prenom;
    company.PS_ResponsableDUCS2 =
        QStringList{address.Rue1, address.Rue2, address.CodePostal, address.Commune}
            .join(u' ')
            .simplified();
    company.PS_TelephoneDUCS = address.Telephone1;
    company.PS_FaxDUCS = address.Fax;
    company.PS_SiretDUCS = siret(contact);
    company.PS_Mel = contact.CNT_Mel;
}

void copyReportRecipient(F_PSC& company, const F_CONTACT& contact)
{
    company.PS_DestiCRE.Civilite = contact.CNT_Civilite;
    company.PS_DestiCRE.Nom = contact.CNT_Nom;
    company.PS_DestiCRE.Prenom = contact.CNT_Prenom;
    company.PS_DASCRESiret = siret(contact);
}

void copyOutsideSender(F_PSC& company, const F_CONTACT& contact)
{
    auto& sender = company.PS_Emet;
    const TAdresse& address = contact.CNT_Adr;
    sender.NomRaisonSociale = contact.CNT_Nom.text();
    sender.SIREN = contact.CNT_SIREN;
    sender.NIC = contact.CNT_NIC;
    sender.Adr.Rue1 = address.Rue1;
    sender.Adr.Rue2 = address.Rue2;
    sender.Adr.Commune = address.Commune;
    sender.Adr.CodePostal = address.CodePostal;
    sender.Adr.BureauDistributeur = address.BureauDistributeur;
    sender.CodeINSEECommune = contact.CNT_CodeInseeCommune;
    if (sender.Adr.Pays != address.Pays) {
        sender.Adr.Pays = address.Pays;
        sender.NomPays = countryName(address.Pays);
    }
}

// Rewrites the records that `change` changes.
template <DictionaryRecord R, typename Change>
bool updateEach(Change change)
{
    const File<R> file = openFile<R>();
    for (R& record : records(file, 1)) {
        const R stored = record;
        change(record);
        if (record != stored && !written(SMODIFIER(file)))
            return false;
    }
    return true;
}

} // namespace

void fillFromSalarie(F_CONTACT& contact, const QString& matricule)
{
    FileOwner apart;
    const File<F_SAL> salarie = apart.files().add<F_SAL>();
    const File<F_RENSSAL> personnel = apart.files().add<F_RENSSAL>();
    PrepareCleSalarie(salarie, matricule);
    if (matricule.trimmed().isEmpty() || !found(SCHERCHER(salarie, 1)) ||
        !LIRE_SAL(apart.files(), salarie->SA_No_Salarie, LireSal::Fiche)) {
        SVIDER(salarie);
        SVIDER(personnel);
    }
    const File<F_ETA> etablissement = apart.files().add<F_ETA>();
    const bool placed = !salarie->ET_Etablissement.isBlank() &&
                        ChercheEtablissement(etablissement, salarie->ET_Etablissement);
    if (!placed)
        SVIDER(etablissement);
    contact.CNT_Civilite = salarie->SA_Civilite;
    contact.CNT_Nom = salarie->SA_Nom;
    contact.CNT_Prenom = salarie->SA_Prenom;
    contact.CNT_Qualite = placed ? personnel->FP_Affectation_.EmploiOccupe.text() : QString();
    contact.CNT_Mel = personnel->FP_EMail.text();
    contact.ET_Code = salarie->ET_Etablissement;
    contact.CNT_SIREN = etablissement->ET_SIREN;
    contact.CNT_NIC = etablissement->ET_NIC;
    contact.CNT_Adr = etablissement->ET_Adr;
    contact.CNT_CodeInseeCommune = etablissement->ET_CodeInseeCommune;
}

QString nomDuContact(const F_CONTACT& contact)
{
    const QString civilite = LibelleCodeTable(tableCivilites, contact.CNT_Civilite + 1);
    return (civilite + u' ' + contact.CNT_Nom.text()).trimmed();
}

void copyContact(F_PSC& societe, const F_CONTACT& avant, const F_CONTACT& apres)
{
    const ShortString<10>& code = apres.CNT_CodeContact;
    if (societe.PS_CodeContactResponsable == code)
        copyResponsible(societe, avant, apres);
    if (societe.PS_CodeContactDUCS == code)
        copyDucs(societe, apres);
    if (societe.PS_CodeContactDestCRE == code)
        copyReportRecipient(societe, apres);
    if (societe.PS_CodeContactEmetExt == code)
        copyOutsideSender(societe, apres);
}

void copyContact(F_KES& caisse, const F_CONTACT& contact)
{
    caisse.KE_Adr.Commentaire =
        (nomDuContact(contact) + u' ' + contact.CNT_Prenom.text()).trimmed();
    caisse.KE_Mel = contact.CNT_Mel;
}

void copyContact(F_CEMET& emetteur, const F_CONTACT& contact)
{
    emetteur.CEM_Emetteur = contact.CNT_Nom;
    emetteur.CEM_Civilite = contact.CNT_Civilite;
    emetteur.CEM_AdresseElectro = contact.CNT_Mel.text();
    emetteur.CEM_AdresseTelepho = contact.CNT_Adr.Telephone1.text();
    emetteur.CEM_AdresseFax = contact.CNT_Adr.Fax.text();
}

bool giveContactAddress(const F_ETA& etablissement)
{
    const File<F_CONTACT> contacts = openFile<F_CONTACT>();
    PrepareCleContact(contacts, etablissement.ET_CodeContact);
    if (etablissement.ET_CodeContact.isEmpty() || !found(SCHERCHER(contacts, 1)))
        return true;
    const F_CONTACT avant = *contacts;
    contacts->CNT_Adr = etablissement.ET_Adr;
    contacts->CNT_CodeInseeCommune = etablissement.ET_CodeInseeCommune;
    return *contacts == avant ||
           (written(SMODIFIER(contacts)) && CONTACT_G_PropageContact(avant, F_CONTACT(*contacts)));
}

bool CONTACT_G_PropageContact(const F_CONTACT& avant, const F_CONTACT& apres)
{
    const ShortString<10> code = apres.CNT_CodeContact;
    if (code.isEmpty())
        return true;
    const ReadGuard reads;
    Transaction transaction;
    const bool done =
        updateEach<F_PSC>([&](F_PSC& company) { copyContact(company, avant, apres); }) &&
        updateEach<F_ETA>([&](F_ETA& establishment) {
            if (establishment.ET_CodeContact == code) {
                establishment.ET_Adr = apres.CNT_Adr;
                establishment.ET_CodeInseeCommune = apres.CNT_CodeInseeCommune;
            }
        }) &&
        updateEach<F_CEMET>([&](F_CEMET& sender) {
            if (sender.CEM_CodeContact == code)
                copyContact(sender, apres);
        }) &&
        updateEach<F_KES>([&](F_KES& fund) {
            if (fund.KE_CodeContact == code)
                copyContact(fund, apres);
        });
    if (!done || reads.failed())
        return false;
    transaction.afterCommit([] {
        if (SocieteCourante)
            SocieteCourante->DonnePSC().Charge();
    });
    return transaction.commit();
}

} // namespace ravo
