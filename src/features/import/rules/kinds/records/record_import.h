// The lines that fill a record of a file: its key finds the record, or starts a new one, and the
// end of the line writes it.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/forms/field_descriptor.h"
#include "core/payroll/calculation/model_application.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/breakdown_import.h"
#include "features/import/rules/kinds/records/entry_import.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

#include <functional>
#include <map>

namespace ravo {

class ImportFiches {
public:
    // `confirme` says whether that record, which exists already, may be changed.
    ImportFiches(JournalImportation& journal, const TParamImportation& options,
                 std::function<bool(const QString& designation)> confirme);

    // Registers the checks of the keys, and of the codes of other records.
    void declare();
    ValueRef champ(const DescripteurChamp& champ);

    // What the line has read for that file; it starts empty.
    RecordBytes lue(const TableDescription& table) { return ligneDe(table).fiche(); }
    LigneDeFiche& ligneDe(const TableDescription& table);
    // The line gives that field, were it a 0.
    void mark(const DescripteurChamp& champ);
    // Whether the line being read has such a key.
    bool ouverte() const { return nature_ != nullptr; }
    const QString& cle() const { return cle_; }
    void write();
    // The line being read is refused.
    void noteRefus();
    // The next line starts from nothing.
    void reset();
    // Carries the lines of payslip models over to their employees, before one of them is read.
    void suitLesModeles();
    // The weekly models whose new hours count in closed months too.
    const QStringList& modelesPayes() const { return modelesPayes_; }
    // At the end of the file: writes the accounting entries, works out the breakdowns, and sees
    // that the constants that sum others have something to sum.
    void finish();

private:
    void declareSalarie();
    void declareOptions();
    void declareCumuls();
    void declareEnsembles();
    int sansParent() const;
    int find(const NatureFiche& nature, const ValueRef& cle);
    bool memeCle(const NatureFiche& nature, const RecordFile& fichier, RecordBytes fiche) const;
    int revient();
    int openExistante(const RecordFile& fichier, RecordBytes fiche);
    void keepSpelling(RecordBytes fiche);
    bool replace(const QString& fiche) const;
    bool store(const FicheLue& ligne);
    QString designation(const RecordFile& fichier) const;
    // Those that such a record is part of, or all.
    bool remetLesDetails(int numeroDeFichier = 0, RecordBytes fiche = {});
    bool acheveLesChoix();
    bool completeConstantes();
    bool completeEtablissements();

    JournalImportation& journal_;
    const TParamImportation& options_;
    const std::function<bool(const QString&)> confirme_;
    FileOwner owner_;

    // By list, the columns that name another record
    std::map<QString, std::vector<DescripteurChamp>> references_;

    // The line being read
    std::map<int, LigneDeFiche> fiches_; // by file number
    const NatureFiche* nature_ = nullptr;
    int niveau_ = UnDroit; // of the employee whom it names
    QString cle_;
    std::vector<Byte> stockee_; // as it was; empty for a new record
    ShortString<44> iban_;
    std::array<ShortString<250>, 11> textes_; // of the fields that are in no record

    std::set<std::pair<int, RecordNumber>> ecrites_; // by this import
    struct Detail : DetailRemplace {
        int ligne;
        CleDeLigne cle;
    };
    std::vector<Detail> details_;
    std::vector<std::pair<int, std::vector<Byte>>>
        refusees_; // what such lines gave, by file number
    struct ModeleChange {
        int ligne; // the last that changes it
        CleDeLigne cle;
        ChangementModele changement;
    };
    QStringList modelesPayes_;
    int autresSemaines_ = 0;              // the last line that gives plannings some
    std::map<int, ModeleChange> modeles_; // whose employees don't know it yet, by code
    std::map<QString, int> constantes_;   // that it wrote: the line of a new one, or 0
    std::vector<F_ETA> etablissements_;   // that it created
    VentilationsLues ventilations_;
    EcrituresLues ecritures_;
};

} // namespace ravo
