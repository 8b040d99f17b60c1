#include "features/parameters/constants/record/constant_record.h"

#include "core/datamodel/records/F_GROUPE.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int commandeInformations = 220;
constexpr int traitementSommesDeRubriques = 2230;
constexpr int fonctionConstantes = 2251;

namespace Message {
constexpr int CodeUtilise = 1;
constexpr int LignesPerdues = 75;
constexpr int PlusDeCumulLibre = 464;
} // namespace Message

bool refuse(const QString& text)
{
    MAIN_AfficheBoite(Boite::Information, text);
    return false;
}

bool refuse(int message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return false;
}

bool isValidCode(const QString& code)
{
    static const QRegularExpression usual("^[A-Z][A-Z0-9_]*$");
    return maintenanceDuPlan() ? !code.startsWith('^') : code.contains(usual);
}

} // namespace

int CST_G_EcranDuType(int type, int numero)
{
    static const std::map<int, int> ecrans{
        {ConstanteCalcul, 268},     {ConstanteTest, 269},        {ConstanteBareme, 270},
        {ConstanteValeur, 271},     {ConstanteSommeCumuls, 272}, {ConstanteSommeRubriques, 273},
        {ConstanteQuestion, 276},   {ConstanteDate, 586},        {ConstanteReponse, 1076},
        {ConstanteEvenements, 1086}};
    constexpr int predefinie = 274, cumul = 445, cumulUtilisateur = 1281;
    if (ecrans.contains(type))
        return ecrans.at(type);
    if (diagnosticMode())
        return ecranDefinitionInterne;
    const int effectif = BSEL_D_TypeAffiche(type, numero);
    if (effectif == ConstanteCumulUtilisateur)
        return cumulUtilisateur;
    return effectif == ConstanteCumul ? cumul : predefinie;
}

FicheConstante::FicheConstante(const OuvertureConstante& ouverture, int type)
    : Fiche({.mode = ouverture.mode,
             .record = ouverture.constante ? RecordNumber(ouverture.constante->NoEnreg) : 0,
             .serie = ouverture.serie,
             .consultation = ouverture.consultation}),
      ouverture_(ouverture), type_(type), codePropose_(ouverture.code)
{
    onField(fiche.CT_Code, [this](FieldCall& call) { return CST_G_ChampCode(call); });
    enabledIf(fiche.ZR_CT_FlagInfosGenerales, maintenanceDuPlan);
    enabledIf(fiche.CT_MethodeArrondi, [this] { return fiche.CT_Arrondi != 0; });
    onValidate(fiche.CT_Arrondi, [](FieldCall&) { return Answer::YesRedisplay; });

    declareValues();
    declareChain();
    declareTest();
    declareScale();
    declareDate();
    declarePeriod();
    declareLines();
    declareCumul();
    declareSources();

    FIN_STD_DeclareCommande(commandeInformations, [this] {
        WINSTD_OuvreEcranStandard(*this, ecranInformations);
        return ScreenAnswer::Redisplay;
    });
    beforeSaving([this](CommandCall& call) { return checkBeforeSaving(call); });
    FIN_STD_FixeProcsEnregistrement([this] {
        const QString ecart =
            creating() || fiche.CT_TypeCst != ConstanteValeur
                ? QString()
                : ecartSuspect(fiche, fichier->CT_Constante1, fiche.CT_Constante1);
        if (!ecart.isEmpty() &&
            MAIN_AfficheBoite(Boite::Question, programText(u"CSTSAU").arg(ecart)) != Reponse::Oui)
            return false;
        return detail_ == stored_ || seuilsEnOrdre() ||
               MAIN_AfficheBoite(Boite::Question, programText(u"CSTORD")) == Reponse::Oui;
    });
    editBeside<DetailConstante>(programText(u"CSTDET"), detail_, stored_,
                                [this] { return readDetail(fiche); });
    whileSaving([this] { return writeDetail(fiche, detail_) && joinGroup(); });
    afterClosing([this](CommandCall& call) {
        if (call.outcome != Outcome::Done)
            return;
        codeEcrit = fiche.CT_Code.text();
        stored_ = detail_;
        if (copying() && std::exchange(detail_.incomplet, false))
            MAIN_AfficheMessage(Boite::Information, Message::LignesPerdues);
    });
}

bool FicheConstante::reserve()
{
    const auto hold = [this](Reservation reservation) {
        return bool(reservations_.emplace_back(std::move(reservation)));
    };
    if (readOnly())
        return true;
    if (type_ == ConstanteSommeRubriques && !hold(ReserveTraitement(traitementSommesDeRubriques)))
        return false;
    return !modeReseau() || hold(ReserveTraitementListe(fonctionConstantes));
}

