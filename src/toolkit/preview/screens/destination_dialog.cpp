#include "toolkit/preview/screens/destination_dialog.h"

#include "core/printing/mask/mask.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/preview/screens/printer_rows.h"
#include "toolkit/preview/spool_renderer.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QApplication>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace ravo {

namespace {

constexpr int EcranDestination = 9000, EcranSelection = 26;
constexpr int GroupeOptions = 200;
constexpr int Configurer = 180, AutreSortie = 181, ChoisirModele = 182;
constexpr int NoPrinterText = 32520;

// In the order of the code table.
enum class Sortie : Byte { Imprimante, Apercu, Pdf, Spool, Tableur, Texte };
constexpr int SortieCount = 6;

bool longEnough(const Destination& destination, const OutputChoice& choice)
{
    return destination.linesPerPage == 0 || destination.linesPerPage >= choice.leastLines;
}

// The number of a printer says which port it is on.
bool isPortPrinter(const Destination& destination)
{
    return isPort(DestinationType(destination.number()));
}

class ContexteSelImp : public ContexteStandard {
public:
    explicit ContexteSelImp(const OutputChoice& given) : choice(given)
    {
        constexpr int OptionSequences = 50, ChoixSortie = 53;

        printerName_ = printerOf(choice.settings).printerName();
        showPrinter();
        const int last =
            findDestination(destination_code::Graphic).value_or(Destination()).chosenPrinter;
        setModel(findDestination(zeroPadded(last, 2)));
        output_ = proposedOutput();

        bind(GroupeOptions, 1, output_);
        bind(GroupeOptions, 2, printerShown_);
        bind(GroupeOptions, 3, modelShown_);
        bind(GroupeOptions, 4, useSequences_);
        onField(ChoixSortie,
                {.display = [this](FieldCall& call) { return offerOutputs(call.field); },
                 .validate =
                     [](FieldCall& call) {
                         return call.changed() ? Answer::YesRedisplay : Answer::Yes;
                     }});
        enabledIf(OptionSequences, [this] { return output_ == Sortie::Texte; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return accept(); });
        FIN_STD_DeclareCommande(Configurer, [this] { return configurePrinter(); });
        FIN_STD_DeclareCommande(AutreSortie, [this] { return chooseOtherOutput(); });
        FIN_STD_DeclareCommande(ChoisirModele, [this] { return chooseModel(); });
    }

    void init() override
    {
        ContexteStandard::init();
        if (!choice.title.isEmpty())
            setSubtitle(choice.title);
    }

    OutputChoice choice;
    bool accepted = false;

private:
    bool onPaper() const { return output_ == Sortie::Imprimante || output_ == Sortie::Texte; }

    bool offered(Sortie output) const
    {
        const ParametresImpression& settings = choice.settings;
        switch (output) {
        case Sortie::Apercu:
            return !settings.interdits.apercu;
        case Sortie::Pdf:
        case Sortie::Spool:
            return !settings.interdits.fichiers;
        case Sortie::Tableur:
            return !settings.interdits.tableur && !SELIMP_ExportExcelInterdit(settings.masque) &&
                   maskExists(settings.masque, DestinationType::Csv, true);
        case Sortie::Texte:
            return !settings.interdits.texte &&
                   maskExists(settings.masque, DestinationType::GraphicPrinter, true);
        default:
            return true;
        }
    }

    Sortie proposedOutput() const
    {
        static const std::map<ModeSortie, Sortie> ByMode{{ModeSortie::Pdf, Sortie::Pdf},
                                                         {ModeSortie::Spool, Sortie::Spool},
                                                         {ModeSortie::Tableur, Sortie::Tableur}};
        const ParametresImpression& settings = choice.settings;
        if (ByMode.contains(settings.mode) && offered(ByMode.at(settings.mode)))
            return ByMode.at(settings.mode);
        if ((settings.optionSortie || printerName_.isEmpty()) && offered(Sortie::Apercu))
            return Sortie::Apercu;
        return printerName_.isEmpty() && offered(Sortie::Pdf) ? Sortie::Pdf : Sortie::Imprimante;
    }

