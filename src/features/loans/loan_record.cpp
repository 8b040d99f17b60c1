// A loan and its schedule. Once it is unblocked its terms are frozen: only decisions change them.
#include "core/datamodel/employee/full_name.h"
#include "features/loans/loans.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/common/refusals.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecranPret = 751;
constexpr int listeEcheances = 2;

enum Message {
    TermesManquants = 5800,
    EcheanceImpossible = 5801,
    SansRubrique = 5802,
    TermesFiges = 5804
};

QString designation(const std::vector<F_SAL>& salaries)
{
    if (salaries.size() != 1)
        return programText(u"PRESAL").arg(salaries.size());
    return identiteSalarie(salaries.front());
}

// False when they are the same.
bool takeTermes(F_PRET& pret, const F_PRET& source)
{
    const auto termes = [](auto& p) {
        return std::tie(p.TG_TypeDePret, p.PR_MontantPret, p.PR_TauxInteret, p.PR_TauxTva,
                        p.PR_DureePret, p.PR_NbreEcheance, p.PR_PeriodiciteEcheance,
                        p.PR_DatePremierEcheance, p.PR_MontantEcheance, p.TG_Bareme);
    };
    if (termes(pret) == termes(source))
        return false;
    termes(pret) = termes(source);
    return true;
}

class FichePret : public Fiche<F_PRET> {
public:
    FichePret(const OptionsFiche& options, std::vector<F_SAL> salaries)
        : Fiche(options), salaries_(std::move(salaries))
    {
        bind("salarie", salarie_);
        declareCode(TypeTableGRH::TypeDePret, &F_PRET::TG_TypeDePret, "libelleType");
        declareCode(TypeTableGRH::ObjetDuPret, &F_PRET::TG_ObjetDuPret, "libelleObjet");
        declareCode(TypeTableGRH::EtablissementPreteur, &F_PRET::TG_Etabpreteur, "libellePreteur");
        declareCode(TypeTableGRH::Garantie, &F_PRET::TG_GarantieSalarie, "libelleGarantie");
        // Only a loan that the payslip pays back has an item there.
        onField(
            fiche.RU_RubriqueRembourse,
            {.display =
                 [this](FieldCall&) {
                     return type_.TG_.ImpactPaie != 0 ? Answer::Yes : Answer::Hidden;
                 },
             .validate = [](FieldCall& call) { return controlCode(call, NatureCode::Rubrique); }});
        declareTermes();
        visibleIf(fiche.PR_DifferentielMontant, [this] { return type_.TG_.Differentiel != 0; });
        bindRecord(ligne_, "echeance");
        MemoryRows::declare(*this, listeEcheances, echeances_,
                            [this](const F_AMORTIS& ligne) { ligne_ = ligne; });

        beforeSaving([this](CommandCall& call) { return complet() ? Check::GoOn : call.stay(); });
        whileSaving(
            [this] { return fige_ ? writeRetenue() : writeEcheancier(fiche) && preteAuxAutres(); });
    }

    void init() override
    {
        Fiche::init();
        TABGRH_DefinitMasqueCode(TypeTableGRH::TypeDePret);
    }

private:
    using CodeDuPret = ShortString<10> F_PRET::*;

    struct Code {
        int type;
        CodeDuPret code;
        QString libelle;
    };

    void declareCode(int type, CodeDuPret code, const char* nom)
    {
        Code& declared = codes_[type] = {type, code, {}};
        const bool terme = type == TypeTableGRH::TypeDePret;
        bind(nom, declared.libelle);
        onField(fiche.*code, {.display = [=, this](FieldCall&) { return etat(terme); },
                              .enter = [=, this](FieldCall&) { return etat(terme); },
                              .validate =
                                  [this, terme, &declared](FieldCall& call) {
                                      const Answer answer = controlCode(
                                          call, NatureCode::CodeTableGRH, declared.type);
                                      if (!accepts(answer) || !(call.changed() || call.zoom()))
                                          return answer;
                                      fiche.*declared.code = call.value.text();
                                      readLibelle(declared);
                                      if (terme)
                                          changeType();
                                      return Answer::YesRedisplay;
                                  }});
    }

    void readLibelle(Code& code)
    {
        code.libelle = libelleCode(NatureCode::CodeTableGRH, fiche.*code.code, code.type);
    }

    Answer etat(bool terme) const { return terme && fige_ ? Answer::Disabled : Answer::Yes; }

