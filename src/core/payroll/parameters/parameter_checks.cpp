#include "core/payroll/parameters/parameter_checks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QLocale>

namespace ravo {
namespace {

class Arrondies {
public:
    Arrondies(Byte F_PAI::*parametre, int decimales)
        : decimales_(decimales), fewer_(decimales < parametresPaie().*parametre),
          elements_(elementsOf(parametre)),
          constants_(parametre == &F_PAI::PP_NbDecimales_Constante),
          rates_(parametre == &F_PAI::PP_NbDecimales_Taux)
    {
    }

    QStringList find()
    {
        // What the calculation works out has cents, however round the values that it starts from.
        constexpr int computedDecimals = 2;
        if (!rates_ && decimales_ < computedDecimals)
            found_ << programText(constants_ ? u"PPDECF" : u"PPDECA");
        if (!constants_) {
            checkItems({}, [](const F_RUB& rubrique, Element element) {
                return &operandeDeRubrique(rubrique, element);
            });
            checkWhatReplacesThem();
        }
        // The decimals of constants round what these read in the files, and no other value.
        if (constants_ || rates_)
            checkAccidentRates();
        return found_ + workedOut_;
    }

private:
    static std::vector<Element> elementsOf(Byte F_PAI::*parametre)
    {
        using enum Element;
        return parametre == &F_PAI::PP_NbDecimales_Taux   ? std::vector{TauxSalarial, TauxPatronal}
               : parametre == &F_PAI::PP_NbDecimales_Base ? std::vector{Base}
               : parametre == &F_PAI::PP_NbDecimales_Nombre ? std::vector{Nombre}
               : parametre == &F_PAI::PP_NbDecimales_Montant
                   ? std::vector{MontantSalarial, MontantPatronal}
                   : std::vector<Element>();
    }

    QString finer(double value) const
    {
        return ArrondiDecimales(mostDecimals, value) == ArrondiDecimales(decimales_, value)
                   ? QString()
                   : QLocale(QLocale::French).toString(value, 'g', 10);
    }

    // The value that would be rounded, or that it is worked out; empty when it stays as it is.
    QString finer(const Operand& given, int level = 0)
    {
        if (!given.isCode())
            return finer(given.value());
        const F_CST* named =
            level < deepestNaming ? donnees_.BSEL_D_LitConstante(given.code()) : nullptr;
        if (!named || (named->CT_Arrondi != 0 && named->CT_Arrondi <= decimales_ + 1))
            return {};
        if (named->CT_TypeCst == ConstanteValeur)
            return finer(named->CT_Constante1, level + 1);
        if (const Operand* figure = valeurDatee(donnees_, *named, figuresDuMois()))
            return finer(*figure, level + 1);
        if (named->CT_TypeCst == ConstanteTest) {
            const QString first = finer(named->CT_Constante3, level + 1);
            return first.isEmpty() ? finer(named->CT_Constante4, level + 1) : first;
        }
        return rates_ && fewer_ ? calculated_ : QString();
    }

    void checkItems(const QString& owner, const auto& operandOf)
    {
        for (const F_RUB* rubrique : donnees_.rubriquesActives()) {
            for (const Element element : elements_) {
                const Operand* given = operandOf(*rubrique, element);
                const QString value = given ? finer(*given) : QString();
                const QString line = QString("%1%2 %3 : %4")
                                         .arg(owner)
                                         .arg(int(rubrique->RU_Rubrique))
                                         .arg(rubrique->RU_Intitule.text(), value);
                QStringList& found = value == calculated_ ? workedOut_ : found_;
                if (!value.isEmpty() && !found.endsWith(line))
                    found << line;
            }
        }
    }

    // What a model or an employee's payslip gives goes before the item's own value.
    void checkWhatReplacesThem()
    {
        for (const F_BMOD& modele : records(openFile<F_BMOD>(), 1)) {
            const auto* lu = donnees_.modele(modele.BM_Code);
            checkItems(programText(u"CSTMOD").arg(int(modele.BM_Code)) + ", ",
                       [lu](const F_RUB& rubrique, Element element) {
                           return lu ? operandeDeModele(lu->lignes, rubrique, element) : nullptr;
                       });
        }
        Class_BulletinSalarie bulletin;
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            bulletin.LireFichier(salarie.SA_No_Salarie);
            checkItems(programText(u"CSTSAL").arg(salarie.SA_Matricule.text().trimmed()) + ", ",
                       [&](const F_RUB& rubrique, Element element) -> const Operand* {
                           const LigneBulletin ligne(bulletin, rubrique);
                           return ligne.has(element) ? &ligne.operande(element) : nullptr;
                       });
        }
    }

    void checkAccidentRates()
    {
        constexpr int storedDecimals = 4;
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            for (const auto& tarif : site.ET_.AT_) {
                const QString value = finer(ArrondiDecimales(storedDecimals, tarif.Taux));
                if (!value.isEmpty())
                    found_ << programText(u"PPDEAT").arg(site.ET_Code.text().trimmed()) + " : " +
                                  value;
            }
        }
    }

    static constexpr int deepestNaming = 10; // one may name itself

    const int decimales_;
    const bool fewer_; // than now
    const std::vector<Element> elements_;
    const bool constants_;
    const bool rates_;
    const QString calculated_ = programText(u"PPDECC");
    DonneesDePaie donnees_;
    QStringList found_;
    QStringList workedOut_; // named last: their values may turn out round
};

} // namespace

QStringList valeursArrondies(Byte F_PAI::*parametre, int decimales)
{
    const Sablier sablier;
    return Arrondies(parametre, decimales).find();
}

bool tranchesEnOrdre(const F_PAI& parametres)
{
    return parametres.PP_RapportTB >= 1 && parametres.PP_RapportTC >= parametres.PP_RapportTB;
}

QStringList plafondsSuspects(const F_PAI& avant, const F_PAI& parametres)
{
    QStringList ecarts;
    for (const auto& [titre, plafond] : {std::pair(u"PPRATB", &F_PAI::PP_RapportTB),
                                         {u"PPRATC", &F_PAI::PP_RapportTC},
                                         {u"PPABAT", &F_PAI::PP_Plafond_Abat}})
        ecarts << ecartSuspect(programText(titre), avant.*plafond, parametres.*plafond);
    ecarts.removeAll(QString());
    return ecarts;
}

} // namespace ravo
