#include "core/datamodel/company/company_parameters.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_MOTPASSE.h"
#include "core/runtime/passwords.h"
#include "core/runtime/program.h"

namespace ravo {
namespace {

constexpr int readRequest = 308;
constexpr int establishmentsRequest = 114;

// Empty when the company has no password; nothing when that cannot be told.
std::optional<QByteArray> storedHash(const TDescripteurBase* base)
{
    const File<F_MOTPASSE> file = openFile<F_MOTPASSE>(base);
    if (!file || SPREMIERE(file, 1) == Status::Failed)
        return std::nullopt;
    return file->MP_Empreinte.text().toLatin1();
}

} // namespace

Class_PSC::Class_PSC(const TDescripteurBase* base) : ParameterRecord(readRequest, base) {}

void Class_PSC::CopieVersEnregistrement(F_PSC& record) const
{
    const F_PSC stored = std::exchange(record, record_);
    record.PS_MotPasse.clear();
    record.PS_EnvoiBull_CodeContact = stored.PS_EnvoiBull_CodeContact;
    record.PS_EnvoiBull_Expediteur = stored.PS_EnvoiBull_Expediteur;
    record.PS_EnvoiBull_Objet = stored.PS_EnvoiBull_Objet;
    record.PS_EnvoiBull_Message = stored.PS_EnvoiBull_Message;
    record.PS_EnvoiBull_Stockage = stored.PS_EnvoiBull_Stockage;
}

void Class_PSC::Assigne(const Class_PSC& other)
{
    const auto prenom = record_.PS_PrenomResponsableDUCS;
    const Byte civilite = record_.PS_CiviliteResponsableDUCS;
    other.CopieVersEnregistrement(record_);
    record_.PS_PrenomResponsableDUCS = prenom;
    record_.PS_CiviliteResponsableDUCS = civilite;
}

bool Class_PSC::MarqueInfosGenerales()
{
    record_.ZR_PS_FlagInfosGenerales |= 1;
    return recreateRecord();
}

void setDefautsEtablissement(F_ETA& etablissement)
{
    etablissement.ET_ClotureConges[0] = moisClotureNonDefini;
    etablissement.ET_TaxeSurSalaire = 1;
    etablissement.ET_AssujTaxeProf = etablissement.ET_AssujFormationProf = 1;
    etablissement.ET_CodeSection = "11";
    etablissement.ET_DADSUEtaADeclarer = 1;
    etablissement.ET_TypeDas = 2;
}

bool Class_PSC::writeMainEstablishment() const
{
    const File<F_ETA> etablissement = openFile<F_ETA>(Base());
    if (!etablissement)
        return true;
    GSOC_ExecuteRequeteStockee(Base(), etablissement, establishmentsRequest);
    PrepareCleEtablissement(etablissement, codeEtablissementPrincipal);
    const bool exists =
        found(SCHERCHER(etablissement, 1)) || hasRecord(SPREMIERE(etablissement, 1));

    etablissement->ET_Code = codeEtablissementPrincipal;
    etablissement->ET_Intitule = record_.PS_Raison;
    setDefautsEtablissement(*etablissement);
    return written(exists ? SMODIFIER(etablissement) : SCREER(etablissement));
}

bool Class_PSC::InitialiseNouvelleSociete(const QString& raison, const QString& motPasse)
{
    record_.PS_Raison = raison;
    record_.PS_NoVersion = VersionProgramme.toString();
    record_.ET_Etablissement = codeEtablissementPrincipal;

    Transaction transaction(databaseOf(Base()));
    return writeMainEstablishment() && FixeMotPasse(motPasse) && Sauve() && transaction.commit();
}

bool Class_PSC::ReinitialiseIdentifiantDossier()
{
    Charge();
    record_.PS_IdentifiantUniqueDuDossier = DonneGUIDVide();
    return Sauve();
}

bool Class_PSC::hasPassword() const
{
    const std::optional<QByteArray> hash = storedHash(Base());
    return !hash || !hash->isEmpty();
}

bool Class_PSC::checkPassword(const QString& motPasse)
{
    const std::optional<QByteArray> hash = storedHash(Base());
    if (!hash || (!hash->isEmpty() && !passwordMatches(*hash, motPasse)))
        return false;
    acceptedPassword_ = hash->isEmpty() ? QString() : motPasse;
    return true;
}

bool Class_PSC::FixeMotPasse(const QString& motPasse)
{
    const File<F_MOTPASSE> file = openFile<F_MOTPASSE>(Base());
    if (!file)
        return false;
    const QByteArray hash = motPasse.isEmpty() ? QByteArray() : hashPassword(motPasse);
    if (hash.isEmpty() != motPasse.isEmpty())
        return false;

    Transaction transaction(file);
    if (!deleteAllRecords(file))
        return false;
    *file = {};
    file->MP_Empreinte = QString::fromLatin1(hash);
    if ((!hash.isEmpty() && !written(SCREER(file))) || !transaction.commit())
        return false;
    acceptedPassword_ = motPasse;
    return true;
}

std::optional<ValueRef> Class_PSC::ChampParNumero(int numero)
{
    return PSC_ResoutChamp.find(numero) ? std::optional(PSC_ResoutChamp(record_, numero))
                                        : std::nullopt;
}

} // namespace ravo
