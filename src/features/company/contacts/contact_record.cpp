#include "features/company/contacts/contact_record.h"

#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/hidden_employees.h"
#include "toolkit/common/code_fields.h"

namespace ravo {
namespace {

constexpr int champAdresse = 14;
constexpr int droitContacts = 48700;

} // namespace

ContactEdite::ContactEdite(const OptionsFiche& options, const QString& code)
    : FicheCodee(
          options, [](F_CONTACT& fiche) { return ValueRef(fiche.CNT_CodeContact); }, code)
{
    markStubsIn(fiche.ZR_CNT_FlagInfosGenerales);
    bind("etablissement", etablissement_);
    bind("pays", pays_);
    onValidate(fiche.CNT_TypeContact, [this](FieldCall& call) { return takeType(call); });
    onField(fiche.SA_Matricule, [this](FieldCall& call) {
        if (call.validating())
            return takeEmployee(call);
        return isEmployee() ? Answer::Yes : Answer::Disabled;
    });
    enabledIf(champAdresse, [this] { return !isEmployee(); });
    onField(fiche.CNT_Adr.Pays, [this](FieldCall& call) {
        if (call.displaying())
            pays_ = libelleCode(NatureCode::CodeTable, fiche.CNT_Adr.Pays, TypeTable::Pays);
        if (!call.validating())
            return isEmployee() ? Answer::Disabled : Answer::Yes;
        return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
    });
    whileSaving([this] { return CONTACT_G_PropageContact(avant_, fiche); });
}

bool ContactEdite::isEmployee() const
{
    return fiche.CNT_TypeContact == ContactInterne;
}

void ContactEdite::recordLoaded()
{
    setSubtitle(fiche.CNT_Nom);
    siret_ = siret();
    autreType_ = {};
}

void ContactEdite::showRecord()
{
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

// What was known of an employee says nothing of somebody else, but comes back with him.
Answer ContactEdite::takeType(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    const F_CONTACT before = fiche;
    fiche = std::exchange(autreType_, before);
    fiche.NoEnreg = before.NoEnreg;
    fiche.CNT_CodeContact = before.CNT_CodeContact;
    fiche.ZR_CNT_FlagInfosGenerales = before.ZR_CNT_FlagInfosGenerales;
    showRecord();
    return Answer::YesRedisplay;
}

Answer ContactEdite::takeEmployee(FieldCall& call)
{
    const Answer answer = controlCode(call, NatureCode::Salarie);
    if (!accepts(answer) || !call.changed())
        return answer;
    if (!exigeSalarieVisible(call.value.text(), droitContacts))
        return Answer::No;
    fillFromSalarie(fiche, call.value.text());
    etablissement_ = libelleCode(NatureCode::Etablissement, fiche.ET_Code);
    return Answer::YesRedisplay;
}

} // namespace ravo
