// The salary certificates of an employee who is away: illness, birth, work accident.
#include "features/documents/certificate_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/common/field_rules.h"

namespace ravo {
namespace {

constexpr int messagePaternite = 6218;
constexpr int tableReponses = 321;

// The labels of the dates that a reference period needs.
QString firstMissing(std::initializer_list<std::pair<DayNumber, const char*>> dates)
{
    for (const auto& [date, label] : dates) {
        if (date == 0)
            return programText(QString::fromLatin1(label));
    }
    return {};
}

struct PeriodeDemandee {
    DayNumber debut, fin;
    const char* labelFin;
};

// The first date that is missing, or the end of a period that stops before it starts.
QString firstWrong(std::initializer_list<std::pair<DayNumber, const char*>> dates,
                   std::initializer_list<PeriodeDemandee> periodes)
{
    const QString missing = firstMissing(dates);
    if (!missing.isEmpty())
        return missing;
    for (const auto& [debut, fin, label] : periodes) {
        if (fin < debut)
            return programText(u"DOCAPR").arg(programText(QString::fromLatin1(label)));
    }
    return {};
}

bool isBackTooEarly(DayNumber lastDay, DayNumber back)
{
    return back != 0 && back <= lastDay;
}

class EcranMaladie : public EcranDuDocument<AttestationMaladie> {
public:
    explicit EcranMaladie(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        declareSignataire(document_.image.FM_, document_.image.FM_.AM_CodeContact);
        declareTableaux();
        declareDates();
        declareFormulaire();
        bind("identite", identite_);
        bindPeriode("subrogation", document_.image.FM_.AM_DebutSubrogation,
                    document_.image.FM_.AM_FinSubrogation);
        bindLine();
    }

private:
    enum Champ { DernierJour = 7, SiAncienFormulaire = 122 };

    void declareTableaux()
    {
        auto& zones = document_.image.FM_;
        declareTable(5, zones.AM_, [](auto& line) {
            return std::array<ValueRef, 8>{
                line.PeriodeDebut, line.PeriodeFin, line.MontantSoumis, line.MontantCot,
                line.MotifAbsence, line.NbHReelles, line.NbHComplet,    line.SalBrutRetabli};
        });
        const auto backPay = [](auto& line) {
            return std::array<ValueRef, 3>{line.Debut, line.Fin, line.Montant};
        };
        declareTable(6, zones.Am_Regul5_, backPay);
        declareTable(7, zones.AM_Regul6_, backPay);
    }

    // What follows the dates of the stoppage, and how he is paid.
    void declareDates()
    {
        auto& zones = document_.image.FM_;
        onValidate(DernierJour, [this, &zones](FieldCall& call) {
            noteSaisie(call);
            if (!call.changed())
                return Answer::Yes;
            document_.corrige({typedDate(call), zones.AM_JourReprise});
            document_.proposePeriodes();
            return Answer::YesRedisplay;
        });
        onValidate(document_.image.FM_DateAttestation, [this](FieldCall& call) {
            document_.signeLe(typedDate(call));
            return Answer::YesRedisplay;
        });
        onValidate(zones.AM_JourReprise, [this, &zones](FieldCall& call) {
            document_.corrige({zones.AM_DernierJour, typedDate(call)});
            return Answer::YesRedisplay;
        });
        onValidate(zones.AM_TypePaie, [this, &zones](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            zones.AM_TypePaie = Byte(call.value.integer());
            document_.proposeReference();
            return Answer::YesRedisplay;
        });
    }

