#include "toolkit/windows/open_screen.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/forms/screen_reader.h"
#include "core/runtime/interaction.h"
#include "core/runtime/trace.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QEventLoop>
#include <QScopedValueRollback>
#include <QScreen>
#include <QVBoxLayout>

namespace ravo {

namespace {

bool EcranSuivantEnMDI = false;
int openings = 0;

class ScreenDialog : public QDialog, public ScreenHost {
public:
    ScreenDialog(QWidget* owner, TMyMDIChild* ecran) : QDialog(owner), ecran_(ecran)
    {
        setWindowModality(Qt::ApplicationModal);
        auto* column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->addWidget(ecran);
        connect(this, &QWidget::windowTitleChanged, this, [this] {
            if (isVisible())
                refit();
        });
    }

    void runScreen()
    {
        ecran_->InitFenetre(*this);
        if (ecran_->closed())
            return;
        // The caller may be showing the hourglass, but it is the user's turn.
        const bool busy = QApplication::overrideCursor();
        if (busy)
            QApplication::setOverrideCursor(Qt::ArrowCursor);
        {
            const RunningScreen running(ecran_);
            loop_.exec();
        }
        if (busy)
            QApplication::restoreOverrideCursor();
        ecran_->FermeEcran(resultatNonModal); // the program is quitting
    }

    void present() override
    {
        resize(wantedSize());
        show();
        activateWindow();
    }

    void bringForward() override { activateWindow(); }
    void refit() override
    {
        resize(size().expandedTo(wantedSize()));
        // It grows downwards, and its buttons are at the bottom.
        const int below = frameGeometry().bottom() - screen()->availableGeometry().bottom();
        if (below > 0)
            move(x(), std::max(screen()->availableGeometry().top(), y() - below));
    }
    void withdraw() override { hide(); }
    void dismiss() override { loop_.quit(); }
    void reject() override { ecran_->requestClose(); }

protected:
    void closeEvent(QCloseEvent* event) override
    {
        event->ignore();
        ecran_->requestClose();
    }

private:
    QSize wantedSize() const
    {
        constexpr QSize smallestDesktop(1340, 700);
        return ecran_->sizeHint()
            .expandedTo({titleWidth(*this), 0})
            .boundedTo((screen()->availableSize() * 0.95).expandedTo(smallestDesktop));
    }

    TMyMDIChild* ecran_;
    QEventLoop loop_;
};

bool modalScreenOpen()
{
    return std::ranges::any_of(TMyMDIChild::openScreens(), &TMyMDIChild::modal);
}

int runModal(ScreenDescription description, std::shared_ptr<ContexteEcran> contexte,
             ScreenOptions options)
{
    ++openings;
    const QPointer caller = TMyMDIChild::current();
    const bool suspends = caller && options.suspendCaller;
    if (suspends)
        caller->suspend(true);

    QPointer<QWidget> owner = QApplication::activeModalWidget();
    if (!owner)
        owner = TMDIWindow::instance();
    int result = resultatNonModal;
    {
        // The handler that waits for the answer is still on its own row.
        const QScopedValueRollback row(LigneCouranteMemoire);
        auto* ecran = new TMyMDIChild(std::move(description), std::move(contexte),
                                      std::move(options), caller, true);
        ecran->FixeEnConsultation(caller && !suspends && caller->EnConsultation());
        ScreenDialog dialog(owner, ecran);
        dialog.runScreen();
        result = ecran->result();
    }
    if (owner)
        owner->activateWindow();
    if (suspends && caller)
        caller->suspend(false);
    return result;
}

} // namespace

int OuvreEcran(int numero, std::shared_ptr<ContexteEcran> contexte, ScreenOptions options)
{
    const bool canUseWorkspace =
        !options.alwaysModal && TMDIWindow::instance() && !modalScreenOpen();
    const bool workspace =
        canUseWorkspace && (std::exchange(EcranSuivantEnMDI, false) || options.workspace);
    if (!contexte)
        return resultatNonModal;

    if (ModeDeveloppeur())
        interaction().showError("NumEcran", QString::number(numero));
    ScreenDescription description;
    try {
        description = readScreen(numero);
    } catch (const ScreenFileError& error) {
        if (!options.sharedContext)
            contexte->release();
        interaction().showError("Écran indisponible", error.reason());
        return resultatNonModal;
    }

    if (!workspace)
        return runModal(std::move(description), std::move(contexte), std::move(options));
    TMDIWindow::instance()->open(new TMyMDIChild(std::move(description), std::move(contexte),
                                                 std::move(options), TMyMDIChild::current(),
                                                 false));
    return resultatNonModal;
}

bool MAIN_ExecuteEcranMDI(const std::function<void()>& entry)
{
    EcranSuivantEnMDI = true;
    const auto end = qScopeGuard([] { EcranSuivantEnMDI = false; });
    entry();
    return true;
}

bool MAIN_EcranEstModal()
{
    return EcranCourant() && EcranCourant()->modal();
}

int modalOpenings()
{
    return openings;
}

} // namespace ravo
