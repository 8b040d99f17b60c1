// The prints of the parameter sheets: a range of groups, or a general sheet.
#include "features/time/parameters/groups.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_controls.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "core/session/commands.h"
#include "features/time/parameters/group_record.h"
#include "features/time/parameters/nature_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int groupeMasques = 67;
enum Ecran { FicheGenerale = 1049, Modeles = 1482, Ponderations = 1484, HeuresSup };
enum CommandePrincipale { DeLaFormation = 453, DesCompetences, DuTemps };
// clang-format off
enum Masque { Horaires = 0, Durees, ListeDesModeles, ExportHoraires, ExportModeles, Ponderation,
              ExportPonderation, GroupeHeuresSup, ExportHeuresSup, Formation, Competences, Temps };
// clang-format on

// A level with `count()` records, each of which `show` gets by its rank.
LectureFiche lectureParRang(std::function<int()> count, std::function<bool(int)> show)
{
    return [=, rank = 0](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        rank = demande == DemandeFiche::Premiere ? 0 : rank + 1;
        while (rank < count() && !show(rank))
            ++rank;
        return ReponseFiche::preteSi(rank < count());
    };
}

// What time/heures-sup.inc prints; its thresholds are level 1.
class HeuresSupImprimees {
public:
    ParametresHeuresSup groupe;

    explicit HeuresSupImprimees(TObjetEdition& contexte)
    {
        contexte.bindRecord(groupe.heuresSup, "hs");
        contexte.bindRecord(groupe.repos, "rc");
        contexte.bind("nature", seuil_.NatureEvenement);
        contexte.bind("intitule", intitule_);
        contexte.bind("minimum", seuil_.SeuilMini);
        contexte.bind("maximum", seuil_.SeuilMaxi);
        contexte.bind("calcul", seuil_.CstCalcul);
        const auto& seuils = groupe.heuresSup.GH_.GHR_ParametresHS_.Seuils_;
        contexte.onLevel(1, lectureParRang([&] { return int(seuils.size()); },
                                           [&](int rank) {
                                               seuil_ = seuils[rank];
                                               intitule_ = intituleNature(seuil_.NatureEvenement);
                                               return !seuil_.NatureEvenement.isBlank();
                                           }));
    }

    void load(int numero)
    {
        Get_PARFOR(numero, groupe.heuresSup);
        Get_PARFOR(numero, groupe.repos);
    }

private:
    decltype(F_PARFOR_GHR_PHS::GH_.GHR_ParametresHS_.Seuils_)::value_type seuil_;
    QString intitule_;
};

template <DictionaryRecord R>
class EditionGroupes : public EditionIntervalle {
protected:
    EditionGroupes()
    {
        std::vector<Borne> codes;
        for ([[maybe_unused]] const R& each : records(groupe, 1))
            codes.push_back({numberCode(tete.numero), tete.titre.text()});
        declareRange(codes, [this](QString& code, const QString&) {
            int numero = code.toInt();
            const bool chosen = PARGRS_L_ChoisitGroupe(tete.type, numero);
            code = numberCode(numero);
            return chosen;
        });
        bind("numero", tete.numero);
        bind("titre", tete.titre);
        onLevel(0, lectureDuFichier(groupe, 1, [this] {
                    if (isStub(tete.indicateurs) || !inRange(numberCode(tete.numero)))
                        return false;
                    load();
                    return true;
                }));
    }

    virtual void load() {}
    virtual Masque masque() const = 0;

    bool composeRangs() override
    {
        setMasque(groupeMasques, masque());
        return hasRecord(SPREMIERE(groupe, 1)) || nothingToPrint();
    }

    const File<R> groupe = files().template add<R>();
    const TeteDeGroupe tete = teteDe(*groupe);
};

class EditionModeles : public EditionGroupes<F_PARFOR_GHR_PSEM> {
public:
    EditionModeles()
    {
        bind("variante", variante_);
        bind("jour", jour_);
        int numero = 0;
        for (const ValueRef value : std::initializer_list<ValueRef>{
                 horaires_.Debut, horaires_.DebutTrav, horaires_.DebutDej, horaires_.FinDej,
                 horaires_.FinTrav, horaires_.Fin})
            bind(211, ++numero, value);
        bind("amplitude", heures_.Amplitude);
        bind("pause", heures_.Pause);
        bind("heures", heures_.HTrav);
        bind("totalAmplitude", totaux_.Amplitude);
        bind("totalPause", totaux_.Pause);
        bind("totalHeures", totaux_.HTrav);
        onLevel(1,
                lectureParRang([] { return DaysInAWeek; },
                               [this](int rank) {
                                   jour_ = rank;
                                   horaires_ = groupe->GS_.P_.JoursH_[(Lundi + rank) % DaysInAWeek];
                                   heures_ = groupe->GS_.P_.Jours_[(Lundi + rank) % DaysInAWeek];
                                   return true;
                               }),
                [this] {
                    // A day off has no times to print.
                    const bool isOff = horaires_ == THorairesJour();
                    return masque() == Horaires && isOff ? Blocs{2} : Blocs{1};
                });
    }

private:
    void load() override
    {
        totaux_ = {};
        for (const THeuresJour& jour : groupe->GS_.P_.Jours_) {
            totaux_.Amplitude += jour.Amplitude;
            totaux_.Pause += jour.Pause;
            totaux_.HTrav += jour.HTrav;
        }
    }

