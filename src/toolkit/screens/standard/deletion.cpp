#include "toolkit/screens/standard/deletion.h"

#include "core/database/read_guard.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/marks/shared_selection.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/standard/gathered_notices.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

constexpr int champVerrouSuppression = 301;
constexpr int groupeSuppression = 200;

QString firstTextsOf(const RecordFile& file)
{
    QStringList texts;
    for (const FieldDescription& field : file.table().fields) {
        if (!isShortString(field.type) || texts.size() == 2)
            continue;
        const ValueRef value(ValueRef::Type::ShortString, file.buffer().data() + field.offset,
                             field.size);
        if (!value.text().trimmed().isEmpty())
            texts << value.text().trimmed();
    }
    return texts.join(" - ");
}

// Whether the record may not be deleted; the user is then told why.
bool refuses(const RecordFile& file, RecordNumber position, const Suppression& suppression)
{
    const bool refused = suppression.test && !suppression.test();
    const QString usage = refused || !suppression.usage ? QString() : suppression.usage();
    if (!refused && usage.isEmpty())
        return false;
    readAt(file, position);
    MAIN_AfficheMessage(Boite::Information, MessageStandard::FicheUtilisee,
                        usage.isEmpty() ? suppression.designation
                                        : suppression.designation + " (" + usage + ')');
    return true;
}

// What a deletion would conclude from a failed read is not worth showing, nor asking.
class SilentAfterFailure : public RelayedInteraction {
public:
    int showMessage(const BoxMessage& message) override
    {
        return reads_.failed() ? Reponse::Non : user_.showMessage(message);
    }

private:
    const ReadGuard reads_;
};

class ContexteFicheSimple : public ContexteStandard {
public:
    ContexteFicheSimple(const ContexteEcran& owner, const RecordFile& file, Suppression suppression)
        : owner_(owner), file_(file), suppression_(std::move(suppression)),
          position_(file.recordNumber()), rows_(GBITMAP_ValeurCourante(owner))
    {
        lock();
        seen_.assign(file_.buffer().begin(), file_.buffer().end());
        question_ = programText(u"FSSPLU").arg(rows_);
        bind(groupeSuppression, 1, suppression_.designation);
        bind(groupeSuppression, 2, question_);

        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            GBITMAP_FixeMarqueur(owner_, several());
            FSS_S_Supprime();
            return ScreenAnswer::Close;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] {
            GBITMAP_VideSelection(owner_);
            return ScreenAnswer::Close;
        });
        // In a run, one record that is held must not keep the others from being deleted.
        if (!several())
            attachField(FieldKind::NetworkWait, champVerrouSuppression);
        onField(champVerrouSuppression, [this](FieldCall& call) { return waitForLock(call); });
    }

    bool several() const { return rows_ > 1; }
    bool deleted() const { return deleted_; }

    void FSS_S_Supprime()
    {
        if (lockState_ != LockState::Free) {
            const bool held = lockState_ == LockState::HeldElsewhere;
            MAIN_AfficheBoite(Boite::Fiche, programText(held ? u"FSSOCC" : u"FSSDIS"),
                              suppression_.designation);
            return;
        }
        const Reservation reservation =
            suppression_.reserve ? suppression_.reserve() : Reservation();
        if (suppression_.reserve && !reservation)
            return GBITMAP_VideSelection(owner_);

        if (readAt(file_, position_) && refuses(file_, position_, suppression_))
            return;
        deleted_ = !ReadGuard::hasTold() &&
                   writeAtomically(
                       file_, [this] { return deleteWithDependents(); }, {}, "FSSSUP");
        if (deleted_ && suppression_.end)
            suppression_.end();
    }

    void release() override
    {
        lock_.reset();
        ContexteStandard::release();
    }

private:
    void lock()
    {
        if (!readAt(file_, position_))
            lockState_ = LockState::Gone;
        else if (modeReseau())
            lockState_ = lockStateOf(lock_.emplace(file_).status());
    }

    Status deleteWithDependents()
    {
        const bool prepared =
            readAt(file_, position_) && (!suppression_.after || suppression_.after());
        if (!prepared)
            return Status::Refused;
        if (readAt(file_, position_))
            return SDETRUIRE(file_);
        return file_.status() == Status::Failed ? Status::Failed : Status::Done;
    }

    Answer waitForLock(FieldCall& call)
    {
        if (call.entering())
            SUNT_ActiveBouton(lockState_ == LockState::Free, Commande::Valider);
        if (!call.validating())
            return yesIf(call.entering() && lockState_ != LockState::Free);

        // What the user is about to confirm is no longer what he chose.
        lock();
        if (lockState_ == LockState::Gone || !std::ranges::equal(file_.buffer(), seen_)) {
            const bool gone = lockState_ == LockState::Gone;
            MAIN_AfficheBoite(Boite::Fiche, programText(gone ? u"FSSDIS" : u"FSSCHA"),
                              suppression_.designation);
            return Answer::CloseScreen;
        }
        return lockState_ == LockState::Free ? Answer::YesRedisplay : Answer::No;
    }

    const ContexteEcran& owner_;
    RecordFile file_;
    Suppression suppression_;
    RecordNumber position_;
    int rows_;
    QString question_;
    std::vector<std::uint8_t> seen_;
    std::optional<RecordLock> lock_;
    bool deleted_ = false;
};

} // namespace

void guardDeletion(const std::function<void()>& deletion)
{
    const SilentAfterFailure guard;
    deletion();
}

void FSS_S_OuvreFiche(const ContexteEcran& owner, const RecordFile& file, Suppression suppression)
{
    const SilentAfterFailure guard;
    const RecordNumber position = file.recordNumber();
    const int ecran = suppression.ecran;
    if (suppression.designation.isEmpty())
        suppression.designation = firstTextsOf(file);
    if (suppression.testFirst && refuses(file, position, suppression))
        return;
    const auto contexte =
        std::make_shared<ContexteFicheSimple>(owner, file, std::move(suppression));
    if (ReadGuard::hasTold()) {
        contexte->release();
    } else if (contexte->several() && GBITMAP_Marqueur(owner)) {
        contexte->FSS_S_Supprime();
        contexte->release();
    } else {
        OuvreEcran(contexte->several() ? ecranSuppressionMultiple : ecran, contexte,
                   {.alwaysModal = true});
    }

    SVIDERTAMPONS(file);
    if (contexte->deleted())
        FixeStatutFichier(Status::None);
    else
        readAt(file, position);
}

void deleteSelectedRows(const ContexteEcran& owner, const std::function<bool()>& once)
{
    GatheredNotices refusals;
    std::optional<Progress> progress;
    while (GBITMAP_TraiteSuivant(owner) && once() && !refusals.sawError()) {
        if (!progress && GBITMAP_Marqueur(owner))
            progress.emplace(programText(u"FSSENC"),
                             SELECT_Compte(GBITMAP_SelectionCourante(owner)));
        if (progress && !progress->step())
            break;
    }
    progress.reset();
    refusals.show();
}

} // namespace ravo
