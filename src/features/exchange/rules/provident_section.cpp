#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/tables/funds.h"
#include "features/exchange/rules/employee_section.h"

#include <set>

namespace ravo {
namespace {

using Changements = std::vector<F_HST_PREVOYANCE>;

void writeContrat(LignesEchange& lignes, const F_PREVOYANCESALARIE& contrat,
                  const Changements& changements)
{
    const bool personnes =
        contrat.PS_NbAdultesAyantsDroit != 0 || contrat.PS_NbAutresAyantsDroit != 0;
    const bool individuel = contrat.PS_ContratIndiv != 0 &&
                            (personnes || unRenseigne(contrat.PS_Reference, contrat.PS_CodeOption,
                                                      contrat.PS_CodePopulation));
    lignes.write("CONTRAT_PREVOYANCE",
                 {{"Caisse", QString::number(contrat.PS_Caisse)},
                  {"Renseigne", Exter_Marque(individuel || contrat.PS_NbEnfantCouvert != 0)},
                  {"Enfants", nombreOuVide(contrat.PS_NbEnfantCouvert)},
                  {"Adultes", nombreOuVide(contrat.PS_NbAdultesAyantsDroit)},
                  {"Autres", nombreOuVide(contrat.PS_NbAutresAyantsDroit)}},
                 contrat, F_RATTACHEMENTCAISSE());
    bool premier = true;
    for (const F_HST_PREVOYANCE& changement : changements) {
        if (changement.ACP_Prevoyance != contrat.CP_Code)
            continue;
        if (std::exchange(premier, false))
            lignes.write("HISTORIQUE_PREVOYANCE");
        lignes.write("CHANGEMENT_PREVOYANCE",
                     {{"Motif", Exter_CodeTable(4601, changement.ACP_Motif)}}, changement);
    }
}

// Of a contract or an attachment of which nothing more is known.
void writeCaisseAlone(LignesEchange& lignes, int caisse, const F_PREVOYANCESALARIE& contrat,
                      const F_RATTACHEMENTCAISSE& rattachement)
{
    lignes.write("CONTRAT_PREVOYANCE",
                 {{"Caisse", QString::number(caisse)},
                  {"Renseigne", Exter_Marque(false)},
                  {"Enfants", {}},
                  {"Adultes", {}},
                  {"Autres", {}}},
                 contrat, rattachement);
}

// Those that only his history still knows.
void writeContratsDisparus(LignesEchange& lignes, const Changements& changements)
{
    std::set<QString> vus;
    for (const F_HST_PREVOYANCE& changement : changements) {
        if (!vus.insert(changement.ACP_Prevoyance.text()).second)
            continue;
        F_PREVOYANCESALARIE contrat = {};
        contrat.CP_Code = changement.ACP_Prevoyance;
        writeCaisseAlone(lignes, changement.ACP_Caisse, contrat, {});
    }
}

void writeRattachements(DonneesEchange& donnees, SalarieEchange& salarie)
{
    std::vector<int> identifiants;
    const auto ajoute = [&](const auto& cinq) {
        for (const int identifiant : cinq) {
            if (identifiant != 0 && std::ranges::count(identifiants, identifiant) == 0)
                identifiants.push_back(identifiant);
        }
    };
    ajoute(salarie.fiche.FP_IdRattachementCaisse);
    walkHistorique(salarie.owner, TypeHistorique::DADSU, salarie.fiche, salarie.periode.debut,
                   [&](const RecordFile& historique) {
                       const F_HST_DADSU& each = *historique.as<F_HST_DADSU>();
                       if (each.ADU_Date <= salarie.periode.fin)
                           ajoute(each.ADU_IdRattachementCaisse);
                   });
    const auto fichier = salarie.owner.files().add<F_RATTACHEMENTCAISSE>();
    for (const int identifiant : identifiants) {
        RattachementCaisse_PoseCleIdentifiant(fichier, identifiant);
        if (found(SCHERCHER(fichier, 2)) &&
            donnees.caisses[fichier->KE_Caisse].KE_NatureOrganisme == NatureCaisse::Retraite)
            writeCaisseAlone(donnees.lignes, fichier->KE_Caisse, {}, *fichier);
    }
}

} // namespace

void writePrevoyance(DonneesEchange& donnees, SalarieEchange& salarie)
{
    donnees.lignes.write("PREVOYANCE");
    Changements changements;
    walkHistorique(salarie.owner, TypeHistorique::Prevoyance, salarie.fiche, salarie.periode.debut,
                   [&](const RecordFile& historique) {
                       changements.push_back(*historique.as<F_HST_PREVOYANCE>());
                   });
    const ShortString<10> matricule = salarie.fiche.SA_Matricule;
    const auto contrats = salarie.owner.files().add<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(contrats, matricule, {});
    bool aucun = true;
    for (const F_PREVOYANCESALARIE& contrat :
         recordsOf(contrats, 1, &F_PREVOYANCESALARIE::SA_Matricule)) {
        aucun = false;
        writeContrat(donnees.lignes, contrat, changements);
    }
    if (aucun)
        writeContratsDisparus(donnees.lignes, changements);
    writeRattachements(donnees, salarie);
}

} // namespace ravo
