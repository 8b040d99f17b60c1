#include "toolkit/windows/boxes.h"

#include "core/database/engine_errors.h"
#include "core/forms/screen_reader.h"
#include "core/platform/paths.h"
#include "core/runtime/chosen_name.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QApplication>
#include <QFileDialog>
#include <QFileInfo>
#include <QInputDialog>
#include <QMessageBox>
#include <QProgressDialog>
#include <QUrlQuery>

namespace ravo {

namespace {

// A message may have a page, shown in place of its lines: text "AR<number>" names a picture, and
// the page lies beside it.
struct PageDAlerte {
    QString image;
    QString adresse;

    explicit PageDAlerte(const BoxMessage& message)
    {
        const QString name = LibelleCodeAR(message.number);
        const QFileInfo picture(productPath("rsc/alerte/" + name));
        const QString page = picture.path() + '/' + picture.completeBaseName() + ".html";
        if (name.isEmpty() || !QFile::exists(page))
            return;
        image = picture.filePath();
        QUrlQuery values;
        for (int line = 0; line < std::ssize(message.lines); ++line)
            values.addQueryItem(QString("Chaine%1").arg(line + 1),
                                QUrl::toPercentEncoding(message.lines[line]));
        QUrl address = QUrl::fromLocalFile(page);
        address.setQuery(values);
        adresse = address.toString(QUrl::FullyEncoded);
    }
};

// A line that wraps runs into the next one, unless a blank line parts them. The dashes of a list
// part its lines.
QString withParagraphs(const QString& text)
{
    constexpr int widestLine = 90;
    QString parted;
    bool isParted = false;
    for (const QString& line : text.split('\n')) {
        const bool isItem = line.startsWith("– ");
        const bool isLong = line.size() > widestLine;
        if ((isLong || isParted) && !isItem && !line.isEmpty() && !parted.isEmpty() &&
            !parted.endsWith("\n\n"))
            parted += '\n';
        parted += line + '\n';
        isParted = isLong || isItem;
    }
    return parted.chopped(1);
}

class ContexteBoite : public ContexteEcran {
public:
    ContexteBoite(const BoxMessage& message, PageDAlerte page)
        : lines_(message.lines), text_(withParagraphs(message.text())), page_(std::move(page))
    {
        bind("imageAlerte", page_.image);
        bind("pageAlerte", page_.adresse);
        for (int line = 0; line < std::ssize(lines_); ++line)
            bind(groupeBoite, line + 1, lines_[line]);
        bind(groupeBoite, 4, text_);
    }

    // Whatever handler the box's file names, the caller's must not get its buttons.
    void init() override
    {
        onRequest(ecran().Entete().ExitEcran, [](ScreenCall&) { return ScreenAnswer::Close; });
    }

private:
    std::array<QString, 3> lines_;
    QString text_;
    PageDAlerte page_;
};

QWidget* frontWindow()
{
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : TMDIWindow::instance();
}

} // namespace

int MAIN_AfficheBoiteMessage(const BoxMessage& message, FieldBinder binder)
{
    // A box that has no file still shows its lines, but its question counts as declined.
    const bool known = screenFiles().contains(message.box);
    const PageDAlerte page(message);
    const int shown = page.adresse.isEmpty() ? familleLignes : famillePage;
    const int answer = OuvreEcran(
        known ? message.box : Boite::Information, std::make_shared<ContexteBoite>(message, page),
        {.modes = {0, shown}, .binder = std::move(binder), .alwaysModal = true});
    if (known && answer != resultatNonModal)
        return answer;
    return message.box == Boite::Enregistrer ? Reponse::Annuler : Reponse::Non;
}

void MAIN_AfficheSablier(bool visible)
{
    static bool shown = false;
    if (std::exchange(shown, visible) != visible)
        interaction().setBusy(visible);
}

WindowInteraction::~WindowInteraction()
{
    delete progress_;
}

int WindowInteraction::showMessage(const BoxMessage& message)
{
    const TMyMDIChild* asking = TMyMDIChild::current();
    const bool refused = asking && asking->valueRefused();
    const int answer = MAIN_AfficheBoiteMessage(message);
    if (message.box != Boite::Enregistrer || answer != Reponse::Enregistrer)
        return answer;
    setLostServerTold(false); // whoever asks to save is told why it fails
    if (!refused)
        return answer;
    // It would be missing from what is saved.
    MAIN_AfficheBoite(Boite::Information, programText(u"FSSREJ"));
    return Reponse::Annuler;
}

// Not a screen: this also reports the screens that cannot be read.
void WindowInteraction::showError(const QString& caption, const QString& text)
{
    QWidget* owner = frontWindow();
    QMessageBox box(QMessageBox::Critical, caption, text, QMessageBox::Ok, owner);
    box.setTextFormat(Qt::PlainText);
    box.exec();
    if (owner)
        owner->activateWindow();
}

void WindowInteraction::beep()
{
    QApplication::beep();
}

std::optional<QString> WindowInteraction::chooseFile(const FileRequest& request)
{
    QFileDialog dialog(frontWindow(), request.title, request.start, request.filter);
    if (request.kind == FileRequest::Folder) {
        dialog.setFileMode(QFileDialog::Directory);
        dialog.setOption(QFileDialog::ShowDirsOnly);
    } else if (request.kind == FileRequest::Save) {
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        // The dialog completes a bare name itself, so it asks before the right file is replaced.
        if (const QFileInfo proposed(request.start); !proposed.isDir())
            dialog.setDefaultSuffix(proposed.suffix());
    } else {
        dialog.setFileMode(QFileDialog::ExistingFile);
    }
    dialog.setSupportedSchemes({"file"});
    // Where the desktop has no dialog of its own, Qt's gives its details in English, and clipped.
    dialog.setViewMode(QFileDialog::List);
    if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return std::nullopt;
    const QString chosen = dialog.selectedFiles().constFirst();
    // For the dialog, whatever follows a dot is an extension.
    return dialog.defaultSuffix().isEmpty() || QFileInfo::exists(chosen)
               ? chosen
               : completedName(chosen, '.' + dialog.defaultSuffix());
}

std::optional<QString> WindowInteraction::askPassword(const QString& prompt)
{
    bool accepted = false;
    const QString password = QInputDialog::getText(frontWindow(), "Mot de passe", prompt,
                                                   QLineEdit::Password, {}, &accepted);
    return accepted ? std::optional(password) : std::nullopt;
}

void WindowInteraction::setBusy(bool busy)
{
    if (busy)
        QApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QApplication::restoreOverrideCursor();
}

bool WindowInteraction::showProgress(const QString& label, int done, int total)
{
    if (TMyMDIChild* ecran = TMyMDIChild::active(); ecran && ecran->batchRunning()) {
        keepWindowsAlive();
        return !ecran->takeStopRequest();
    }
    if (!progress_) {
        progress_ = new QProgressDialog(label, "Arrêter", 0, total, frontWindow());
        progress_->setWindowTitle("Traitement en cours");
        progress_->setWindowModality(Qt::ApplicationModal);
        progress_->setMinimumDuration(400);
        progress_->setAutoReset(false);
        progress_->setValue(0);
        if (total == 0) // it waits for somebody else, and nothing may be started meanwhile
            progress_->show();
    }
    progress_->setLabelText(label);
    progress_->setMaximum(total);
    progress_->setValue(done);
    if (!progress_->wasCanceled())
        return true;
    endProgress(); // the job may ask whether to stop, and go on
    return false;
}

void WindowInteraction::endProgress()
{
    delete progress_;
}

} // namespace ravo
