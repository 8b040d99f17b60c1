// The lines that hire an employee or change his record.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/field_descriptor.h"
#include "core/payroll/employees/known_people.h"
#include "core/payroll/staff/employee_edit.h"
#include "features/import/rules/kinds/staff/told_fields.h"
#include "features/import/rules/report.h"

#include <functional>

namespace ravo {

// The checks of the key of a list that has other parts of an employee's record.
inline constexpr std::array controlesAutresParties{31, 32, 33, 34};
// The check of the options that are bits of one field.
inline constexpr int modaliteDesFrais = 12;
inline constexpr int droitImporterSalaries = 11705;

class ImportSalaries {
public:
    // `depuis`: what the user answered about those who change their situation.
    ImportSalaries(JournalImportation& journal, const TParamImportation& options,
                   std::function<bool(const QString& salarie)> confirme,
                   std::optional<DayNumber> depuis);

    // Registers the checks of the fields.
    void declare();
    ValueRef champ(const DescripteurChamp& champ);
    // Whether the user may open a page of the record that shows that field.
    bool accepte(const DescripteurChamp& champ);

    // Starts the record of that employee; answers an error, or 0.
    int open(const QString& matricule);
    // False when the line is refused or, as the journal then says, a write failed.
    bool write();
    // At the end of the file.
    void finish();
    // Whose new situation, or planning, has no date in the file.
    const QStringList& sansDate() const { return sansDate_; }
    // Who gets another name, while nothing tells whether he is the same person.
    const QStringList& autresNoms() const { return autresNoms_; }
    const DitAvant& avant() const { return champsDits_.avant(); }

private:
    int openFiche(const QString& matricule);
    int openExistant();
    bool autrePersonne() const;
    bool changeDePersonne();
    std::optional<TPresenceSociete> sejourDejaPaye() const;
    bool connaitSonSejour();
    void declareCodes();
    void declareDates();
    void declareSalaire();
    void declareSoldes();
    void noteSalaireRemplace();
    void noteSalaireDAvant();
    void noteSoldes();
    void noteManques();
    void declareRattachements();
    void declareBanques();
    void followItsEtablissement();
    void accordeLesComptes();
    void completeIdentite();
    void ouvreSonComplementaire();
    void noteBulletin();
    void noteHeuresDuPlanning();
    DayNumber debutDuPoste() const;
    DayNumber debutDuSalaireCorrige(const SuiviSituation& situation);
    void noteSansDate();
    DayNumber debutDuPlanning();
    DayNumber depuisPourLui();
    void dateSaSituation(SuiviSituation& situation);
    void putSalaire();
    void putExercice();
    bool createCompteAuxiliaire();

    JournalImportation& journal_;
    const TParamImportation& options_;
    const std::function<bool(const QString&)> confirme_;
    const std::optional<DayNumber> depuis_;
    QStringList sansDate_;
    QStringList autresNoms_;
    std::set<QString> donnes_; // what the line says of who he is
    FileOwner owner_;
    const File<F_SAL> salarie_ = owner_.files().add<F_SAL>();
    SaisieSalarie saisie_{owner_};
    ChampsDits champsDits_{owner_, saisie_};
    std::array<ShortString<44>, 2> ibans_;                // typed whole
    std::array<F_RATTACHEMENTCAISSE, 5> rattachements_{}; // typed by fund and number
    struct DatesDites {
        DayNumber embauche, fin, depart;
    };
    DatesDites dites_{};     // of his contract, 0 for what the line doesn't give
    bool revient_ = false;   // at a new hiring date
    bool posteDate_ = false; // the line says since when he has it
    Byte option_ = 0;
    std::optional<Operand> horaireRepris_; // by another type of pay: no column gave it
    std::set<QString> colonnesRefusees_;
    // What closings had made of his balances: those that stay, and those that the line replaces.
    QStringList soldesGardes_;
    QStringList soldesRemplaces_;
    std::set<QString> ecrits_;            // by this import
    std::set<QString> embauches_;         // whom it hired: other lines complete them
    std::map<QString, int> sansEmbauche_; // whom it hired without a date, and on which line
    std::map<QString, int> sansSalaire_;
    std::map<QString, int> sansModele_;
    std::map<QString, int> sansEmploi_;
    // By employee, cumul and day of the post.
    std::map<std::tuple<QString, int, DayNumber>, int> lignesDesSalaires_;
    struct Manques {
        int ligne;
        QStringList textes;
    };
    std::map<QString, Manques> manques_;
    PersonnesConnues personnes_;
};

} // namespace ravo
