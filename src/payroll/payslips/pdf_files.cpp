#include "payroll/payslips/pdf_files.h"

#include "datamodel/company/company.h"
#include "datamodel/company/company_folders.h"
#include "datamodel/records/F_RENSSAL.h"
#include "datamodel/records/F_SAL.h"
#include "payroll/periods/duplicates.h"
#include "platform/paths.h"
#include "platform/staged_file.h"
#include "runtime/dates.h"
#include "runtime/text.h"
#include "runtime/texts.h"

#include <QDate>
#include <QDir>
#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int waitSliceInMs = 40;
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

FileDeConversion::Resultat write(const QString& path, const std::optional<QByteArray>& content,
                                 const Refusals& refusals)
{
    const QString folder = QFileInfo(path).path();
    if (!QDir().mkpath(folder))
        return {.raison = refusals.noFolder.arg(folder)};
    if (!content)
        return {.raison = refusals.notWritten.arg(QString())};
    StagedFile file(path, *content);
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
    const QString name = readable(salarie.SA_Nom.text() + ' ' + salarie.SA_Prenom.text());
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

FileDeConversion::FileDeConversion(ConversionPdf conversion)
    : conversion_(std::move(conversion)), room_(mostUnwritten)
{
    converter_.setMaxThreadCount(1);
    writer_.setMaxThreadCount(1);
}

FileDeConversion::~FileDeConversion()
{
    converter_.clear();
}

const FileDeConversion::Resultat& FileDeConversion::ajoute(BulletinAConvertir bulletin)
{
    Resultat& result = results_.emplace_back();
    converter_.start([this, &result, bulletin, refusals = Refusals()] {
        room_.acquire();
        writer_.start([this, &result, refusals, path = bulletin.pdf,
                       content = conversion_(bulletin.spool, bulletin.titre)] {
            result = write(path, content, refusals);
            ++done_;
            room_.release();
        });
    });
    return result;
}

void FileDeConversion::attend(const Patience& patiente)
{
    while (!converter_.waitForDone(waitSliceInMs) || !writer_.waitForDone(waitSliceInMs)) {
        if (patiente && !patiente(done_, int(results_.size())))
            converter_.clear();
    }
}

} // namespace ravo
