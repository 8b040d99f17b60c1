#include "core/payroll/constants/constant_files.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"

#include <QScopeGuard>

#include <algorithm>

namespace ravo {

namespace {

// The file goes back to its record, and the buffer to what may have been edited in it.
auto keepRecord(const File<F_CST>& constantes)
{
    return qScopeGuard([constantes, kept = *constantes] {
        if (kept.NoEnreg != 0)
            readRecord(constantes, kept.NoEnreg);
        *constantes = kept;
    });
}

// The constant that a line belongs to, and its flags.
auto fieldsOf(F_CST_RUBRIQUE& ligne)
{
    return std::tie(ligne.CRB_CodeConstante, ligne.ZR_CRB_FlagInfosGenerales);
}

auto fieldsOf(F_CST_CUMUL& ligne)
{
    return std::tie(ligne.CC_CodeConstante, ligne.ZR_CC_FlagInfosGenerales);
}

auto fieldsOf(F_CSTBMOD& ligne)
{
    return std::tie(ligne.CBM_CodeConstante, ligne.ZR_CBM_FlagInfosGenerales);
}

// Puts each line in the buffer for `change`, which is given its flags and answers whether it could.
template <typename R, typename Change>
bool changeLines(const File<R>& lignes, const CodeConstante& code, const Change& change)
{
    Transaction transaction(lignes);
    for (const R& ligne : lignesDeConstante(lignes, code)) {
        *lignes = ligne;
        if (!change(std::get<1>(fieldsOf(*lignes))))
            return false;
    }
    return transaction.commit();
}

bool namesIt(const F_CST& row, const CodeConstante& code)
{
    return std::ranges::any_of(
        std::array{row.CT_Constante1, row.CT_Constante2, row.CT_Constante3, row.CT_Constante4},
        [&](const Operand& o) { return o.kind != Operand::Literal && o.code() == code; });
}

bool refersTo(DonneesDePaie& donnees, const F_CST& constante, const CodeConstante& code)
{
    const bool isItsDate =
        lowByte<PeriodeConstante>(constante.CT_CodeOperateur) == PeriodeConstante::DeDateADate &&
        namesIt(constante, code);
    switch (constante.CT_TypeCst) {
    case ConstanteCumulBis:
    case ConstanteQuestion:
    case ConstanteReponse:
    case ConstanteEvenements:
        return false;
    case ConstanteSommeRubriques:
        return isItsDate;
    case ConstanteSommeCumuls:
        return isItsDate || std::ranges::count(donnees.cumulsSommes(constante.CT_Code), code,
                                               &F_CST_CUMUL::CC_CodeConstanteCumulIndi) > 0;
    default:
        break;
    }
    const int further = constante.CT_TypeCst == ConstanteBareme ? constante.CT_Operande3.get()
                        : constante.CT_TypeCst == ConstanteTest ? constante.CT_Operande2 != 0
                                                                : 0;
    for (int rank = 1; rank <= further; ++rank) {
        const F_CST* row = donnees.BSEL_D_LitConstante(codeDeSuite(constante.CT_Code), rank);
        if (row && namesIt(*row, code))
            return true;
    }
    return namesIt(constante, code);
}

} // namespace

bool BSEL_D_CumulSansConstante(const File<F_CST>& constantes, int numero)
{
    const auto kept = keepRecord(constantes);
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, numero);
    return !found(SCHERCHER(constantes, 2));
}

// On payslips, in their history, or from events that a payslip has yet to count.
static bool hasValues(int numero, const TDescripteurBase* bases)
{
    const auto cumuls = openFile<F_CUMSAL>(bases);
    const auto historique = openFile<F_HCUM>(bases);
    for (const F_SAL& salarie : records(openFile<F_SAL>(bases), 1)) {
        cumuls->SA_No_Salarie = salarie.SA_No_Salarie;
        cumuls->VB_Numero = numero;
        PrepareCleHistoConstante(*historique, salarie.SA_No_Salarie, numero, 0, 0);
        if (found(SCHERCHER(cumuls, 1)) || (hasRecord(SCHERCHER(historique, 1)) &&
                                            historique->SA_No_Salarie == salarie.SA_No_Salarie &&
                                            historique->HU_Constante == numero))
            return true;
    }
    for (const F_VALEURSGHRSAL& valeur : records(openFile<F_VALEURSGHRSAL>(bases), 1)) {
        if (valeur.VG_Type == VersCumul && valeur.VG_Constante == numero)
            return true;
    }
    return false;
}

int BSEL_D_NumeroCumulLibre(const TDescripteurBase* bases, int propose)
{
    const auto constantes = openFile<F_CST>(bases);
    const auto isFree = [&](int numero) {
        return BSEL_D_CumulSansConstante(constantes, numero) && !hasValues(numero, bases);
    };
    if (propose > Cumul::PremierUtilisateur && isSetMember(propose) && isFree(propose))
        return propose;
    int numero = Cumul::PremierUtilisateur;
    while (isSetMember(numero) && !isFree(numero))
        ++numero;
    return numero;
}

