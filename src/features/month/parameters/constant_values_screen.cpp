// The values of the usual constants on one screen. Field n shows the constant that the message
// record "VAL<nnn>" names.
#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/screens/standard/clashes.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int droitValeurs = 12900;
constexpr int ecranValeurs = 234;
constexpr int dernierChamp = 99; // those without a VAL text are free
// These are 1 or 0, and boxes to tick.
constexpr int premiereCase = 59, derniereCase = 63;
constexpr int champEffectif = 42;

bool estUneCase(int champ)
{
    return champ >= premiereCase && champ <= derniereCase;
}

class EcranValeurs : public ContexteStandard {
public:
    EcranValeurs()
    {
        for (int n = 1; n <= dernierChamp; ++n) {
            if (const auto enVigueur = findConstant(n))
                values_[n].stored = values_[n].typed = *enVigueur;
        }
        for (int n = premiereCase; n <= derniereCase; ++n)
            coches_[n] = values_.contains(n) && values_[n].typed.value() != 0;
        bindGroup(201, [this](int n) { return ValueRef(coches_[n]); });
        bindGroup(200, [this](int n) {
            return values_.contains(n) ? ValueRef(values_[n].typed) : ValueRef(nothing_);
        });
        bind("fnal", fnalDes50_);
        bind("formation", formationDes11_);
        if (const auto effectif = values_.find(champEffectif); effectif != values_.end())
            showRatesFor(effectif->second.typed.value());
        const auto isValue = [this](FieldCall& call) {
            if (call.value.operand()->isCode())
                return Answer::No;
            if (call.field.CodeChamp != champEffectif)
                return Answer::Yes;
            showRatesFor(call.value.operand()->value());
            return Answer::YesRedisplay;
        };
        onField(1, {.display =
                        [this](FieldCall& call) {
                            return values_.contains(call.field.CodeChamp) ? Answer::Yes
                                                                          : Answer::Disabled;
                        },
                    .validate = isValue});
        // The thresholds of the tax on wages, which few companies owe.
        onField(2, {.display =
                        [this, isDue = doitLaTaxeSurLesSalaires()](FieldCall& call) {
                            return isDue && values_.contains(call.field.CodeChamp) ? Answer::Yes
                                                                                   : Answer::Hidden;
                        },
                    .validate = isValue});
        // What only the present plan has, or only older ones.
        const auto shownIfKnown = [this](FieldCall& call) {
            return values_.contains(call.field.CodeChamp) ? Answer::Yes : Answer::Hidden;
        };
        onField(3, {.display = shownIfKnown, .validate = isValue});
        onField(4, {.display = shownIfKnown, .validate = [this](FieldCall& call) {
                        values_[call.field.CodeChamp].typed =
                            Operand::ofValue(call.value.integer() != 0);
                        return Answer::Yes;
                    }});
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return save(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return close(); });
    }