    // `suite` works out what follows from a term that has just been typed.
    void terme(const FieldKey& champ, std::function<void()> suite)
    {
        onField(champ, {.display = [this](FieldCall&) { return etat(true); },
                        .enter = [this](FieldCall&) { return etat(true); },
                        .validate =
                            [this, suite](FieldCall& call) {
                                if (!call.changed())
                                    return Answer::Yes;
                                if (call.value.number() < 0)
                                    return refuseAvec(call, programText(u"PRENEG"));
                                call.field.donnee.setNumber(call.value.number());
                                suite();
                                recompute();
                                return Answer::YesRedisplay;
                            }});
    }

    // The instalments have a number and an amount: either gives the other.
    void declareTermes()
    {
        const auto propose = [this] { completeEcheances(); };
        const auto compte = [this] {
            if (!parMontant_)
                compteEcheances(fiche);
            completeEcheances();
        };
        terme(fiche.PR_MontantPret, [=, this] {
            proposeTermes();
            propose();
        });
        terme(fiche.PR_TauxInteret, propose);
        terme(fiche.PR_TauxTva, propose);
        terme(fiche.PR_DureePret, [=, this] {
            parMontant_ = false;
            compte();
        });
        terme(fiche.PR_PeriodiciteEcheance, compte);
        terme(fiche.PR_NbreEcheance, [=, this] {
            parMontant_ = false;
            fiche.PR_DureePret =
                Int16(fiche.PR_NbreEcheance * moisParEcheance(fiche.PR_PeriodiciteEcheance));
            propose();
        });
        terme(fiche.PR_DatePremierEcheance, [] {});
        terme(fiche.PR_MontantEcheance, [this] {
            // Rounded, it leaves the number as it was typed: only the last one differs.
            const std::vector<F_AMORTIS> echeances = computeEcheancier(fiche);
            if (!parMontant_ && !echeances.empty() &&
                echeances.back().AP_Annuite <= 2 * fiche.PR_MontantEcheance)
                return;
            parMontant_ = fiche.PR_MontantEcheance != 0;
            completeEcheances();
        });
    }

    void completeEcheances()
    {
        if (!parMontant_)
            proposeMontantEcheance(fiche);
        else if (fiche.PR_MontantPret > 0)
            compteSelonMontantEcheance(fiche);
    }

    void changeType()
    {
        type_ = typeDePret(fiche.TG_TypeDePret);
        proposeTermes();
        completeEcheances();
        recompute();
    }

    void proposeTermes()
    {
        proposeSelonType(fiche, salaries_.front(), tauxDuPalier_);
        tauxDuPalier_ = tauxDuPalier(fiche);
    }

    void recompute() { echeances_ = computeEcheancier(fiche); }

    void newRecord() override
    {
        fiche.SA_Matricule = salaries_.front().SA_Matricule;
        fiche.RU_RubriqueRembourse = rubriqueDeRemboursementProposee();
        if (fiche.TG_TypeDePret.isEmpty())
            fiche.TG_TypeDePret = typeDePretPropose();
    }

    void recordLoaded() override
    {
        if (!creating()) {
            const auto salaries = openFile<F_SAL>();
            ChercheSalarie(salaries, fiche.SA_Matricule);
            salaries_ = {*salaries};
        }
        parMontant_ = false;
        tauxDuPalier_ = tauxDuPalier(fiche);
        salarie_ = designation(salaries_);
        setSubtitle(salarie_);
        echeances_ = creating() ? std::vector<F_AMORTIS>()
                                : echeancesDe(openFile<F_AMORTIS>(), fiche.PR_NoPret);
    }

    void showRecord() override
    {
        fige_ = fiche.PR_Pretdebloque;
        type_ = typeDePret(fiche.TG_TypeDePret);
        for (auto& [type, code] : codes_)
            readLibelle(code);
    }

    // A decision may have frozen the terms that were being typed: those that were lent stand.
    void othersMerged() override
    {
        if (!fiche.PR_Pretdebloque || !takeTermes(fiche, *fichier))
            return;
        echeances_ = echeancesDe(openFile<F_AMORTIS>(), fiche.PR_NoPret);
        refuse(TermesFiges);
    }

    bool complet()
    {
        if (fige_)
            return !changeDeRubrique() || (rubriqueAcceptee() && retenuePossible());
        const std::array present{!fiche.TG_TypeDePret.isEmpty(), fiche.PR_MontantPret > 0,
                                 fiche.PR_NbreEcheance > 0 || parMontant_,
                                 fiche.PR_DatePremierEcheance != 0};
        QStringList manques = programText(u"PREMQU").split(u';');
        for (std::size_t rang = present.size(); rang-- > 0;) {
            if (present[rang])
                manques.removeAt(rang);
        }
        if (!manques.isEmpty())
            return refuse(TermesManquants, manques.join(", "));
        if (computeEcheancier(fiche).empty())
            return refuse(EcheanceImpossible);
        if (!type_.TG_.ImpactPaie) {
            fiche.RU_RubriqueRembourse = 0;
            return true;
        }
        return rubriqueAcceptee() && echeanceAcceptee();
    }

