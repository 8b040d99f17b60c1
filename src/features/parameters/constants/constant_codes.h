// Fields that hold a number or the code of a constant, in any screen:
//
//     onValidate(20, [](FieldCall& call) { return CST_ControleCodeConstante(call); });
//
// None of the caller's files ever moves.
#pragma once

#include "core/forms/handlers.h"

#include <functional>

namespace ravo {

struct F_CST;

// Which constants a list offers; none: all of them.
using FiltreConstante = std::function<bool(const F_CST&)>;

enum class ToucheConstante { Valider = 0, Liste = 10, Creer = 11 };

// No: refused. Yes: accepted as it is. YesRedisplay: the user chose or created a constant, which
// `valeur` now names. Without `force`, a plain validation does not look the code up.
Answer CST_ControleCodeConstante(Operand& valeur, ToucheConstante touche, bool force = true,
                                 const FiltreConstante& filtre = {});
// The same for a field of type `constante`; its zoom opens the list. Other events answer Yes.
Answer CST_ControleCodeConstante(FieldCall& call, const FiltreConstante& filtre = {});
Answer checkValeur(FieldCall& call, bool force, const FiltreConstante& filtre);
// For a handler that does more: false when the code is refused.
bool checkOperande(FieldCall& call);

// The title of the constant that a value names; empty for a number or an unknown code.
QString intituleConstante(const Operand& valeur);

// The place of an open constant screen among the four allowed. No value may name the constant that
// one of them is editing.
class CST_EmpileEdition {
public:
    CST_EmpileEdition();
    ~CST_EmpileEdition();
    CST_EmpileEdition(const CST_EmpileEdition&) = delete;

    static bool pleine();
    void CST_FixeCodeEnEdition(const QString& code) { code_ = code; }

private:
    QString code_;
};

// From 1; 0 when absent.
int CST_ChercheCodeEnEdition(const QString& code);
bool CST_CodeHorsEdition(const F_CST& constante);

} // namespace ravo
