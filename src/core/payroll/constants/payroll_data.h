// What every payslip of a run reads and none changes: items, constants, models, natures of events,
// establishments. Each is read from the company once, when it is first needed, through cursors of
// its own, so a calculation never moves the caller's files.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"

#include <map>
#include <memory>
#include <vector>

namespace ravo {

struct F_RENSSAL;
class TCacheCalculsStockes;

// The code of a constant.
using CodeConstante = FixedText<10>;

// The code of the further rows of a test or a scale.
CodeConstante codeDeSuite(const CodeConstante& code);

class DonneesDePaie {
public:
    struct Modele {
        F_BMOD fiche;
        Class_BulletinModele lignes;
        std::ptrdiff_t actives = 0; // those that its payslips have
    };

    DonneesDePaie();
    ~DonneesDePaie();

    // A cursor that belongs to the calculation.
    template <DictionaryRecord R>
    File<R> file()
    {
        return owner_.files().add<R>();
    }
    FileOwner& owner() { return owner_; }

    // The pointers are null for what does not exist, and stay valid as long as this object.
    const F_CST* BSEL_D_LitConstante(const CodeConstante& code, int ligne = 0);
    const F_CST* constanteDuCumul(int numero);
    const std::map<int, F_CST>& constantesDesCumuls();
    const std::vector<F_CST_RUBRIQUE>& rubriquesSommees(const CodeConstante& code);
    const std::vector<F_CST_CUMUL>& cumulsSommes(const CodeConstante& code);

    // Whether some constant opens a dialog, which no transaction may be in progress for.
    bool putQuestions();

    // The active items, in the order of their calculation.
    const std::vector<const F_RUB*>& rubriquesActives();
    const F_RUB* rubrique(int code);

    const Modele* modele(int code);
    const F_ETA* etablissement(const ShortString<5>& code);
    const F_TAB* entreeDeTable(int table, const QString& code);
    // The number of employees on file.
    int effectif();
    // The employee's own, else his establishment's, else the company's.
    int moisClotureConges(const F_RENSSAL& fiche);

    // In the order of their codes.
    const std::vector<F_GHR>& natures();
    const F_GHR* nature(const ShortString<4>& code);
    // What a nature feeds: its cumuls, then its items.
    const std::vector<F_ACUMULERGHR>& accumulations(const ShortString<4>& nature);

    TCacheCalculsStockes& cache; // see kept_values.h
    // Of the events that the run creates.
    Horodatage horodatage;

private:
    // Apart, since most files that include this one would otherwise compile its maps.
    struct Lues;

    explicit DonneesDePaie(std::unique_ptr<Lues> lues);
    void loadItems();

    FileOwner owner_;
    std::unique_ptr<Lues> lues_;
};

// Keeps the data, and with them whatever their pointers lead to. It must be a variable: the answer
// of a call ends with its statement, so nothing can be asked of it.
class DonneesPartagees : public std::shared_ptr<DonneesDePaie> {
public:
    DonneesPartagees(std::shared_ptr<DonneesDePaie> donnees) : shared_ptr(std::move(donnees)) {}
    DonneesDePaie* operator->() const& { return get(); }
    DonneesDePaie* operator->() const&& = delete;
    DonneesDePaie& operator*() const& { return *get(); }
    DonneesDePaie& operator*() const&& = delete;
};

// What the owner keeps for a run, if it does; otherwise data that starts empty.
DonneesPartagees donneesDePaie(const FileOwner& owner);

// Makes every calculation and evaluation on `owner` share one DonneesDePaie for the guard's
// lifetime. Changes to the plan are not seen meanwhile. "/NLOCALCST" turns it off.
class BSEL_D_ChargeConstantesLocales {
public:
    explicit BSEL_D_ChargeConstantesLocales(FileOwner& owner);
    ~BSEL_D_ChargeConstantesLocales();
    BSEL_D_ChargeConstantesLocales(const BSEL_D_ChargeConstantesLocales&) = delete;

private:
    TBaseF* holder_ = nullptr;
};

// What a cumul starts with when nothing is typed: the model's own default, or that of its constant.
Operand defautDuCumul(DonneesDePaie& donnees, const F_CST& constante, int modele);

} // namespace ravo