    // What is asked only where it has a meaning.
    void declareFormulaire()
    {
        auto& zones = document_.image.FM_;
        const auto maintenu = [&zones] { return zones.AM_SalMaintenu != 0; };
        enabledIf(zones.AM_DebutSubrogation, maintenu);
        enabledIf(zones.AM_FinSubrogation, maintenu);
        onValidate(zones.AM_SalMaintenu, [this, &zones](FieldCall& call) {
            if (call.value.integer() != 0 && zones.AM_DebutSubrogation == 0)
                document_.proposeSubrogation();
            return Answer::YesRedisplay;
        });
        // The contributions matter where the hours are not reached.
        enabledIf(zones.AM_MontantGeneral,
                  [&zones] { return zones.AM_CasGeneral && !zones.AM_Plus200H; });
        enabledIf(zones.AM_MontantParticulier,
                  [&zones] { return zones.AM_CasParticulier && !zones.AM_Plus800H; });
        for (Byte* coche : {&zones.AM_CasGeneral, &zones.AM_Plus200H, &zones.AM_CasParticulier,
                            &zones.AM_Plus800H})
            onValidate(*coche, [](FieldCall&) { return Answer::YesRedisplay; });
        bind("prolongation", prolongation_);
        enabledIf(prolongation_,
                  [&zones] { return zones.AM_CerfaL == AttestationMaladie::Courant; });
        onValidate(zones.AM_CerfaL, [this, &zones](FieldCall& call) {
            if (call.value.integer() == AttestationMaladie::Courant)
                return Answer::YesRedisplay;
            prolongation_ = false;
            if (zones.AM_MotifArret == AttestationMaladie::Paternite)
                zones.AM_MotifArret = AttestationMaladie::Maternite;
            return Answer::YesRedisplay;
        });
        onValidate(zones.AM_MotifArret, [&zones](FieldCall& call) {
            if (call.value.integer() != AttestationMaladie::Paternite ||
                zones.AM_CerfaL == AttestationMaladie::Courant)
                return Answer::YesRedisplay;
            MAIN_AfficheMessage(Boite::Information, messagePaternite);
            return Answer::No;
        });
        enabledIf(zones.AM_DateNaissanceEnfant,
                  [&zones] { return zones.AM_MotifArret != AttestationMaladie::Maladie; });
        enabledIf(SiAncienFormulaire,
                  [&zones] { return zones.AM_CerfaL == AttestationMaladie::Ancien; });
    }

    int masque() const override { return prolongation_ ? 18 : 11; }
    // Without the lines that have nothing to say for him.
    std::vector<Blocs> parties() const override
    {
        enum Bloc { Naissance = 5, Situation = 6, Subrogation = 8 };
        const auto& zones = document_.image.FM_;
        Blocs blocs{1, 7, 2, 4, 3, 9};
        blocs.set(Naissance, zones.AM_DateNaissanceEnfant != 0);
        blocs.set(Situation, zones.AM_Situation_DateArret != 0 || zones.NoOrdre != 0);
        blocs.set(Subrogation, zones.AM_DebutSubrogation != 0 || zones.AM_FinSubrogation != 0 ||
                                   !zones.AM_ComSubrogation.isBlank());
        return {blocs};
    }
    void prolonge() override { prolongation_ = true; }
    bool ditLaPaie() const override { return !prolongation_; }
    // Who fell ill in his first month has no payslip of before: the user says what he would have
    // had.
    QStringList manques() const override
    {
        const bool dite =
            prolongation_ || std::ranges::any_of(document_.image.FM_.AM_, [](const auto& line) {
                return line.MontantSoumis != 0 || line.SalBrutRetabli != 0;
            });
        return dite ? QStringList() : QStringList(programText(u"DOCMSR"));
    }
    QString dateManquante() const override
    {
        const auto& zones = document_.image.FM_;
        if (isBackTooEarly(zones.AM_DernierJour, zones.AM_JourReprise))
            return programText(u"DOCRAP");
        return firstWrong({{zones.AM_DernierJour, "DOCJOU"},
                           {zones.AM_Debut, "DOCDEB"},
                           {zones.AM_Fin, "DOCFIN"},
                           {zones.AM_DebutCasG, "DOCDEG"},
                           {zones.AM_FinCasG, "DOCFIG"},
                           {zones.AM_DebutCasP, "DOCDEP"},
                           {zones.AM_FinCasP, "DOCFIP"}},
                          {{zones.AM_Debut, zones.AM_Fin, "DOCFIN"},
                           {zones.AM_DebutCasG, zones.AM_FinCasG, "DOCFIG"},
                           {zones.AM_DebutCasP, zones.AM_FinCasP, "DOCFIP"}});
    }
    void bindLine()
    {
        bind("debut", shown_.PeriodeDebut);
        bind("fin", shown_.PeriodeFin);
        bind("soumis", shown_.MontantSoumis);
        bind("cotisations", shown_.MontantCot);
        bind("motif", shown_.MotifAbsence);
        bind("heures", shown_.NbHReelles);
        bind("heuresCompletes", shown_.NbHComplet);
        bind("retabli", shown_.SalBrutRetabli);
        bind("casGeneral", general_);
        bind("casParticulier", particular_);
        bind("rappelCas", backPay_.cas);
        bind("rappelDebut", backPay_.debut);
        bind("rappelFin", backPay_.fin);
        bind("rappelMontant", backPay_.montant);
        edition_.onLevel(1, lectureDuTableau(paid_, [this](const auto& line) { shown_ = line; }));
        edition_.onLevel(
            2, lectureDuTableau(backPays_, [this](const auto& line) { backPay_ = line; }));
    }

