// The lines that give a payslip a value: an element of an item, or a variable of the month.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/payroll/entry/given_values.h"
#include "features/import/rules/kinds/pay/employee.h"

#include <set>

namespace ravo {

class ValeursLues {
public:
    explicit ValeursLues(SalarieLu& lu) : lu_(lu) {}

    void declare();
    void commence();
    ValueRef champ(const DescripteurChamp& champ);
    // The line is accepted.
    void take();

    bool empty() const { return valeurs_.empty(); }
    void write(ContexteEvaluation& contexte);
    void clear() { valeurs_.clear(); }
    // After the last line: whoever was taken out of a corrected file keeps what its former version
    // gave him.
    void finish();

private:
    struct Valeur {
        int ligne = 0;
        PlaceDeValeur place;
        Operand operande;
    };
    struct Lue {
        int ligne = 0; // the last one
        std::set<QString> matricules;
        std::set<QString> repetes; // who had that value already
        std::set<QString> valeurs;
    };

    int checkElement(const QString& texte);
    int readCumulNomme(const QString& texte, bool number);
    const F_CST* variableQuiPropose(const F_CST& constante);
    void put(ContexteEvaluation& contexte, const Valeur& valeur);
    int putAcompte(ContexteEvaluation& contexte, const Valeur& valeur);
    bool givesMontant(const Valeur& valeur) const;
    FaitDit faitDe(const ContexteEvaluation& contexte, const Valeur& valeur) const;
    static Operand montantACote(ContexteEvaluation& contexte, const Valeur& valeur);
    static QString etatDe(ContexteEvaluation& contexte, const Valeur& valeur);
    bool estCorrigee(ContexteEvaluation& contexte, const Valeur& valeur);
    void noteSansEffet(ContexteEvaluation& contexte, const Valeur& valeur);
    void compareAuMoisDAvant(ContexteEvaluation& contexte, const Valeur& valeur,
                             PlaceDeValeur place);
    void nommeLeMoisDAvant();
    QString titre(PlaceDeValeur place);
    bool gardeCeQuUnFichierDonnait(ContexteEvaluation& contexte, PlaceDeValeur place) const;

    SalarieLu& lu_;
    Byte typeElement_ = 0;
    ShortString<10> reference_;
    Valeur valeur_;
    std::vector<Valeur> valeurs_;
    std::map<PlaceDeValeur, Lue> lues_; // of the whole file
    struct {
        std::map<QString, int> memes; // how many values of whom the last closed payslips had
        std::set<QString> valeurs;
        int autres = 0;
        int ligne = 0;
        bool estNouveau = false; // no file of last month can say this
    } moisDAvant_;
};

} // namespace ravo
