// The record screen of a constant, with one screen file for each kind. Its life is in
// constant_record.cpp, the fields of the formulas in formula_fields.cpp, and those of the sums and
// cumuls in sum_fields.cpp. Whatever is not in the record stays in `detail_` until the save.
#pragma once

#include "core/payroll/constants/constant_definition.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/constants/record/constant_entry.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

constexpr int ecranDefinitionInterne = 275;
constexpr int ecranInformations = 463;

int CST_G_EcranDuType(int type, int numero);

class FicheConstante : public Fiche<F_CST> {
public:
    FicheConstante(const OuvertureConstante& ouverture, int type);

    // Takes the reservations that last as long as the screen; false when the user gives up.
    bool reserve();

    QString codeEcrit;

private:
    static constexpr int groupeLigne = 202;

    // A field that shows something else than a stored value. Without `write` it is only shown.
    struct Derive {
        std::function<int()> read;
        std::function<void(int)> write = {};
        std::function<bool()> enabled = {};
    };
    void derive(const QString& nom, Derive field);
    void deriveText(const QString& nom, std::function<QString()> read, FieldHandler validate = {});

    // --- constant_record.cpp
    void newRecord() override;
    void recordLoaded() override;
    bool otherChanges() override;
    void beforeWrite() override;
    Neighbour filter() override;
    void giveDefaults();
    Answer CST_G_ChampCode(FieldCall& call);
    Check checkBeforeSaving(CommandCall& call);
    bool complete();
    bool seuilsEnOrdre() const;
    bool joinGroup();

    // --- formula_fields.cpp
    void declareValues();
    void declareChain();
    void declareTest();
    void declareScale();
    void declareDate();
    Answer enterValeur(FieldCall& call);
    void declareMonetaire(const QString& nom, std::function<std::vector<Operand*>()> operands);
    Answer commandeBareme(FieldCall& call);
    Answer enterCelluleBareme(FieldCall& call, Operand LigneBareme::*colonne);
    ChoixDate choixDate() const { return CST_G_TypeDateVersCategorie(fiche.CT_Operande1); }
    void changeChoixDate(ChoixDate choix);
    void showDateForm();

    // --- sum_fields.cpp
    void declarePeriod();
    void declareBound(const QString& jour, const QString& constante, Operand& borne);
    void declareLines();
    void declareCumul();
    void declareSources();
    PeriodeConstante periode() const { return lowByte<PeriodeConstante>(fiche.CT_CodeOperateur); }
    void changePeriode(PeriodeConstante wanted);
    void addRubriques();
    void addAllCumuls();
    void addModeles();
    void addRubrique(int code);

    const OuvertureConstante ouverture_;
    const int type_; // of a new constant
    QString codePropose_;
    CST_EmpileEdition edition_;
    std::vector<Reservation> reservations_;
    DetailConstante detail_;
    DetailConstante stored_;

    std::map<QString, int> numbers_;
    std::map<QString, QString> texts_;
    std::map<QString, Day> days_;
    int formeDate_ = 0;
    // The row of a list or a grid that is being shown.
    std::size_t row_ = 0;
    MemoryRows* lignesBareme_ = nullptr;
    std::array<QString, 5> cells_;
    Operand noCell_; // for the columns of a grid that has no row
};

} // namespace ravo