    // The contributions matter where the hours are not reached.
    static double contributions(bool applies, bool reached, double amount)
    {
        return applies && !reached ? amount : 0;
    }

    template <typename Lines>
    void keepBackPays(const QString& cas, const Lines& lines)
    {
        for (const auto& line : lines) {
            if (line.Montant != 0 || enFichier())
                backPays_.push_back({cas, line.Debut, line.Fin, line.Montant});
        }
    }
    void prepareMasque() override
    {
        identite_ = identiteComplete(dossier_.fiche());
        const auto& zones = document_.image.FM_;
        general_ = contributions(zones.AM_CasGeneral, zones.AM_Plus200H, zones.AM_MontantGeneral);
        particular_ =
            contributions(zones.AM_CasParticulier, zones.AM_Plus800H, zones.AM_MontantParticulier);
        backPays_.clear();
        keepBackPays(programText(u"DOCRGE"), zones.Am_Regul5_);
        keepBackPays(programText(u"DOCRPA"), zones.AM_Regul6_);
        keepLignes(zones.AM_, paid_, [](const auto& line) { return line.PeriodeDebut == 0; });
    }

    QString identite_;
    struct Rappel {
        QString cas;
        Day debut, fin;
        double montant = 0;
    };
    bool prolongation_ = false; // of a stoppage that was certified already
    double general_ = 0, particular_ = 0;
    std::vector<Rappel> backPays_;
    Rappel backPay_;
    std::vector<F_SALIV_B::T_FM_::T_AM_> paid_;
    F_SALIV_B::T_FM_::T_AM_ shown_;
};

class EcranAccident : public EcranDuDocument<AttestationAccident> {
public:
    explicit EcranAccident(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        declareSignataire(document_.image.AAT_, document_.image.AAT_.AAT_CodeContact);
        declareTableaux();
        declareSaisie();
        bindMasque();
    }

private:
    enum Champ { TypePaie = 6, DernierJour = 7, SiMaintien = 142 };

    void declareTableaux()
    {
        auto& zones = document_.image.AAT_;
        declareTable(5, zones.AAT_TabSalRef_, [](auto& line) {
            return std::array<ValueRef, 9>{line.DtEchPaie, line.PeriodeDu, line.PeriodeAu,
                                           line.MtBrut,    line.AvPourb,   line.IndPrGrat,
                                           line.CotSal,    line.FrSoumCot, line.FrDedSup};
        });
        declareTable(6, zones.AAT_TabRapSal_, [](auto& line) {
            return std::array<ValueRef, 5>{line.DateVers, line.PerVersDu, line.PerVersAu,
                                           line.MtBrut, line.CotSal};
        });
        declareTable(7, zones.AAT_TabPerRefNAcc_, [](auto& line) {
            return std::array<ValueRef, 5>{line.PerDu, line.PerAu, line.Motif, line.MtBrut,
                                           line.CotSal};
        });
    }

