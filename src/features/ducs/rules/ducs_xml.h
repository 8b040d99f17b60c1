// The electronic declaration: our own XML document, the EDIFACT file made from it, and the check of
// what it says. docs/ducs-edi.md describes both formats.
#pragma once

#include "features/ducs/rules/ducs_output.h"

#include <QByteArray>
#include <QMap>
#include <QString>

namespace ravo {

// Who answers for the declarations.
struct EmetteurDUCS {
    ShortString<14> siret;
    ShortString<50> raison;
    ShortString<35> nom;
    ShortString<20> prenom;
    ShortString<12> civilite;
    ShortString<15> telephone;
    ShortString<15> fax;
    ShortString<60> courriel;
    bool essai = false;

    // From the company's parameters.
    static EmetteurDUCS deLaSociete();
};

// "TRANSFERT/DEMO-DUCSEDI.TXT" in the product folder, and the files beside it.
struct FichiersDUCS {
    QString edi;
    QString xml;
    QString rapport;
    QString erreurs;

    static FichiersDUCS deLaSociete();
};

// What the electronic file that is there holds.
std::vector<F_DUCS1> declarationsDuFichier(const FichiersDUCS& fichiers);

// An element of that document.
struct ElementDUCS {
    QString nom;
    QMap<QString, QString> attributs;
    std::vector<ElementDUCS> enfants;

    QString operator[](const QString& attribut) const { return attributs.value(attribut); }
    double montant(const QString& attribut) const { return attributs.value(attribut).toDouble(); }
    std::vector<const ElementDUCS*> enfantsNommes(const QString& nom) const;
};

// Throws Error when the document cannot be read.
ElementDUCS readXmlDUCS(const QString& path);

// False once the user has been told why; an earlier file is then as it was.
[[nodiscard]] bool writeXmlDUCS(const std::vector<DeclarationDUCS>& declarations,
                                const EmetteurDUCS& emetteur, const QString& path);

// One UN/EDIFACT message COPAYM D.99B for each declaration.
QByteArray convertToEDI(const ElementDUCS& document, const QDateTime& heure);

// The summary that is kept beside the files, from the template "DUCSEDIRapport.XML".
QByteArray rapportDUCS(const FichiersDUCS& fichiers);

struct ErreurEDI {
    int numero = 0;
    QString texte;  // what to correct
    QString valeur; // whose it is, or what was found
};
// Of the document and of the file that was made from it.
std::vector<ErreurEDI> checkDUCS(const ElementDUCS& document, const QByteArray& edi);

} // namespace ravo
