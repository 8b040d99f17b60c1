// The screen of one kind of history: the employee's rows, and under them the form of the selected
// one, which is only entered while a row is being added or corrected.
//
// history_context.cpp has the list and the commands, history_fields.cpp the rules of the form. The
// columns show groups 31 to 43, 210, 211 and 213; the form 81 to 93 and 200 to 203.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/history_rows.h"
#include "toolkit/screens/lists/list_context.h"

namespace ravo {

class EcranHistorique : public ContexteListe {
public:
    // In his explorer window, it may step to the neighbours of the employee.
    EcranHistorique(const F_SAL& salarie, int type, bool consultation, bool dansSaFenetre);

    void init() override;

private:
    // --- The list
    RowAnswer acceptLigne() override;
    bool prepareCle(Bord bord) override;
    void loadLigne() override;
    // The record that the file is on, with the first day of its values.
    FicheHistorique readLigne(F_RENSSAL& fiche);
    void ligneChoisie() override;
    Answer FSS_L_ProcListe(FieldCall& call) override;
    void loadSalarie();
    void emptyFormulaire();
    void activateCommandes();

    // --- Commands
    void nouvelleLigne();
    void commenceSaisie();
    bool modifiee() const;
    bool check();
    bool acceptDate() const;
    bool save();
    bool quitteSaisie();
    ScreenAnswer passToNeighbour(bool suivant);

    // --- Fields
    void bindValues();
    // A field of the form: entered only in an edit and while `ouvert` holds.
    void champ(const FieldKey& valeur, FieldHandler valide = {},
               std::function<bool(FieldCall&)> ouvert = {});
    void champDependant(const FieldKey& valeur, std::function<bool()> condition);
    void declareChampsCommuns();
    void declareCodes();
    void declareSalaire();
    void declarePrevoyance();
    void declareMotifs();
    ValueRef valeurDe(int groupe, int numero);
    Answer enterDates(FieldCall& call);
    Answer enterDateHistorique(FieldCall& call);

    const int type_;
    const bool consultation_;
    const bool dansSaFenetre_;
    const File<F_SAL> salarie_ = files().add<F_SAL>();
    const RecordFile historique_;
    F_RENSSAL actuelle_; // as he is today

    // The row being loaded by the list.
    F_RENSSAL& colonnes_ = *files().add<F_RENSSAL>();
    FicheHistorique ligne_;

    // The form, and what it held when the edit began.
    F_RENSSAL& fiche_ = temporaries().add<F_RENSSAL>();
    FicheHistorique saisie_;
    F_RENSSAL ficheAvant_;
    FicheHistorique saisieAvant_;
    bool enSaisie_ = false;
    QHash<const Byte*, std::vector<Byte>> retires_; // what the edit took from its fields
    bool avecFormulaire_ = false; // a blank one would look like a row that says "unfit" or "single"

    QString designation_;
    ShortString<3> nationalite_;
};

} // namespace ravo
