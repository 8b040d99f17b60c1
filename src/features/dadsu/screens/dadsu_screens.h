// The screens of the DADS-U declarations, and the numbers of their texts.
#pragma once

#include "features/dadsu/rules/declarations_base.h"
#include "features/dadsu/rules/file/declaration_file.h"
#include "features/dadsu/rules/parameters.h"
#include "toolkit/screens/standard/standard_context.h"

#include <span>

namespace ravo {

namespace EcranDADSU {
enum : int {
    Preparation = 1245,
    PreparationMensuelle = 1285,
    PreparationAssurances = 1286,
    Complement = 1290,
    CompteRendu = 1265,
    Explorateur = 1355,
    ExplorateurMensuel = 1356,
    ExplorateurAssurances = 1390,
    Import = 1392,
    Consultation = 6800,
    Controle = 6801,
    Purge = 6802,
    ContactsEmetteur = 6803,
    ContactEmetteur = 6804,
};
} // namespace EcranDADSU

// The lists of the declarations, by family.
void LanceExplorateurDADSU(FamilleDADSU famille);

// Prepares a new declaration; with `compteRendu`, only reports the periods that it would have.
void LancePreparationDADSU(FamilleDADSU famille, bool compteRendu = false);

// A declaration as the lists show it.
struct ClasseTDU_Declaration {
    int id = 0;
    QString nature;
    QString type;
    QString libelle;
    Day debut;
    Day fin;
    Day creee;
    Day transferee;
    QString entreprise;
    QString emetteur;
    QString declarant; // when it is not the main establishment
    QString fraction;
    QString reference;
    QString note;
};
// The values of dadsu/detail.xml.
void linkDetailDADSU(ContexteStandard& ecran, ClasseTDU_Declaration& declaration);

// Adds employees to a declaration.
void LanceComplementDADSU(const ClasseTDU_Declaration& declaration);

// What the consultation shows.
enum class PartieDADSU { EnTete = 0, Salaries = 1, Honoraires = 2, Etablissements = 3 };
void consulteDADSU(int declaration, PartieDADSU partie);

// Checks a declaration and shows what is wrong.
void checkDADSU(int declaration);
// What it shows: the anomalies, and whose pay has changed since the preparation.
ControleDADSU controleDADSU(int declaration);
void declareControlSample();
// Checks it, then writes its file; `envoi` also sends that to the portal.
void transferDADSU(int declaration, bool envoi);

enum class EtatDADSU {
    Anomalies,
    Globale,
    RetraitePrevoyance,
    Prudhommes,
    Salaries,
    Honoraires,
    Etablissements,
};
void editDADSU(int declaration, EtatDADSU etat);
// The employees and their amounts, for a spreadsheet.
void exporteDADSU(int declaration);

// "01 - Complète"; of the other families, their name.
QString titreDeLaNature(FamilleDADSU famille, int choix);
// The label of a code in a table whose texts read "NN - label"; the code itself when it has none.
QString libelleDuCodeDADSU(int table, const QString& code);
constexpr int NaturesHonoraires = 6803; // such a table
// Its title in a list of codes of the company (TypeTable); nothing when it has none.
QString titreDuCodeDADSU(int type, const QString& code);

// Fills the company from a file that the user chooses.
void importeDeclarationDADSU();

void ASSISTDADSU_Assistant();

void registerSenders();
void declareAssistantSample();
void declareImportSample();
void declareExplorerSamples();
void declarePreparationSamples();

} // namespace ravo
