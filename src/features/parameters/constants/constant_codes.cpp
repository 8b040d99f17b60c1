#include "features/parameters/constants/constant_codes.h"

#include "core/payroll/constants/constant_definition.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/constants/record/constant_entry.h"
#include "toolkit/common/standard_plan.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr std::size_t deepestEditing = 4;
constexpr int boiteCreerOuChoisir = 122;
constexpr int reponseListe = 12;

std::vector<const QString*> codesEnEdition;

// None when the user gives up.
std::optional<ToucheConstante> askAboutUnknown(const QString& code)
{
    const int answer =
        MAIN_AfficheMessage(boiteCreerOuChoisir, MessageStandard::ConstanteInconnue, code);
    if (planEnLectureSeule())
        return std::nullopt;
    if (answer == int(ToucheConstante::Creer))
        return ToucheConstante::Creer;
    if (answer == reponseListe || answer == int(ToucheConstante::Liste))
        return ToucheConstante::Liste;
    return std::nullopt;
}

bool chooseOrCreate(Operand& valeur, ToucheConstante touche, bool force,
                    const FiltreConstante& filtre)
{
    QString code = valeur.isCode() ? valeur.code().text() : QString();
    const bool obtained = touche == ToucheConstante::Liste
                              ? CST_L_ChoisitConstante(code, {.filtre = filtre})
                              : requireRight(DroitConstante::Creer) && createConstante(code, force);
    // The other flags say how an item prints and totals this element.
    if (obtained)
        valeur = Operand::ofCode(code, valeur.flags | Operand::Entered);
    return obtained;
}

} // namespace

CST_EmpileEdition::CST_EmpileEdition()
{
    codesEnEdition.push_back(&code_);
}

CST_EmpileEdition::~CST_EmpileEdition()
{
    // Windows of the workspace close in any order.
    std::erase(codesEnEdition, &code_);
}

bool CST_EmpileEdition::pleine()
{
    return codesEnEdition.size() >= deepestEditing;
}

int CST_ChercheCodeEnEdition(const QString& code)
{
    const auto at = std::ranges::find_if(codesEnEdition, [&](const QString* edited) {
        return !edited->isEmpty() && *edited == code;
    });
    return at == codesEnEdition.end() ? 0 : int(at - codesEnEdition.begin()) + 1;
}

bool CST_CodeHorsEdition(const F_CST& constante)
{
    return CST_ChercheCodeEnEdition(constante.CT_Code.text()) == 0;
}

Answer CST_ControleCodeConstante(Operand& valeur, ToucheConstante touche, bool force,
                                 const FiltreConstante& filtre)
{
    const QString code = valeur.isCode() ? valeur.code().text() : QString();
    if (CST_ChercheCodeEnEdition(code) != 0) {
        MAIN_AfficheBoite(Boite::Information, programText(u"CSTEDI").arg(code));
        return Answer::No;
    }
    if (touche != ToucheConstante::Valider)
        return chooseOrCreate(valeur, touche, force, filtre) ? Answer::YesRedisplay : Answer::Yes;
    if (!force || !valeur.isCode())
        return Answer::Yes;
    if (code.isEmpty())
        return Answer::No;
    if (readConstante(code))
        return Answer::Yes;
    const std::optional<ToucheConstante> wanted = askAboutUnknown(code);
    return wanted && chooseOrCreate(valeur, *wanted, force, filtre) ? Answer::YesRedisplay
                                                                    : Answer::No;
}

Answer checkValeur(FieldCall& call, bool force, const FiltreConstante& filtre)
{
    Operand* valeur = call.value.operand();
    if (!call.validating() || !valeur || !(call.zoom() || call.changed()))
        return Answer::Yes;
    const Operand typed = *valeur;
    Answer answer = CST_ControleCodeConstante(
        *valeur, call.zoom() ? ToucheConstante::Liste : ToucheConstante::Valider, force, filtre);
    // A list closed without a choice leaves what was typed, which nobody has checked yet.
    if (call.zoom() && answer == Answer::Yes && force && typed.isCode() &&
        !readConstante(typed.code().text()))
        answer = Answer::No;
    return answer;
}

Answer CST_ControleCodeConstante(FieldCall& call, const FiltreConstante& filtre)
{
    return checkValeur(call, true, filtre);
}

bool checkOperande(FieldCall& call)
{
    return (!call.zoom() && !call.changed()) || accepts(CST_ControleCodeConstante(call));
}

QString intituleConstante(const Operand& valeur)
{
    const auto constante = valeur.isCode() ? readConstante(valeur.code().text()) : std::nullopt;
    return constante ? constante->CT_Intitule.text() : QString();
}

} // namespace ravo
