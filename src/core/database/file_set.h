// File sets: how a screen or a batch declares its files, temporary records and attached objects,
// so that any routine that is given the owner finds them by number or by record type.
//
//     struct ContexteEnfants : FileOwner {
//         using FileOwner::FileOwner;                   // given the parent screen's context
//         File<F_SAL> salarie = files().add<F_SAL>(Position::OnParent);
//         File<F_ENF> enfant = files().add<F_ENF>();
//     };
//     File<F_SAL> salarie = OFIC_DonneFichier<F_SAL>(contexte);
//
// Numbers below 1000 are program file numbers, and 1000 + n is structure n. A file that is not
// held, or that could not be opened, comes back as a closed variable.
#pragma once

#include "core/database/record_file.h"
#include "core/database/sql/request.h"

#include <any>
#include <initializer_list>
#include <memory>
#include <vector>

namespace ravo {

class FileOwner;
struct TDescripteurBase;

// Base of the attached objects that follow their set from one company to another.
class TObjectOFIC {
public:
    virtual ~TObjectOFIC() = default;
    virtual void Ouverture() {}
    virtual void Fermeture() {}
};

// The numbers under which objects are attached.
namespace ObjectNumber {
inline constexpr int PayslipLines = 3000;
inline constexpr int Cumuls = 3001;
inline constexpr int PayslipModel = 3002;
inline constexpr int QueryManager = 4000;
inline constexpr int SecondQueryManager = 4005;
inline constexpr int MultiEmployee = 5000;
inline constexpr int SecondMultiEmployee = 5001;
inline constexpr int Absences = 6000;
inline constexpr int StoredCalculations = 7000;
inline constexpr int Control = 9000;
inline constexpr int Files = 10000;
} // namespace ObjectNumber

// A set joins its owner when it is made and leaves it when it is destroyed; either may go first.
class TBaseFichier {
public:
    virtual ~TBaseFichier();
    TBaseFichier(const TBaseFichier&) = delete;
    TBaseFichier& operator=(const TBaseFichier&) = delete;

    FileOwner* owner() const { return owner_; }
    FileOwner* ContexteParent() const;
    // Leaves the owner early: no lookup finds the set, and its end refreshes no parent.
    void leaveOwner();

    virtual bool holds(int number) const = 0;
    virtual void FermeItems() = 0;
    virtual void RouvreItems() = 0;

protected:
    explicit TBaseFichier(FileOwner* owner);

private:
    friend class FileOwner;
    FileOwner* owner_;
};

// Whether a file starts on the record that the parent screen has in the same file.
enum class Position : std::uint8_t { None = 0, OnParent = 1 };

// The modes of a joined SQL load that sets tell apart; screens use other values too.
namespace JoinedLoad {
inline constexpr int StructureOnly = 1;
inline constexpr int ByParentRecord = 2;
inline constexpr int DefaultRequest = 11;
} // namespace JoinedLoad

// The request of one group of files in a joined SQL load.
class TObjRequete : public TClassRequete {
public:
    void RemplaceParametre(const QString& marker, const SqlArgument& argument) override;
    void RemplaceParametreSansMarque(const QString& marker, const SqlArgument& argument);

    RecordFile BufferDeclencheur;
    int NumeroCourant = 0;
    int Mode = 0;
    bool CriterePose = false;
};

// A set of files of a company, and of attached objects. Its files close when it ends; just before,
// the records that the parent screen marked are refreshed from it.
class TBaseF : public TBaseFichier {
public:
    // `bases` must outlive the set; null is the open company.
    explicit TBaseF(FileOwner* owner = nullptr, const TDescripteurBase* bases = nullptr);
    explicit TBaseF(FileOwner& owner, const TDescripteurBase* bases = nullptr);
    TBaseF(FileOwner* owner, std::initializer_list<int> numbers);
    ~TBaseF() override;

    const TDescripteurBase* bases() const { return bases_; }

    // Opens a file, or answers the variable that the set already has for it.
    RecordFile add(int number, Position position = Position::None);
    template <DictionaryRecord R>
    File<R> add(Position position = Position::None)
    {
        return File<R>(add(R::table().number(), position, &R::table()));
    }
    // Forgets a file or an object. A file stays open for as long as someone has its variable.
    bool RetireItem(int number);

    bool holds(int number) const override;
    RecordFile DonneFichier(int number) const;
    template <DictionaryRecord R>
    File<R> file() const
    {
        return File<R>(DonneFichier(R::table().number()));
    }
    int NumeroFichier(const RecordFile& file) const; // 0 when it is not of this set