void FicheConstante::derive(const QString& nom, Derive field)
{
    int& value = numbers_[nom];
    bind(nom, value);
    onField(FieldKey::value(value), [&value, field](FieldCall& call) {
        if (call.validating()) {
            if (!field.write || !call.changed())
                return Answer::Yes;
            field.write(int(call.value.integer()));
            return Answer::YesRedisplay;
        }
        value = field.read();
        return field.write && (!field.enabled || field.enabled()) ? Answer::Yes : Answer::Disabled;
    });
}

void FicheConstante::deriveText(const QString& nom, std::function<QString()> read,
                                FieldHandler validate)
{
    QString& text = texts_[nom];
    bind(nom, text);
    onField(text, [&text, read, validate](FieldCall& call) {
        if (call.validating())
            return validate ? validate(call) : Answer::Yes;
        text = read();
        return Answer::Yes;
    });
}

void FicheConstante::giveDefaults()
{
    fiche.CT_TypeCst = Byte(type_);
    switch (type_) {
    case ConstanteBareme:
        detail_.bareme.resize(DetailConstante::MinLignesBareme);
        [[fallthrough]];
    case ConstanteTest:
        fiche.CT_Operande1 = int(Comparaison::Inferieur);
        return;
    case ConstanteCumulUtilisateur:
        fiche.ZR_CT_FlagInfosGenerales = MarqueConstante::Protegee;
        return;
    case ConstanteSommeCumuls:
        fiche.CT_Constante1 = Operand::ofCode(u"");
        fiche.CT_Operande2 = int(MontantIntermediaire);
        break;
    case ConstanteSommeRubriques:
        fiche.CT_Operande2 = int(MontantIntermediaire);
        fiche.CT_Operande3 = 2;
        break;
    case ConstanteEvenements:
        fiche.CT_Constante1 = Operand::ofCode(u"");
        fiche.CT_CodeOperateur = int(PeriodeConstante::Intermediaire);
        break;
    default:
        return;
    }
    fiche.CT_Constante2 = Operand::ofCode(u"AA"); // the current month of the current year
}

void FicheConstante::newRecord()
{
    if (copying()) {
        if (!hasWritten())
            detail_ = readDetail(fiche);
        constexpr Byte keptByACopy = 0x33;
        const bool cumul = fiche.CT_TypeCst == ConstanteCumul;
        fiche.ZR_CT_FlagInfosGenerales &= keptByACopy | (cumul ? MarqueConstante::Protegee : 0);
        // The copy of a user's cumul takes a number of its own.
        fiche.CT_TypeCst = Byte(BSEL_D_TypeConstanteEffectif(fiche));
    } else {
        detail_ = {};
        giveDefaults();
    }
    fiche.CT_Code = std::exchange(codePropose_, {});
    if (maintenanceDuPlan())
        fiche.ZR_CT_FlagInfosGenerales |= MarqueConstante::Nouvelle;
    else
        fiche.CT_DateModification = DonneDateDuJour();
}

void FicheConstante::recordLoaded()
{
    if (!creating())
        detail_ = readDetail(fiche);
    stored_ = detail_;
    edition_.CST_FixeCodeEnEdition(fiche.CT_Code.text());
    showDateForm();
    const int numero = CST_G_EcranDuType(fiche.CT_TypeCst, fiche.CT_Operande1);
    if (ecran().NumeroEcran() != numero)
        SUNT_ChangeEcranActif(numero);
    setSubtitle(creating() ? QString() : fiche.CT_Code.text());
}

bool FicheConstante::otherChanges()
{
    return detail_ != stored_ || (creating() && !fiche.CT_Code.isBlank());
}

Neighbour FicheConstante::filter()
{
    return estListee(*fichier) && CST_CodeHorsEdition(*fichier) ? Neighbour::Take : Neighbour::Skip;
}

// The code is not reserved by a provisional record, which a crash would leave to the calculation:
// it is looked up here and again at the save, and may be changed until then.
Answer FicheConstante::CST_G_ChampCode(FieldCall& call)
{
    if (!creating())
        return call.validating() ? Answer::Yes : Answer::Disabled;
    if (!call.validating() || !call.changed())
        return Answer::Yes;
    const QString code = call.value.text().remove(' ');
    if (!code.isEmpty() && !isValidCode(code))
        return yesIf(refuse(programText(u"CSTCOD")));
    if (readConstante(code) || CST_ChercheCodeEnEdition(code) != 0)
        return yesIf(refuse(Message::CodeUtilise));
    call.value.setText(code);
    edition_.CST_FixeCodeEnEdition(code);
    return Answer::YesRedisplay;
}

