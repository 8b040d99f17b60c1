// Binding and redisplay of a screen, and the fields that work without being seen.
#include "core/database/steady_reads.h"
#include "core/session/company_processings.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/fresh_sizes.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QTimer>

namespace ravo {

namespace {

constexpr int repaintInterval = 40; // milliseconds
constexpr int recordRetryInterval = 2000;
QString recordInUse()
{
    return QStringLiteral("Cette fiche est en cours d'utilisation sur un autre poste%1 : "
                          "elle ne peut pas être modifiée.")
        .arg(parQuelAutrePoste());
}

} // namespace

void keepWindowsAlive()
{
    static QElapsedTimer sinceLast;
    if (sinceLast.isValid() && sinceLast.elapsed() < repaintInterval)
        return;
    sinceLast.start();
    QApplication::processEvents();
}

std::vector<TEditChamps*> TMyMDIChild::fields() const
{
    std::vector<TEditChamps*> all;
    for (const ScreenBody* part : {side_, body_}) {
        if (part)
            std::ranges::copy(part->liveFields(), std::back_inserter(all));
    }
    return all;
}

TEditChamps* TMyMDIChild::ChampListe(int noListe) const
{
    for (TEditChamps* field : fields()) {
        const DescripteurChamp& champ = field->descripteur();
        if (champ.TypeChamp == FieldKind::List && champ.NoListe == noListe)
            return field;
    }
    return nullptr;
}

TEditChamps* TMyMDIChild::PremierChampFamille(int famille) const
{
    for (TEditChamps* field : fields()) {
        const DescripteurChamp& champ = field->descripteur();
        if (champ.Famille == famille && champ.has(FieldFlag::Input) &&
            !isInvisible(champ.TypeChamp))
            return field;
    }
    return nullptr;
}

TCustomOngletFP* TMyMDIChild::onglets(int numero) const
{
    return body_->tabs(numero);
}

bool TMyMDIChild::bind(DescripteurChamp& champ)
{
    const RunningScreen running(this);
    contexte_->giveNumbers(champ);
    ValueRef value = options_.binder ? options_.binder(champ) : ValueRef();
    if (!value && (champ.asksForValue() || champ.CodeChamp != 0))
        value = contexte_->resolve(champ);
    if (!value && base_ && champ.asksForValue()) {
        base_->giveNumbers(champ);
        value = base_->resolve(champ);
    }
    if (value)
        champ.donnee = value;
    return bool(value);
}

void TMyMDIChild::Reaffiche()
{
    run([&] { redisplay(modes_); });
}

void TMyMDIChild::AppliqueModes(const JeuModes& modes)
{
    const JeuModes earlier = modes_;
    modes_ |= modes;
    ReappliqueModes(modes);
    if (modes_ != earlier && !focused_)
        ActivePremierChamp();
}

void TMyMDIChild::ReappliqueModes(const JeuModes& modes)
{
    run([&] { redisplay(modes); });
}

void TMyMDIChild::redisplay(const JeuModes& modes, TEditChamps* spared)
{
    const SteadyReads steady;
    const ScreenBody* displayed = body_;
    const auto interrupted = [&] { return closed_ || body_ != displayed; };
    const auto concerned = [&](const TEditChamps* field) {
        return modes.contains(field->descripteur().Famille);
    };

    for (TEditChamps* field : fields())
        field->Lie();
    // The invisible fields come first: they lock and load what the others show.
    for (TEditChamps* field : fields()) {
        const DescripteurChamp& champ = field->descripteur();
        if (!concerned(field) || !isInvisible(champ.TypeChamp))
            continue;
        field->AppelleProcedure(FieldEvent::Display);
        if (champ.TypeChamp == FieldKind::None && champ.has(FieldFlag::Input))
            field->ValideSaisie();
        if (interrupted())
            return;
    }

    const std::vector<TEditChamps*> newFields = body_->followValues();
    prepare(newFields);
    for (TEditChamps* field : newFields)
        field->Actualise();

    bool appeared = false;
    for (TEditChamps* field : fields()) {
        const bool hidden = field->isHidden();
        if (concerned(field) && field != spared)
            display(*field);
        else if (!concerned(field) && !modes_.contains(field->descripteur().Famille))
            field->setShown(false);
        if (interrupted())
            return;
        appeared |= hidden && !field->isHidden();
    }
    refreshButtons();
    appeared |= body_->refresh();
    if (side_)
        side_->refresh();
    if (appeared)
        makeRoom();
    if (focused_ && !focusable(*focused_))
        focusLost_ = true;
}

// For the fields that a choice has made appear. What the window had room for once is not asked for
// again: the user may have made it smaller since.
void TMyMDIChild::makeRoom()
{
    if (!isVisible() || initialising_)
        return;
    forgetSizesIn(*this);
    const QSize needed = fitted_.expandedTo(sizeHint());
    if (std::exchange(fitted_, needed) != needed)
        host_->refit();
}

void TMyMDIChild::display(TEditChamps& field)
{
    const DescripteurChamp& champ = field.descripteur();
    if (isInvisible(champ.TypeChamp))
        return;
    Answer state = field.AppelleProcedure(FieldEvent::Display);
    if (state == Answer::CloseScreen)
        postCommand({Command::Screen, 0});

    if (champ.TypeChamp != FieldKind::Button)
        field.setEnabled(champ.has(FieldFlag::Enabled));
    else if (state != Answer::Hidden && state != Answer::Erased)
        state = Answer::Yes;
    field.setShown(!hides(state));
    field.FixeEtat(state);
}

void TMyMDIChild::pageShown()
{
    if (initialising_)
        return;
    run([&] {
        setFocusedField(nullptr);
        const std::vector<TEditChamps*> newFields = body_->takeNewFields();
        prepare(newFields);
        for (TEditChamps* field : newFields)
            field->Actualise();
        Reaffiche();
        notifyScreenObserver(*this);

        // The user came for this page: its fields come before those that stand above the tabs.
        for (TEditChamps* field : newFields) {
            if (field->descripteur().TypeChamp != FieldKind::Button && mayEnter(*field))
                return setFocusedField(field);
        }
        ActivePremierChamp();
    });
}

void TMyMDIChild::runInvisibleField(TEditChamps& field)
{
    const DescripteurChamp& champ = field.descripteur();
    if (!modes_.contains(champ.Famille) || !champ.has(FieldFlag::Input))
        return;
    if (champ.TypeChamp == FieldKind::Batch)
        runBatch(field);
    else if (champ.TypeChamp == FieldKind::NetworkWait)
        waitForRecord(field);
    else if (champ.TypeChamp == FieldKind::None)
        field.ValideSaisie();
}

// Enter does one step of the work and Validate moves on, until one of them has had enough.
void TMyMDIChild::runBatch(TEditChamps& field)
{
    if (batchRunning_ || !handlers_.hasField(field.descripteur().NoFonction))
        return;
    Answer answer = Answer::Yes;
    {
        const QScopedValueRollback running(batchRunning_, true);
        stopRequested_ = false;
        QApplication::processEvents();
        while (!closed_ && answer <= Answer::YesRedisplay) {
            answer = field.ValideSaisie();
            if (answer == Answer::CloseScreen || SAISVARS_ReponsesRefus(answer))
                break;
            answer = field.AppelleProcedure(FieldEvent::Validate);
            if (asksRedisplay(answer))
                Reaffiche();
            keepWindowsAlive();
        }
    }
    if (answer == Answer::CloseScreen)
        postCommand({Command::Screen, Entete().MsgClose});
}

// Enter says whether there is something to wait for; Validate tries again every few seconds.
void TMyMDIChild::waitForRecord(TEditChamps& field)
{
    const bool waiting = accepts(field.ValideSaisie());
    const QString own = field.item().attributes.value("Text");
    body_->showNotice(!waiting ? QString() : own.isEmpty() ? recordInUse() : own);
    delete field.findChild<QTimer*>();
    if (!waiting)
        return;
    host_->refit(); // a box has no room to spare for it

    auto* timer = new QTimer(&field);
    const int delay = field.descripteur().Delai;
    timer->start(delay > 0 ? delay * 10 : recordRetryInterval);
    connect(timer, &QTimer::timeout, this, [this, &field, timer] {
        if (active() != this || depth_ > 0)
            return;
        run([&] {
            const Answer answer = field.AppelleProcedure(FieldEvent::Validate);
            if (answer == Answer::CloseScreen) {
                timer->stop();
                return postCommand({Command::Screen, Entete().MsgClose});
            }
            if (accepts(field.ValideSaisie()))
                return;
            timer->stop();
            body_->showNotice({});
            Reaffiche();
            enterNext(nullptr, true);
        });
    });
}

} // namespace ravo
