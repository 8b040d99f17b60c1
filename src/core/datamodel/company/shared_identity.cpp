#include "core/datamodel/company/shared_identity.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"

namespace ravo {
namespace {

constexpr int sirenLength = 9;
constexpr Byte stub = 1; // in the flags of a record

// An address is one value, never half of each.
QString placeOf(const TAdresse& adresse)
{
    return QStringList{adresse.Rue1, adresse.Rue2, adresse.Commune, adresse.BureauDistributeur,
                       adresse.CodePostal}
        .join(u'\n')
        .trimmed();
}

void follow(F_ETA& etablissement, const F_PSC& avant, const F_PSC& societe)
{
    const auto take = [](auto& own, const QString& before, const QString& now) {
        if (own.isBlank() || own.text() == before)
            own = now;
    };
    take(etablissement.ET_SIREN, avant.PS_Siret.text().left(sirenLength),
         societe.PS_Siret.text().left(sirenLength));
    take(etablissement.ET_APE, avant.PS_Ape, societe.PS_Ape);
    take(etablissement.ET_CodeNAF2008, avant.PS_CodeNAF2008, societe.PS_CodeNAF2008);
    if (etablissement.ET_Code != societe.ET_Etablissement)
        return;

    take(etablissement.ET_Intitule, avant.PS_Raison, societe.PS_Raison);
    take(etablissement.ET_NIC, avant.PS_Siret.text().mid(sirenLength),
         societe.PS_Siret.text().mid(sirenLength));
    TAdresse& adresse = etablissement.ET_Adr;
    const QString place = placeOf(adresse);
    if (place.isEmpty() || place == placeOf(avant.PS_Adr)) {
        const TAdresse own = adresse;
        adresse = societe.PS_Adr;
        adresse.Telephone1 = own.Telephone1;
        adresse.Telephone2 = own.Telephone2;
        adresse.Telex = own.Telex;
        adresse.Fax = own.Fax;
        adresse.Commentaire = own.Commentaire;
        adresse.Pays = own.Pays;
        take(etablissement.ET_CodeInseeCommune, avant.PS_CodeInseeCommune,
             societe.PS_CodeInseeCommune);
    }
    take(adresse.Pays, avant.PS_CodePays, societe.PS_CodePays); // by its code, not by its name
    take(adresse.Telephone1, avant.PS_Adr.Telephone1, societe.PS_Adr.Telephone1);
}

std::vector<F_RIB> accountsOf(const QString& etablissement)
{
    std::vector<F_RIB> accounts;
    const auto comptes = openFile<F_RIB>();
    PrepareCleRib(comptes, ribEtablissement, etablissement, 0);
    for (const F_RIB& compte : recordsOf(comptes, 1, &F_RIB::RI_Type_Rib, &F_RIB::ET_Code))
        accounts.push_back(compte);
    return accounts;
}

bool giveAccount(const QString& etablissement, const F_RIB& compte)
{
    const auto comptes = openFile<F_RIB>();
    PrepareCleRib(comptes, ribEtablissement, etablissement, compte.RI_Numero);
    const bool known = found(SCHERCHER(comptes, 1));
    const RecordNumber place = comptes->NoEnreg;
    *comptes = compte;
    comptes->ET_Code = etablissement;
    comptes->NoEnreg = known ? place : 0;
    return written(known ? SMODIFIER(comptes) : SCREER(comptes));
}

// One that is being created in another window is no more than a code.
void takeOnlyConvention(F_ETA& etablissement)
{
    if (!etablissement.CO_Convention.isBlank())
        return;
    std::vector<ShortString<10>> codes;
    for (const F_COL& convention : records(openFile<F_COL>(), 1)) {
        if ((convention.ZR_HC_FlagInfosgeneral & stub) == 0)
            codes.push_back(convention.CO_Code.text());
    }
    if (codes.size() == 1)
        etablissement.CO_Convention = codes.front();
}

} // namespace

QString codeAPE(const F_ETA& etablissement)
{
    const auto& actuel = etablissement.ET_CodeNAF2008;
    return actuel.isBlank() ? etablissement.ET_APE.text() : actuel.text();
}

QString codeAPE(const F_PSC& societe)
{
    return societe.PS_CodeNAF2008.isBlank() ? societe.PS_Ape.text() : societe.PS_CodeNAF2008.text();
}

void completeEtablissement(F_ETA& etablissement, const F_PSC& societe)
{
    follow(etablissement, {}, societe);
    takeOnlyConvention(etablissement);
}

bool carryConvention()
{
    const auto etablissements = openFile<F_ETA>();
    for (F_ETA& etablissement : records(etablissements, 1)) {
        const F_ETA stored = etablissement;
        takeOnlyConvention(etablissement);
        if (etablissement != stored && !written(SMODIFIER(etablissements)))
            return false;
    }
    return true;
}

bool carryToEtablissements(const F_PSC& avant, const F_PSC& societe)
{
    const auto etablissements = openFile<F_ETA>();
    for (F_ETA& etablissement : records(etablissements, 1)) {
        const F_ETA stored = etablissement;
        follow(etablissement, avant, societe);
        if (etablissement != stored && !written(SMODIFIER(etablissements)))
            return false;
    }
    return true;
}

bool carryCompte(const F_RIB& avant, const F_RIB& compte)
{
    const QString main = parametresSociete().ET_Etablissement;
    if (compte.ET_Code != main)
        return true;
    for (const F_ETA& etablissement : records(openFile<F_ETA>(), 1)) {
        const QString code = etablissement.ET_Code;
        const std::vector<F_RIB> own = accountsOf(code);
        const auto same = std::ranges::find_if(own, [&](const F_RIB& each) {
            return each.RI_Numero == compte.RI_Numero && each.RI_ == avant.RI_ &&
                   each.RI_CFONB_ == avant.RI_CFONB_;
        });
        if (code != main && (own.empty() || same != own.end()) && !giveAccount(code, compte))
            return false;
    }
    return true;
}

bool giveComptes(const F_ETA& etablissement)
{
    const QString code = etablissement.ET_Code;
    return !accountsOf(code).empty() ||
           std::ranges::all_of(accountsOf(parametresSociete().ET_Etablissement),
                               [&](const F_RIB& compte) { return giveAccount(code, compte); });
}

} // namespace ravo
