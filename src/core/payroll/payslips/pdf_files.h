// Payslips as PDF files, one for each: their names, and the queue that converts them while the
// program goes on with the next employees.
#pragma once

#include <QString>
#include <QThreadPool>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>

namespace ravo {

struct F_RENSSAL;
struct F_SAL;

// PP_ChoixFormatNomFichier. PP_ChoixSousRepertoire is none, by month, employee or establishment.
enum class NomDuPdf { MatriculeEnTete = 0, NomEnTete = 1, PeriodeEnTete = 2 };

// That of the payroll parameters, else "Bulletins" in the company's folder.
QString dossierDesBulletinsPdf();

// "2026-02/0001_AUBRY-Helene_2026-02_002.pdf", under that folder whatever the records hold. The
// matricule and the closing number at the end make it this payslip's own.
QString nomDuBulletinPdf(const F_SAL& salarie, const F_RENSSAL& fiche);

struct BulletinAConvertir {
    QString spool;
    QString pdf;
    QString titre;
};

// Answers the content of the PDF file; none when the spool cannot be read. It runs on the queue's
// threads, several at once: no record, no window.
using ConversionPdf =
    std::function<std::optional<QByteArray>(const QString& spool, const QString& titre)>;

// Shows how far a wait has got; false asks to stop.
using Patience = std::function<bool(int faits, int total)>;

// Several threads convert. Another writes the files, in the order in which they were added, so that
// these do not wait for the disk.
class FileDeConversion {
public:
    struct Resultat {
        bool ecrit = false;
        QString raison; // empty when it was given up
    };

    explicit FileDeConversion(ConversionPdf conversion);
    // Gives up those that have not started.
    ~FileDeConversion();

    // The result lasts as long as the queue, and may be read after attend().
    const Resultat& add(BulletinAConvertir bulletin);
    // Calls `patiente` often; when it answers false, those that have not started are given up.
    void wait(const Patience& patiente = {});

private:
    bool awaitTurn(int rank);
    void noteDone();

    const ConversionPdf conversion_;
    std::deque<Resultat> results_;
    std::atomic<int> done_ = 0;
    std::atomic<bool> givenUp_ = false;
    std::mutex mutex_;
    std::condition_variable advanced_; // done_ has grown
    QThreadPool converters_;
    QThreadPool writer_;
};

} // namespace ravo
