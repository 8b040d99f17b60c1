// The declaration that is filed before an employee starts work.
#pragma once

#include "core/datamodel/records/F_SALIV_E.h"
#include "core/payroll/documents/employee_document.h"

namespace ravo {

class DeclarationEmbauche : public DocumentConserve<F_SALIV_E, GenreDocument::DeclarationEmbauche> {
public:
    using DocumentConserve::DocumentConserve;

    // DUE_Version
    enum Etat { NonTransmise = 0, Transmise = 1, ATransmettre = 2 };

    // Older ones may have another code for a foreigner, and a number of which only the first digits
    // were known.
    bool load() override;
    bool estDuDernierSejour() const override;
    // A declaration that was kept is the user's: nothing of it is worked out again.
    void compute(bool nouveau) override;

    // The gross monthly salary, whose operand may name a constant.
    double salaireMensuel() const;
    // Those of a month by his contract, of which the declaration has the whole ones.
    double heuresDuContrat() const;
    // As papers have them: the declaration keeps their first letters.
    struct TextesEntiers {
        QString nomDeNaissance;
        QString nomDEpouse;
        QString adresse;
        QString etablissement;
        QString adresseDuSite;
    };
    TextesEntiers textesEntiers() const;
    // Whether its occupational health service is the establishment's, as this has it now.
    bool nommeLeServiceDe(const F_ETA& site) const;
    // The establishment's staff on the day of the hiring, without him.
    int effectifAvantEmbauche() const;

private:
    std::vector<F_RENSSAL> embauchesAvantLui() const;
    void declareEmployer();
    void declareEmployee();
    void declareContract();
};

// What the portal requires and is not filled in, in French.
QStringList zonesManquantes(const F_SALIV_E& declaration);
inline bool DUE_EstComplete(const F_SALIV_E& declaration)
{
    return zonesManquantes(declaration).isEmpty();
}

// The text cut after its last separator within `limit` characters, and what follows.
struct TexteCoupe {
    QString debut;
    QString suite;
};
TexteCoupe coupeAuMot(const QString& texte, int limit);

} // namespace ravo
