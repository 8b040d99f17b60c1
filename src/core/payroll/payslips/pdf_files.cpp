#include "core/payroll/payslips/pdf_files.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/dates.h"
#include "core/runtime/file_names.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QDate>
#include <QDir>
#include <QRegularExpression>

#include <future>

namespace ravo {

namespace {

constexpr int waitSliceInMs = 40;
constexpr int mostConverters = 8;
constexpr int mostUnwritten = 32;

// Different codes stay different.
QString escaped(const QString& code)
{
    return QString::fromLatin1(code.trimmed().toUtf8().toPercentEncoding({}, "._~"));
}

QString readable(const QString& name)
{
    static const QRegularExpression accents("\\p{M}");
    static const QRegularExpression others("[^A-Za-z0-9]+");
    return name.trimmed()
        .normalized(QString::NormalizationForm_D)
        .remove(accents)
        .replace(others, "-");
}

// Read beforehand: texts belong to the main thread.
struct Refusals {
    QString noFolder = programText(u"BULDOS");
    QString notWritten = programText(u"BULPDF");
};

struct Converted {
    bool tried = false;
    std::optional<QByteArray> content{};
};

// Several companies may have one folder, which a digital vault reads, and employ somebody under the
// same matricule: a comment after the end of each file says whose it is.
struct Proprietaire {
    QString nom = withoutExtension(GSOC_NomBase());
    QByteArray signature = "%Ravo " + escaped(nom).toLatin1() + '\n';

    bool owns(const QString& path) const
    {
        constexpr qint64 longest = 1000;
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly) || !file.seek(std::max(0LL, file.size() - longest)))
            return true;
        const QByteArray end = file.readAll();
        const qsizetype at = end.lastIndexOf(signature.left(signature.indexOf(' ') + 1));
        return at < 0 || end.mid(at) == signature;
    }
    // Beside the payslip that he has from another employer.
    QString place(const QString& path) const
    {
        return owns(path) ? path : withoutExtension(path) + '_' + readable(nom) + ".pdf";
    }
};

FileDeConversion::Resultat write(const QString& proposed, const std::optional<QByteArray>& content,
                                 const Refusals& refusals, const Proprietaire& proprietaire)
{
    const QString path = proprietaire.place(proposed);
    const QString folder = QFileInfo(path).path();
    if (!QDir().mkpath(folder))
        return {.raison = refusals.noFolder.arg(folder)};
    if (!content)
        return {.raison = refusals.notWritten.arg(QString())};
    StagedFile file(path, *content + proprietaire.signature);
    if (!file.publish())
        return {.raison = refusals.notWritten.arg(file.failure())};
    return {.ecrit = true};
}

} // namespace

QString dossierDesBulletinsPdf()
{
    const QString chosen = parametresPaie().PP_EmplacementBulletinsPDF.text().trimmed();
    return chosen.isEmpty() ? DonneRepertoireSociete() + "Bulletins" : productPath(chosen);
}

QString nomDuBulletinPdf(const F_SAL& salarie, const F_RENSSAL& fiche)
{
    const QString matricule = escaped(salarie.SA_Matricule);
    const QString name = readable(nomComplet(salarie));
    const QString month = toQDate(fiche.FP_Salaire_.FinPeriodePaie).toString(u"yyyy-MM");

    QStringList parts{matricule, name, month};
    const auto order = NomDuPdf(parametresPaie().PP_ChoixFormatNomFichier);
    if (order == NomDuPdf::NomEnTete)
        parts = {name, matricule, month};
    else if (order == NomDuPdf::PeriodeEnTete)
        parts = {month, matricule, name};
    const QString file =
        parts.join('_') + '_' + zeroPadded(numeroDuplicataEnAttente(fiche), 3) + ".pdf";

    const QStringList folders{QString(), month, matricule, escaped(salarie.ET_Etablissement)};
    const QString folder = folders.value(parametresPaie().PP_ChoixSousRepertoire);
    return folder.isEmpty() ? file : folder + '/' + file;
}

FileDeConversion::FileDeConversion(ConversionPdf conversion) : conversion_(std::move(conversion))
{
    converters_.setMaxThreadCount(std::clamp(QThread::idealThreadCount(), 2, mostConverters));
    writer_.setMaxThreadCount(1);
}

FileDeConversion::~FileDeConversion()
{
    givenUp_ = true;
    wait();
}

const FileDeConversion::Resultat& FileDeConversion::add(BulletinAConvertir bulletin)
{
    const int rank = int(results_.size());
    Resultat& result = results_.emplace_back();
    const auto conversion = std::make_shared<std::promise<Converted>>();
    converters_.start([this, rank, bulletin, conversion] {
        conversion->set_value(awaitTurn(rank)
                                  ? Converted{true, conversion_(bulletin.spool, bulletin.titre)}
                                  : Converted());
    });
    writer_.start([this, &result, path = bulletin.pdf, conversion, refusals = Refusals(),
                   proprietaire = Proprietaire()] {
        if (const Converted converted = conversion->get_future().get(); converted.tried)
            result = write(path, converted.content, refusals, proprietaire);
        noteDone();
    });
    return result;
}

// Few contents wait in memory for a slow disk. False when this one is given up.
bool FileDeConversion::awaitTurn(int rank)
{
    std::unique_lock lock(mutex_);
    advanced_.wait(lock, [&] { return rank < done_ + mostUnwritten; });
    return !givenUp_;
}

void FileDeConversion::noteDone()
{
    const std::lock_guard lock(mutex_);
    ++done_;
    advanced_.notify_all();
}

void FileDeConversion::wait(const Patience& patiente)
{
    while (!writer_.waitForDone(waitSliceInMs) || !converters_.waitForDone(waitSliceInMs)) {
        if (patiente && !patiente(done_, int(results_.size())))
            givenUp_ = true;
    }
}

} // namespace ravo
