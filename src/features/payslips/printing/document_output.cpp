#include "features/payslips/printing/document_output.h"

#include "core/printing/output/output_files.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/preview/preview/preview_window.h"

namespace ravo {

namespace {

// The payslip's mask has one variable: the word that marks a duplicate or a draft.
void stamp(NotificationImpression& news, const QString& mention)
{
    if (news.code == CodeNotification::Variable && news.texte == "MENTION")
        news.texte = mention;
}

} // namespace

bool produceDocument(SpoolFile spool, bool apercu, const QString& mention, const QString& sujet)
{
    OutputChoice choice;
    choice.settings = {.optionSortie = true,
                       .interdits = {.autresSorties = true, .tableur = true, .texte = true},
                       .masque = "BULLETIN"};
    choice.title = programText(u"BULTOS");
    choice.sujet = sujet;
    if (!apercu && !(printHooks().CrochetChoixImprimante(choice) && namePagesFile(choice)))
        return false;
    choice.settings.modeCaractere = false;
    if (choice.settings.optionSortie && choice.settings.mode == ModeSortie::Spool &&
        !VARINST_CopieFichier(spool.path(), choice.fileName)) {
        MAIN_AfficheBoite(Boite::Information, programText(u"BULDOC"), fileErrorText());
        return false;
    }

    const auto produced = std::make_shared<bool>(false);
    const auto listener = std::make_shared<PrintListener>([=](NotificationImpression& news) {
        stamp(news, mention);
        *produced |= news.code == CodeNotification::Imprime;
    });
    printHooks().deliver({.spool = std::move(spool),
                          .settings = choice.settings,
                          .pdfPath = choice.fileName,
                          .listener = listener,
                          .modalPreview = true});
    return *produced;
}

void TQNViewerSPO(QString fichier)
{
    if (fichier.isEmpty())
        fichier =
            interaction()
                .chooseFile({FileRequest::Open, programText(u"BULOUV"), {}, programText(u"BULFIL")})
                .value_or(QString());
    if (!fichier.isEmpty())
        TMDIBrouillon::OuvreFichier(fichier,
                                    [duplicata = fichier.endsWith(".DUP", Qt::CaseInsensitive)](
                                        NotificationImpression& news) {
                                        stamp(news, duplicata ? programText(u"HBUMEN") : QString());
                                    });
}

} // namespace ravo
