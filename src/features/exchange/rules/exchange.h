// Writes the file that hands a company's pay to a declaration program (docs/exchange.md): its
// employees and their payslips over a period, the work stoppages with the pay that they are
// assessed on, or the certificates of those who leave.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/marks/marked_set.h"

#include <functional>
#include <optional>

namespace ravo {

// Also the belonging of the amounts that come first.
enum class GenreEchange { Arrets = 0, Periode = 1, Attestations = 2 };

// The sections of the file, each of which the user may leave out.
struct SectionsEchange {
    bool caisses = true;
    bool infosEtablissement = true;
    bool organismes = true;
    bool organismesDeLaSociete = true; // before those of each establishment
    bool infosSalarie = true;
    bool evenements = true;
    bool historique = true;
    bool prevoyance = true;
    bool rubriques = true;
    bool constantes = true;
    bool montants = true;
    bool etablissements = true;
    bool salaries = true;
    bool bulletins = true;
};

struct DemandeEchange {
    GenreEchange genre = GenreEchange::Periode;
    Periode periode;
    SectionsEchange sections = {};
    // Each payslip comes with its lines; otherwise with the amounts to define.
    bool parLignes = true;
    bool bulletinEnCours = false;
    DayNumber derniereDeclaration = 0; // of the other program
    // The stoppages to send, by their record numbers.
    const EnsembleMarques* arrets = nullptr;
    // Calls its argument on each selected employee, in order, until it answers false. The file goes
    // through them twice.
    using Visite = std::function<bool(const F_SAL&)>;
    std::function<void(const Visite&)> parcourt;
    // The departures that are certified; without it, everybody's last one.
    std::optional<Periode> departs = {};
};

struct EchangeEcrit {
    QString echec; // why the file was not written; then nothing is there
    int salaries = 0;
    int bulletins = 0;
    // A stoppage is assessed on amounts that the company must have defined.
    bool sansMontant = false;
    // The internal numbers of those whose last departure is certified in the file.
    std::vector<int> attestations;
    // Who leaves on a payslip that is not calculated: the file lacks it, so his certificate is
    // still to be sent.
    QStringList sansDernierBulletin;

    explicit operator bool() const { return echec.isEmpty(); }
};
[[nodiscard]] EchangeEcrit writeEchange(const DemandeEchange& demande, const QString& chemin);

} // namespace ravo
