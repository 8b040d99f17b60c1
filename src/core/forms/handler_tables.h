// The numbered field handlers, screen handlers and lists of a screen or a print run.
//
// Each screen owns a table. A number is looked for in the running screen's table, newest first,
// then in its context's, then in those of the screens it is modal over, then among the start-up
// handlers. Nothing has to be saved or restored around a screen.
#pragma once

#include "core/forms/handlers.h"

#include <memory>
#include <vector>

namespace ravo {

struct DescripteurListe;

class HandlerTable {
public:
    // The tables looked at after this one; the start-up table always comes last.
    void inherit(std::vector<const HandlerTable*> tables) { inherited_ = std::move(tables); }

    void addField(int number, FieldHandler handler);
    void addScreen(int number, ScreenHandler handler);
    void addList(int number, std::shared_ptr<DescripteurListe> list);
    void clear();

    bool hasField(int number) const;
    // In this very table, not in those it inherits.
    bool declaresScreen(int number) const;

    // An unknown number answers Yes.
    Answer callField(int number, FieldCall& call) const;
    // An unknown number closes the screen.
    ScreenAnswer callScreen(int number, ScreenCall& call) const;
    std::shared_ptr<DescripteurListe> list(int number) const;

    static HandlerTable& startup();
    // The table of the running screen or innermost HandlerScope, else the start-up one.
    static HandlerTable& current();

private:
    template <class T>
    struct Entry {
        int number;
        T value;
    };
    template <class T>
    using Entries = std::vector<Entry<T>>;

    template <class T>
    void collect(Entries<T> HandlerTable::*entries, int number, std::vector<T>& found) const;
    template <class T>
    std::vector<T> newestFirst(Entries<T> HandlerTable::*entries, int number) const;

    std::vector<const HandlerTable*> inherited_;
    Entries<FieldHandler> fields_;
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
