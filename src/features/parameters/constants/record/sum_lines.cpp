#include "features/parameters/constants/record/sum_lines.h"

#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/formulas.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int champDesCumuls = 11;

constexpr int ecranRubrique = 1170;
constexpr int ecranCumul = 1171;

// What either kind of line holds.
struct Ligne {
    int rubrique = 0;
    QString cumul;
    int element = 0;
    int operation = 0;
    std::array<bool, 4> montants{}; // by bit of MontantsACumuler

    bool operator==(const Ligne&) const = default;

    Byte masque() const
    {
        Byte bits = 0;
        for (std::size_t bit = 0; bit < montants.size(); ++bit)
            bits |= Byte(montants[bit] << bit);
        return bits;
    }
    void setMasque(int bits)
    {
        for (std::size_t bit = 0; bit < montants.size(); ++bit)
            montants[bit] = bits >> bit & 1;
    }
};

class EditionLigne : public ContexteStandard {
public:
    EditionLigne(std::vector<Ligne>& lignes, std::size_t rang, PeriodeConstante periode,
                 bool consultation = false)
        : ContexteStandard(consultation), lignes_(lignes), rang_(rang), periode_(periode),
          ligne_(lignes[rang])
    {
        bind("rubrique", ligne_.rubrique);
        bind("cumul", ligne_.cumul);
        bind("intitule", intitule_);
        bind("element", ligne_.element);
        bind("operation", ligne_.operation);
        for (int bit = 0; bit < 4; ++bit)
            bind(QString("montant%1").arg(bit + 1), ligne_.montants[bit]);

        onValidate(FieldKey::value(ligne_.rubrique),
                   [this](FieldCall& call) { return enterRubrique(call); });
        onField(intitule_, [this](FieldCall&) {
            intitule_ = ligne_.cumul.isEmpty() ? intituleDeLaRubrique(ligne_.rubrique)
                                               : intituleConstante(Operand::ofCode(ligne_.cumul));
            return Answer::Yes;
        });
        onValidate(FieldKey::value(ligne_.element),
                   [this](FieldCall& call) { return enterElement(call); });
        enabledIf(ligne_.montants[0],
                  [this] { return enCours() || periode_ == PeriodeConstante::DeDateADate; });
        enabledIf(champDesCumuls, [this] { return enCours(); });

        declareSaving([this] { return ligne_ != lignes_[rang_]; },
                      [this] {
                          lignes_[rang_] = ligne_;
                          return true;
                      });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return step(rang_ - 1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return step(rang_ + 1); });
    }

private:
    bool enCours() const { return periode_ == PeriodeConstante::EnCours; }

    Answer enterRubrique(FieldCall& call)
    {
        if (!accepts(controlCode(call, NatureCode::Rubrique)))
            return Answer::No;
        const int code = int(call.value.integer());
        if (code == lignes_[rang_].rubrique || !std::ranges::count(lignes_, code, &Ligne::rubrique))
            return Answer::YesRedisplay;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
        return Answer::No;
    }

    // Some elements have no totals, and the regularisation base has only that of the year.
    Answer enterElement(FieldCall& call)
    {
        if (!call.changed() || !enCours())
            return Answer::Yes;
        using enum Element;
        const auto element = Element(call.value.integer());
        if (element == Assiette)
            ligne_.setMasque(MontantAnnee);
        else if (element <= TauxSalarial || element == TauxPatronal || element == BaseCotisation)
            ligne_.setMasque(MontantIntermediaire);
        return Answer::YesRedisplay;
    }

    ScreenAnswer step(std::size_t target)
    {
        if (!mayLeave())
            return ScreenAnswer::Stay;
        if (target < lignes_.size())
            rang_ = target;
        ligne_ = lignes_[rang_];
        return ScreenAnswer::Redisplay;
    }

    std::vector<Ligne>& lignes_;
    std::size_t rang_;
    PeriodeConstante periode_;
    Ligne ligne_;
    QString intitule_;
};

} // namespace

void editLignesDeRubriques(std::vector<F_CST_RUBRIQUE>& lignes, std::size_t rang,
                           PeriodeConstante periode, bool consultation)
{
    std::vector<Ligne> edited;
    for (const F_CST_RUBRIQUE& ligne : lignes) {
        edited.push_back({ligne.CRB_CodeRubrique, {}, ligne.CRB_Element, ligne.CRB_Operation});
        edited.back().setMasque(ligne.CRB_MontantsACumuler);
    }
    OuvreEcran(ecranRubrique, std::make_shared<EditionLigne>(edited, rang, periode, consultation));
    for (std::size_t row = 0; row < lignes.size(); ++row) {
        lignes[row].CRB_CodeRubrique = edited[row].rubrique;
        lignes[row].CRB_Element = Byte(edited[row].element);
        lignes[row].CRB_Operation = Byte(edited[row].operation);
        lignes[row].CRB_MontantsACumuler = edited[row].masque();
    }
}

void editLignesDeCumuls(std::vector<F_CST_CUMUL>& lignes, std::size_t rang,
                        PeriodeConstante periode, bool consultation)
{
    std::vector<Ligne> edited;
    for (const F_CST_CUMUL& ligne : lignes) {
        edited.push_back({0, ligne.CC_CodeConstanteCumulIndi.text(), 0, ligne.CC_Operation});
        edited.back().setMasque(ligne.CC_MontantsACumuler);
    }
    OuvreEcran(ecranCumul, std::make_shared<EditionLigne>(edited, rang, periode, consultation));
    for (std::size_t row = 0; row < lignes.size(); ++row) {
        lignes[row].CC_Operation = Byte(edited[row].operation);
        lignes[row].CC_MontantsACumuler = edited[row].masque();
    }
}

void declareSumLineSamples()
{
    for (const int ecran : {ecranRubrique, ecranCumul}) {
        declareScreenSample(ecran, [ecran] {
            std::vector<Ligne> lignes{
                {0, ecran == ecranCumul ? "BRUT" : "", 0, LigneAjoutee, {true}}};
            OuvreEcran(ecran, std::make_shared<EditionLigne>(lignes, 0, PeriodeConstante::EnCours));
        });
    }
}

} // namespace ravo