    Answer offerOutputs(const DescripteurChamp& field) const
    {
        for (int output = 0; output < SortieCount; ++output)
            ActiveChoixGroupe(field, output, offered(Sortie(output)));
        SUNT_ActiveBouton(onPaper() && !QPrinterInfo::availablePrinterNames().isEmpty(),
                          Configurer);
        SUNT_ActiveBouton(output_ == Sortie::Texte, ChoisirModele);
        SUNT_ActiveBouton(!choice.settings.interdits.autresSorties, AutreSortie);
        return Answer::Yes;
    }

    void showPrinter()
    {
        printerShown_ = printerName_.isEmpty() ? "Aucune imprimante installée" : printerName_;
    }

    void setModel(std::optional<Destination> model)
    {
        model_ = std::move(model);
        modelShown_ = model_ ? model_->code + "  " + model_->name : QString();
    }

    ScreenAnswer accept()
    {
        if (onPaper() && printerName_.isEmpty()) {
            MAIN_AfficheBoite(Boite::Information, DonneTexte(NoPrinterText));
            return ScreenAnswer::Stay;
        }
        if (output_ == Sortie::Texte && (!model_ || !longEnough(*model_, choice))) {
            bip_erreur();
            return chooseModel();
        }
        if (output_ == Sortie::Texte && !SELIMP_CopieSequences(*model_, useSequences_))
            return ScreenAnswer::Stay;

        ParametresImpression& settings = choice.settings;
        settings.peripherique = printerName_;
        settings.optionSortie = !onPaper();
        settings.modeCaractere = output_ == Sortie::Texte;
        settings.mode = output_ == Sortie::Pdf       ? ModeSortie::Pdf
                        : output_ == Sortie::Spool   ? ModeSortie::Spool
                        : output_ == Sortie::Tableur ? ModeSortie::Tableur
                                                     : ModeSortie::Imprimante;
        choice.code =
            output_ == Sortie::Tableur ? destination_code::Spreadsheet : destination_code::Graphic;
        // A name meant for an export must not receive a spool or a PDF.
        if (output_ != Sortie::Tableur)
            choice.fileName.clear();
        accepted = true;
        return ScreenAnswer::Close;
    }

    ScreenAnswer configurePrinter()
    {
        ParametresImpression& settings = choice.settings;
        QPrinter printer(QPrinterInfo::printerInfo(printerName_));
        printer.setCopyCount(settings.copies);
        QPrintDialog dialog(&printer, QApplication::activeWindow());
        dialog.setOptions({});
        if (dialog.exec() == QDialog::Accepted &&
            printer.outputFormat() == QPrinter::NativeFormat) {
            printerName_ = printer.printerName();
            settings.copies = printer.copyCount();
            settings.rectoVerso = printer.duplex();
            showPrinter();
        }
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer chooseOtherOutput()
    {
        const auto usable = [this](const Destination& each) {
            return each.number() > 0 && !isPortPrinter(each) && longEnough(each, choice) &&
                   maskExists(choice.settings.masque, each.type, true);
        };
        const std::optional<Destination> other =
            pickDestination(ecran_impression::ChoixImprimante, usable, {});
        if (!other)
            return ScreenAnswer::Stay;
        choice.code = other->code;
        accepted = true;
        return ScreenAnswer::Close;
    }

    ScreenAnswer chooseModel()
    {
        if (auto model = pickDestination(ecran_impression::ChoixImprimante, isPortPrinter,
                                         model_ ? model_->code : QString()))
            setModel(std::move(model));
        return ScreenAnswer::Redisplay;
    }

    Sortie output_ = Sortie::Imprimante;
    QString printerName_;
    QString printerShown_;
    std::optional<Destination> model_;
    QString modelShown_;
    bool useSequences_ = true;
};

class ContexteSelection : public ContexteStandard {
public:
    static constexpr int Accepter = 100;

