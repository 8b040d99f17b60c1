#include "core/session/processings.h"
#include "core/session/company_processings.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"
#include "core/session/function_list.h"
#include "core/session/presence.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/users.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>

namespace ravo {
namespace {

constexpr int ownerIndex = 1;
constexpr int initialCapacity = 500;
constexpr int maxRegistered = 50;

struct Registry {
    File<F_INSTANCE> shared;
    File<F_INSTANCE> company;
    QString companyCode;
    QString companyFolder;
    int registered = 0;
    bool toldFreed = false; // that a colleague has freed this user
    std::function<void(int, Attente&)> waitingScreen;
};

Registry& registry()
{
    static Registry instance;
    return instance;
}

class HoldFile {
public:
    explicit HoldFile(const RecordFile& file) : file_(file) { hold(true); }
    ~HoldFile() { hold(false); }
    HoldFile(const HoldFile&) = delete;

private:
    void hold(bool held) const
    {
        if (file_)
            SBLOQUER(file_, held);
    }

    RecordFile file_;
};

F_INSTANCE entryFor(const DemandeTraitement& demande)
{
    QString owner = demande.proprietaire;
    if (owner.isEmpty())
        owner = registry().company ? "SOC" : registry().companyCode;
    F_INSTANCE entry;
    entry.IN_Proprietaire = demande.general ? "ZZZ" : fixedWidth(owner, 3);
    entry.IN_Utilisateur = demande.utilisateur.isEmpty() ? currentUserCode() : demande.utilisateur;
    entry.IN_Numero = std::uint16_t(demande.general ? NumeroTraitementGeneral : demande.numero);
    entry.IN_Option = Byte(demande.option);
    entry.IN_Valeur = demande.valeur;
    entry.IN_Valeur2 = demande.valeur2;
    std::memcpy(&entry.IN_Donnees, demande.donnees.constData(),
                std::min<std::size_t>(demande.donnees.size(), sizeof entry.IN_Donnees));
    return entry;
}

Verdict judge(const DemandeTraitement& demande, const F_INSTANCE& candidate, const F_INSTANCE& held)
{
    if (candidate.IN_Numero == NumeroSession)
        return demande.compatibilite(candidate, held);
    if (held.IN_Numero == NumeroTraitementGeneral &&
        held.IN_Utilisateur != candidate.IN_Utilisateur)
        return Verdict::Conflit;
    const bool looksEverywhere = demande.general || candidate.IN_Proprietaire == "ALL";
    return looksEverywhere || held.IN_Proprietaire == candidate.IN_Proprietaire
               ? demande.compatibilite(candidate, held)
               : Verdict::Compatible;
}

// The user in the way, if any; an empty code when the entries could not be read.
std::optional<QString> findConflict(const DemandeTraitement& demande, const F_INSTANCE& candidate)
{
    for (const File<F_INSTANCE>& file : {registry().shared, registry().company}) {
        if (!file || !demande.compatibilite)
            continue;
        for (const F_INSTANCE& held : records(file, ownerIndex)) {
            const Verdict verdict = judge(demande, candidate, held);
            if (verdict == Verdict::Conflit)
                return held.IN_Utilisateur.text();
            if (verdict == Verdict::Accepte)
                break;
        }
        if (file.status() == Status::Failed)
            return QString();
    }
    return std::nullopt;
}

// Whether his program is gone where his entry is in the way. He may run it elsewhere: a backup that
// was copied while he had the company open brings his entries with it.
bool holderHasStopped(const DemandeTraitement& demande, const QString& code)
{
    if (!demande.compatibilite)
        return false;
    const F_INSTANCE candidate = entryFor(demande);
    for (const auto& [file, folder] : {std::pair(registry().shared, QString()),
                                       {registry().company, registry().companyFolder}}) {
        if (!file)
            continue;
        for (const F_INSTANCE& held : records(file, ownerIndex)) {
            if (held.IN_Utilisateur == code && judge(demande, candidate, held) == Verdict::Conflit)
                return entriesAreAbandoned(file, folder, code);
        }
    }
    return false;
}

// Then the end of what he is doing is not enough: he must leave the company, or the program.
bool isInTheWayByHisSession(const DemandeTraitement& demande, const QString& code)
{
    if (demande.general)
        return true;
    const F_INSTANCE candidate = entryFor(demande);
    const File<F_INSTANCE>& file = registry().company ? registry().company : registry().shared;
    for (const F_INSTANCE& held : records(file, ownerIndex)) {
        if (held.IN_Numero == NumeroSession && held.IN_Utilisateur == code &&
            judge(demande, candidate, held) == Verdict::Conflit)
            return true;
    }
    return false;
}

void describeHolder(Attente& attente, const DemandeTraitement& demande, const QString& code)
{
    const std::optional<F_USER> user = findUser(code);
    attente.codeDetenteur = code;
    attente.nomDetenteur = user ? user->US_Nom.text() : "Utilisateur inconnu !!! ";
    attente.activite = activityOf(registry().company, code);
    if (attente.activite.isEmpty())
        attente.activite = activityOf(registry().shared, code);
    attente.detenteurArrete = holderHasStopped(demande, code);
    if (attente.detenteurArrete || demande.numero == NumeroSession ||
        !isInTheWayByHisSession(demande, code))
        return;
    const QString doing = attente.activite.isEmpty() ? QString() : " (" + attente.activite + ')';
    attente.activite = programText(demande.general ? u"ATTQUI" : u"ATTSOC").arg(doing);
}

} // namespace

EQNInstanceUser::EQNInstanceUser(const QString& reason, int kind)
    : EQNBase(reason, Kind::FonctionExterne), kind_(kind)
{
}

void EQNInstanceUser::AfficheMessage() const
{
    SignaleTraitementIndisponible(kind_);
}

void SignaleTraitementIndisponible(int kind)
{
    bip_erreur();
    MAIN_AfficheBoite(kind == 0 ? 24 : kind == 1 ? 25 : kind == 3 ? 28 : 29);
}

struct Reservation::Entry {
    File<F_INSTANCE> file; // closed when registration is off
    F_INSTANCE record;
};

Reservation::Reservation() = default;
Reservation::Reservation(Reservation&&) noexcept = default;

Reservation& Reservation::operator=(Reservation&& other) noexcept
{
    release();
    entry_ = std::move(other.entry_);
    holder_ = std::move(other.holder_);
    return *this;
}

Reservation Reservation::granted()
{
    Reservation reservation;
    reservation.entry_ = std::make_unique<Entry>();
    return reservation;
}

Reservation::~Reservation()
{
    release();
}

void Reservation::release()
{
    const std::unique_ptr<Entry> entry = std::move(entry_);
    if (!entry || entry->record.NoEnreg == 0)
        return;
    --registry().registered;
    if (!entry->file)
        return;
    // The entry may have been cleared from another workstation, and its place taken since.
    const auto remove = [&] {
        const HoldFile hold(entry->file);
        return found(readRecord(entry->file, entry->record.NoEnreg)) &&
               *entry->file == entry->record && written(SDETRUIRE(entry->file));
    };
    if (remove() || entry->file.status() == Status::Failed)
        return;
    DEBUGW_EcritTraceEntiers(u"PI 3");
    if (!std::exchange(registry().toldFreed, true))
        interaction().showError({}, programText(u"PRCLIB"));
}

Reservation PRCI_DebutTraitement(const DemandeTraitement& demande)
{
    Reservation reservation;
    Registry& state = registry();
    if (!state.shared)
        return Reservation::granted();
    if (state.registered >= maxRegistered) {
        MessageAvecTrace("PI 1");
        return reservation;
    }
    try {
        const F_INSTANCE candidate = entryFor(demande);
        const HoldFile hold(state.shared);
        const HoldFile holdCompany(state.company);
        if (const std::optional<QString> holder = findConflict(demande, candidate)) {
            reservation.holder_ = *holder;
            return reservation;
        }
        const auto& file =
            state.company && candidate.IN_Proprietaire == "SOC" ? state.company : state.shared;
        *file = candidate;
        if (VARINST_CreeAvecExtension(file)) {
            reservation.entry_.reset(new Reservation::Entry{file, *file});
            ++state.registered;
        }
    } catch (const EQNInstanceUser& refusal) {
        refusal.Traite();
    }
    return reservation;
}

Reservation MAIN_Reserve(const DemandeTraitement& demande, int ecran)
{
    Reservation reservation;
    Attente attente;
    attente.retry = [&] {
        if (!reservation)
            reservation = PRCI_DebutTraitement(demande);
        if (!reservation)
            describeHolder(attente, demande, reservation.detenteur());
        return bool(reservation);
    };
    if (!attente.retry() && !reservation.detenteur().isEmpty() && registry().waitingScreen)
        registry().waitingScreen(ecran, attente);
    return reservation;
}

void freeStoppedHolder(const Attente& attente)
{
    const QString& code = attente.codeDetenteur;
    if (entriesAreAbandoned(registry().company, registry().companyFolder, code))
        removeEntries(registry().company, code);
    if (programHasStopped({}, code))
        removeEntries(registry().shared, code);
}

void setEcranAttente(std::function<void(int, Attente&)> run)
{
    registry().waitingScreen = std::move(run);
}

QStringList PRCI_AutresUtilisateurs()
{
    const File<F_INSTANCE>& file = registry().company ? registry().company : registry().shared;
    const F_INSTANCE own = entryFor({});
    QStringList users;
    if (!file)
        return users;
    for (const F_INSTANCE& held : records(file, ownerIndex)) {
        if (held.IN_Proprietaire == own.IN_Proprietaire && held.IN_Numero == NumeroSession &&
            held.IN_Utilisateur != own.IN_Utilisateur)
            users << held.IN_Utilisateur;
    }
    return users;
}

bool PRCI_AutreTraitement(const QString& proprietaire, int numero)
{
    if (!registry().shared)
        return false;
    for (const F_INSTANCE& held : records(registry().shared, ownerIndex)) {
        if (held.IN_Proprietaire == proprietaire && held.IN_Numero == numero &&
            held.IN_Utilisateur != currentUserCode())
            return true;
    }
    return false;
}

RecordFile openProcessingFile(const QString& folder)
{
    const QString name = folder + PrefixeProgramme() + ".RES";
    if (!QFile::exists(productPath(name))) {
        // Two programs may start together: the second must not replace the first one's file.
        const QString aside = name + QString::number(QCoreApplication::applicationPid());
        if (opened(SCREERFICHIER(F_INSTANCE::table(), aside, initialCapacity)) &&
            !RenameF(aside, name))
            DeleteF(aside);
    }
    const File<F_INSTANCE> file;
    SOUVRIR(file, name);
    return file;
}

bool PRCI_Ouvre()
{
    registry().shared = openProcessingFile({}).as<F_INSTANCE>();
    registry().toldFreed = false;
    return registry().shared.isOpen();
}

void PRCI_Ferme()
{
    PRCI_FixeSociete({});
    SFERMER(registry().shared);
    registry().shared = {};
}

RecordFile fichierTraitements()
{
    return registry().shared;
}

RecordFile fichierTraitementsSociete()
{
    return registry().company;
}

void PRCI_FixeSociete(const QString& code, const RecordFile& companyFile,
                      const QString& companyFolder)
{
    registry().companyFolder = companyFolder;
    registry().companyCode = code;
    registry().company = companyFile.as<F_INSTANCE>();
}

QString PRCI_CodeSociete()
{
    return registry().companyCode;
}

QStringList usersWithEntries(const RecordFile& file)
{
    QStringList codes;
    if (!file)
        return codes;
    for (const F_INSTANCE& held : records(file.as<F_INSTANCE>(), ownerIndex))
        codes << held.IN_Utilisateur;
    codes.sort();
    codes.removeDuplicates();
    return codes;
}

QString PRG_X_LibelleTraitement(const F_INSTANCE& entry)
{
    if (entry.IN_Numero == NumeroTraitementGeneral)
        return "Traitement exclusif";
    const auto function =
        std::ranges::find(functionList(), entry.IN_Numero * 100, &Fonction::number);
    return entry.IN_Numero == NumeroSession || function == functionList().end() ? QString()
                                                                                : function->label();
}

QString activityOf(const RecordFile& file, const QString& code)
{
    QStringList labels;
    if (!file)
        return {};
    for (const F_INSTANCE& held : records(file.as<F_INSTANCE>(), ownerIndex)) {
        if (held.IN_Utilisateur == code)
            labels << PRG_X_LibelleTraitement(held);
    }
    labels.removeAll(QString());
    labels.removeDuplicates();
    return labels.join(", ");
}

bool removeEntries(const RecordFile& file, const QString& code)
{
    if (!file)
        return true;
    const HoldFile hold(file);
    std::vector<RecordNumber> his;
    for (const F_INSTANCE& held : records(file.as<F_INSTANCE>(), ownerIndex)) {
        if (held.IN_Utilisateur == code)
            his.push_back(held.NoEnreg);
    }
    return std::ranges::all_of(his, [&](RecordNumber number) {
        return !found(readRecord(file, number)) || written(SDETRUIRE(file));
    });
}

bool PRCI_RetireUtilisateur(const QString& code)
{
    return removeEntries(registry().company, code) && removeEntries(registry().shared, code);
}

} // namespace ravo
