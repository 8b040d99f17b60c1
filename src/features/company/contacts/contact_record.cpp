#include "features/company/contacts/contact_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "toolkit/common/code_fields.h"

namespace ravo {
namespace {

enum Champ { Salarie = 12, Pays = 13, Adresse = 14, Type = 15 };
enum TypeContact { DeLaSociete = 0, Exterieur = 1 };

} // namespace

ContactEdite::ContactEdite(const OptionsFiche& options, const QString& code)
    : FicheCodee(
          options, [](F_CONTACT& fiche) { return ValueRef(fiche.CNT_CodeContact); }, code)
{
    markStubsIn(fiche.ZR_CNT_FlagInfosGenerales);
    bind("etablissement", etablissement_);
    bind("pays", pays_);
    onValidate(Type, [this](FieldCall& call) { return takeType(call); });
    onField(Salarie, [this](FieldCall& call) {
        if (call.validating())
            return takeEmployee(call);
        return isEmployee() ? Answer::Yes : Answer::Disabled;
    });
    enabledIf(Adresse, [this] { return !isEmployee(); });
    onField(Pays, [this](FieldCall& call) {
        if (call.displaying())
            pays_ = libelleCode(NatureCode::CodeTable, fiche.CNT_Adr.Pays, TypeTable::Pays);
        if (!call.validating())
            return isEmployee() ? Answer::Disabled : Answer::Yes;
        return controleCode(call, NatureCode::CodeTable, TypeTable::Pays);
    });
    whileSaving([this] { return CONTACT_G_PropageContact(avant_, fiche); });
}

bool ContactEdite::isEmployee() const
{
    return fiche.CNT_TypeContact == DeLaSociete;
}

void ContactEdite::recordLoaded()
{
    setSubtitle(fiche.CNT_Nom);
    siret_ = siret();
    etablissement_ = libelleCode(NatureCode::Etablissement, fiche.ET_Code);
}

void ContactEdite::beforeWrite()
{
    FicheCodee::beforeWrite();
    avant_ = *fichier;
}

bool ContactEdite::complete()
{
    if (siret() != siret_)
        PRG_X_ControleSIRET(siret_ = siret(), fiche.CNT_Nom);
    return true;
}

// What was known of an employee says nothing of somebody else.
Answer ContactEdite::takeType(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    const F_CONTACT before = fiche;
    fiche = {};
    fiche.NoEnreg = before.NoEnreg;
    fiche.CNT_CodeContact = before.CNT_CodeContact;
    fiche.ZR_CNT_FlagInfosGenerales = before.ZR_CNT_FlagInfosGenerales;
    etablissement_.clear();
    return Answer::YesRedisplay;
}

Answer ContactEdite::takeEmployee(FieldCall& call)
{
    const Answer answer = controleCode(call, NatureCode::Salarie);
    if (!accepts(answer) || !call.changed())
        return answer;
    copyEmployee(call.value.text());
    return Answer::YesRedisplay;
}

void ContactEdite::copyEmployee(const QString& matricule)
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
    fiche.CNT_Civilite = salarie->SA_Civilite;
    fiche.CNT_Nom = salarie->SA_Nom;
    fiche.CNT_Prenom = salarie->SA_Prenom;
    fiche.CNT_Qualite = personnel->FP_Affectation_.EmploiOccupe;
    fiche.CNT_Mel = personnel->FP_EMail.text();
    fiche.ET_Code = salarie->ET_Etablissement;
    copyEstablishment(fiche.ET_Code);
}

void ContactEdite::copyEstablishment(const QString& code)
{
    const File<F_ETA> etablissement = openFile<F_ETA>();
    if (code.isEmpty() || !ChercheEtablissement(etablissement, code)) {
        SVIDER(etablissement);
        fiche.CNT_Qualite = {};
    }
    fiche.CNT_SIREN = etablissement->ET_SIREN;
    fiche.CNT_NIC = etablissement->ET_NIC;
    fiche.CNT_Adr = etablissement->ET_Adr;
    fiche.CNT_CodeInseeCommune = etablissement->ET_CodeInseeCommune;
    etablissement_ = etablissement->ET_Intitule;
}

} // namespace ravo