    // When the number is taken, the object that is there stays and the new one is destroyed.
    // Objects are found by the type that they were attached as.
    template <typename T>
    T* AjouteObjet(std::unique_ptr<T> object, int number)
    {
        TObjectOFIC* follower = nullptr;
        if constexpr (std::derived_from<T, TObjectOFIC>)
            follower = object.get();
        attach(number, std::shared_ptr<T>(std::move(object)), follower);
        return DonneObjet<T>(number);
    }
    template <typename T>
    T* DonneObjet(int number) const
    {
        const auto* object = std::any_cast<std::shared_ptr<T>>(attached(number));
        return object ? object->get() : nullptr;
    }

    // Parent and child screens.
    void MarqueChargement(int number, Position position);
    bool ChargementDemande(const RecordFile& file) const;
    void PositionneSurParent(int number);
    // Only these files are refreshed when a child screen closes.
    void MarqueFichiers(const std::vector<int>& numbers);
    void MarqueFichierAvecValeur(int number, int index);
    // Takes the record of `source`, then reads it again by key. True when it was found.
    bool RafraichitFichier(int number, const RecordFile& source);

    // Around a change of company. Variables and their buffers stay the same.
    void FermeItems() override;
    void RouvreItems() override;

    // All that follows does nothing outside SQL mode.
    void AppliqueEtat(LoadMode mode);
    void FixeSuivi(std::uint8_t kinds);
    void FixeRequeteFichier(int number, int request, const SqlArguments& arguments = {});
    virtual void ChargeParRequete(const RecordFile& trigger, int defaultRequest, int mode);

protected:
    // Called before FermeItems closes a file. At the set's end, that is a destructor's job.
    virtual void AvantFermeture(const RecordFile&) {}
    // Gives the stored request that loads a file, and whether the file joins the load.
    virtual void TraduitNumero(int& /*request*/, int /*mode*/, int /*number*/, bool& /*joins*/) {}
    virtual void CritereRequete(TObjRequete& request);
    virtual void ApresChargement(std::span<const RecordFile> group, int mode);

private:
    struct Item;
    struct Attached {
        int number;
        std::any object;
        TObjectOFIC* follower;
    };

    RecordFile add(int number, Position position, const TableDescription* table);
    void open(Item& item, LoadMode mode) const;
    Item* item(int number) const;
    void attach(int number, std::any object, TObjectOFIC* follower);
    const std::any* attached(int number) const;
    void refreshParent() const;
    void TraduitNumeros(int defaultRequest, int mode);

    const TDescripteurBase* bases_;
    std::vector<std::unique_ptr<Item>> items_;
    std::vector<Attached> objects_;
};

// A set whose SQL loads are restricted to the parent screen's record.
class TBaseFG : public TBaseF {
public:
    using TBaseF::TBaseF;

protected:
    void CritereRequete(TObjRequete& request) override;
};

// A set of zero-filled records that live in memory only, each at a stable address.
class TBaseT : public TBaseFichier {
public:
    explicit TBaseT(FileOwner* owner = nullptr) : TBaseFichier(owner) {}
    explicit TBaseT(FileOwner& owner) : TBaseFichier(&owner) {}

    // A number that is already held keeps its record. Without a size, that of file `number`.
    RecordBytes AjouteTemporaire(int number, std::size_t size);
    RecordBytes AjouteTemporaire(int number);
    template <typename R>
    R& add(int number);
    template <DictionaryRecord R>
    R& add()
    {
        return add<R>(R::table().number());
    }

    bool holds(int number) const override;
    // Looked up in all the sets of the owner, or of its parent. Empty when there is none.
    RecordBytes DonneTemporaire(int number) const;
    RecordBytes DonneTemporaireParent(int number) const;
    void CopieEnregistrement(int number, std::size_t length, bool fromParent) const;

    void FermeItems() override;
    void RouvreItems() override {}

private:
    friend class FileOwner;
    RecordBytes own(int number) const;

