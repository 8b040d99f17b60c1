// Who is doing what, on every workstation: the shared processing file "<name>.RES". A user's
// session and each of his reservations is one entry, registered only when no entry conflicts with
// it.
//
// Until the file is open, as in tools and tests, everything is granted.
#pragma once

#include "core/database/record_file.h"
#include "core/runtime/exceptions.h"

#include <QStringList>

#include <functional>

namespace ravo {

struct F_INSTANCE;

constexpr int NumeroSession = 0;
constexpr int NumeroTraitementGeneral = 32767;
constexpr int EcranAttente = 20;
constexpr int EcranAttenteSociete = 21;

enum class Verdict { Compatible = 0, Conflit = 1, Accepte = 2 };
using Compatibilite = std::function<Verdict(const F_INSTANCE& candidate, const F_INSTANCE& held)>;

struct DemandeTraitement {
    int numero = NumeroSession;
    Compatibilite compatibilite; // none: always granted
    bool general = false;        // keeps every other user out of the whole program
    QString proprietaire;        // the open company unless given; "ALL" looks at every company
    QString utilisateur;         // the current user unless given
    int valeur = 0;
    int valeur2 = 0;
    int option = 0;
    QByteArray donnees; // at most 24 bytes
};

// Thrown by a compatibility rule to refuse with one of the "not available" boxes.
class EQNInstanceUser : public EQNBase {
public:
    EQNInstanceUser(const QString& reason, int kind);

private:
    void AfficheMessage() const override;
    int kind_;
};
void SignaleTraitementIndisponible(int kind);

// A registered processing; it ends with this object. False when it was refused.
class [[nodiscard]] Reservation {
public:
    Reservation();
    Reservation(Reservation&& other) noexcept;
    Reservation& operator=(Reservation&& other) noexcept;
    ~Reservation();

    // One that was granted with nothing to register.
    static Reservation granted();

    explicit operator bool() const { return entry_ != nullptr; }
    void release();

    // After a refusal: the code of the user in the way.
    const QString& detenteur() const { return holder_; }

private:
    struct Entry;
    std::unique_ptr<Entry> entry_;
    QString holder_;

    friend Reservation PRCI_DebutTraitement(const DemandeTraitement&);
};

// Answers at once.
Reservation PRCI_DebutTraitement(const DemandeTraitement& demande);

// When refused, lets the user wait in the waiting screen.
Reservation MAIN_Reserve(const DemandeTraitement& demande, int ecran = EcranAttente);

// What the waiting screen shows and does. It calls retry() every two seconds, gives up at the 200th
// time, and closes when it answers true.
struct Attente {
    QString codeDetenteur;
    QString nomDetenteur;
    std::function<bool()> retry;
    QString activite = {};
    // The holder's program was killed: nothing will change until his entries are removed.
    bool detenteurArrete = false;
};
// Removes those entries, unless he has come back meanwhile.
void freeStoppedHolder(const Attente& attente);
void setEcranAttente(std::function<void(int ecran, Attente&)> run);

// Whether another user holds this number for that owner.
bool PRCI_AutreTraitement(const QString& proprietaire, int numero);

// The codes of the other users who have a session in the open company.
QStringList PRCI_AutresUtilisateurs();

// Empty for a session, and for a reservation that is no command.
QString PRG_X_LibelleTraitement(const F_INSTANCE& entry);

// The processing file of a company's folder, created when missing; closed on failure.
RecordFile openProcessingFile(const QString& folder);
QStringList usersWithEntries(const RecordFile& file);
// What a user's entries say that he is doing: "Salariés, Calculer les bulletins".
QString activityOf(const RecordFile& file, const QString& code);
bool removeEntries(const RecordFile& file, const QString& code);

// Opens the shared file, creating it when missing.
[[nodiscard]] bool PRCI_Ouvre();
void PRCI_Ferme();
RecordFile fichierTraitements();
// Closed unless the open company has a processing file of its own.
RecordFile fichierTraitementsSociete();

// While a company is open: the three characters that stand for it in the shared file, and its own
// processing file with its folder.
void PRCI_FixeSociete(const QString& code, const RecordFile& companyFile = {},
                      const QString& companyFolder = {});
QString PRCI_CodeSociete();

// Removes every entry of a user, such as those that a killed program left.
bool PRCI_RetireUtilisateur(const QString& code);

} // namespace ravo