    // A lighter one is agreed before the money is lent (article L3251-3 of the labour code).
    bool echeanceAcceptee() const
    {
        if (!creating() && fiche.PR_MontantEcheance == fichier->PR_MontantEcheance)
            return true;
        QStringList lourdes;
        for (const F_SAL& salarie : salaries_) {
            const std::optional<double> permise = echeancePermise(salarie.SA_Matricule);
            if (permise && fiche.PR_MontantEcheance > *permise)
                lourdes << programText(u"PRELOU").arg(designation({salarie}),
                                                      formatAmount(*permise));
        }
        return lourdes.isEmpty() ||
               MAIN_AfficheBoite(Boite::Question,
                                 programText(u"PREDIX").arg(formatAmount(fiche.PR_MontantEcheance)),
                                 lourdes.join('\n'), programText(u"PREQUA")) == Reponse::Oui;
    }

    bool rubriqueAcceptee() const
    {
        for (const F_SAL& salarie : salaries_) {
            if (fiche.RU_RubriqueRembourse == 0 ||
                !rubriqueSurBulletin(salarie.SA_No_Salarie, fiche.RU_RubriqueRembourse))
                return refuse(SansRubrique, designation({salarie}));
        }
        return true;
    }

    // --- A loan that is being repaid moves to another item

    bool changeDeRubrique() const
    {
        return fige_ && fiche.RU_RubriqueRembourse != fichier->RU_RubriqueRembourse;
    }

    // What the former item withheld leaves his payslip, which must be free.
    bool retenuePossible()
    {
        ancienne_ = fichier->RU_RubriqueRembourse;
        return bool(VerrouSalarie(salaries_.front().NoEnreg));
    }

    bool writeRetenue()
    {
        return ancienne_ == 0 || removeRetenue(fiche.SA_Matricule, std::exchange(ancienne_, 0));
    }

    static bool refuse(int message, const QString& detail = {})
    {
        MAIN_AfficheMessage(Boite::Information, message, detail);
        return false;
    }

    void beforeWrite() override
    {
        if (creating())
            fiche.PR_NoPret = UInt16(numeroDePretSuivant());
    }

    // The first one's loan is the record that the screen writes.
    bool preteAuxAutres()
    {
        return fiche.PR_NoPret != 0 &&
               (!creating() ||
                std::all_of(salaries_.begin() + 1, salaries_.end(), [this](const F_SAL& salarie) {
                    F_PRET pret = fiche;
                    pret.SA_Matricule = salarie.SA_Matricule;
                    return createPret(pret);
                }));
    }

    std::vector<F_SAL> salaries_;
    QString salarie_;
    std::map<int, Code> codes_;
    F_TABGRH type_;
    double tauxDuPalier_ = 0;
    bool parMontant_ = false; // the amount of the instalments was typed, and gives their number
    bool fige_ = false;
    int ancienne_ = 0; // the item that repaid it, when it is changed
    std::vector<F_AMORTIS> echeances_;
    F_AMORTIS ligne_;
};

// Answers who they are.
QStringList retireLesPartis(std::vector<F_SAL>& salaries)
{
    QStringList partis;
    FileOwner owner;
    const auto fiche = owner.files().add<F_RENSSAL>();
    std::erase_if(salaries, [&](const F_SAL& salarie) {
        const bool left =
            LIRE_SAL(owner.files(), salarie.SA_No_Salarie, LireSal::Fiche) && estPartiLe(*fiche);
        if (left)
            partis << identiteSalarie(salarie);
        return left;
    });
    return partis;
}

} // namespace

void PRET_G_GerePret(const OptionsFiche& options, std::vector<F_SAL> salaries)
{
    if (options.mode == ModeFiche::Creation) {
        const QStringList partis = retireLesPartis(salaries);
        if (!partis.isEmpty())
            MAIN_AfficheBoite(Boite::Information, programText(u"PREPAR"), partis.join('\n'));
        if (salaries.empty())
            return;
    }
    OuvreEcran(ecranPret, std::make_shared<FichePret>(options, std::move(salaries)),
               {.workspace = true});
}

void PRET_G_SaisitPrets(const DemandeSalarie& demande)
{
    EnsembleMarques marques = salariesDe(demande);
    std::vector<F_SAL> salaries;
    const auto fichier = openFile<F_SAL>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, fichier, &marques);)
        salaries.push_back(*fichier);
    if (!salaries.empty())
        PRET_G_GerePret({.mode = ModeFiche::Creation}, salaries);
}

} // namespace ravo
