#include "toolkit/launcher/joint_output.h"

#include "core/platform/paths.h"
#include "core/printing/output/output_files.h"
#include "core/printing/print_job.h"
#include "core/runtime/files.h"

#include <QFile>

namespace ravo {

SortieCommune::SortieCommune(bool unSeulDocument)
    : unSeulDocument_(unSeulDocument), hooks_(printHooks())
{
    printHooks().CrochetChoixImprimante = [this](OutputChoice& choix) { return choose(choix); };
    printHooks().deliver = [this](SpooledDocument document) {
        return recueille(std::move(document));
    };
}

SortieCommune::~SortieCommune()
{
    printHooks() = hooks_;
}

bool SortieCommune::choose(OutputChoice& choix)
{
    const bool premiere = !choisi_ && !annule_;
    if (premiere && !open(choix))
        annule_ = true;
    if (annule_)
        return false;

    const QString masque = choix.settings.masque;
    if (!unSeulDocument_) {
        choix = *choisi_;
        choix.settings.masque = masque;
        return true;
    }

    // A file is asked for by the first company's job, and the others add to it.
    const QString fichier = IMPRESS_DerniereLivraison().fichier;
    if (!premiere && !pages_ && !fichier.isEmpty()) {
        choisi_->fileName = fichier;
        choisi_->append = choisi_->nameGiven = true;
    }
    choix = *choisi_;
    choix.settings.masque = masque;
    choix.settings.ouvreResultat = false;
    if (pages_) {
        choix.fileName.clear();
        choix.settings.optionSortie = true;
        choix.settings.mode = ModeSortie::Imprimante;
    }
    return true;
}

bool SortieCommune::open(OutputChoice& choix)
{
    const InteractionScope asking(user_);
    OutputChoice choisi = choix;
    if (!hooks_.CrochetChoixImprimante || !hooks_.CrochetChoixImprimante(choisi))
        return false;
    const std::optional<Destination> destination = findDestination(choisi.code);
    if (unSeulDocument_ && destination && destination->type == DestinationType::GraphicPrinter) {
        if (!namePagesFile(choisi))
            return false;
        spool_ = createTemporarySpool();
        pages_.emplace(spool_.path());
    }
    choisi_ = std::move(choisi);
    return true;
}

Livraison::Genre SortieCommune::recueille(SpooledDocument document)
{
    // A file that the report writes for itself is none of the common output.
    if (!pages_ || !document.pdfPath.isEmpty())
        return hooks_.deliver ? hooks_.deliver(std::move(document)) : Livraison::Rien;
    QFile spool(document.spool.path());
    if (!spool.open(QIODevice::ReadOnly) || !pages_->add(spool.readAll()))
        return Livraison::Rien;
    if (!document_)
        document_ = std::move(document);
    return Livraison::Apercu;
}

void SortieCommune::livre()
{
    printHooks() = hooks_;
    if (document_)
        return livrePages();
    if (!unSeulDocument_ || !choisi_ || pages_ || choisi_->settings.mode != ModeSortie::Tableur ||
        !choisi_->settings.ouvreResultat || !hooks_.openDocument)
        return;
    // The last company's job may have failed, and then names no file.
    const QString dernier = IMPRESS_DerniereLivraison().fichier;
    const QString fichier = dernier.isEmpty() ? choisi_->fileName : dernier;
    if (!fichier.isEmpty())
        hooks_.openDocument(fichier);
}

void SortieCommune::livrePages()
{
    std::optional<SpoolFile> pages = pages_->finish();
    spool_.keep();
    if (!pages)
        return reportWriteFailure();
    ParametresImpression settings = choisi_->settings;
    settings.masque = document_->settings.masque;
    settings.orientation = document_->settings.orientation;
    const bool nomme = settings.optionSortie && settings.mode != ModeSortie::Imprimante;
    const QString fichier = nomme ? productPath(choisi_->fileName) : QString();
    if (nomme && settings.mode == ModeSortie::Spool) {
        QFile content(pages->path());
        if (!content.open(QIODevice::ReadOnly) || !replaceFile(fichier, content.readAll()))
            return reportWriteFailure();
        *pages = SpoolFile::kept(fichier);
        if (!settings.ouvreResultat)
            return;
    }
    document_->spool = std::move(*pages);
    document_->settings = settings;
    document_->pdfPath = fichier;
    if (hooks_.deliver)
        hooks_.deliver(std::move(*document_));
}

} // namespace ravo
