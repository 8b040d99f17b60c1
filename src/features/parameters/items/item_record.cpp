#include "features/parameters/items/item_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/input_masks.h"
#include "core/payroll/accounting/copied_item.h"
#include "core/payroll/accounting/fund_entries.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/parameters/item_order.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/payslip_lines.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/own_chooser.h"
#include "core/session/reservations.h"
#include "features/company/tables/code_table_screens.h"
#include "features/funds/funds.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/models.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/common/text_choice.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/screen_window.h"

#include <QTabBar>

namespace ravo {
namespace {

enum Onglet { General, Calcul, Cumuls };
enum Champ {
    Onglets = 2,
    SiCotisation = 32,
};
enum Message { SansCode = 157, OrdrePris = 731, Desactiver = 732 };
enum ReponseDesactivation { Accepter = 1, Renoncer = 2 };

constexpr int commandePosition = 203;
constexpr int boiteDesactivation = 299;
constexpr int boiteChangementDeCaisse = 8290;
constexpr int reservationRubriques = 2201;
constexpr int reservationReseau = 2250;
constexpr int reservationEcriture = 2001;
constexpr int aideCreation = 11901;
constexpr int aideModification = 11902;
constexpr int indexDuCode = 2;
constexpr Byte indicateursDuPlan = IndicateurPlan::Standard | IndicateurPlan::DeBase;

void setDucsCode(F_RUB& rubrique, const F_TAB& code)
{
    rubrique.RU_CodeDUCS = code.TA_Code.text();
    rubrique.RU_CodeCommunePourCodeDucs = code.TA_CodeCommune;
    rubrique.RU_TauxNominalPourCodeDucs = code.TA_TauxNominal;
}

} // namespace

std::shared_ptr<FicheRubrique> FicheRubrique::create(OptionsFiche options,
                                                     const Ouverture& ouverture)
{
    Reservation rubriques = ReserveTraitement(reservationRubriques);
    if (!rubriques)
        return nullptr;
    Reservation reseau =
        modeReseau() ? ReserveTraitementListe(reservationReseau) : Reservation::granted();
    if (!reseau)
        return nullptr;
    options.searchIndex = indexDuCode;
    options.navigationIndex = DonneIndexParcours(true);
    const auto fiche = std::make_shared<FicheRubrique>(options, ouverture);
    fiche->reservations_[0] = std::move(rubriques);
    fiche->reservations_[1] = std::move(reseau);
    return fiche;
}

FicheRubrique::FicheRubrique(const OptionsFiche& options, const Ouverture& ouverture)
    : Fiche(options), ouverture_(ouverture), source_(copying() ? fiche.RU_Rubrique.get() : 0)
{
    declareGeneralFields();
    declareCalculationFields();
    declareDeclarationFields();
    declareModels();
    declareCommands();
}

TMyMDIChild& FicheRubrique::fenetre() const
{
    return dynamic_cast<TMyMDIChild&>(ecran());
}

void FicheRubrique::init()
{
    Fiche::init();
    if (std::exchange(ouverture_.surCumuls, false))
        fenetre().onglets()->SelectionneOnglet(Cumuls);
}

void FicheRubrique::release()
{
    Fiche::release();
    reservations_ = {};
}

void FicheRubrique::newRecord()
{
    fiche.RU_Rubrique = std::exchange(ouverture_.codePropose, 0);
    fiche.RU_activite = 1;
    fiche.RU_CodeKELM = 0;
    fiche.ZR_RU_FlagInfosGenerales &= ~indicateursDuPlan;
    if (maintenanceDuPlan())
        fiche.ZR_RU_FlagInfosGenerales |= indicateursDuPlan;
    if (!copying()) {
        fiche.RU_type = RubriqueBrut;
        fiche.RU_imprimable = ImprimeeSiNonNulle;
        fiche.RU_das_cas = 1;
        formuleChoisie_ = false;
        proposeFormule();
    }
    // The law limits what creditors seize: a rent, or a canteen, is another matter.
    if (estLimitee(fiche) && !fiche.RU_gain)
        operandeDeRubrique(fiche, Element::Plafond) = {};
    laisseSonCodeMemo(fiche);
    fiche.RU_NoDOrdre = 0;
}

void FicheRubrique::recordLoaded()
{
    setSubtitle(creating() ? QString()
                           : QString("%1 %2").arg(fiche.RU_Rubrique).arg(fiche.RU_Intitule.text()));
    fenetre().FixeContexteAide(creating() ? aideCreation : aideModification);

    lue_ = fiche;
    remplacante_.reset();
    dansUnBulletinClos_ = !creating() && estDansUnBulletinClos(fiche);

    // A copy joins the models of its source.
    F_RUB held = fiche;
    if (creating())
        held.RU_Rubrique = source_;
    modeles_ = modelesDeLaRubrique(held);
    modelesLus_ = creating() ? std::set<int>() : modeles_;
    if (creating())
        fenetre().onglets()->SelectionneOnglet(General);
}

void FicheRubrique::showRecord()
{
    bulletinsAutorises_ = ~fiche.RU_BulletinsInterdits;
    readIndicateurs();
    readTotaux();
}

// An inactive item shows its first page only, and a comment the first two.
void FicheRubrique::activateOnglets()
{
    TCustomOngletFP& onglets = *fenetre().onglets();
    const int dernier = !fiche.RU_activite                   ? General
                        : fiche.RU_imprimable == Commentaire ? Calcul
                                                             : onglets.NombreOnglets();
    if (onglets.OngletCourant() > dernier)
        onglets.SelectionneOnglet(General);
    for (int onglet = 0; onglet < onglets.NombreOnglets(); ++onglet)
        onglets.bar().setTabEnabled(onglet, onglet <= dernier);
}

// --- The first page

void FicheRubrique::declareGeneralFields()
{
    const auto redisplay = [](FieldCall& call) {
        return call.changed() ? Answer::YesRedisplay : Answer::Yes;
    };
    onField(Onglets, {.display = [this](FieldCall&) {
                activateOnglets();
                return Answer::Yes;
            }});
    attachField(FieldKind::None, Onglets);
    onField(fiche.RU_Rubrique, [this](FieldCall& call) { return takeCode(call); });
    onField(fiche.RU_type, [this](FieldCall& call) {
        if (call.validating())
            return takeType(call);
        return creating() && !copying() ? Answer::Yes : Answer::Disabled;
    });
    enabledIf(fiche.RU_activite, [this] { return !creating(); });
    onValidate(fiche.RU_imprimable, redisplay);
    onValidate(fiche.RU_CodeMemo, [](FieldCall& call) {
        if (!call.zoom())
            return Answer::Yes;
        const std::vector<PlaceOfficielle> places = placesOfficielles();
        QStringList texts;
        for (const PlaceOfficielle& place : places)
            texts << place.code + "  " + place.libelle;
        const std::optional<int> chosen = chooseTexte(texts);
        if (!chosen)
            return Answer::No;
        call.value.setText(places[*chosen].code);
        return Answer::YesRedisplay;
    });
    visibleIf(fiche.RU_CodeKELM, maintenanceDuPlan);
    onField(fiche.RU_gain, [this](FieldCall& call) {
        if (!call.validating()) // the closed payslips would change with it
            return dansUnBulletinClos_ ? Answer::Disabled : Answer::Yes;
        if (call.changed())
            std::swap(fiche.RU_AAjouter, fiche.RU_ASoustraire);
        return Answer::Yes;
    });
    bind("bulletinsAutorises", bulletinsAutorises_);
    onValidate(bulletinsAutorises_, [this](FieldCall& call) {
        fiche.RU_BulletinsInterdits = Byte(~call.value.integer());
        return Answer::Yes;
    });

    bind("pageCotisation", pageCotisation_);
    bind("nomCaisse", nomCaisse_);
    visibleIf(SiCotisation, [this] { return isCotisation(); });
    onField(fiche.RU_Caisse, [this](FieldCall& call) {
        if (!isCotisation())
            return Answer::Hidden;
        if (call.displaying())
            nomCaisse_ = nomDeLaCaisse(fiche.RU_Caisse);
        return call.validating() ? takeFund(call) : Answer::Yes;
    });
    onField(fiche.RU_CodeDUCS, [this](FieldCall& call) {
        if (!isCotisation())
            return Answer::Hidden;
        if (call.validating())
            return takeDucsCode(call);
        return fiche.RU_Caisse != 0 ? Answer::Yes : Answer::Disabled;
    });
    onField(fiche.RU_CodeCommunePourCodeDucs, [](FieldCall& call) {
        return call.value.text().trimmed().isEmpty() ? Answer::Hidden : Answer::Disabled;
    });
}

Answer FicheRubrique::takeCode(FieldCall& call)
{
    const bool wasReserved = codeReserved();
    const Answer answer = FSS_G_SaisieDuCodeEnReseau(call, fiche.ZR_RU_FlagInfosGenerales);
    const bool isNew = !wasReserved && (codeReserved() || fiche.RU_NoDOrdre == 0 || call.changed());
    if (!creating() || !call.validating() || !accepts(answer) || call.value.integer() == 0 ||
        !isNew)
        return answer;

    const bool typedBefore = modified();
    fiche.RU_Rubrique = int(call.value.integer());
    fiche.RU_NoDOrdre = ordreDeSonCode();
    if (!typedBefore && codeReserved())
        markUnchanged();
    return Answer::YesRedisplay;
}

// An item may have been placed before those that read it: so must its copy be. What is limited
// comes after all else that is withheld.
int FicheRubrique::ordreDeSonCode() const
{
    const auto source = openFile<F_RUB>();
    PrepareCleRubrique(*source, source_);
    const bool placed = copying() && found(SCHERCHER(source, 2)) && !estLimitee(*source) &&
                        source->RU_NoDOrdre != CalculeNumeroOrdreRubrique(*source);
    return placed ? numeroOrdreApres(source->RU_type, source->RU_NoDOrdre)
                  : CalculeNumeroOrdreRubrique(fiche);
}

Answer FicheRubrique::takeType(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    fiche.RU_type = Byte(call.value.integer());
    if (fiche.RU_Rubrique != 0)
        fiche.RU_NoDOrdre = CalculeNumeroOrdreRubrique(fiche);
    if (!isCotisation()) {
        fiche.RU_Caisse = 0;
        setDucsCode(fiche, {});
    }
    if (formuleChoisie_)
        setDefautsDuType(fiche);
    else
        proposeFormule();
    readTotaux();
    return Answer::YesRedisplay;
}

// The DUCS code stays only when the new fund has the very same.
Answer FicheRubrique::takeFund(FieldCall& call)
{
    const Answer answer = KES_ControleCaisse(call);
    if (!accepts(answer) || !call.changed())
        return answer;
    const auto codes = openFile<F_TAB>();
    TABLE_PrepareCleComplete(codes, TypeTable::CodeDUCS, int(call.value.integer()),
                             fiche.RU_TauxNominalPourCodeDucs, fiche.RU_CodeDUCS.text(),
                             fiche.RU_CodeCommunePourCodeDucs);
    if (!found(SCHERCHER(codes, 2)))
        setDucsCode(fiche, {});
    // Another fund, chosen by mistake and corrected, costs no code.
    if (fiche.RU_CodeDUCS.isBlank() && call.value.integer() == lue_.RU_Caisse) {
        fiche.RU_CodeDUCS = lue_.RU_CodeDUCS;
        fiche.RU_CodeCommunePourCodeDucs = lue_.RU_CodeCommunePourCodeDucs;
        fiche.RU_TauxNominalPourCodeDucs = lue_.RU_TauxNominalPourCodeDucs;
    }
    return Answer::YesRedisplay;
}

Answer FicheRubrique::takeDucsCode(FieldCall& call)
{
    const std::optional<F_KES> caisse = readCaisse(fiche.RU_Caisse);
    if (!caisse || (!call.zoom() && !call.changed()))
        return Answer::Yes;
    const TableDeCodes table{.type = TypeTable::CodeDUCS,
                             .caisse = fiche.RU_Caisse,
                             .masque = masqueDesCodesDucs(*caisse)};
    std::optional<F_TAB> code;
    const auto cherche = [&](const DemandeCode& demande) {
        if (code) // picked in the list: another rate may have the same code
            return true;
        table.definitMasque();
        const QString typed =
            trimmedRight(MASQUE_Applique(masqueDesCodes, false, demande.code.text()));
        const auto codes = openFile<F_TAB>();
        table.prepareCle(codes, typed);
        if (hasRecord(SCHERCHER(codes, table.index())) && table.contient(codes) &&
            codes->TA_Code.text().trimmed() == typed.trimmed())
            code = *codes;
        return code.has_value();
    };
    const auto choisit = [&](const DemandeCode& demande) {
        code = TAB_L_ChoisitCode(table, demande.code.text());
        return code.has_value();
    };
    const auto cree = onTextCode([&](QString& typed, int) { TABLE_G_GereCode(table, typed); });
    const Chooser chooser{
        .cherche = cherche, .choisit = choisit, .cree = cree, .droitCreation = [&](int) {
            const int traitement = table.traitement();
            return traitement == 0 ? 0 : traitement * 100 + 1;
        }};
    if (choisitCodeAvec(chooser, {.owner = *this,
                                  .nature = NatureCode::CodeTable,
                                  .code = call.value,
                                  .liste = call.zoom()}) == IssueCode::Vide)
        code.emplace();
    if (!code)
        return Answer::No;
    setDucsCode(fiche, *code);
    call.value.setText(fiche.RU_CodeDUCS.text());
    return Answer::YesRedisplay;
}

// --- Commands and saving

void FicheRubrique::declareCommands()
{
    for (const int commande : {Commande::EcranPere, Commande::EcranFils})
        FIN_STD_DeclareCommande(commande, [=, this] {
            fenetre().onglets()->step(commande == Commande::EcranFils);
            return ScreenAnswer::Stay;
        });
    FIN_STD_DeclareCommande(commandePosition, [this] {
        const int ordre = FIN_STD_FicheModifiable()
                              ? RUB_ChoisitPositionOrdre(fiche.RU_type, fiche.RU_NoDOrdre)
                              : 0;
        if (ordre > 0)
            fiche.RU_NoDOrdre = ordre;
        return ScreenAnswer::Redisplay;
    });

    beforeSaving([this](CommandCall& call) { return check(call); });
    FIN_STD_FixeProcsEnregistrement([this] { return confirmeEnregistrement(); },
                                    [this] { reservations_[2] = {}; });
    whileSaving([this] { return writeDependances(); });
    afterClosing([this](CommandCall& call) {
        if (call.outcome != Outcome::Done)
            return;
        codeEcrit = fiche.RU_Rubrique;
        modelesLus_ = modeles_;
    });
}

Check FicheRubrique::check(CommandCall& call)
{
    if (planEnLectureSeule() && !ouverture_.parametrage)
        return refuseDansLePlan(call);
    const bool incomplete =
        fiche.RU_Rubrique == 0 || fiche.RU_Formule < 1 || fiche.RU_Formule > FormuleTotal;
    if (incomplete || fiche.RU_NoDOrdre == 0 || !numeroOrdreLibre(fiche)) {
        FIN_STD_FixeMessageConfirmation(incomplete ? SansCode : OrdrePris);
        return Check::Confirm;
    }

    desactivee_ = !creating() && fichier->RU_activite && !fiche.RU_activite;
    const int answer = desactivee_ ? MAIN_AfficheMessage(boiteDesactivation, Desactiver) : Accepter;
    if (answer == Accepter)
        return Check::GoOn;
    fiche.RU_activite = 1;
    if (answer != Renoncer)
        call.result = ScreenAnswer::Redisplay;
    return Check::Skip;
}

// A contribution that closed payslips have takes them along to its new fund, unless a copy has it.
bool FicheRubrique::confirmeCaisse()
{
    remplacante_.reset();
    if (!dansUnBulletinClos_ || !isCotisation() || lue_.RU_Caisse == fiche.RU_Caisse ||
        lue_.RU_Caisse == 0)
        return true;
    F_RUB copie = fiche;
    const auto rubriques = openFile<F_RUB>();
    do {
        ++copie.RU_Rubrique;
        PrepareCleRubrique(*rubriques, copie.RU_Rubrique);
    } while (found(SCHERCHER(rubriques, indexDuCode)));
    copie.RU_NoDOrdre = numeroOrdreApres(copie.RU_type, copie.RU_NoDOrdre);
    const int answer = MAIN_AfficheBoite(
        boiteChangementDeCaisse,
        programText(u"RUBCAI").arg(copie.RU_Rubrique.get()).arg(fiche.RU_Rubrique.get()));
    if (answer == Reponse::Oui)
        remplacante_ = copie;
    return answer != Reponse::Annuler;
}

// A copy goes where its source is, would declare its bases again, and is in none of the sums that
// name it.
void FicheRubrique::completeCopie()
{
    const auto confirms = [this](QStringView key, const QStringList& noms) {
        return !noms.isEmpty() &&
               MAIN_AfficheBoite(Boite::Question, programText(key).arg(source_).arg(
                                                      noms.join(", "))) == Reponse::Oui;
    };
    const auto source = openFile<F_RUB>();
    PrepareCleRubrique(*source, source_);
    if (!found(SCHERCHER(source, indexDuCode)))
        return;
    const std::set<int> siens = modelesDeLaRubrique(*source);
    if (isCotisation() && modeles_ == siens && !siens.empty()) {
        QStringList titres;
        for (const int modele : siens)
            titres << titreDuModele(modele).value_or(QString::number(modele));
        if (!confirms(u"RUBMOD", titres))
            modeles_.clear();
    }

    const bool sameBase = fiche.RU_Elements_.BaseDeCalcul == source->RU_Elements_.BaseDeCalcul;
    const bool together = source->RU_activite && std::ranges::any_of(modeles_, [&](int modele) {
                              return siens.contains(modele);
                          });
    F_RUB allegee = fiche;
    const QStringList bases = together ? retireLesBases(allegee, *source) : QStringList();
    const bool beside = confirms(u"RUBBAS", bases);
    if (beside)
        fiche = allegee;
    // A base is added up once: that of the copy counts in the place of its source's.
    remplaceSaSource_ = sameBase && !beside && (!together || !bases.isEmpty());
    if (confirms(u"RUBSOM", sommesSans(fiche.RU_Rubrique, source_, remplaceSaSource_)))
        prendSesSommes_ = source_;
    // A contribution goes with its fund.
    prendSesEcritures_ = !(isCotisation() && fiche.RU_Caisse != 0) &&
                         confirms(u"RUBECR", comptesSansLaCopie(source_, fiche.RU_Rubrique));
}

// Another new item is declared nowhere.
void FicheRubrique::completeCreation()
{
    prendSesSommes_ = 0;
    prendSesEcritures_ = false;
    if (creating() && source_ != 0)
        completeCopie();
    F_RUB complete = fiche;
    const QStringList manques = creating() && source_ == 0 && fiche.RU_imprimable != Commentaire
                                    ? completeCommeLesAutres(complete)
                                    : QStringList();
    if (!manques.isEmpty() &&
        MAIN_AfficheBoite(Boite::Question, programText(u"RUBCOM").arg(manques.join(", "))) ==
            Reponse::Oui)
        fiche = complete;
}

// One that joins a model may find there another that declares its base.
bool FicheRubrique::confirmeBases() const
{
    const auto modeles = openFile<F_BMOD>();
    Class_BulletinModele lignes;
    std::set<int> voisines;
    for (const int modele : modeles_) {
        PrepareCleBulletinModele(*modeles, modele);
        if (!creating() && !modelesLus_.contains(modele) && found(SCHERCHER(modeles, 1)) &&
            lignes.LireFichier(BMOD_DonneCompteurNumero(*modeles)))
            voisines.merge(rubriquesDuModele(lignes));
    }
    if (voisines.empty())
        return true;
    voisines.insert(fiche.RU_Rubrique);
    return confirmeLesBases(voisines, {fiche.RU_Rubrique});
}

// A contribution may count what others have added up before it, and so may the pay of overtime or
// of a departure.
bool FicheRubrique::confirmeOrdre() const
{
    if (fiche.RU_type == RubriqueNet || !fiche.RU_activite ||
        (!creating() && fiche.RU_NoDOrdre == lue_.RU_NoDOrdre))
        return true;
    const QStringList couples =
        valeursPrisesTropTot(fiche, creating() ? 0 : lue_.RU_NoDOrdre.get());
    return couples.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"RUBORD").arg(couples.join(", "))) ==
               Reponse::Oui;
}