private:
    struct Value {
        Operand stored;
        Operand typed;
        bool changed() const { return typed.value() != stored.value(); }
    };

    // A company sees the rates that it pays, if its plan has them.
    void showRatesFor(double effectif)
    {
        enum Champ { FnalDes50 = 67, FormationDes11 = 68 };
        fnalDes50_ = effectif >= Loi::grandeEntreprise && values_.contains(FnalDes50);
        formationDes11_ =
            effectif >= Loi::effectifDeLaFormation && values_.contains(FormationDes11);
    }

    // Its value in the open month. A constant that has become a formula has no value to type.
    std::optional<Operand> findConstant(int field)
    {
        const QString code = programText(textKey(u"VAL", field, 3));
        BSEL_D_PoseCleConstante(*constantes_, code, 0);
        if (code.isEmpty() || !found(SCHERCHER(constantes_, 1)))
            return std::nullopt;
        DonneesDePaie donnees;
        const Operand* given = valeurDonnee(donnees, *constantes_, figuresDuMois());
        return given ? std::optional(Operand::ofValue(given->value())) : std::nullopt;
    }

    // What others have changed since it was read stands, unless the user changed it too.
    Clashes takeOthersChanges()
    {
        Clashes clashes;
        for (auto& [field, value] : values_) {
            const auto enVigueur = findConstant(field);
            if (!enVigueur || *enVigueur == value.stored)
                continue;
            const bool mine = value.changed();
            value.stored = *enVigueur;
            if (!mine)
                value.typed = value.stored;
            if (value.changed())
                clashes.push_back({.title = constantes_->CT_Intitule.text(),
                                   .mine = formatAmount(value.typed.value()),
                                   .theirs = formatAmount(value.stored.value()),
                                   .takeTheirs = [&value] { value.typed = value.stored; },
                                   .own = ValueRef(value.typed),
                                   .other = ValueRef(value.stored)});
        }
        return clashes;
    }

    // Answers the code of the constant that could not be written.
    std::optional<QString> VALCST_EnregistreValeurs()
    {
        Transaction transaction;
        for (const auto& [field, value] : values_) {
            if (!value.changed())
                continue;
            const QString code = programText(textKey(u"VAL", field, 3));
            if (!findConstant(field))
                return code;
            const RecordLock lock(constantes_);
            DetailConstante detail = readDetail(*constantes_);
            changeValeurDuMois(*constantes_, detail, value.typed);
            dateLaModification(constantes_->CT_DateModification, constantes_->CT_DateEffet);
            if (!lock || !written(SMODIFIER(constantes_)) || !writeDetail(*constantes_, detail))
                return code;
        }
        return transaction.commit() ? std::nullopt : std::optional(QString());
    }

    bool changed() const
    {
        return std::ranges::any_of(values_,
                                   [](const auto& entry) { return entry.second.changed(); });
    }

    // Whose own accident rate goes before the company's.
    static QStringList etablissementsAvecTaux(const Operand& tauxSociete)
    {
        constexpr int storedDecimals = 4;
        QStringList etablissements;
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            QStringList taux;
            for (const auto& tarif : site.ET_.AT_) {
                const auto sien = Operand::ofValue(ArrondiDecimales(storedDecimals, tarif.Taux));
                if (sien.value() > 0 && sien.value() != tauxSociete.value())
                    taux << LibelleOperande(sien) + " %";
            }
            if (!taux.isEmpty())
                etablissements << QString("%1 %2 (%3)")
                                      .arg(site.ET_Code.text().trimmed(),
                                           site.ET_Intitule.text().trimmed(), taux.join(", "));
        }
        return etablissements;
    }

    bool acceptChanges()
    {
        QStringList ecarts;
        for (const auto& [field, value] : values_) {
            if (!value.changed() || estUneCase(field) || !findConstant(field))
                continue;
            ecarts << ecartSuspect(*constantes_, value.stored, value.typed);
            if (constantes_->CT_Code != "TP_AT")
                continue;
            const QStringList autres = etablissementsAvecTaux(value.typed);
            if (!autres.isEmpty() &&
                MAIN_AfficheBoite(Boite::Question,
                                  programText(u"CSTSAT").arg(autres.join(" ; "))) != Reponse::Oui)
                return false;
        }
        ecarts.removeAll(QString());
        return ecarts.isEmpty() ||
               MAIN_AfficheBoite(Boite::Question, programText(u"CSTSAU").arg(ecarts.join(" ; "))) ==
                   Reponse::Oui;
    }

    // Those that were just changed. A town's rate, say, is often typed late.
    QStringList employerRates()
    {
        QStringList titles;
        for (const auto& [field, value] : values_) {
            if (value.changed() && findConstant(field) &&
                constantes_->CT_Code.text().startsWith(u"TP_"))
                titles << constantes_->CT_Intitule.text().trimmed();
        }
        return titles;
    }

    static bool hasClosedThisYear()
    {
        const int year = parametresPaie().PP_AnneeEnCours;
        for (const F_HAFF& payslip : records(openFile<F_HAFF>(), 1)) {
            if (DateDepuisJour(payslip.HA_Date).annee == year)
                return true;
        }
        return false;
    }

    ScreenAnswer save()
    {
        chooseBetween(takeOthersChanges(), ecran());
        if (!acceptChanges())
            return ScreenAnswer::Stay;
        const std::optional<QString> refused = VALCST_EnregistreValeurs();
        if (refused && !refused->isEmpty())
            MAIN_AfficheBoite(Boite::Information, programText(u"CSTREF").arg(*refused));
        if (const QStringList rates = refused ? QStringList() : employerRates();
            !rates.isEmpty() && hasClosedThisYear())
            MAIN_AfficheBoite(Boite::Information, programText(u"CSTCLO").arg(rates.join(", ")));
        return refused ? ScreenAnswer::Stay : ScreenAnswer::Close;
    }

    ScreenAnswer close()
    {
        if (!changed())
            return ScreenAnswer::Close;
        const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
        if (answer == Reponse::Enregistrer)
            return save();
        return answer == Reponse::Annuler ? ScreenAnswer::Stay : ScreenAnswer::Close;
    }

    File<F_CST> constantes_ = files().add<F_CST>();
    std::map<int, Value> values_;
    std::map<int, bool> coches_;
    bool fnalDes50_ = false;
    bool formationDes11_ = false;
    Operand nothing_ = Operand::ofCode({}); // shows as a blank
};

} // namespace

void CST_GS_Lance()
{
    if (requireRight(droitValeurs))
        OuvreEcran(ecranValeurs, std::make_shared<EcranValeurs>());
}

} // namespace ravo