    explicit ContexteSelection(const OutputChoice& choice) : choice_(choice), title_(choice.title)
    {
        show(findDestination(destination_code::Graphic).value_or(Destination()));
        bind(groupeImprimante, 1, destination.code);
        bind(groupeImprimante, 2, destination.name);
        bind(groupeImprimante, 3, title_);
        bind(groupeImprimante, 4, fitMark_);
        onValidate(1, [this](FieldCall& call) { return PSELIMP_ProcChamp(call); });
        FIN_STD_DeclareCommande(Accepter, [this] {
            if (longEnough(destination, choice_))
                return ScreenAnswer::Close;
            bip_erreur();
            return ScreenAnswer::Stay;
        });
    }

    Destination destination;

private:
    void show(Destination shown)
    {
        destination = std::move(shown);
        fitMark_ = longEnough(destination, choice_) ? " " : "*";
    }

    Answer PSELIMP_ProcChamp(FieldCall& call)
    {
        const auto any = [](const Destination&) { return true; };
        const std::optional<Destination> wanted =
            call.zoom() ? pickDestination(ecran_impression::ChoixDestination, any, destination.code)
                        : findDestination(call.value.text().trimmed());
        if (!wanted || (call.zoom() && !longEnough(*wanted, choice_))) {
            if (wanted || !call.zoom())
                bip_erreur();
            return Answer::No;
        }
        call.value.setText(wanted->code);
        show(*wanted);
        return Answer::YesRedisplay;
    }

    const OutputChoice& choice_;
    QString title_;
    QString fitMark_;
};

} // namespace

bool SELIMP_CopieSequences(const Destination& modele, bool avecSequences)
{
    const std::optional<Destination> former = findDestination(destination_code::Graphic);
    if (!former)
        return false;
    Destination graphic = *former;
    graphic.chosenPrinter = modele.number();
    graphic.linesPerPage = modele.linesPerPage;
    graphic.conversion = avecSequences ? modele.conversion : Conversion::None;
    graphic.sequences = {{sequence::PageEnd, "\f"}};
    for (const auto& [number, text] : modele.sequences) {
        if (avecSequences && number < sequence::StandardCount)
            graphic.sequences[number] = text;
    }
    // The spool is made of lines, whatever ends them on paper.
    for (const int number : {sequence::PageEnd, sequence::LineEnd}) {
        if (!graphic.sequences[number].endsWith(LineEnd))
            graphic.sequences[number].append(LineEnd);
    }
    return graphic == *former || saveDestination(graphic);
}

bool SELIMP_ChoixImprimanteTravail(OutputChoice& choix)
{
    const auto dialog = std::make_shared<ContexteSelImp>(choix);
    OuvreEcran(EcranDestination, dialog, {.alwaysModal = true});
    if (dialog->accepted)
        choix = dialog->choice;
    return dialog->accepted;
}

bool PSELIMP_SelectionneSortie(OutputChoice& choix)
{
    const auto dialog = std::make_shared<ContexteSelection>(choix);
    if (OuvreEcran(EcranSelection, dialog, {.alwaysModal = true}) != ContexteSelection::Accepter)
        return false;
    choix.code = dialog->destination.code;
    return true;
}

void declareDestinationSamples()
{
    for (const auto& [ecran, choose] : {std::pair{EcranDestination, &SELIMP_ChoixImprimanteTravail},
                                        {EcranSelection, &PSELIMP_SelectionneSortie}}) {
        declareScreenSample(ecran, [choose = choose] {
            OutputChoice choice;
            choice.settings.masque = "RAPPSTD";
            choice.title = "Compte rendu";
            choose(choice);
        });
    }
}

bool SELIMP_ExportExcelInterdit(const QString& masque)
{
    return std::ranges::any_of(programTextsWithPrefix(u"I"), [&](const KeyedText& entry) {
        return entry.text.contains(";X") && entry.text.section(u';', 0, 0) == masque;
    });
}

} // namespace ravo
