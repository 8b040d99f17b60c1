// The page of the employee record that shows his payroll items and his base values.
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/texts.h"
#include "features/employees/record/employee_record.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {
namespace {

// The employee's active payslip lines and his base values, as two grids.
class PageRubriques {
public:
    PageRubriques(FicheSalarie& fiche, const F_RENSSAL& personnel, bool& modifiee)
        : fiche_(fiche), personnel_(personnel), modifiee_(modifiee)
    {
    }

    void declareLists()
    {
        MemoryRows::declare(fiche_, listeRubriques, rubriques_, [this](const F_RUB* rubrique) {
            showRubrique(*rubrique);
        }).beforeFill = [this] { readRubriques(); };
        MemoryRows::declare(fiche_, listeCumuls, constantes_, [this](const F_CST* constante) {
            showCumul(*constante);
        }).beforeFill = [this] { readAllCumuls(); };
    }

    void showRubrique(const F_RUB& rubrique)
    {
        rubrique_ = rubrique;
        for (std::size_t element = 0; element < elements_.size(); ++element)
            elements_[element] = valeurRetenue(Element(element));
    }

    void showCumul(const F_CST& constante)
    {
        constante_ = constante;
        code_ = constante_.CT_Code.text();
        const F_CUMSAL* cumul =
            CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(fiche_), constante_.CT_Operande1);
        cumul_ = cumul ? *cumul : F_CUMSAL();
    }

    Answer element(FieldCall& call, Element element)
    {
        const LigneBulletin ligne(Get_PBulletinSalarie(fiche_), rubrique_);
        const bool used = ligne && ligne.has(element) && formulaUses(rubrique_.RU_Formule, element);
        if (!call.validating()) {
            if (!used)
                return call.entering() ? Answer::No : Answer::Hidden;
            const bool own = ligne.operande(element).isEntered();
            const bool amount =
                element == Element::MontantSalarial || element == Element::MontantPatronal;
            if (call.entering())
                return Answer::Yes;
            if (amount && !own && rubrique_.RU_Formule != FormuleMontant)
                return Answer::No; // it is calculated
            const Operand& shown = elements_[int(element)];
            if (shown.isCode())
                montreValeurConnue(call.field, valeurDuCode(shown));
            else if (!own && shown.value() == 0)
                return Answer::No; // nobody has typed it
            return own ? Answer::Highlighted : Answer::Yes;
        }
        // Emptying a cell gives it back to the calculation, whereas a typed 0 stands.
        const bool emptied = !call.zoom() && call.key == Qt::Key_Delete;
        if (!used || !(emptied || checkOperande(call)))
            return Answer::No;
        Operand& operande = ligne.operande(element);
        const auto giveBack = [&] {
            operande = {};
            *call.value.operand() = elements_[int(element)] = valeurRetenue(element);
            return ligne.store() ? Answer::YesRedisplay : Answer::No;
        };
        if (emptied && operande.isEntered()) {
            modifiee_ = true;
            return giveBack();
        }
        if (!call.changed())
            return Answer::Yes;
        const VariableDuNombre source = variable(element);
        if (emptied && !source.constante) // what his model or the item gives is not his own
            return giveBack();
        if (refuseNombre(source))
            return Answer::No;
        if (source.constante) {
            const bool typed = emptied ? rendLeNombre(Get_PCumulSalarie(fiche_), *source.constante)
                                       : saisitNombre(Get_PCumulSalarie(fiche_), *source.constante,
                                                      *call.value.operand());
            if (!typed)
                return Answer::No;
            modifiee_ = true;
            return giveBack(); // or it would be paid in the place of the variable
        }
        const Byte flags = operande.flags | Operand::Entered;
        operande = *call.value.operand();
        operande.flags = flags;
        modifiee_ = true;
        return ligne.store() ? Answer::YesRedisplay : Answer::No;
    }