    // What follows the values that are typed.
    void declareSaisie()
    {
        auto& zones = document_.image.AAT_;
        for (const int champ : {TypePaie, DernierJour}) {
            onValidate(champ, [this, champ, &zones](FieldCall& call) {
                if (champ == DernierJour)
                    noteSaisie(call);
                if (!call.changed())
                    return Answer::Yes;
                if (champ == TypePaie) {
                    zones.AAT_TypePaie = Byte(call.value.integer());
                } else {
                    document_.corrige({typedDate(call), zones.AAT_DateRepriseTravail});
                }
                document_.proposeReference();
                return Answer::YesRedisplay;
            });
        }
        onValidate(zones.AAT_DateRepriseTravail, [this, &zones](FieldCall& call) {
            document_.corrige({zones.AAT_DernierJourTravaille, typedDate(call)});
            return Answer::YesRedisplay;
        });
        onValidate(document_.image.AAT_DateAttestation, [this](FieldCall& call) {
            document_.signeLe(typedDate(call));
            return Answer::YesRedisplay;
        });
        onValidate(zones.AAT_DemandeSubrogation, [this, &zones](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            zones.AAT_DemandeSubrogation = Byte(call.value.integer());
            document_.proposeSubrogation();
            return Answer::YesRedisplay;
        });
        onValidate(zones.AAT_SalaireMinStagiaire,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Constante); });
        // Neither yes nor no for who keeps his allowances.
        bind("pourToutLeSalaire", whole_);
        onField(whole_, [this, &zones](FieldCall& call) {
            if (call.displaying())
                whole_ = zones.AAT_SubroSalaireIntegral == 1;
            else if (call.validating())
                zones.AAT_SubroSalaireIntegral = Byte(call.value.integer());
            return Answer::Yes;
        });
        onValidate(zones.AAT_MaintienSalaire, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(SiMaintien, [&zones] { return zones.AAT_MaintienSalaire != 0; });
    }

    void bindMasque()
    {
        bind("identite", identite_);
        bindPeriode("subrogation", document_.image.AAT_.AAT_SubrogationDu,
                    document_.image.AAT_.AAT_SubrogationAu);
        bind("risque", risque_);
        bind("service", service_);
        bind("minimum", minimum_);
        for (const auto& [name, value] : std::initializer_list<std::pair<const char*, ValueRef>>{
                 {"refPaie", reference_.DtEchPaie},
                 {"refDebut", reference_.PeriodeDu},
                 {"refFin", reference_.PeriodeAu},
                 {"refBrut", reference_.MtBrut},
                 {"refAvantages", reference_.AvPourb},
                 {"refPrimes", reference_.IndPrGrat},
                 {"refCotisations", reference_.CotSal},
                 {"refFrais", reference_.FrSoumCot},
                 {"refTaux", reference_.FrDedSup},
                 {"rappelVerse", backPay_.DateVers},
                 {"rappelDebut", backPay_.PerVersDu},
                 {"rappelFin", backPay_.PerVersAu},
                 {"rappelBrut", backPay_.MtBrut},
                 {"rappelCotisations", backPay_.CotSal},
                 {"absenceDebut", absence_.PerDu},
                 {"absenceFin", absence_.PerAu},
                 {"absenceMotif", absence_.Motif},
                 {"absenceBrut", absence_.MtBrut},
                 {"absenceCotisations", absence_.CotSal},
                 {"nationalite", nationality_},
                 {"genreDeService", serviceKind_},
                 {"subrogationEntiere", wholeSubrogation_},
                 {"maintien", kept_}})
            bind(name, value);
        edition_.onLevel(
            1, lectureDuTableau(references_, [this](const auto& line) { reference_ = line; }));
        edition_.onLevel(
            2, lectureDuTableau(backPays_, [this](const auto& line) { backPay_ = line; }));
        edition_.onLevel(
            3, lectureDuTableau(absences_, [this](const auto& line) { absence_ = line; }));
    }