    Masque masque() const override
    {
        return !export_ ? variante_ : variante_ == ListeDesModeles ? ExportModeles : ExportHoraires;
    }

    Masque variante_ = Horaires;
    int jour_ = 0;
    THorairesJour horaires_;
    THeuresJour heures_;
    THeuresJour totaux_;
};

class EditionPonderations : public EditionGroupes<F_PARFOR_GHR_TCOEF> {
public:
    EditionPonderations()
    {
        bind("jour", jour_);
        int numero = 0;
        for (const ValueRef value :
             std::initializer_list<ValueRef>{poids_.DJ_DT, poids_.DT_DD, poids_.DD_FD, poids_.FD_FT,
                                             poids_.FT_FJ, poids_.FJ_DJ})
            bind(221, ++numero, value);
        const auto& jours = groupe->GP_.Coef_.Jours_TH_;
        onLevel(1, lectureParRang(
                       [&] { return int(jours.size()); },
                       [&](int rank) {
                           jour_ = rank;
                           poids_ = jours[rank < DaysInAWeek ? (Lundi + rank) % DaysInAWeek : rank];
                           return true;
                       }));
    }

private:
    Masque masque() const override { return export_ ? ExportPonderation : Ponderation; }

    int jour_ = 0;
    TPonderationJour poids_;
};

class EditionHeuresSup : public EditionGroupes<F_PARFOR_GHR_PHS> {
    void load() override { imprimees_.load(tete.numero); }
    Masque masque() const override { return export_ ? ExportHeuresSup : GroupeHeuresSup; }

    HeuresSupImprimees imprimees_{*this};
};

// One record: the company's cached sheet, as its file keeps it.
template <typename Parameters>
class EditionGenerale : public TObjetEdition {
protected:
    EditionGenerale(Masque masque, QStringView titre, Parameters& parametres)
        : titre_(programText(titre))
    {
        parametres.Charge();
        fiche_ = parametres.fiche();
        parametres.CopieVersEnregistrement(fiche_);
        bindRecord(fiche_);
        bind("titre", titre_);
        setMasque(groupeMasques, masque);
    }

    typename Parameters::Record fiche_;

private:
    QString titre_;
};

class EditionFormation : public EditionGenerale<Class_PARFOR_PG> {
public:
    EditionFormation() : EditionGenerale(Formation, u"TPSIFO", SocieteCourante->DonneParforPG())
    {
        onLevel(1, lectureDuFichier(files().add<F_PARFOR_PER>(), 1));
        const auto& p = fiche_.PF_.FORM_;
        stages_ = libelleDeForme(p.FormatCodeStage, p.CadrageCodeStage, p.CodeStage_numerique,
                                 p.CodeStage_alphabetique, p.CodeStage_alphanumerique);
        sessions_ =
            libelleDeForme(p.FormatCodeFormation, p.CadrageCodeFormation, p.CodeForm_numerique,
                           p.CodeForm_alphabetique, p.CodeForm_alphanumerique);
        bind("formeDesStages", stages_);
        bind("formeDesSessions", sessions_);
    }

private:
    QString stages_;
    QString sessions_;
};

class EditionCompetences : public EditionGenerale<Class_Parfor_GCC_PG> {
public:
    EditionCompetences()
        : EditionGenerale(Competences, u"TPSICO", SocieteCourante->DonneParforGCC())
    {
        bind("rang", rang_);
        bindGroup(241, [this](int numero) {
            auto& codes = fiche_.PGCC_.GCC_;
            const auto at = [this](auto& list) {
                return rang_ <= int(list.size()) ? ValueRef(list[rang_ - 1]) : ValueRef(none_);
            };
            // The first memo code is not in use.
            return std::array{at(codes.Niveaux), at(codes.Appreciations),
                              ValueRef(codes.CodeMemoCompetences[rang_]),
                              ValueRef(codes.CodeMemoProfils[rang_])}[numero - 1];
        });
        onLevel(1,
                lectureParRang([this] { return int(fiche_.PGCC_.GCC_.CodeMemoProfils.size()) - 1; },
                               [this](int rank) {
                                   rang_ = rank + 1;
                                   return true;
                               }));
    }

private:
    int rang_ = 1;
    QString none_;
};

class EditionTemps : public EditionGenerale<Class_PARFOR_GHR_PGEN> {
public:
    EditionTemps() : EditionGenerale(Temps, u"TPSITE", SocieteCourante->DonneParforGHR())
    {
        heuresSup_.load(0);
        bind("travail", travail_);
        bind("pause", pause_);
        bind("signeFerie", signeFerie_);
        bind("signeFerme", signeFerme_);
        bind("signeErreur", signeErreur_);
        for (std::size_t rang = 0; rang < masques_.size(); ++rang) {
            const TMasqueCode& masque = parametresTemps().Affectations[rang];
            masques_[rang] = libelleDeForme(masque.Forme, masque.Justification, masque._Numerique,
                                            masque._Alphabetique, masque._Alphanum);
            bind(QString("masque%1").arg(rang + 1), masques_[rang]);
        }
        declareTypes();
        declareControls();
    }

private:
    static constexpr int SubTypes = 10;
    static constexpr int Controls = 31;

