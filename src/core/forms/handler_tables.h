// The field handlers, screen handlers and lists of a screen or a print run.
//
// Each screen owns a table. A handler is looked for in the running screen's table, newest first,
// then in its context's, then in those of the screens it is modal over, then among the start-up
// handlers. Nothing has to be saved or restored around a screen.
#pragma once

#include "core/forms/handlers.h"

#include <memory>
#include <source_location>
#include <vector>

namespace ravo {

struct DescripteurListe;

// Any variable but those that numbers are kept in.
template <class V>
concept ShownValue = !std::is_const_v<V> && !std::is_same_v<V, int> &&
                     !(std::is_enum_v<V> && std::is_convertible_v<V, int>);

// The fields that a handler looks after: those that show a value, given as the variable itself, or,
// for a rule that many share, those whose NoFonction is a number.
//
//     onValidate(fiche.RI_Numero, ...);        onValidate(Telephone, ...);
//     onValidate(FieldKey::value(total_), ...);   where total_ is an int
class FieldKey {
public:
    using Place = std::source_location;

    FieldKey(const int& number) : number_(number) {}
    template <ShownValue V>
    FieldKey(V& value, Place declared = Place::current()) : value_(value), declared_(declared)
    {
    }
    static FieldKey value(ValueRef value, Place declared = Place::current());

    int number() const { return number_; }
    const Place& declared() const { return declared_; }
    bool matches(const DescripteurChamp& champ) const;

private:
    int number_ = 0;
    ValueRef value_;
    Place declared_;
};

class HandlerTable {
public:
    // The tables looked at after this one; the start-up table always comes last.
    void inherit(std::vector<const HandlerTable*> tables) { inherited_ = std::move(tables); }

    void addField(const FieldKey& key, FieldHandler handler);
    void addScreen(int number, ScreenHandler handler);
    void addList(int number, std::shared_ptr<DescripteurListe> list);
    void clear();

    bool hasField(int number) const;
    bool hasField(const DescripteurChamp& champ) const;
    // Those of this very table, in the order of their declaration.
    std::vector<FieldKey> fieldKeys() const;
    // In this very table, not in those it inherits.
    bool declaresScreen(int number) const;

    // The handler of the field that is called; without one, Yes.
    Answer callField(FieldCall& call) const;
    Answer callField(int number, FieldCall& call) const;
    // An unknown number closes the screen.
    ScreenAnswer callScreen(int number, ScreenCall& call) const;
    std::shared_ptr<DescripteurListe> list(int number) const;

    static HandlerTable& startup();
    // The table of the running screen or innermost HandlerScope, else the start-up one.
    static HandlerTable& current();

private:
    template <class T, class Key = int>
    struct Entry {
        Key key;
        T value;
    };
    template <class T, class Key = int>
    using Entries = std::vector<Entry<T, Key>>;

    template <class T, class Key, class Match>
    void collect(Entries<T, Key> HandlerTable::*entries, const Match& match,
                 std::vector<T>& found) const;
    template <class T, class Key, class Match>
    std::vector<T> newestFirst(Entries<T, Key> HandlerTable::*entries, const Match& match) const;

    std::vector<const HandlerTable*> inherited_;
    Entries<FieldHandler, FieldKey> fields_;
    Entries<ScreenHandler> screens_;
    Entries<std::shared_ptr<DescripteurListe>> lists_;
};

// Makes a table the current one for as long as it lives.
class HandlerScope {
public:
    // A fresh table over the current one: what a print or an import run registers ends with it.
    HandlerScope();
    explicit HandlerScope(HandlerTable& table);
    ~HandlerScope();
    HandlerScope(const HandlerScope&) = delete;
    HandlerScope& operator=(const HandlerScope&) = delete;

private:
    HandlerTable own_;
    HandlerTable* outer_;
};

// These act on the current table.
void SAISVARS_AjouteProcChamp(int numero, FieldHandler handler);
void SAISVARS_AjouteProcEcran(int numero, ScreenHandler handler);
Answer SAISVARS_AppelleProcChamp(int numero, FieldCall& call);

} // namespace ravo