    int masque() const override { return 19; }
    std::vector<Blocs> parties() const override
    {
        const auto& zones = document_.image.AAT_;
        Blocs blocs{1, 6, 2, 4, 3, 9};
        blocs.set(5, minimum_ != 0 || zones.AAT_ContratApprentissage != 0);
        blocs.set(8, zones.AAT_SubrogationDu != 0 || !zones.AAT_NoCompte.isBlank());
        return {blocs};
    }
    QStringList manques() const override
    {
        QStringList missing;
        if (document_.image.AAT_.AAT_DateAccident == 0)
            missing << programText(u"DOCMAC");
        if (document_.paie() == 0)
            missing << programText(u"DOCMSR");
        return missing;
    }
    QString dateManquante() const override
    {
        const auto& zones = document_.image.AAT_;
        if (isBackTooEarly(zones.AAT_DernierJourTravaille, zones.AAT_DateRepriseTravail))
            return programText(u"DOCRAP");
        return firstWrong({{zones.AAT_DernierJourTravaille, "DOCJOU"},
                           {zones.AAT_Debut, "DOCDEB"},
                           {zones.AAT_Fin, "DOCFIN"}},
                          {{zones.AAT_Debut, zones.AAT_Fin, "DOCFIN"}});
    }
    void prepareMasque() override
    {
        auto& zones = document_.image.AAT_;
        const F_ETA& site = dossier_.etablissement();
        const int rate = document_.sejour().FP_DAS_.Taux_AT;
        identite_ = identiteComplete(dossier_.fiche());
        risque_ = rate >= 1 && rate <= int(site.ET_.AT_.size())
                      ? site.ET_.AT_[rate - 1].CodeRisque.text()
                      : QString();
        QStringList service{
            zones.AAT_MedecineTravailNom, zones.AAT_MedecineTravailAdresse,
            (zones.AAT_MedecineTravailCP.text() + ' ' + zones.AAT_MedecineTravailCommune.text())
                .trimmed()};
        service.removeAll(QString());
        service_ = service.join(", ");
        ContexteEvaluation contexte(dossier_);
        minimum_ = CALCCST_CalculUneConstante(contexte, zones.AAT_SalaireMinStagiaire);
        keepLignes(zones.AAT_TabSalRef_, references_,
                   [](const auto& line) { return line.PeriodeDu == 0; });
        keepLignes(zones.AAT_TabRapSal_, backPays_,
                   [](const auto& line) { return line.PerVersDu == 0; });
        keepLignes(zones.AAT_TabPerRefNAcc_, absences_,
                   [](const auto& line) { return line.PerDu == 0; });
        serviceKind_ = programText(dossier_.aUnServiceDeSantePartage(site.ET_MedecineTrav_Externe)
                                       ? u"DOCSEX"
                                       : u"DOCSIN");
        if (!service_.isEmpty())
            serviceKind_ += " :";
        nationality_ = nationalityOf(dossier_.fiche());
        kept_ = keptSalary();
        const Byte whole = zones.AAT_SubroSalaireIntegral;
        wholeSubrogation_ = whole > 1 ? QString() : LibelleCodeTable(tableReponses, whole + 1);
    }

    // French, of another country of the European Union, or of elsewhere.
    static QString nationalityOf(const F_RENSSAL& fiche)
    {
        const auto codes = openFile<F_TAB>();
        const QString letter =
            TABLE_ChercheCode(codes, TypeTable::Nationalite, QString::number(fiche.FP_.Nation))
                ? codes->TA_CodeMouvement.text().left(1)
                : QString();
        return letter == "F"   ? programText(u"DOCNAF")
               : letter == "C" ? programText(u"DOCNAC")
               : letter == "A" ? programText(u"DOCNAA")
                               : QString();
    }

    QString keptSalary() const
    {
        const auto& zones = document_.image.AAT_;
        if (!zones.AAT_MaintienSalaire)
            return programText(u"DOCMNO");
        return programText(zones.AAT_MaintienSalIntegral ? u"DOCMEN" : u"DOCMPA")
            .arg(FormateDate(zones.AAT_MaintienDu), FormateDate(zones.AAT_MaintienAu));
    }

    QString identite_, risque_, service_, serviceKind_, nationality_, kept_, wholeSubrogation_;
    bool whole_ = false;
    double minimum_ = 0;
    std::vector<F_SALIV_F::T_AAT_::T_AAT_TabSalRef_> references_;
    std::vector<F_SALIV_F::T_AAT_::T_AAT_TabRapSal_> backPays_;
    std::vector<F_SALIV_F::T_AAT_::T_AAT_TabPerRefNAcc_> absences_;
    F_SALIV_F::T_AAT_::T_AAT_TabPerRefNAcc_ absence_;
    F_SALIV_F::T_AAT_::T_AAT_TabSalRef_ reference_;
    F_SALIV_F::T_AAT_::T_AAT_TabRapSal_ backPay_;
};

} // namespace

std::shared_ptr<EcranDocument> ecranAttestationMaladie(const F_SAL& salarie)
{
    return std::make_shared<EcranMaladie>(salarie);
}

std::shared_ptr<EcranDocument> ecranAttestationAccident(const F_SAL& salarie)
{
    return std::make_shared<EcranAccident>(salarie);
}

} // namespace ravo
