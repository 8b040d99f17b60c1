// A mail merge over a selection: a word-processor template, filled for each employee with what his
// record says, and with the columns of a merge list if one is named.
#pragma once

#include "core/payroll/letters/employee_entities.h"
#include "core/payroll/letters/word_document.h"
#include "core/printing/file_dialogs.h"
#include "features/generator/list_report.h"

namespace ravo {

namespace GenreEdition {
constexpr int Publipostage = 201;
}

class TObjetEditionPublipostage : public TObjetEditionGASimple {
public:
    enum class Nommage : Byte { NomPrenomMatricule, NomPrenom, Matricule };

    QString modele;   // a .docx
    QString document; // what it makes; with one for each employee, the start of their names
    bool avecListe = false;
    ShortString<8> liste; // of the catalogue
    bool unParSalarie = false;
    Nommage nommage = Nommage::NomPrenomMatricule;

protected:
    void Initialise() override {}
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void SupprimeFichiersTravail() override;
    QString missingPay() override;

private:
    bool loadValeurs();
    void tellBulletinEnCours() const;
    void write();
    QString nomDuDocument() const;
    Answer chooseFichier(FieldCall& call, ModeFichier mode);

    TQNOLEWord courrier_;
    DossierSalarie dossier_;
    std::optional<TDataCollection> donnees_;
    QStringList documents_;
};

void registerMailMerge();

} // namespace ravo