// A rate takes nothing without one.
bool FicheRubrique::confirmeBase() const
{
    const auto isEmpty = [](const Operand& operande) {
        return !operande.isCode() && operande.value() == 0;
    };
    const auto& elements = fiche.RU_Elements_;
    const bool unchanged = !creating() && elements == lue_.RU_Elements_;
    return !isCotisation() || unchanged || !elementShown(fiche.RU_Formule, Element::Base) ||
           !isEmpty(elements.BaseDeCalcul) ||
           (isEmpty(elements.TauxSalarial) && isEmpty(elements.TauxPat)) ||
           MAIN_AfficheBoite(Boite::Question, programText(u"RUBSBA")) == Reponse::Oui;
}

// What is withheld for no fund is declared nowhere. Some contributions are paid in another way.
bool FicheRubrique::confirmeSansCaisse() const
{
    return !creating() || !isCotisation() || fiche.RU_Caisse != 0 ||
           fiche.RU_imprimable == Commentaire || fiche.RU_Formule == FormuleTotal ||
           MAIN_AfficheBoite(Boite::Question, programText(u"RUBSCA")) == Reponse::Oui;
}

// Once the user has chosen to save.
bool FicheRubrique::confirmeEnregistrement()
{
    std::set<int> quittes;
    std::ranges::set_difference(modelesLus_, modeles_, std::inserter(quittes, quittes.end()));
    const QStringList bases = desactivee_ ? basesDeLaSeule(lue_) : QStringList();
    if (!bases.isEmpty() &&
        MAIN_AfficheBoite(Boite::Question, programText(u"RUBSEU").arg(bases.join(", "))) !=
            Reponse::Oui)
        return false;
    if (!confirmeSansCaisse() || !confirmeBase() || !confirmeBases() || !confirmeOrdre() ||
        !confirmeCaisse() || !confirmeLeRetrait(quittes, {fiche.RU_Rubrique}))
        return false;
    completeCreation();
    aRecalculer_ = modelesChanges() && !desactivee_ && confirmeLeRecalcul();
    reservations_[2] =
        creating() ? Reservation::granted() : ReserveTraitementListe(reservationEcriture);
    return bool(reservations_[2]);
}

