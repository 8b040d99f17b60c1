#include "features/exchange/rules/company_section.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/tables/funds.h"

namespace ravo {
namespace {

// As the declaration program knows a fund.
struct Nature {
    QString code;
    QString reference; // empty for one that is no pension or provident body
};

Nature natureDe(const F_KES& caisse)
{
    constexpr const char* codes[] = {"1", "2", "3", "5", "8", "0"};
    const int nature = caisse.KE_NatureOrganisme;
    return {nature < int(std::size(codes)) ? codes[nature] : "0",
            nature == NatureCaisse::Retraite     ? caisse.KE_OrgDestin.text()
            : nature == NatureCaisse::Prevoyance ? caisse.KE_CodePrevoyance.text()
                                                 : QString()};
}

// The bodies that an establishment pays for pensions and provident contracts.
class Organismes {
public:
    Organismes(DonneesEchange& donnees, const F_ETA& etablissement)
        : donnees_(donnees), etablissement_(etablissement)
    {
    }

    void write()
    {
        if (donnees_.demande.sections.organismesDeLaSociete)
            writeSociete();
        for (const F_ETC& adresse : records(openFile<F_ETC>(), 2)) {
            const auto caisse = donnees_.caisses.find(adresse.KE_CodeCaisse);
            if (adresse.ET_Code != etablissement_.ET_Code || caisse == donnees_.caisses.end())
                continue;
            F_KES locale = caisse->second;
            locale.KE_OrgDestin = adresse.EC_OrgDestin;
            locale.KE_CodePrevoyance = adresse.EC_CodePrevoyance;
            locale.KE_OrganismeGestionnaire = adresse.EC_OrganismeGestionnaire;
            locale.KE_NumRattachement = adresse.EC_NumRattachement;
            writeCaisse(locale);
        }
    }

private:
    void writeSociete()
    {
        for (const F_PREVOYANCE& contrat : records(openFile<F_PREVOYANCE>(), 1))
            writeOrganisme(
                contrat.CP_Caisse, {},
                unRenseigne(contrat.CP_Reference, contrat.CP_CodeOption, contrat.CP_CodePopulation),
                contrat, donnees_.caisses[contrat.CP_Caisse]);
        for (const auto& [code, caisse] : donnees_.caisses)
            writeCaisse(caisse);
    }

    void writeCaisse(const F_KES& caisse)
    {
        if (!natureDe(caisse).reference.isEmpty())
            writeOrganisme(caisse.KE_Code, Exter_ValeurOuVide(caisse.KE_OrganismeGestionnaire),
                           true, {}, caisse);
    }

    void writeOrganisme(int numero, const QString& gestionnaire, bool renseigne,
                        const F_PREVOYANCE& contrat, const F_KES& caisse)
    {
        if (std::exchange(premier_, false))
            donnees_.lignes.write("ORGANISMES");
        donnees_.lignes.write("ORGANISME",
                              {{"Caisse", QString::number(numero)},
                               {"Gestionnaire", gestionnaire},
                               {"Renseigne", Exter_Marque(renseigne)}},
                              contrat, caisse);
    }