    struct Temporary {
        int number;
        std::size_t size;
        std::unique_ptr<std::uint8_t[]> bytes;
    };
    std::vector<Temporary> records_;
};

// A temporary record as its type; null when there is none or it is too small.
template <typename R>
R* recordAs(RecordBytes bytes)
{
    static_assert(std::is_trivially_copyable_v<R>);
    return bytes.size() >= sizeof(R) ? reinterpret_cast<R*>(bytes.data()) : nullptr;
}

template <typename R>
R& TBaseT::add(int number)
{
    return *recordAs<R>(AjouteTemporaire(number, sizeof(R)));
}

// What a list screen leaves with its context.
class TClassSession {
public:
    virtual ~TClassSession() = default;
};

// The context of a screen or of a batch, as file sets see it.
class FileOwner {
public:
    explicit FileOwner(FileOwner* parent = nullptr);
    virtual ~FileOwner();
    FileOwner(const FileOwner&) = delete;
    FileOwner& operator=(const FileOwner&) = delete;

    // Null once the parent is gone.
    FileOwner* parentOwner() const { return parent_; }
    void setParentOwner(FileOwner* parent);

    // The owner's first set of each kind, made if there is none.
    TBaseF& files();
    TBaseT& temporaries();
    // Makes a set that lasts as long as the owner. A set may as well be a member of the context.
    template <std::derived_from<TBaseFichier> Set, typename... Arguments>
    Set& declare(Arguments&&... arguments)
    {
        auto set = std::make_unique<Set>(this, std::forward<Arguments>(arguments)...);
        Set& declared = *set;
        ownedSets_.push_back(std::move(set));
        return declared;
    }

    // In the order of their declaration.
    const std::vector<TBaseF*>& fileSets() const { return fileSets_; }
    const std::vector<TBaseFichier*>& sets() const { return sets_; }
    RecordBytes temporary(int number) const;

    TClassSession* session() const { return session_.get(); }
    void setSession(std::unique_ptr<TClassSession> session) { session_ = std::move(session); }

private:
    friend class TBaseFichier;
    friend class TBaseF;

    FileOwner* parent_ = nullptr;
    std::vector<FileOwner*> children_;
    std::vector<TBaseFichier*> sets_;
    std::vector<TBaseF*> fileSets_;
    std::vector<std::unique_ptr<TBaseFichier>> ownedSets_;
    std::unique_ptr<TClassSession> session_;
};

// The owner's first set that holds the number, or with -1 its first set; null when none.
TBaseF* OFIC_DonneBaseF(const FileOwner& owner, int number = -1);
RecordFile OFIC_DonneFichier(const FileOwner& owner, int number);
RecordFile OFIC_DonneFichierParent(const FileOwner& owner, int number);
RecordBytes OFIC_DonneFichierTemporaire(const FileOwner& owner, int number);
FileOwner* OFIC_DonneContexteParent(const FileOwner& owner, int number);
// Adds the file to the owner's first set; closed when the owner has none.
RecordFile OFIC_AjouteFichier(const FileOwner& owner, int number);

template <DictionaryRecord R>
File<R> OFIC_DonneFichier(const FileOwner& owner)
{
    return File<R>(OFIC_DonneFichier(owner, R::table().number()));
}

template <DictionaryRecord R>
File<R> OFIC_DonneFichierParent(const FileOwner& owner)
{
    return File<R>(OFIC_DonneFichierParent(owner, R::table().number()));
}

template <DictionaryRecord R>
File<R> OFIC_AjouteFichier(const FileOwner& owner)
{
    return File<R>(OFIC_AjouteFichier(owner, R::table().number()));
}

// The object attached under a number, such as the query manager.
template <typename T>
T* OFIC_DonneObjet(const FileOwner& owner, int number)
{
    const TBaseF* set = OFIC_DonneBaseF(owner, number);
    return set ? set->DonneObjet<T>(number) : nullptr;
}

void OFIC_MarqueFichiersProprietaire(const FileOwner& owner, const std::vector<int>& numbers);
bool OFIC_ChargementDemande(const FileOwner& owner, const RecordFile& file);
void OFIC_FermeFichiers(const FileOwner& owner);
void OFIC_RouvreFichiers(const FileOwner& owner);
// The switch "/FICABSENT".
bool FichierAbsent();

// These do nothing outside SQL mode.
void OFIC_FixeModeAccesFichiers(const FileOwner& owner, LoadMode mode);
void OFIC_FixeSuiviFichiers(const FileOwner& owner, std::uint8_t kinds);
void OFIC_ChargeParRequete(const FileOwner& owner, const RecordFile& trigger, int defaultRequest,
                           int mode);
void OFIC_ExecuteRequeteFichier(const FileOwner& owner, const RecordFile& file, int number,
                                int request, const SqlArguments& arguments = {});

} // namespace ravo
