#include "core/printing/print_job.h"

#include "core/database/read_guard.h"
#include "core/database/steady_reads.h"
#include "core/forms/format_files.h"
#include "core/platform/paths.h"
#include "core/printing/mask/interpreter.h"
#include "core/printing/output/line_writer.h"
#include "core/printing/output/output_files.h"
#include "core/printing/output/print_output.h"
#include "core/printing/output/xml_output.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QFile>
#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int TitleLimit = 50;

ParametresImpression lastSettings;
Livraison lastDelivery;
QString lastXmlFile;
PrintJob* runningJob = nullptr;

void readMaskArgument(const QString& argument, OutputChoice& choice)
{
    QStringList options = argument.split(u';');
    choice.settings.masque = options.takeFirst().trimmed();
    for (const QString& option : options) {
        bool valid = true;
        if (option.startsWith(u'T'))
            choice.title = option.mid(1, TitleLimit);
        else if (option.startsWith(u'L'))
            choice.leastLines = option.mid(1).toInt(&valid);
        if (!valid)
            bip_erreur();
    }
}

} // namespace

class PrintJob {
public:
    explicit PrintJob(JobOptions options) : options_(std::move(options)), choice_(options_.output)
    {
        for (auto& [number, level] : options_.levels)
            levels_.at(number) = level;
    }

    // The mask is opened before the output, so that a missing mask never empties a file.
    bool start(const QString& maskArgument)
    {
        DEBUGW_EcritTrace(u"debut Init_Print_Job");
        readMaskArgument(maskArgument, choice_);
        std::optional<Destination> destination = chooseDestination();
        if (!destination)
            return false;
        const bool screen = destination->type == DestinationType::Screen;
        if (screen)
            showInPreview(*destination);

        ParametresImpression& settings = choice_.settings;
        const bool graphic = destination->type == DestinationType::GraphicPrinter;
        const bool characterMode = !graphic || settings.modeCaractere;
        std::shared_ptr<const Mask> mask =
            openMask(settings.masque, destination->type, characterMode || screen);
        if (!mask)
            return false;
        if (mask->orientation != Orientation::ParDefaut)
            settings.orientation = mask->orientation;

        std::optional<OutputFile> file = openOutput(*destination, choice_, options_.exportDevice);
        if (!file)
            return false;
        file->oem = !graphic && file->device && !choice_.fileName.isEmpty() &&
                    !options_.output.code.isEmpty() &&
                    !IOEDIT_EstAnsi(false, false, settings.masque);
        writer_ = std::make_unique<LineWriter>(*destination, std::move(*file), characterMode,
                                               settings.orientation, mask->modelNumber);
        if (mask->grid)
            writer_->useGrid(*mask->grid);
        if (screen)
            writer_->useScreenPage(destination->linesPerPage);
        if (graphic)
            listener_ = std::make_shared<PrintListener>(options_.factory);
        openXmlOutput();
        followRecords();
        interpreter_ = std::make_unique<Interpreter>(
            std::move(mask), levels_, *writer_,
            Interpreter::Surroundings{listener_.get(), xml_.get(), options_.date,
                                      settings.mode == ModeSortie::Tableur});
        lastSettings = settings;
        return true;
    }

    Interpreter::Outcome run(const FieldBinder& binder)
    {
        if (!options_.follower.autour)
            return interpret(binder);
        // An exception must not cross the event loop of the follower's screen.
        Interpreter::Outcome outcome = Interpreter::Outcome::Stopped;
        std::exception_ptr thrown;
        options_.follower.autour([&] {
            try {
                outcome = interpret(binder);
            } catch (...) {
                thrown = std::current_exception();
            }
        });
        if (thrown)
            std::rethrow_exception(thrown);
        return outcome;
    }

    bool finish()
    {
        DEBUGW_EcritTrace(u"fin Init_Print_Job");
        if (xml_)
            xml_->secure();
        if (!writer_->close())
            return false;
        if (xml_)
            publishXml();
        const Livraison::Genre kind = listener_ ? deliverPages() : deliverFile();
        lastDelivery = {kind, choice_.fileName, writer_->finishedPages()};
        lastXmlFile = xml_ ? xml_->fileName() : QString();
        return kind != Livraison::Rien || (listener_ && lastDelivery.pages == 0);
    }