    DonneesEchange& donnees_;
    const F_ETA& etablissement_;
    bool premier_ = true;
};

void writeInformations(DonneesEchange& donnees, const F_ETA& e)
{
    const auto ouiNon = [](bool oui) { return QString(oui ? "01" : "02"); };
    const double horaire = SalarieEchange().evaluate(horaireDe(e)); // of nobody in particular
    const std::pair<const char*, QString> infos[] = {
        {"ASSUJ_APPRENTISSAGE", ouiNon(e.ET_AssujTaxeProf)},
        {"ASSUJ_FORMATION_CONTINUE", ouiNon(e.ET_AssujFormationProf)},
        {"ASSUJ_SUPPL_APPRENTISSAGE", ouiNon(e.ET_ContribSupplemDApprent)},
        {"ASSUJ_TAXE_SALAIRE", ouiNon(e.ET_TaxeSurSalaire == 0 || e.ET_TaxeSurSalaire == 2)},
        {"ETAB_HORAIRE_CONTRACTUEL", horaire == 0 ? QString() : Exter_FormateNombre(horaire, 2)},
        {"SECTION_DEROG_PRUDHOMALE",
         e.ET_SectionDerogatoire == 0 ? QString() : Exter_CodeTable(443, e.ET_SectionDerogatoire)},
        {"SECTION_PRUDHOMALE", Exter_CodeTable(15, e.ET_SectionPrincipale)}};
    donnees.lignes.write("INFOS_ETABLISSEMENT");
    for (const auto& [nom, valeur] : infos) {
        if (!valeur.isEmpty())
            donnees.lignes.write("INFO_ETABLISSEMENT", {{"Nom", nom}, {"Valeur", valeur}});
    }
}

// Where it was last year.
void writeAdressePrecedente(DonneesEchange& donnees, const F_ETAHST& e)
{
    const std::pair<const char*, QString> elements[] = {
        {"NumeroVoie", e.ETH_Adr.Rue1},
        {"Complement", e.ETH_Adr.Rue2},
        {"CodePostal", e.ETH_Adr.CodePostal},
        {"Ville", e.ETH_Adr.Commune},
        {"BureauDistributeur", e.ETH_Adr.BureauDistributeur},
        {"CodePays", donnees.codes.pays(e.ETH_Adr.Pays)},
        {"CodeInseeCommune", e.ETH_CodeInseeCommune},
        {"SIREN", e.ETH_SIREN},
        {"NIC", e.ETH_NIC},
        {"CodeAPE", e.ETH_CodeNAF2008}};
    donnees.lignes.write("ADRESSE_PRECEDENTE");
    donnees.lignes.write("DATE_ADRESSE", {{"Date", Exter_DateTexte(donnees.annee.debut)}});
    donnees.lignes.write("ELEMENTS_ADRESSE");
    for (const auto& [nom, valeur] : elements)
        donnees.lignes.write("ELEMENT_ADRESSE",
                             {{"Nom", nom}, {"Valeur", Exter_ValeurOuVide(valeur)}});
}

} // namespace

void writeCaisses(DonneesEchange& donnees)
{
    for (const auto& [code, caisse] : donnees.caisses) {
        const Nature nature = natureDe(caisse);
        const QString departement =
            donnees.codes.entree(TypeTable::OrganismeDestinataire, nature.reference)
                .TA_Variable.Departement;
        donnees.lignes.write(
            "CAISSE",
            {{"Intitule2", caisse.KE_Intitule2.isBlank() ? caisse.KE_Intitule1.text()
                                                         : caisse.KE_Intitule2.text()},
             {"Nic", nicDe(caisse.KE_Siret)},
             {"Nature", nature.code},
             {"Reference", departement.isEmpty() ? nature.reference : departement},
             {"Pays", donnees.codes.pays(caisse.KE_Adr.Pays)}},
            caisse);
    }
}

void writeEtablissements(DonneesEchange& donnees)
{
    const SectionsEchange& sections = donnees.demande.sections;
    if (!donnees.etablissements.empty())
        donnees.lignes.write("ETABLISSEMENTS");
    for (const auto& [code, etablissement] : donnees.etablissements) {
        const bool principal = etablissement.ET_Code == parametresSociete().ET_Etablissement;
        donnees.lignes.write("ETABLISSEMENT",
                             {{"Pays", donnees.codes.pays(etablissement.ET_Adr.Pays)},
                              {"Principal", principal ? "1" : "0"}},
                             etablissement);
        if (sections.infosEtablissement)
            writeInformations(donnees, etablissement);
        const auto precedent = donnees.anneesPrecedentes.find(code);
        if (precedent != donnees.anneesPrecedentes.end())
            writeAdressePrecedente(donnees, precedent->second);
        if (sections.organismes && donnees.demande.genre == GenreEchange::Periode)
            Organismes(donnees, etablissement).write();
    }
}

void writeEmetteur(DonneesEchange& donnees)
{
    const F_PSC& societe = parametresSociete();
    const bool externe = !societe.PS_Emet.NomRaisonSociale.isBlank();
    donnees.lignes.write("EMETTEUR",
                         {{"Renseigne", Exter_Marque(externe)},
                          {"Etablissement", externe ? QString() : societe.ET_Etablissement.text()},
                          {"Contact", externe ? societe.PS_CodeContactEmetExt.text() : QString()},
                          {"Pays", donnees.codes.pays(societe.PS_Emet.Adr.Pays)}},
                         societe);
    const auto contacts = openFile<F_CONTACT>();
    for (const F_CEMET& emetteur : records(openFile<F_CEMET>(), 1)) {
        PrepareCleContact(contacts, emetteur.CEM_CodeContact);
        const F_CONTACT contact =
            found(SCHERCHER(contacts, 1)) ? F_CONTACT(*contacts) : F_CONTACT();
        donnees.lignes.write("CONTACT", {}, emetteur, contact);
    }
}

} // namespace ravo
