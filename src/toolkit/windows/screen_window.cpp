#include "toolkit/windows/screen_window.h"

#include "core/database/steady_reads.h"
#include "core/forms/screen_reader.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/trace.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/layout/fresh_sizes.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/personalisation.h"
#include "toolkit/windows/web_form.h"

#include <QBoxLayout>
#include <QScopedValueRollback>

namespace ravo {

namespace {

std::vector<TMyMDIChild*> screens;
std::function<void(TMyMDIChild&)> screenDecorator;
std::function<void(TMyMDIChild&)> screenObserver;

} // namespace

void setScreenDecorator(std::function<void(TMyMDIChild&)> decorator)
{
    screenDecorator = std::move(decorator);
}

void setScreenObserver(std::function<void(TMyMDIChild&)> observer)
{
    screenObserver = std::move(observer);
}

void notifyScreenObserver(TMyMDIChild& ecran)
{
    if (ecran.closed())
        return;
    exporteFormulaireWeb(ecran);
    if (screenObserver)
        screenObserver(ecran);
}

TMyMDIChild::TMyMDIChild(ScreenDescription description, std::shared_ptr<ContexteEcran> contexte,
                         ScreenOptions options, TMyMDIChild* parentScreen, bool modal)
    : description_(std::move(description)), contexte_(std::move(contexte)),
      options_(std::move(options)), modes_(options_.modes), parentScreen_(parentScreen),
      commands_(std::make_unique<CommandStates>(*this)), modal_(modal)
{
    if (modal_)
        beneath_ = parentScreen ? &parentScreen->handlers_ : &HandlerTable::current();
    inheritHandlers();

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    centre_ = new QHBoxLayout;
    column->addLayout(centre_, 1);
    screens.push_back(this);
}

TMyMDIChild::~TMyMDIChild()
{
    // The window went first: the frame is being destroyed with screens still in it.
    host_ = nullptr;
    closed_ = true;
    finish();
    delete body_;
    delete side_;
}

void TMyMDIChild::inheritHandlers()
{
    std::vector<const HandlerTable*> inherited = {&contexte_->ownHandlers()};
    if (base_)
        inherited.push_back(&base_->ownHandlers());
    if (beneath_)
        inherited.push_back(beneath_);
    handlers_.inherit(std::move(inherited));
}

TMyMDIChild* TMyMDIChild::containing(QWidget* widget)
{
    for (; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        if (auto* ecran = dynamic_cast<TMyMDIChild*>(widget))
            return ecran;
    }
    return nullptr;
}

std::vector<TMyMDIChild*> TMyMDIChild::openScreens()
{
    return screens;
}

TMyMDIChild* TMyMDIChild::current()
{
    return dynamic_cast<TMyMDIChild*>(EcranCourant());
}

TMyMDIChild* TMyMDIChild::active()
{
    return dynamic_cast<TMyMDIChild*>(EcranActif());
}

void TMyMDIChild::updateActiveScreen()
{
    TMyMDIChild* front = nullptr;
    for (TMyMDIChild* ecran : screens) {
        if (ecran->modal_ || (ecran->initialised_ && !(front && front->modal_)))
            front = ecran;
    }
    FixeEcranActif(front);
}

std::vector<TMDIChildDeBase*> TMyMDIChild::EcransFils() const
{
    std::vector<TMDIChildDeBase*> children;
    for (TMyMDIChild* ecran : screens) {
        if (ecran->parentScreen_ == this && !ecran->closed_)
            children.push_back(ecran);
    }
    return children;
}

void TMyMDIChild::bringForward()
{
    if (host_ && !closed_)
        host_->bringForward();
}

void TMyMDIChild::setTitle(const QString& title)
{
    setWindowTitle(title);
    if (parentWidget())
        parentWidget()->setWindowTitle(title);
}

void TMyMDIChild::setBand(Band where, QWidget* widget)
{
    if (QWidget* old = band(where); old && old != widget) {
        old->hide();
        old->deleteLater();
    }
    bands_[where] = widget;
    if (!widget)
        return;

    auto* column = static_cast<QBoxLayout*>(layout());
    if (where == Band::Menu)
        column->setMenuBar(widget);
    else if (where == Band::Top)
        column->insertWidget(0, widget);
    else if (where == Band::Left)
        centre_->insertWidget(0, widget);
    else
        column->addWidget(widget);
}

QWidget* TMyMDIChild::band(Band where) const
{
    const auto found = bands_.find(where);
    return found == bands_.end() ? nullptr : found->second.data();
}

void TMyMDIChild::run(const std::function<void()>& code)
{
    if (closed_)
        return;
    ++depth_;
    try {
        const RunningScreen running(this);
        const SteadyReads steady;
        code();
        if (depth_ == 1 && !closed_)
            settle();
    } catch (const std::exception& failure) {
        QNEXCEPTION_TraiteException(failure);
    }
    if (--depth_ > 0)
        return;
    endedModules_.clear();
    if (closed_)
        finish();
}

std::vector<DescripteurChamp> TMyMDIChild::attachedFields() const
{
    return options_.sharedContext ? std::vector<DescripteurChamp>() : contexte_->attachedFields();
}

void TMyMDIChild::buildBody()
{
    // The old controls may be in the middle of the click that changes the screen.
    if (body_) {
        body_->hide();
        centre_->removeWidget(body_);
        body_->deleteLater();
    }
    focused_ = nullptr;
    body_ = new ScreenBody(*this);
    centre_->addWidget(body_, 1);
    body_->build();
    applyPersonalisation(*this);

    setTitle(description_.root.text);
    if (ParametrePresent(u"/DEBUGW"))
        setTitle(QString::number(NumeroEcran()) + title());
    const QIcon picture = icon(description_.root.attribute("Icone"));
    if (!picture.isNull() && parentWidget())
        parentWidget()->setWindowIcon(picture);
    if (screenDecorator)
        screenDecorator(*this);
    prepare(body_->takeNewFields());
}

void TMyMDIChild::prepare(const std::vector<TEditChamps*>& newFields)
{
    for (TEditChamps* field : newFields) {
        field->Lie();
        field->FixeFormat();
    }
}

void TMyMDIChild::measure()
{
    body_->show();
    for (const auto& [where, widget] : bands_) {
        if (widget && !widget->testAttribute(Qt::WA_WState_ExplicitShowHide))
            widget->show();
    }
    forgetSizesIn(*this);
    fitted_ = sizeHint();
}

void TMyMDIChild::runInit()
{
    handlers_.clear();
    initialised_ = true;
    updateActiveScreen();
    {
        const QScopedValueRollback initialising(initialising_, true);
        if (base_)
            base_->init();
        if (!options_.sharedContext)
            contexte_->init();
        if (options_.init)
            options_.init();
    }
    for (TEditChamps* field : fields()) {
        field->Lie();
        field->FixeFormat(); // the screen may just have defined its masks
        field->Actualise();
    }
}

void TMyMDIChild::InitFenetre(ScreenHost& host)
{
    host_ = &host;
    if (!options_.sharedContext || !contexte_->isOpen())
        contexte_->attachTo(this);
    updateActiveScreen();

    bool ready = false;
    run([&] {
        buildBody();
        runInit();
        Reaffiche();
        if (closed_)
            return;
        measure();
        host_->present();
        ready = true;
        notifyScreenObserver(*this);
        ActivePremierChamp();
    });
    if (!ready)
        FermeEcran(resultatNonModal);
}

void TMyMDIChild::ChangeEcran(int numero)
{
    if (numero == 0)
        return;
    if (ModeDeveloppeur())
        interaction().showError("Change NumEcran", QString::number(numero));
    run([&] {
        description_ = readScreen(numero);
        buildBody();
        showNewBody();
    });
}

void TMyMDIChild::showNewBody()
{
    for (TEditChamps* field : body_->liveFields())
        field->Actualise();
    Reaffiche();
    measure();
    if (!isVisible())
        return; // the window is still opening
    host_->refit();
    notifyScreenObserver(*this);
    ActivePremierChamp();
}

void TMyMDIChild::activate()
{
    if (initialised_)
        return;
    run([&] {
        // What was being typed when the user went to another window is still his.
        TEditChamps* typing = focused_ && focused_->edited() ? focused_.data() : nullptr;
        runInit();
        redisplay(modes_, typing);
        if (focused_)
            focused_->PrendFocus();
    });
}

void TMyMDIChild::deactivate()
{
    if (!std::exchange(initialised_, false))
        return;
    try {
        const RunningScreen running(this);
        if (options_.done)
            options_.done();
        if (!options_.sharedContext)
            contexte_->done();
        if (base_)
            base_->done();
    } catch (const std::exception& failure) {
        QNEXCEPTION_TraiteException(failure);
    }
    updateActiveScreen();
}

void TMyMDIChild::suspend(bool suspended)
{
    if (!initialised_ || initialising_)
        return;
    const RunningScreen running(this);
    if (options_.suspend)
        options_.suspend(suspended);
    if (!options_.sharedContext)
        contexte_->suspend(suspended);
    if (base_)
        base_->suspend(suspended);
}

bool TMyMDIChild::PeutFermer()
{
    while (!EcransFils().empty()) {
        const QPointer child = static_cast<TMyMDIChild*>(EcransFils().back());
        child->bringForward();
        child->requestClose();
        if (child && !child->closed_)
            return false;
    }
    return true;
}

void TMyMDIChild::FermeEcran(int result)
{
    if (closed_)
        return;
    for (TMDIChildDeBase* child : EcransFils())
        static_cast<TMyMDIChild*>(child)->FermeEcran(resultatNonModal);
    closed_ = true;
    result_ = result;
    if (depth_ == 0)
        finish();
}

// The context ends only here, when none of its handlers is on the stack any more.
void TMyMDIChild::finish()
{
    if (std::exchange(released_, true))
        return;
    deactivate();
    if (host_)
        host_->withdraw();
    std::erase(screens, this);
    updateActiveScreen();

    try {
        const RunningScreen running(
            parentScreen_ && !parentScreen_->released_ ? parentScreen_.data() : nullptr);
        endModule();
        endedModules_.clear();
        if (!options_.sharedContext)
            contexte_->release();
    } catch (const std::exception& failure) {
        QNEXCEPTION_TraiteException(failure);
    }
    if (contexte_->isOpen() && &contexte_->ecran() == this)
        contexte_->attachTo(nullptr);
    handlers_.clear();
    handlers_.inherit({});
    options_ = {};
    held_.clear();
    contexte_ = std::make_shared<ContexteEcran>();
    if (host_)
        host_->dismiss();
}

} // namespace ravo
