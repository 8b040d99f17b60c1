// The lines of one employee or of one payslip model, held in memory and found by their code (a
// payroll item or a cumul number). A line is the record that stores it:
//
//     if (F_BNSSAL* ligne = bulletin.LireLigne<F_BNSSAL>(rubrique)) {
//         ligne->RB_Rub_.Valeur_MontantSal = montant;
//         bulletin.MarqueModifiee(*ligne);       // only marked lines are written
//     }
//
// A line keeps its address until the table is read again or cleared. The table fills in the
// record number and the key of a line: leave them alone.
#pragma once

#include "core/database/file_set.h"

namespace ravo {

class Class_PAI;
struct F_PAI;

// Every line record starts with its key, then its code: 16 bits each.
int lineCode(const void* line);

class Class_BulletinRubrique : public TObjectOFIC {
public:
    // Bit 0 is the first file, part A; bit k is file k of part B.
    static constexpr int allParts = 255;

    ~Class_BulletinRubrique() override;
    Class_BulletinRubrique(const Class_BulletinRubrique&) = delete;

    // Replaces the lines by all those stored under `key`, whatever the capacity. Part A is always
    // read. With key 0, and on false, the table is empty.
    bool LireFichier(int key, int parts = allParts);
    // In one transaction, deletes the lines that were removed and writes those that are marked,
    // under `key`, which need not be the key that was read. It may be tried again after a failure.
    [[nodiscard]] bool EcrireFichier(int key);
    // Removes every line.
    void Raz();
    // The key last read.
    int key() const { return key_; }

    // Null when there is no line of this type and code.
    template <DictionaryRecord R>
    R* LireLigne(int code)
    {
        return static_cast<R*>(find(partOf(R::table()), code));
    }
    template <DictionaryRecord R>
    const R* LireLigne(int code) const
    {
        return static_cast<const R*>(find(partOf(R::table()), code));
    }
    // The line of this code, added blank and marked if there is none. Null when the part is full.
    template <DictionaryRecord R>
    R* LigneLibre(int code)
    {
        return static_cast<R*>(findOrAdd(partOf(R::table()), code));
    }
    // `line` is a line of the table, or an edited copy that then replaces it. False when the table
    // has no line of that code.
    template <DictionaryRecord R>
    bool MarqueModifiee(const R& line)
    {
        return store(partOf(R::table()), &line);
    }
    void markAllModified();
    template <DictionaryRecord R>
    void remove(int code)
    {
        remove(partOf(R::table()), code);
    }

    // The lines of one type, by code. The list is the caller's: he may add or remove meanwhile.
    template <DictionaryRecord R>
    std::vector<R*> lignes()
    {
        std::vector<R*> typed;
        for (void* line : linesOf(partOf(R::table())))
            typed.push_back(static_cast<R*>(line));
        return typed;
    }
    template <DictionaryRecord R>
    std::vector<const R*> lignes() const
    {
        const std::vector<R*> all = const_cast<Class_BulletinRubrique*>(this)->lignes<R>();
        return {all.begin(), all.end()};
    }
    // Whether any file has a line of this code.
    bool contains(int code) const;
    int count() const;

    // Everything the table holds, to put it back later: after a trial calculation, or after other
    // employees went through it. Restoring moves the lines.
    class Copy {
        friend class Class_BulletinRubrique;
        struct Line {
            int part;
            bool modified;
            std::vector<std::uint8_t> bytes;
        };
        int key = 0;
        std::vector<Line> lines;
        std::vector<int> stored;
    };
    Copy save() const;
    void restore(const Copy& copy);

    // Companies of older versions keep each table as one block of a flat file: all the slots of
    // part A, then those of part B, each a line without its key. These two serve their conversion.
    struct BlockLayout {
        int capacityA, lineSizeA;
        int capacityB, lineSizeB;
        qint64 size() const { return capacityA * lineSizeA + capacityB * lineSizeB; }
    };
    // Replaces the lines by those of the block, all marked, ready to be written to the base.
    bool readBlock(std::span<const std::uint8_t> block, const BlockLayout& layout);
    // Empty when the lines do not fit.
    std::vector<std::uint8_t> block(const BlockLayout& layout) const;

    // Follows its file set to another company; the lines are forgotten.
    void Fermeture() override;

protected:
    struct PartDescription {
        const TableDescription* table;
        int request; // the stored request that reads the lines of a key in SQL mode
    };
    struct Capacities {
        int partA;
        int partB; // shared by all its files
    };

    Class_BulletinRubrique(std::initializer_list<PartDescription> parts,
                           const TDescripteurBase* bases);
    virtual Capacities capacities() const = 0;
    // Where a flat file does not say which file of part B a line belongs to.
    virtual int partOfCode(int part, int /*code*/) const { return part; }
    const TDescripteurBase* bases() const { return bases_; }
    // The payroll parameters of the company that the lines belong to.
    const F_PAI& parametres() const;

private:
    struct Part;
    struct Slot;

    int partOf(const TableDescription& table) const;
    Slot* slotOf(int part, int code) const;
    Slot& addSlot(int part, int code);
    void* find(int part, int code) const;
    void* findOrAdd(int part, int code);
    bool hasRoom(int part) const;
    bool store(int part, const void* line);
    void remove(int part, int code);
    std::vector<void*> linesOf(int part) const;

    bool openFiles();
    bool readPart(int part);
    bool baseIsAsRead(int key) const;
    bool deleteRemovedLines(int key);
    bool writeLine(const Slot& slot, int key, bool asRead);

    const TDescripteurBase* bases_;
    mutable std::unique_ptr<Class_PAI> parametres_; // unless that is the open company
    std::vector<Part> parts_;
    std::vector<std::unique_ptr<Slot>> slots_; // kept from one employee to the next
    std::vector<Slot*> freeSlots_;
    std::vector<int> stored_; // the lines that the base holds, or may hold, in order
    int key_ = 0;
    std::shared_ptr<bool> readingCommitted_; // see baseIsAsRead()
};

// The table attached to a file set under T::objectNumber, created when there is none.
template <std::derived_from<Class_BulletinRubrique> T>
T& attachedLineTable(TBaseF& set)
{
    if (T* table = set.DonneObjet<T>(T::objectNumber))
        return *table;
    return *set.AjouteObjet(std::make_unique<T>(set.bases()), T::objectNumber);
}

// The same in whichever of the owner's sets has it, else in the first.
template <std::derived_from<Class_BulletinRubrique> T>
T& attachedLineTable(FileOwner& owner)
{
    TBaseF* holder = OFIC_DonneBaseF(owner, T::objectNumber);
    return attachedLineTable<T>(holder ? *holder : owner.files());
}

} // namespace ravo
