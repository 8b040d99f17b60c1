#include "features/parameters/constants/constant_print.h"

#include "core/datamodel/company/run_mode.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_list.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using enum ModeEditionConstantes;

constexpr int groupeDesMasques = 11;
constexpr int masqueExport = 1;
constexpr int tableArrondis = 4208;
constexpr int tableMethodes = 4209;
constexpr int commandeTousLesTypes = 50;
constexpr int commandeAucunType = 51;

// From the first text to the last, which the screen keeps in order. An empty last one is no limit.
struct Intervalle {
    QString de;
    QString a;

    bool contains(const QString& text) const
    {
        return !codeBefore(text, de) && (a.isEmpty() || !codeBefore(a, text));
    }
};

class EditionConstantes : public EditionIntervalle {
public:
    explicit EditionConstantes(ModeEditionConstantes mode) : mode_(mode)
    {
        std::vector<Borne> codes;
        for (const F_CST& constante : records(constantes_, 1)) {
            if (estListee(constante))
                codes.push_back({constante.CT_Code.text(), constante.CT_Intitule});
        }
        declareRange(codes, [](QString& code, const QString& depart) {
            return CST_L_ChoisitConstante(code, {.depart = depart});
        });
        plage_.bornesAbregees = true;
        declareOptions();

        bind(200, 1, type_);
        bind(200, 2, valeur_);
        bind(200, 3, ligne_);
        onLevel(0, lectureDuFichier(constantes_, 1, [this] { return loadIfWanted(); }),
                [this] { return Blocs{lignes_.isEmpty() ? 1 : 2}; });
        onLevel(1, [this](DemandeFiche demande) {
            const int answer = readFrom(lignes_, position_, demande);
            if (answer != ReponseFiche::Fin)
                ligne_ = *position_;
            return answer;
        });
    }

private:
    void declareOptions()
    {
        declareBounds("memo", memo_);
        declareBounds("miseAJour", miseAJour_);
        bind("edition", mode_);
        bind("date", date_);
        bind("types", types_);
        onField(mode_, [](FieldCall& call) {
            if (call.displaying() && !EstModeTraitementLot() && !maintenanceDuPlan())
                RetireCodes(call.field, 1u << int(Nouvelles) | 1u << int(DateDEffet));
            return call.validating() ? Answer::YesRedisplay : Answer::Yes;
        });
        enabledIf(date_, [this] { return mode_ == MisesAJour || mode_ == DateDEffet; });
        tickKinds(true);
    }

    void declareBounds(const QString& nom, Intervalle& bounds)
    {
        bind(nom + "De", bounds.de);
        bind(nom + "A", bounds.a);
        onValidate(bounds.de, [&bounds](FieldCall& call) {
            if (!bounds.a.isEmpty() && codeBefore(bounds.a, call.value.text()))
                bounds.a = call.value.text();
            return Answer::YesRedisplay;
        });
        onValidate(bounds.a, [&bounds](FieldCall& call) {
            if (call.value.text().isEmpty() || !codeBefore(call.value.text(), bounds.de))
                return Answer::Yes;
            MAIN_AfficheMessage(Boite::Information, MessageStandard::IntervalleInverse);
            return Answer::No;
        });
    }

    bool EvenementCommande(int commande) override
    {
        if (commande != commandeTousLesTypes && commande != commandeAucunType)
            return false;
        tickKinds(commande == commandeTousLesTypes);
        return true;
    }

    void tickKinds(bool ticked)
    {
        for (int type = ConstanteCalcul; type <= ConstanteCumulUtilisateur; ++type)
            types_.set(type, ticked);
    }

    bool composeRangs() override
    {
        setMasque(groupeDesMasques, export_ ? masqueExport : 0);
        return ChercheFicheFiltree(constantes_, 1, true, [this] { return loadIfWanted(); }) ||
               nothingToPrint();
    }

    bool wanted(const F_CST& c) const
    {
        if (!estListee(c) || !inRange(c.CT_Code.text()) || !memo_.contains(c.CT_CodeMemo) ||
            !miseAJour_.contains(c.CT_CodeDeMiseAJour) ||
            !types_.test(BSEL_D_TypeConstanteEffectif(c)))
            return false;
        if (mode_ == Nouvelles)
            return c.ZR_CT_FlagInfosGenerales & MarqueConstante::Nouvelle;
        if (mode_ == MisesAJour || mode_ == DateDEffet)
            return (mode_ == MisesAJour ? c.CT_DateDeMiseAJour : c.CT_DateEffet) == date_;
        return true;
    }

    QStringList linesUnder(const F_CST& c) const
    {
        QStringList lines;
        if (mode_ == Utilisations) {
            for (const Dependance& user : BSEL_D_ListeDependances(c.CT_Code))
                lines << programText(u"CSTUTI").arg(user.code.text(), user.intitule,
                                                    nomDuType(user.type));
            return lines;
        }
        if (mode_ == MisesAJour || mode_ == Commentaires) {
            lines = {c.CT_CodeDeMiseAJour, c.CT_MotifDeMiseAJour, c.CT_DescriptifDeMiseAJour,
                     c.CT_SpecificitesPopulation, c.CT_SpecificitesCommentaire};
            lines.removeAll(QString());
            const auto jour = [](DayNumber date) { return date ? FormateDate(date) : "…"; };
            if (c.CT_DateDeDebutDApplication != 0 || c.CT_DateDeFinDApplication != 0)
                lines << programText(u"ECH002").arg(jour(c.CT_DateDeDebutDApplication),
                                                    jour(c.CT_DateDeFinDApplication));
            return lines;
        }
        const int type = c.CT_TypeCst;
        const bool isSum = type == ConstanteSommeCumuls || type == ConstanteSommeRubriques;
        const bool onItsRow =
            ((type == ConstanteValeur || type == ConstantePredefinie) && mode_ != Conversion) ||
            type == ConstanteQuestion;
        if (mode_ == Sommaire || (mode_ == LignesDesSommes && !isSum))
            return lines;
        if (!onItsRow)
            lines = RedigeConstante(c, readDetail(c),
                                    {.complete = true, .monetaire = mode_ == Conversion});
        if (c.CT_Arrondi != 0)
            lines << programText(u"CSTARR").arg(
                LibelleCodeTable(tableArrondis, c.CT_Arrondi + 1).toLower(),
                LibelleCodeTable(tableMethodes, c.CT_MethodeArrondi + 1).toLower());
        return lines;
    }

    bool loadIfWanted()
    {
        const F_CST& c = *constantes_;
        if (!wanted(c))
            return false;
        lignes_ = linesUnder(c);
        type_ = nomDuType(BSEL_D_TypeConstanteEffectif(c));
        valeur_ = c.CT_TypeCst == ConstanteValeur ? LibelleOperande(c.CT_Constante1) : QString();
        return mode_ != Utilisations || !lignes_.isEmpty();
    }

    const File<F_CST> constantes_ = files().add<F_CST>();
    ModeEditionConstantes mode_;
    Intervalle memo_;
    Intervalle miseAJour_;
    Day date_ = DonneDateDuJour();
    BitSet<8> types_;

    QString type_;
    QString valeur_;
    QStringList lignes_;
    QStringList::iterator position_;
    QString ligne_;
};

} // namespace

void CST_E_ImprimeConstantes(ModeEditionConstantes mode)
{
    OuvreEcran(ecranEditionConstantes, std::make_shared<EditionConstantes>(mode));
}

} // namespace ravo