    // "F #ff0000"
    static QString describe(const TAffichageJour& affichage)
    {
        const int colour = inverseRougeEtBleu(affichage.Couleur) & 0xFFFFFF;
        return QString("%1 #%2")
            .arg(QChar(affichage.Caract))
            .arg(colour, 6, 16, QChar('0'))
            .trimmed();
    }

    void declareTypes()
    {
        bind("type", type_);
        bind("sousType", sousType_.Libelle);
        bind("lettre", {ValueRef::Type::FixedText, &sousType_.Affiche.Caract, 1});
        bind("pasFerie", sousType_.IncompatibleFerie);
        bind("pasFerme", sousType_.IncompatibleFerme);
        bind("controleJour", sousType_.ControleJour);
        bind("controlePeriode", sousType_.ControlePeriode);
        onLevel(2, lectureParRang([this] { return int(controles_.types.size()) * SubTypes; },
                                  [this](int rank) {
                                      const auto& type =
                                          controles_.types[rank / SubTypes].TT_.SousType;
                                      type_ = type.Libelle;
                                      sousType_ = type.SousTypes[rank % SubTypes];
                                      return !sousType_.Libelle.isBlank();
                                  }));
    }

    void declareControls()
    {
        bind("portee", portee_);
        bind("cumul", cumul_);
        bind("seuil", seuil_);
        bind("constante", constante_);
        onLevel(3, lectureParRang(
                       [this] { return int(controles_.cumuls.size()) * Controls; },
                       [this](int rank) { return showControl(rank / Controls, rank % Controls); }));
    }

    bool showControl(int portee, int numero)
    {
        const auto& fiche = controles_.cumuls[portee].GC_.CumulControle_;
        if (!fiche.Cumul[numero].Actif)
            return false;
        const auto constantes = files().add<F_CST>();
        BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, numero);
        cumul_ = found(SCHERCHER(constantes, 2)) ? constantes->CT_Intitule.text()
                                                 : programText(u"TPSGLO");
        portee_ = portee;
        seuil_ = fiche.Seuil[numero];
        constante_ = fiche.Cumul[numero].Cumul;
        return true;
    }

    HeuresSupImprimees heuresSup_{*this};
    const ParametresControle controles_ = parametresDeControle();
    QString travail_ = intituleNature(parametresTemps().NatureHTrav);
    QString pause_ = intituleNature(parametresTemps().NaturePause);
    QString signeFerie_ = describe(parametresTemps().Ferie_);
    QString signeFerme_ = describe(parametresTemps().Ferme_);
    QString signeErreur_ = describe(parametresTemps().Erreur_);
    std::array<QString, TableTemps::NombreAffectations> masques_; // of the assignments' codes
    QString type_;
    decltype(F_PARFOR_GHR_TST::TT_.SousType.SousTypes)::value_type sousType_;
    int portee_ = 0;
    QString cumul_;
    Operand seuil_;
    Operand constante_;
};

template <typename Edition>
void open(Ecran ecran)
{
    OuvreEcran(ecran, std::make_shared<Edition>());
}

} // namespace

void PARGRS_E_ImprimeFiches(int type)
{
    switch (type) {
    case TypeFiche::ModeleHebdomadaire:
        return open<EditionModeles>(Modeles);
    case TypeFiche::Ponderation:
        return open<EditionPonderations>(Ponderations);
    case TypeFiche::HeuresSupplementaires:
        return open<EditionHeuresSup>(HeuresSup);
    case TypeFiche::GeneralTemps:
        return open<EditionTemps>(FicheGenerale);
    case TypeFiche::GeneralCompetences:
        return open<EditionCompetences>(FicheGenerale);
    case typeFicheFormation:
        return open<EditionFormation>(FicheGenerale);
    }
}

void registerSheetPrints()
{
    const auto prints = [](int type) { return [type] { PARGRS_E_ImprimeFiches(type); }; };
    for (const auto& [commande, type] : {std::pair(DeLaFormation, typeFicheFormation),
                                         {DesCompetences, TypeFiche::GeneralCompetences},
                                         {DuTemps, TypeFiche::GeneralTemps}})
        registerCommand({.numero = commande, .run = prints(type), .droit = 100 * commande});
    declareScreenSample(FicheGenerale, prints(TypeFiche::GeneralTemps));
    declareScreenSample(Modeles, prints(TypeFiche::ModeleHebdomadaire));
    declareScreenSample(Ponderations, prints(TypeFiche::Ponderation));
    declareScreenSample(HeuresSup, prints(TypeFiche::HeuresSupplementaires));
}

} // namespace ravo