    Answer valeurDeBase(FieldCall& call)
    {
        if (!checkOperande(call))
            return Answer::No;
        if (!call.changed())
            return Answer::Yes;
        Class_CumulSalarie& cumuls = Get_PCumulSalarie(fiche_);
        F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, constante_.CT_Operande1);
        if (!cumul)
            return Answer::No;
        cumul->VB_.ElementCum = *call.value.operand();
        modifiee_ = true;
        return yesIf(CSAL_X_Ecr_Cum_Sal(cumuls, *cumul));
    }

    // Both follow the row that is being shown.
    void declareComputedColumns()
    {
        constexpr int Calcule = 952;
        fiche_.bind("montantCalcule", montant_);
        fiche_.bind("valeurCalculee", cumul_.VB_.ValeurCum_.Intermediaire);
        fiche_.onField(Calcule, [this](FieldCall&) {
            const LigneBulletin ligne(Get_PBulletinSalarie(fiche_), rubrique_);
            montant_ = ligne ? double(ligne.valeur(Element::MontantSalarial)) : 0;
            return yesIf(montant_ != 0);
        });
    }

    void bindColumns()
    {
        enum Groupe { Elements = 213, Rubrique = 214, ValeurDeBase = 217 };
        fiche_.bindGroup(Elements, [this](int element) { return ValueRef(elements_.at(element)); });
        fiche_.bind(Rubrique, 1, rubrique_.RU_Rubrique);
        fiche_.bind(Rubrique, 2, rubrique_.RU_Intitule);
        fiche_.bind(ValeurDeBase, 1, code_);
        fiche_.bind(ValeurDeBase, 2, constante_.CT_Intitule);
        fiche_.bind(ValeurDeBase, 3, cumul_.VB_.ElementCum);
        fiche_.bind(ValeurDeBase, 4, cumul_.VB_.ValeurCum_.Mois);
        fiche_.bind(ValeurDeBase, 5, cumul_.VB_.ValeurCum_.Annee);
    }

    static constexpr int listeRubriques = 21;
    static constexpr int listeCumuls = 22;
    static constexpr int nombreElements = 6;

private:
    // Several items share a constant.
    double valeurDuCode(const Operand& operande)
    {
        const auto [place, isNew] = valeurs_.try_emplace(operande.code().text());
        if (isNew)
            place->second = fiche_.valeurDuCode(operande);
        return place->second;
    }

    void readRubriques()
    {
        valeurs_.clear();
        rubriques_.clear();
        for (const F_RUB* rubrique : donnees_.rubriquesActives()) {
            if (LigneBulletin(Get_PBulletinSalarie(fiche_), *rubrique).estActive())
                rubriques_.push_back(rubrique);
        }
    }

    // Those that have a default are meant to be entered; the pay and the hours have their own page.
    void readAllCumuls()
    {
        constantes_.clear();
        for (const auto& [numero, constante] : donnees_.constantesDesCumuls()) {
            if (constante.CT_Constante1.isEntered() && !ValeursDuContrat().operande(numero) &&
                &cumulTable(numero) == &F_CUMSAL::table())
                constantes_.push_back(&constante);
        }
    }

    VariableDuNombre variable(Element element)
    {
        return variableDuNombre(donnees_, Get_PBulletinSalarie(fiche_),
                                personnel_.FP_Salaire_.BulletinModele, rubrique_, element);
    }

    // His own value, else his model's, else the item's.
    Operand valeurRetenue(Element element)
    {
        const LigneBulletin ligne(Get_PBulletinSalarie(fiche_), rubrique_);
        if (!ligne || !ligne.has(element))
            return {};
        if (ligne.operande(element).isEntered())
            return ligne.operande(element);
        if (const VariableDuNombre source = variable(element); source.constante && !source.fermee) {
            const Operand saisi = nombreSaisi(Get_PCumulSalarie(fiche_), *source.constante);
            if (saisi.isEntered())
                return saisi;
        }
        const auto* modele = donnees_.modele(personnel_.FP_Salaire_.BulletinModele);
        const Operand* duModele =
            modele ? operandeDeModele(modele->lignes, rubrique_, element) : nullptr;
        return duModele && duModele->isEntered() ? *duModele
                                                 : operandeDeRubrique(rubrique_, element);
    }

    FicheSalarie& fiche_;
    const F_RENSSAL& personnel_;
    bool& modifiee_;
    DonneesDePaie donnees_;
    std::vector<const F_RUB*> rubriques_;
    std::vector<const F_CST*> constantes_;
    std::map<QString, double> valeurs_; // of the constants, by their codes

    // The rows being shown.
    F_RUB rubrique_;
    std::array<Operand, nombreElements> elements_;
    double montant_ = 0;
    F_CST constante_;
    QString code_;
    F_CUMSAL cumul_;
};

} // namespace

void FicheSalarie::declareRubriques()
{
    constexpr int fonctionPremierElement = 901;
    constexpr int fonctionValeurDeBase = 950;
    const auto page = std::make_shared<PageRubriques>(*this, personnel_, lignesModifiees_);
    page->bindColumns();
    page->declareComputedColumns();
    for (int element = 0; element < PageRubriques::nombreElements; ++element) {
        onField(fonctionPremierElement + element,
                [page, element](FieldCall& call) { return page->element(call, Element(element)); });
    }
    onValidate(fonctionValeurDeBase, [page](FieldCall& call) { return page->valeurDeBase(call); });
    page->declareLists();
}

} // namespace ravo