    const QString& fileName() const { return choice_.fileName; }
    XmlOutput* xml() const { return xml_.get(); }
    void giveXmlTo(QString& text) { xmlText_ = &text; }
    Interpreter& interpreter() { return *interpreter_; }

private:
    Interpreter::Outcome interpret(const FieldBinder& binder)
    {
        const Sablier hourglass;
        const QScopedValueRollback running(runningJob, this);
        const CurrentWriter current(*writer_);
        const ReadGuard reads;
        const SteadyReads steady;
        const Interpreter::Outcome outcome = interpreter_->run(binder);
        return givenUp_ || reads.failed() ? Interpreter::Outcome::Stopped : outcome;
    }

    // Once the user has asked to stop, every level is at its end.
    void followRecords()
    {
        for (NiveauEdition& level : levels_) {
            if (!options_.follower.avance || !level.lectureFiche)
                continue;
            level.lectureFiche = [this, read = level.lectureFiche](DemandeFiche demande) {
                if (demande == DemandeFiche::NouvellePage)
                    return read(demande);
                const int answer = givenUp_ ? ReponseFiche::Fin : read(demande);
                if (answer != ReponseFiche::Fin)
                    givenUp_ = !options_.follower.avance(writer_->page());
                return givenUp_ ? ReponseFiche::Fin : answer;
            };
        }
    }

    std::optional<Destination> chooseDestination()
    {
        choice_.settings.modeCaractere |= QNPRINT_ModeCaractere() && !runningJob;
        const ReadGuard reads; // a destination read in part would lack its line ends
        std::optional<Destination> destination = findDestination(choice_.code);
        const auto& choose = printHooks().CrochetChoixImprimante;
        if (!destination && !reads.failed() && choose) {
            choice_.title = title();
            if (choose(choice_))
                destination = findDestination(choice_.code);
        }
        return reads.failed() ? std::nullopt : destination;
    }

    QString title() const
    {
        return choice_.title.isEmpty() ? titreDuMasque(choice_.settings.masque) : choice_.title;
    }

    // The screen shows the text form of the mask, as pages of the preview.
    void showInPreview(Destination& destination)
    {
        destination.type = DestinationType::GraphicPrinter;
        destination.sequences.clear();
        choice_.fileName.clear();
        choice_.settings = {.optionSortie = true, .masque = choice_.settings.masque};
    }

    void openXmlOutput()
    {
        if (!printHooks().xmlOutput)
            return;
        const QString model = productPath("etats/" + choice_.settings.masque + ".RXM");
        if (QFile::exists(model))
            xml_ = printHooks().xmlOutput(model, choice_.fileName.isEmpty()
                                                     ? RepertoireCourant() + choice_.settings.masque
                                                     : choice_.fileName);
    }

    void publishXml()
    {
        xml_->publish();
        QFile document(xml_->fileName());
        if (xmlText_ && document.open(QIODevice::ReadOnly))
            *xmlText_ = QString::fromUtf8(document.readAll());
    }

    Livraison::Genre deliverPages()
    {
        const ParametresImpression& settings = choice_.settings;
        if (writer_->finishedPages() == 0) {
            if (settings.ouvreResultat)
                MAIN_AfficheBoite(Boite::Information, programText(u"IMPVID"));
            listener_->notify(CodeNotification::NonImprime);
            return Livraison::Rien;
        }
        SpooledDocument document{writer_->takeSpool(), settings, choice_.fileName,
                                 options_.oemByDefault, listener_};
        if (settings.optionSortie && settings.mode == ModeSortie::Spool && !settings.ouvreResultat)
            return Livraison::Spool;
        document.title = title();
        if (printHooks().deliver)
            return printHooks().deliver(std::move(document));
        MERREUR(print_error::NoOutput);
        return Livraison::Rien;
    }

    Livraison::Genre deliverFile()
    {
        const ParametresImpression& settings = choice_.settings;
        const QString& path = choice_.fileName;
        if (path.isEmpty())
            return Livraison::Fichier;
        if (writer_->destination().type == DestinationType::Csv &&
            settings.mode == ModeSortie::Tableur && settings.optionSortie &&
            settings.ouvreResultat && printHooks().openDocument)
            printHooks().openDocument(path);
        return Livraison::Fichier;
    }

