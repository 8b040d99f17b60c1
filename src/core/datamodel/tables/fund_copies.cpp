// What an establishment copies of a social fund.
#include "core/datamodel/tables/fund_copies.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"

namespace ravo {
namespace {

bool isAttached(const File<F_ETC>& copies, const QString& etablissement, const F_KES& caisse)
{
    PrepareCleAdresseOrganisme(copies, etablissement, caisse.KE_Code);
    return found(SCHERCHER(copies, 1));
}

bool attach(const File<F_ETC>& copies, const QString& etablissement, const F_KES& caisse)
{
    if (isAttached(copies, etablissement, caisse))
        return true;
    *copies = {};
    copies->ET_Code = copies->EC_CodeEtabDeposant = etablissement;
    copies->KE_CodeCaisse = copies->EC_NoCaisse = caisse.KE_Code;
    CopieCaisseVersAdresseOrganisme(caisse, *copies);
    return written(SCREER(copies));
}

} // namespace

void CopieCaisseVersAdresseOrganisme(const F_KES& caisse, F_ETC& organisme)
{
    organisme.EC_Adr = caisse.KE_Adr;
    organisme.EC_No_Affiliation = caisse.KE_No_Affiliation;
    organisme.EC_Siret = caisse.KE_Siret;
    organisme.EC_PeriodeVersement = caisse.KE_PeriodeVersement;
    organisme.EC_PDUCS_ = caisse.KE_DUCS_.P_;
    organisme.EC_PDucsV2_ = caisse.KE_DucsV2.P_;
    organisme.EC_EditionVCPA = caisse.KE_EditionVCPA;
    organisme.EC_Banque_ = caisse.KE_Banque_;
    organisme.EC_OrgDestin = caisse.KE_OrgDestin;
    organisme.EC_NumRattachement = caisse.KE_NumRattachement;
    organisme.EC_CodePrevoyance = caisse.KE_CodePrevoyance;
    organisme.EC_EDI_ = caisse.KE_EDI_;
    organisme.EC_Mel = caisse.KE_Mel;
    organisme.EC_ = caisse.KE_;
    organisme.EC_CFONB_ = caisse.KE_CFONB_;
    organisme.EC_OrganismeGestionnaire = caisse.KE_OrganismeGestionnaire;
}

bool AdresseOrganismeIdentiqueCaisse(const F_ETC& organisme, const F_KES& caisse)
{
    F_ETC refreshed = organisme;
    CopieCaisseVersAdresseOrganisme(caisse, refreshed);
    return refreshed == organisme;
}

bool memeCopieCaisse(const F_KES& avant, const F_KES& apres)
{
    F_KES lue = apres;
    if (apres.KE_DucsV2.Version == 0) { // nothing reads them in the copies any more
        lue.KE_DucsV2 = avant.KE_DucsV2;
        lue.KE_EditionVCPA = avant.KE_EditionVCPA;
        lue.KE_Banque_ = avant.KE_Banque_;
        lue.KE_DUCS_.P_.ZoneLibreOptique = avant.KE_DUCS_.P_.ZoneLibreOptique;
    }
    F_ETC copie;
    CopieCaisseVersAdresseOrganisme(avant, copie);
    return AdresseOrganismeIdentiqueCaisse(copie, lue);
}

QString numeroDeCotisant(const QString& etablissement, const F_KES& caisse)
{
    const auto sites = openFile<F_ETA>();
    const bool isMain = caisse.KE_NatureOrganisme == NatureCaisse::Urssaf &&
                        ChercheEtablissement(sites, etablissement) &&
                        (sites->KE_Caisse == 0 || sites->KE_Caisse == caisse.KE_Code);
    return isMain ? sites->No_Cotisant.text() : QString();
}

std::optional<F_KES> caisseDeLEtablissement(const QString& etablissement, int code)
{
    std::optional<F_KES> caisse = readCaisse(code);
    if (!caisse)
        return caisse;
    if (caisse->KE_No_Affiliation.isBlank())
        caisse->KE_No_Affiliation = numeroDeCotisant(etablissement, *caisse);
    const auto copies = openFile<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*copies, etablissement, code);
    if (!found(SCHERCHER(copies, 2)))
        return caisse;
    const TAdresse& adresse = copies->EC_Adr;
    if (!adresse.Rue1.isBlank() || !adresse.CodePostal.isBlank() || !adresse.Commune.isBlank())
        caisse->KE_Adr = adresse;
    if (!copies->EC_No_Affiliation.isBlank())
        caisse->KE_No_Affiliation = copies->EC_No_Affiliation;
    return caisse;
}

bool attachToCaisses(const QString& etablissement, const QString& modele)
{
    const auto copies = openFile<F_ETC>();
    for (const F_KES& caisse : records(openFile<F_KES>(), 1)) {
        if ((modele.isEmpty() || isAttached(copies, modele, caisse)) &&
            !attach(copies, etablissement, caisse))
            return false;
    }
    return true;
}

bool attachSitesTo(const F_KES& caisse, const TDescripteurBase* bases)
{
    const auto copies = openFile<F_ETC>(bases);
    for (const F_ETA& site : records(openFile<F_ETA>(bases), 1)) {
        if (!attach(copies, site.ET_Code, caisse))
            return false;
    }
    return true;
}

} // namespace ravo
