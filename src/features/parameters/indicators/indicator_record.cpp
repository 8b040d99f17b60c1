// The definition of an indicator, and the keypad of its expression.
#include "features/parameters/indicators/indicator_screens.h"

#include "core/database/company/bases.h"
#include "core/payroll/indicators/indicators.h"
#include "core/runtime/interaction.h"
#include "core/session/choosers.h"
#include "features/parameters/constants/expression_keypad.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"

#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int ecranClavier = 5816;
constexpr int expressionFausse = 5815;
constexpr int indicateurInconnu = 5817;
enum Touche { PremiereTouche = 205, DerniereTouche = 228 };

class Clavier : public ContexteStandard {
public:
    explicit Clavier(QString expression) : texte(std::move(expression))
    {
        bind("expression", texte);
        bind("etat", etat_);
        for (int touche = PremiereTouche; touche <= DerniereTouche; ++touche)
            FIN_STD_DeclareCommande(touche, [this, touche] {
                clavier_.execute(touche);
                return ScreenAnswer::Redisplay;
            });
        FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
            return texte.isEmpty() ||
                           (clavier_.FORMCALC_Valide() && FORMCALC_ControleConstantes(texte))
                       ? Check::GoOn
                       : call.stay();
        });
    }

    QString texte;

private:
    static QString chooseReference()
    {
        QString code;
        return BIL_L_ChoisitIndicateur(code) ? QString::number(code.toInt()) : QString();
    }

    QString etat_;
    ClavierExpression clavier_{
        texte,
        etat_,
        {.capacite = decltype(F_BIL::IB_Expression)::capacity, .chooseReference = chooseReference}};
};

class FicheIndicateur : public FicheCodee<F_BIL> {
public:
    explicit FicheIndicateur(const OptionsFiche& options)
        : FicheCodee(options, [](F_BIL& fiche) { return ValueRef(fiche.IB_Code); }, {})
    {
        markStubsIn(fiche.ZR_IB_FlagInfosGenerales);
        onValidate(fiche.IB_Valeur, [](FieldCall& call) {
            const bool coded = call.zoom() || call.value.operand()->isCode();
            return coded ? controlCode(call, NatureCode::Constante) : Answer::Yes;
        });
        onValidate(fiche.IB_Expression, [this](FieldCall& call) {
            if (call.zoom()) {
                const auto clavier = std::make_shared<Clavier>(call.value.text());
                if (OuvreEcran(ecranClavier, clavier) != Commande::Valider)
                    return Answer::No;
                call.value.setText(clavier->texte);
                return Answer::YesRedisplay;
            }
            const QString texte = call.value.text();
            const bool complete = texte.isEmpty() || !FORMCALC_Erreur(texte);
            if (complete && citesKnown(texte))
                return yesIf(FORMCALC_ControleConstantes(texte));
            MAIN_AfficheMessage(Boite::Information,
                                complete ? indicateurInconnu : expressionFausse);
            return Answer::No;
        });
    }

private:
    // Any other would count for 0. A sum ("#1:12") takes those that there are.
    bool citesKnown(const QString& expression) const
    {
        static const QRegularExpression reference("#([0-9]+)(:[0-9]+)?");
        const File<F_BIL> indicateurs = openFile<F_BIL>();
        for (const QRegularExpressionMatch& match : reference.globalMatch(expression)) {
            if (match.hasCaptured(2))
                continue;
            indicateurs->IB_Code = codeIndicateur(match.captured(1));
            const bool later =
                !fiche.IB_Code.isBlank() && fiche.IB_Code.text() < indicateurs->IB_Code.text();
            if (later || !found(SCHERCHER(indicateurs, 1)) ||
                indicateurs->IB_Formule == FormuleIndicateur::Titre)
                return false;
        }
        return true;
    }

    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.IB_Formule = FormuleIndicateur::Somme;
        fiche.IB_Imprimable = 1;
    }
    void recordLoaded() override { setSubtitle(fiche.IB_Intitule); }

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && creating()) {
            if (call.value.text().trimmed().toInt() <= 0)
                return Answer::No;
            call.value.setText(codeIndicateur(call.value.text()));
        }
        return FicheCodee::saisieDuCode(call);
    }
};

} // namespace

void BIL_G_OuvreIndicateur(const OptionsFiche& options)
{
    openFiche<FicheIndicateur>(EcransIndicateurs::Indicateur, options);
}

void BIL_G_OuvreClavier()
{
    OuvreEcran(ecranClavier, std::make_shared<Clavier>("#1+#2"));
}

} // namespace ravo