// Says what is missing.
bool FicheConstante::complete()
{
    if (fiche.CT_Code.isBlank())
        return refuse(programText(u"CSTVID"));
    if (!isValidCode(fiche.CT_Code.text()))
        return refuse(programText(u"CSTCOD"));
    if (creating() && readConstante(fiche.CT_Code.text()))
        return refuse(Message::CodeUtilise);
    const auto second = Comparaison(detail_.condition.comparaison);
    if (!hasKnownOperators(fiche) || (fiche.CT_TypeCst == ConstanteTest &&
                                      fiche.CT_Operande2 != 0 && symbolOf(second).isEmpty()))
        return refuse(programText(u"CSTCMP"));

    F_CST saved = fiche;
    switch (fiche.CT_TypeCst) {
    case ConstanteBareme:
        rangeBareme(saved, detail_.bareme);
        break;
    case ConstanteSommeCumuls:
        return !detail_.cumuls.empty() || refuse(programText(u"CSTCUM"));
    case ConstanteReponse:
        return !fiche.CT_Constante1.code().isBlank() || refuse(programText(u"CSTQUE"));
    case ConstanteCumulUtilisateur:
        return isSetMember(BSEL_D_NumeroCumulLibre()) || refuse(Message::PlusDeCumulLibre);
    default:
        break;
    }
    const auto other = hasSuites(saved) ? autreDetenteurDesSuites(saved.CT_Code) : std::nullopt;
    return !other || refuse(programText(u"CSTSUI").arg(other->text()));
}

Check FicheConstante::checkBeforeSaving(CommandCall& call)
{
    const bool closing = call.command == Commande::Fermer;
    if (planEnLectureSeule())
        return refuseDansLePlan(call);
    if (closing && fiche.CT_Code.isBlank())
        return Check::Confirm;
    if (complete())
        return Check::GoOn;
    return closing ? Check::Confirm : call.stay();
}

void FicheConstante::beforeWrite()
{
    dateLaModification(fiche.CT_DateModification, fiche.CT_DateEffet);
    if (fiche.CT_TypeCst == ConstanteBareme)
        rangeBareme(fiche, detail_.bareme);
    if (fiche.CT_TypeCst == ConstanteSommeRubriques && detail_.rubriques.empty())
        addRubrique(0);
    if (fiche.CT_TypeCst == ConstanteCumulUtilisateur) {
        fiche.CT_TypeCst = ConstanteCumul;
        fiche.CT_Operande1 = BSEL_D_NumeroCumulLibre();
        fiche.CT_Operande2 = fiche.CT_Operande2 & ~OptionCumul::RemisALaCloture;
    }
}

// Out of order, a row of the scale is never reached.
bool FicheConstante::seuilsEnOrdre() const
{
    const auto sens = Comparaison(int(fiche.CT_Operande1));
    if (fiche.CT_TypeCst != ConstanteBareme || sens > Comparaison::SuperieurOuEgal)
        return true;
    const bool montent = sens <= Comparaison::InferieurOuEgal;
    for (std::size_t row = 1; row + 1 < detail_.bareme.size(); ++row) {
        const Operand& avant = detail_.bareme[row - 1].seuil;
        const Operand& seuil = detail_.bareme[row].seuil;
        if (!avant.isCode() && !seuil.isCode() &&
            (montent ? seuil.value() <= avant.value() : seuil.value() >= avant.value()))
            return false;
    }
    return true;
}

// A new cumul joins the group of the plan's cumuls, or that of the user's.
bool FicheConstante::joinGroup()
{
    if (!creating() || fiche.CT_TypeCst != ConstanteCumul)
        return true;
    TBaseF apart;
    const auto groupe = apart.add<F_GROUPE>();
    PrepareCleGroupe(*groupe,
                     fiche.CT_Operande1 < Cumul::PremierUtilisateur ? "KELM" : "UTILISATEU");
    if (!found(SCHERCHER(groupe, 1)))
        return true;
    BSEL_D_AjouteCumulEnsemble(groupe->GRP_EnsConstantes.Ensembles, fiche.CT_Operande1);
    return written(SMODIFIER(groupe));
}

} // namespace ravo
