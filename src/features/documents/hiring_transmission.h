// The way of a hiring declaration to the portal. It is marked as sent once it is accepted, and not
// before.
#pragma once

#include "core/online/online_services.h"
#include "core/payroll/documents/hiring_declaration.h"

namespace ravo {

// What the form and the file show beside the image of the declaration.
struct ValeursDeclaration {
    explicit ValeursDeclaration(DeclarationEmbauche& declaration);

    QString contact;
    QString telephone;
    QString contactEtTelephone;
    DeclarationEmbauche::TextesEntiers entiers;
    QString civilite;
    QString nationalite;
    QString paysNaissance;
    QString qualification;
    QString formation;
    QString contrat;
    QString duree;
    int heures = 0; // in the period that the declaration gives them for
    QString heure;
    double salaire = 0;
    QString telephoneEmployeur;
    QString formeJuridique;
    QString urssaf;   // those that receive it
    QString medecine; // the code of the occupational health service
    QString sante;    // that service, with its address
    QString lieuDeNaissance;
    QString periodeDEssai;
    QString declarant;
    QString typeDeclarant;
    QString mandataire; // none when the employer declares himself
    Day etablieLe;      // the day and the hour of the text, as the portal dates the declaration
    QString etablieA;
};

// Calls `declare` with each name and value.
void declareValeurs(ValeursDeclaration& valeurs,
                    const std::function<void(const QString&, ValueRef)>& declare);

// The declaration as the portal reads it.
QString texteDPAE(DeclarationEmbauche& declaration);
// The document that goes out.
QString documentDPAE(const F_SALIV_E& declaration, const QString& texte);

// Sends a complete declaration and keeps what became of it.
ReponseEnLigne EnvoieDPAE(DeclarationEmbauche& declaration);

struct DeclarationIncomplete {
    QString salarie;
    QStringList zones;
};
// Prints what is missing.
void printZonesManquantes(const std::vector<DeclarationIncomplete>& declarations);

} // namespace ravo
