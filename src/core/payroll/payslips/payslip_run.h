// The issuing of payslips, with no window. Their pages are made first; only those that have really
// come out are then made ready to close, each with its duplicate.
//
//     EditionDesBulletins edition(owner, conversion);
//     for (const F_SAL& salarie : records(ownerFile<F_SAL>(owner), 1))
//         edition.prepare(dossierPdf);
//     edition.attendLesPdf();
//     const BilanEdition bilan = edition.commit(false);
#pragma once

#include "core/payroll/constants/period_totals.h"
#include "core/payroll/payslips/payslip_content.h"
#include "core/payroll/payslips/pdf_files.h"
#include "core/printing/output/spool_file.h"

#include <QTemporaryDir>

#include <span>

namespace ravo {

class LotDeDuplicatas;

struct BilanEdition {
    int edites = 0; // ready to close
    int pdf = 0;    // files written
    // One line for each employee who is left as he was: "0012 DUPONT Marie : why".
    QStringList refus;
    // Ready to close without a page: their days are all paid.
    QStringList dejaPayes;
};

class EditionDesBulletins {
public:
    explicit EditionDesBulletins(FileOwner& fichiers, ConversionPdf conversion = {});

    // Makes the pages of the employee on whom the owner's F_SAL stands, as he is stored. With a
    // folder they are queued to become his own PDF file; otherwise they join the document. False
    // when no further payslip can be made either, which the user has been told.
    bool prepare(const QString& dossierPdf = {});
    // Whether that employee was closed alone, and has earned nothing since: he has no other
    // payslip.
    bool passeLeDejaPaye();

    // The pages that are not for a PDF file of their own, as one spool; none when there are none.
    std::optional<SpoolFile> document();
    void attendLesPdf(const Patience& patiente = {});

    // Moves the owner's F_SAL through the employees concerned.
    BilanEdition commit(bool documentProduit, const Patience& patiente = {});

private:
    struct Bulletin {
        RecordNumber salarie;
        int numero;
        int cloture;
        QString identite;
        std::size_t fingerprint;
        QString spool;
        const FileDeConversion::Resultat* pdf;
    };

    // These answer why not.
    std::optional<QString> read(const RecordLock& lock);
    std::optional<QString> keepDuplicate(const Bulletin& bulletin, LotDeDuplicatas& duplicates);
    bool mark(RecordNumber salarie);
    void issueTogether(std::span<const Bulletin* const> bulletins);
    void refuse(const QString& identite, const QString& reason);

    DonneesDePaie donnees_;
    SalarieEnPaie salarie_;
    QTemporaryDir folder_;
    FileDeConversion queue_;
    std::vector<Bulletin> bulletins_;
    std::vector<std::pair<RecordNumber, QString>> dejaPayes_;
    BilanEdition bilan_;
};

// Every calculated payslip, each to its PDF file; with no folder, only their duplicates are kept.
BilanEdition emetTousLesBulletins(const QString& dossierPdf = {}, ConversionPdf conversion = {});

} // namespace ravo