    const JobOptions options_;
    PrintLevels levels_{};
    OutputChoice choice_; // as the user may have changed it
    std::unique_ptr<LineWriter> writer_;
    std::shared_ptr<PrintListener> listener_; // graphic printer only
    std::unique_ptr<XmlOutput> xml_;
    QString* xmlText_ = nullptr;
    std::unique_ptr<Interpreter> interpreter_;
    bool givenUp_ = false;
};

OutputChoice pagesTo(ModeSortie mode, const QString& fileName)
{
    return {.code = destination_code::Graphic,
            .fileName = fileName,
            .settings = {.optionSortie = true, .mode = mode, .ouvreResultat = false}};
}

TravailEdition::TravailEdition() = default;
TravailEdition::TravailEdition(TravailEdition&&) noexcept = default;
TravailEdition& TravailEdition::operator=(TravailEdition&&) noexcept = default;
TravailEdition::~TravailEdition() = default;

ResultatEdition IMPRESS_LanceEdition(TravailEdition& travail, const QString& masque,
                                     const FieldBinder& champs, JobOptions options)
{
    ResultatEdition result = ResultatEdition::Arretee;
    try {
        const bool resumed = bool(travail);
        if (!resumed)
            travail.job = std::make_unique<PrintJob>(std::move(options));
        if (!resumed && !travail.job->start(masque)) {
            lastDelivery = {};
            result = ResultatEdition::NonLancee;
        } else {
            const Interpreter::Outcome outcome = travail.job->run(champs);
            if (outcome == Interpreter::Outcome::Suspended)
                return ResultatEdition::Faite;
            lastDelivery = {};
            if (outcome == Interpreter::Outcome::Done && travail.job->finish())
                result = ResultatEdition::Faite;
        }
    } catch (const std::exception& exception) {
        lastDelivery = {};
        QNEXCEPTION_TraiteException(exception);
    }
    travail.job.reset();
    return result;
}

ResultatEdition IMPRESS_LanceEdition(const QString& masque, const FieldBinder& champs,
                                     JobOptions options)
{
    TravailEdition travail;
    const ResultatEdition result =
        IMPRESS_LanceEdition(travail, masque, champs, std::move(options));
    return travail ? ResultatEdition::Arretee : result;
}

const Livraison& IMPRESS_DerniereLivraison()
{
    return lastDelivery;
}

PrintHooks& printHooks()
{
    static PrintHooks hooks{.xmlOutput = makeXmlOutput};
    return hooks;
}

ParametresImpression IMPRESS_DonneParametresImpression()
{
    return lastSettings;
}

QString IMPRESS_DonneNomFichier(const TravailEdition& travail)
{
    return travail ? travail.job->fileName() : lastDelivery.fichier;
}

void IMPRESS_NommeFichierXML(const QString& nom, TravailEdition* travail)
{
    if (PrintJob* job = travail ? travail->job.get() : runningJob; job && job->xml())
        job->xml()->nextDocument(nom);
}

QString IMPRESS_DonneFichierXML(const TravailEdition* travail)
{
    const PrintJob* job = travail ? travail->job.get() : runningJob;
    if (!job)
        return lastDelivery.genre == Livraison::Rien ? QString() : lastXmlFile;
    return job->xml() ? job->xml()->fileName() : QString();
}

void IMPRESS_FixeResultatXML(QString& resultat, TravailEdition* travail)
{
    if (PrintJob* job = travail ? travail->job.get() : runningJob)
        job->giveXmlTo(resultat);
}

void IMPRESS_RelanceXML(TravailEdition* travail)
{
    IMPRESS_NommeFichierXML(IMPRESS_DonneFichierXML(travail), travail);
}

void IMPRESS_ChangeMasque(const QString& masque, TravailEdition* travail)
{
    if (PrintJob* job = travail ? travail->job.get() : runningJob)
        job->interpreter().replaceMaskAtNextPage(masque);
}

void IMPRESS_ColoreChamp(int fond, int texte, std::optional<int> contour)
{
    if (runningJob)
        runningJob->interpreter().colourField(
            {formColour(fond), formColour(texte),
             contour ? std::optional(formColour(*contour)) : std::nullopt});
}

} // namespace ravo
