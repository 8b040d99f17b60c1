// What the panels of the annual declarations share: the steps, with the day on which each was last
// done, the commands that need a step, and the file that they write.
#pragma once

#include "core/datamodel/records/TDateHeure.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/session/reservations.h"
#include "features/das/rules/das_file.h"
#include "toolkit/screens/standard/record_options.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <deque>

namespace ravo {

// "09:30" for 93015, the form in which the records keep a time; empty for 0.
QString heureDeModification(int heure);
// The employees whose pay the user may not see: those that he may not open, and those that the
// printed list of the DAS leaves out for him.
SalariesCaches salariesHorsDeVue();

// The year to declare, the current one or the last: `montre` shows its days.
void declareAnnee(ContexteStandard& contexte, Byte& anneesAvant, std::function<void()> montre);

class PanneauDeclaration : public ContexteStandard {
protected:
    PanneauDeclaration();

    struct Affichage {
        int etape;
        int correction = -1; // the step that says when the user changed it
        // A written file is told otherwise than prepared records, with what `precision` answers.
        bool fichier = false;
        std::function<QString()> precision = {};
    };
    void showEtape(const QString& nom, Affichage affichage);
    // Its button is grey until these steps are done. What it opens asks for its own right, unless
    // `droit` is given.
    void declare(int commande, std::vector<int> etapes, std::function<void()> action,
                 int droit = 0);
    // After the constructor's declarations.
    void refresh();

    // The dates in the parameters of the declaration, read again.
    virtual std::span<const TDateHeure> etapes() = 0;

    void init() override;

private:
    struct Etape {
        Affichage affichage;
        QString texte;
    };
    void activateBoutons();

    std::deque<Etape> montrees_; // fields are bound to their texts
    std::map<int, std::vector<int>> besoins_;
    QString avertissement_;
};

// Opens a prepared record to correct it; no fund is deleted meanwhile.
template <typename Contexte>
void corrigeFiche(int ecran, const OptionsFiche& options)
{
    constexpr int correction = 2202;
    constexpr int ecriture = 2001;
    const auto held = std::make_shared<Reservation>(ReserveTraitement(correction));
    if (!*held)
        return;
    const auto fiche = std::make_shared<Contexte>(options);
    // The record's context keeps this function, and so the first reservation, until it closes.
    fiche->reserveForWriting([held] { return ReserveTraitementListe(ecriture); });
    OuvreEcran(ecran, fiche, {.workspace = true});
}

// A declared person's social security number, which the file takes from his record, and its key.
void declareNumeroSecu(ContexteEcran& ecran, ShortString<13>& numero, const FieldKey& cle);

// --- The file

// Joins a declaration to those of an earlier file; empty when it is no such file.
using AjouteAuFichier = std::function<QByteArray(const QByteArray& existant)>;
// Writes a file where the user says or, with `ajoute`, at the end of one that he chooses. False
// when he gave up, or was told why it is not written.
bool writeDeclaration(
    QString& chemin, FichierDAS& fichier, const AjouteAuFichier& ajoute,
    const std::function<EcritureVolumes(const QByteArray&, const QString&)>& ecrit);
// Names those whose payslips have changed since the preparation. False when the user gives up.
bool acceptPaiesChangees(const std::function<std::optional<QStringList>()>& changees);
// Says why there is no file.
void refuseDeclaration(const QString& raison);

} // namespace ravo