void FicheRubrique::beforeWrite()
{
    if (remplacante_) {
        fiche = lue_;
        fiche.RU_activite = 0;
    }
    dateLaModification(fiche.RU_DateModification, fiche.RU_DateEffet);
    if (fiche.RU_imprimable == Commentaire)
        fiche.RU_AAjouter = fiche.RU_ASoustraire = {};
}

bool FicheRubrique::writeRemplacante()
{
    const auto rubriques = openFile<F_RUB>();
    *rubriques = *remplacante_;
    rubriques.setRecordNumber(0);
    const int code = remplacante_->RU_Rubrique;
    return written(SCREER(rubriques)) && clearMonthAmounts(fiche) &&
           prendLaPlace(*remplacante_, fiche) &&
           placeRubriqueDansModeles(*remplacante_, modeles_, true) &&
           joinsSommes(code, fiche.RU_Rubrique, true) && comptabiliseCotisation(*remplacante_) &&
           ouvreLesEcrituresDeSaCaisse(*remplacante_, 0) &&
           VAN_CopieVentilationsRubrique(code, fiche.RU_Rubrique);
}

bool FicheRubrique::writeDependances()
{
    if (remplacante_)
        return writeRemplacante();
    if (prendSesSommes_ != 0 && !joinsSommes(fiche.RU_Rubrique, prendSesSommes_, remplaceSaSource_))
        return false;
    if (prendSesEcritures_ && !joinsSesEcritures(source_, fiche.RU_Rubrique))
        return false;
    if (!accordeLaCotisation(fiche, creating() ? nullptr : &lue_))
        return false;
    if (desactivee_)
        return clearMonthAmounts(fiche);
    return (!modelesChanges() || placeRubriqueDansModeles(fiche, modeles_, aRecalculer_)) &&
           (!creating() || VAN_CopieVentilationsRubrique(fiche.RU_Rubrique, source_));
}

void RUB_G_GereRubrique(const OptionsFiche& options, bool surCumuls, bool parametrage)
{
    OuvreEcran(FicheRubrique::numeroEcran, FicheRubrique::create(options, {surCumuls, parametrage}),
               {.workspace = true});
}

bool RUB_G_CreeRubrique(int& code)
{
    const auto fiche = FicheRubrique::create({.mode = ModeFiche::Creation}, {.codePropose = code});
    OuvreEcran(FicheRubrique::numeroEcran, fiche, {.alwaysModal = true});
    if (!fiche || fiche->codeEcrit == 0)
        return false;
    code = fiche->codeEcrit;
    return true;
}

} // namespace ravo