int BSEL_D_TypeAffiche(int type, int numero)
{
    const bool isOfUser =
        BSEL_D_ClasseCumul(numero) == BSEL_D_ClasseCumul(Cumul::PremierUtilisateur);
    return type == ConstanteCumul && isOfUser ? ConstanteCumulUtilisateur : type;
}

bool BSEL_D_SupprimeConstante(const File<F_CST>& constantes, const CodeConstante& code,
                              int premiereLigne)
{
    const auto kept = keepRecord(constantes);
    Transaction transaction(constantes);
    BSEL_D_PoseCleConstante(*constantes, code, premiereLigne);
    for ([[maybe_unused]] const F_CST& row : recordsOf(constantes, 1, &F_CST::CT_Code)) {
        if (!written(SDETRUIRE(constantes)))
            return false;
    }
    return transaction.commit();
}

std::vector<Dependance> BSEL_D_ListeDependances(const CodeConstante& code)
{
    DonneesDePaie donnees;
    TBaseF files;
    std::vector<Dependance> dependances;
    for (const F_CST& constante : records(files.add<F_CST>(), 1)) {
        if (constante.CT_Code[0] != '^' && refersTo(donnees, constante, code))
            dependances.push_back({constante.CT_Code, constante.CT_Intitule, constante.CT_TypeCst,
                                   constante.CT_CodeMemo});
    }
    return dependances;
}

template <LigneDeConstante R>
std::vector<R> lignesDeConstante(const File<R>& lignes, const CodeConstante& code)
{
    SVIDER(lignes);
    std::get<0>(fieldsOf(*lignes)) = code;
    std::vector<R> lines;
    for (R& ligne : recordsFromKey(lignes, 1)) {
        if (std::get<0>(fieldsOf(ligne)) != code)
            break;
        lines.push_back(ligne);
    }
    return lines;
}

template <LigneDeConstante R>
bool BSEL_D_SupprimeLignes(const File<R>& lignes, const CodeConstante& code)
{
    return changeLines(lignes, code, [&](Byte) { return written(SDETRUIRE(lignes)); });
}

template <LigneDeConstante R>
bool BSEL_D_CopieLignes(const File<R>& lignes, const CodeConstante& source,
                        const CodeConstante& cible, bool marque)
{
    return changeLines(lignes, source, [&](Byte& flags) {
        flags = marque;
        std::get<0>(fieldsOf(*lignes)) = cible;
        return written(SCREER(lignes));
    });
}

template <LigneDeConstante R>
bool BSEL_D_SupprimeLignesMarquees(const File<R>& lignes, const CodeConstante& code, int bit)
{
    return changeLines(lignes, code, [&](Byte flags) {
        return !(flags >> bit & 1) || written(SDETRUIRE(lignes));
    });
}

template <LigneDeConstante R>
bool BSEL_D_DemarqueLignes(const File<R>& lignes, const CodeConstante& code, int bit)
{
    return changeLines(lignes, code, [&](Byte& flags) {
        const Byte before = std::exchange(flags, Byte(flags & ~(1 << bit)));
        return flags == before || written(SMODIFIER(lignes));
    });
}

bool BSEL_D_LigneRubriqueDefaut(const File<F_CST_RUBRIQUE>& lignes, const CodeConstante& code,
                                bool sansMontant)
{
    if (!lignesDeConstante(lignes, code).empty())
        return true;
    BSEL_D_PoseCleRubriqueConstante(*lignes, code, 0);
    lignes->CRB_Element = Byte(Element::MontantSalarial);
    lignes->CRB_Operation = LigneAjoutee;
    lignes->CRB_MontantsACumuler = sansMontant ? 0 : MontantIntermediaire;
    return written(SCREER(lignes));
}

#define RAVO_SIDE_FILE(R)                                                                          \
    template std::vector<R> lignesDeConstante(const File<R>&, const CodeConstante&);               \
    template bool BSEL_D_SupprimeLignes(const File<R>&, const CodeConstante&);                     \
    template bool BSEL_D_CopieLignes(const File<R>&, const CodeConstante&, const CodeConstante&,   \
                                     bool);                                                        \
    template bool BSEL_D_SupprimeLignesMarquees(const File<R>&, const CodeConstante&, int);        \
    template bool BSEL_D_DemarqueLignes(const File<R>&, const CodeConstante&, int);
RAVO_SIDE_FILE(F_CST_RUBRIQUE)
RAVO_SIDE_FILE(F_CST_CUMUL)
RAVO_SIDE_FILE(F_CSTBMOD)

} // namespace ravo
