#include "core/payroll/questions/answers.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/settled_leave.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int IndexParGroupe = 3;
constexpr int TableNonOui = 124;
constexpr auto departureGroup = "Z0003";
constexpr Byte CodeReserve = 0x01; // ZR_QUEST_FlagInfosGenerales: it is being created

bool isLinked(const F_QUESTION& question)
{
    return !question.QUEST_Entite.isBlank();
}

// 0 when the link names a constant.
int linkedItem(const F_QUESTION& question)
{
    return EntierDepuisChaine(question.QUEST_Entite);
}

bool hasOwnAnswer(const LigneReponse& ligne)
{
    return ligne.genre() != TypeReponse::Rubrique && ligne.genre() != TypeReponse::Constante;
}

// Constants and cumuls hold a date as the number that reads like it.
bool holdsDateNumber(const LigneReponse& ligne)
{
    return ligne.genre() == TypeReponse::Date && linkedItem(ligne.question) == 0;
}

bool ElementAutorise(const F_RUB& rubrique, Element element)
{
    return element <= Element::BaseCotisation && element != Element::Assiette &&
           acceptsEvents(rubrique.RU_type, rubrique.RU_Formule, element);
}

std::vector<LigneReponse::Choix> choicesOf(const File<F_CHOIX>& fichier, const F_QUESTION& question)
{
    std::vector<LigneReponse::Choix> choix;
    PrepareCleChoix(*fichier, question.QUEST_Code, 0);
    for (const F_CHOIX& one : recordsOf(fichier, 1, &F_CHOIX::QUEST_CODE))
        choix.push_back({one.CHOIX_IndiceChoix, one.CHOIX_IntituleReponse});
    return choix;
}

QString titleOfGroup(const File<F_GROUPE>& groupes, const F_QUESTION& question)
{
    PrepareCleGroupe(*groupes, question.QUEST_Groupe);
    return found(SCHERCHER(groupes, 1)) ? groupes->GRP_Intitule.text()
                                        : question.QUEST_Groupe.text();
}

QString withAmount(const F_RUB& rubrique, double amount)
{
    return rubrique.RU_Intitule.text() + ' ' + formatAmount(amount, decimalesDePaie().montant);
}

// His departure is taken back, or put off past the open payslip, which was to be the last.
bool resteApresSonBulletin(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    const DayNumber former = avant.FP_Societe_.DateDepart, depart = apres.FP_Societe_.DateDepart;
    const DayNumber finDuMois = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    return former != depart && (depart == 0 || isBefore(finDuMois, depart));
}

bool changeDeMotif(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    const auto& former = avant.FP_Societe_.MotifDepart;
    return !former.isBlank() && former != apres.FP_Societe_.MotifDepart &&
           apres.FP_Societe_.DateDepart != 0;
}

// Whether one of both contracts ends with an indemnity, and the other without.
bool changeDeFinDeContrat(DonneesDePaie& donnees, const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    constexpr QStringView endsWithAnIndemnity = u"1";
    const auto hasOne = [&](const F_RENSSAL& fiche) {
        const F_TAB* nature =
            donnees.entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature);
        return nature && nature->TA_CodeBilanSocial.text().trimmed() == endsWithAnIndemnity;
    };
    return avant.FP_Contrat_.Nature != apres.FP_Contrat_.Nature && hasOne(avant) != hasOne(apres);
}

// Nothing is left to pay of the leave that a fund pays, nor of an officer's, who has none.
bool hasNoLeaveHere(const F_RENSSAL& fiche)
{
    return fiche.FP_CodeCaisseDeCongesPayes != 0 || estMandataire(fiche);
}

bool paysLeftLeave(int item)
{
    const auto rubrique = openFile<F_RUB>();
    PrepareCleRubrique(*rubrique, item);
    return found(SCHERCHER(rubrique, 2)) && paieLesCongesNonPris(*rubrique);
}

// Whether both speak of one departure, which he may have gone back on. A return has its own.
bool isSameStay(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    return avant.FP_Societe_.DateDepart != 0 &&
           avant.FP_Societe_.DateDEmbauche == apres.FP_Societe_.DateDEmbauche;
}

} // namespace

QString LigneReponse::texteAffiche() const
{
    switch (genre()) {
    case TypeReponse::Choix: {
        const auto chosen = std::ranges::find(choix, valeur.nombre, &Choix::numero);
        if (chosen != choix.end())
            return chosen->intitule;
        return valeur.nombre == 0 ? QString() : formatAmount(valeur.nombre, 0);
    }
    case TypeReponse::NonOui:
        return LibelleCodeTable(TableNonOui, valeur.nombre == 1 ? 2 : 1);
    case TypeReponse::Date:
        return FormateDate(DayNumber(wholePart(valeur.nombre, DernierJour)));
    case TypeReponse::Texte:
        return valeur.texte;
    default:
        return formatAmount(valeur.nombre,
                            decimalsNeeded(valeur.nombre, 2, decimalesDePaie().constante));
    }
}

int LigneReponse::rubriqueLiee() const
{
    return linkedItem(question);
}

bool ofDeparture(const LigneReponse& ligne)
{
    return ligne.question.QUEST_Groupe == departureGroup;
}

bool suitsDeparture(const LigneReponse& ligne, const F_RENSSAL& fiche)
{
    if (!ofDeparture(ligne) || ligne.valeur.nombre != 0)
        return ofDeparture(ligne);
    const int item = linkedItem(ligne.question);
    return peutEtreDue(item, fiche) && !(hasNoLeaveHere(fiche) && paysLeftLeave(item));
}

TGestionReponses::TGestionReponses(FileOwner& fichiers, NiveauReponses niveau)
    : fichiers_(fichiers), niveau_(niveau)
{
}

// --- Links. The item or the constant stays in its buffer.

Operand* TGestionReponses::operandeDuCumul(int numero, bool pourEcrire)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(fichiers_);
    if (!pourEcrire) {
        F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero);
        return cumul ? &cumul->VB_.ElementCum : &missingCumul_;
    }
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, numero);
    return cumul && CSAL_X_Ecr_Cum_Sal(cumuls, *cumul) ? &cumul->VB_.ElementCum : nullptr;
}

Operand* TGestionReponses::operandeDeLaRubrique(const F_QUESTION& question, int code,
                                                bool pourEcrire)
{
    const auto rubrique = cursors_.files().add<F_RUB>();
    const auto element = Element(question.QUEST_ELEM);
    PrepareCleRubrique(*rubrique, code);
    if (!found(SCHERCHER(rubrique, 2)) || !ElementAutorise(*rubrique, element))
        return nullptr;
    if (niveau_ == NiveauReponses::Societe)
        return &operandeDeRubrique(*rubrique, element);
    const LigneBulletin ligne(Get_PBulletinSalarie(fichiers_), *rubrique);
    if (!ligne.estActive() || !ligne.has(element))
        return nullptr;
    Operand& own = ligne.operande(element);
    const auto donnees = donneesDePaie(fichiers_);
    const VariableDuNombre source = variableDuNombre(
        *donnees, Get_PBulletinSalarie(fichiers_),
        fichiers_.files().add<F_RENSSAL>()->FP_Salaire_.BulletinModele, *rubrique, element);
    if (own.isEntered() || !source.constante)
        return &own;
    return source.fermee ? nullptr : operandeDuCumul(source.constante->CT_Operande1, pourEcrire);
}

Operand* TGestionReponses::operandeDeLaConstante(const F_QUESTION& question, bool pourEcrire)
{
    const auto constante = cursors_.files().add<F_CST>();
    BSEL_D_PoseCleConstante(*constante, question.QUEST_Entite.text(), 0);
    if (!found(SCHERCHER(constante, 1)))
        return nullptr;
    if (niveau_ == NiveauReponses::Societe) {
        // Of a figure that has dates, the last value.
        DonneesDePaie donnees;
        return constante->CT_TypeCst == ConstanteValeur ? &constante->CT_Constante1
               : derniereDate(donnees, *constante)      ? &constante->CT_Constante3
                                                        : nullptr;
    }

    // For any other kind, the operand is not the number of a cumul.
    if (constante->CT_TypeCst != ConstanteCumul && constante->CT_TypeCst != ConstanteCumulBis)
        return nullptr;
    return operandeDuCumul(constante->CT_Operande1, pourEcrire);
}

Operand* TGestionReponses::operandeLie(const F_QUESTION& question, bool pourEcrire)
{
    const int rubrique = linkedItem(question);
    return rubrique != 0 ? operandeDeLaRubrique(question, rubrique, pourEcrire)
                         : operandeDeLaConstante(question, pourEcrire);
}

// --- Reading

bool TGestionReponses::read(LigneReponse& ligne, const QString& matricule)
{
    const F_QUESTION& question = ligne.question;
    const bool ofPayslip = niveau_ == NiveauReponses::Bulletin;
    if (!question.QUEST_EnActivite || question.ZR_QUEST_FlagInfosGenerales & CodeReserve ||
        (ofPayslip && (!isLinked(question) || question.QUEST_Groupe.isBlank())))
        return false;

    const auto reponse = cursors_.files().add<F_REPONSE>();
    PrepareCleReponse(*reponse, matricule, question.QUEST_Code);
    if (hasOwnAnswer(ligne) && found(SCHERCHER(reponse, 1)))
        ligne.valeur = {reponse->REP_REPONSE, reponse->REP_ReponseTexte};
    if (!isLinked(question))
        return true;

    const Operand* lie = operandeLie(question, false);
    if (!lie)
        return false;
    const double value = lie->isCode() ? 0 : lie->value();
    ligne.valeur.nombre = holdsDateNumber(ligne) ? ConvertitNombreEnDate(value).value_or(0) : value;
    return true;
}

void TGestionReponses::ConstruitLignes(const QString& matricule)
{
    lignes.clear();
    TBaseF& files = cursors_.files();
    const auto questions = files.add<F_QUESTION>();
    PrepareCleQuestionGroupe(*questions, Byte(niveau_), "", "");
    for (const F_QUESTION& question :
         recordsOf(questions, IndexParGroupe, &F_QUESTION::QUEST_NatureDeLaQuestion)) {
        LigneReponse ligne;
        ligne.question = question;
        if (!read(ligne, matricule))
            continue;
        ligne.initiale = ligne.valeur;
        ligne.groupe = titleOfGroup(files.add<F_GROUPE>(), question);
        if (ligne.genre() == TypeReponse::Choix)
            ligne.choix = choicesOf(files.add<F_CHOIX>(), question);
        lignes.push_back(std::move(ligne));
    }
}

bool TGestionReponses::modifiees() const
{
    return std::ranges::any_of(lignes, &LigneReponse::modifiee);
}

std::vector<std::vector<int>>
TGestionReponses::NumerotePages(const std::function<bool(const LigneReponse&)>& choisie) const
{
    std::vector<std::vector<int>> pages;
    for (int row = 0; row < int(lignes.size()); ++row) {
        if (!choisie(lignes[row]))
            continue;
        if (pages.empty() || pages.back().size() == questionsParPage ||
            lignes[pages.back().front()].question.QUEST_Groupe != lignes[row].question.QUEST_Groupe)
            pages.emplace_back();
        pages.back().push_back(row);
    }
    return pages;
}

// --- Writing

bool TGestionReponses::writeReponse(const LigneReponse& ligne, const QString& matricule)
{
    if (niveau_ == NiveauReponses::Bulletin && !hasOwnAnswer(ligne))
        return true;
    const auto reponse = cursors_.files().add<F_REPONSE>();
    PrepareCleReponse(*reponse, matricule, ligne.question.QUEST_Code);
    const bool exists = found(SCHERCHER(reponse, 1));
    if (!exists) {
        *reponse = {};
        PrepareCleReponse(*reponse, matricule, ligne.question.QUEST_Code);
    }
    reponse->REP_REPONSE = ligne.valeur.nombre;
    reponse->REP_ReponseTexte = ligne.valeur.texte;
    return written(exists ? SMODIFIER(reponse) : SCREER(reponse));
}

bool TGestionReponses::writeLien(const LigneReponse& ligne)
{
    // A text has no value to pass on.
    if (!isLinked(ligne.question) || ligne.genre() == TypeReponse::Texte)
        return true;
    Operand* lie = operandeLie(ligne.question, true);
    if (!lie)
        return false;
    const double value = ligne.valeur.nombre;
    const bool asDate = holdsDateNumber(ligne) && value != 0;
    // At a departure the item keeps what the calculation finds, unless an amount is given.
    if (ofDeparture(ligne) && value == 0)
        *lie = {};
    else
        *lie = Operand::ofValue(asDate ? DonneDateEnNombre(DayNumber(value)) : value,
                                lie->flags | Operand::Entered);

    const auto rubrique = cursors_.files().add<F_RUB>();
    const bool toItem = linkedItem(ligne.question) != 0;
    if (niveau_ != NiveauReponses::Societe)
        return !toItem || LigneBulletin(Get_PBulletinSalarie(fichiers_), *rubrique).store();
    return written(toItem ? SMODIFIER(rubrique) : SMODIFIER(cursors_.files().add<F_CST>()));
}

bool TGestionReponses::EnregistreReponses(const QString& matricule)
{
    return std::ranges::all_of(lignes, [&](const LigneReponse& ligne) {
        return !ligne.modifiee() || (writeReponse(ligne, matricule) && writeLien(ligne));
    });
}

QStringList retireIndemnitesDeDepart(FileOwner& fichiers, const F_RENSSAL& avant,
                                     const F_RENSSAL& apres)
{
    const bool paid = avant.FP_Salaire_.EtaPaie == EtatPaie::Cloture;
    if (paid || !isSameStay(avant, apres) ||
        !(resteApresSonBulletin(avant, apres) || changeDeMotif(avant, apres)))
        return {};
    TGestionReponses reponses(fichiers, NiveauReponses::Bulletin);
    reponses.ConstruitLignes();
    QStringList removed;
    const auto rubriques = openFile<F_RUB>();
    for (LigneReponse& ligne : reponses.lignes) {
        if (!ofDeparture(ligne) || ligne.valeur.nombre == 0)
            continue;
        PrepareCleRubrique(*rubriques, linkedItem(ligne.question));
        if (found(SCHERCHER(rubriques, 2)))
            removed << withAmount(*rubriques, ligne.valeur.nombre);
        ligne.valeur.nombre = 0;
    }
    if (!reponses.EnregistreReponses())
        return {};
    // No question asks for the others.
    for (const F_RUB& rubrique : rubriquesSaisies(employeeSet(fichiers))) {
        const LigneBulletin ligne(Get_PBulletinSalarie(fichiers), rubrique);
        if (!indemniseUnDepart(rubrique))
            continue;
        const Operand& typed = ligne.operande(Element::MontantSalarial);
        removed << withAmount(rubrique, typed.isCode() || typed.value() == 0
                                            ? ligne.valeur(Element::MontantSalarial).get()
                                            : typed.value());
        for (const Element element :
             {Element::Nombre, Element::Base, Element::TauxSalarial, Element::MontantSalarial}) {
            if (ligne.operande(element).isEntered())
                ligne.operande(element) = {};
        }
        ligne.store();
    }
    return removed;
}

QString departDejaIndemnise(FileOwner& fichiers, const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    const DayNumber former = avant.FP_Societe_.DateDepart, depart = apres.FP_Societe_.DateDepart;
    const DayNumber cloture = apres.FP_Salaire_.DateDeCloture;
    const bool stays = depart == 0;
    const std::shared_ptr<DonneesDePaie> plan = donneesDePaie(fichiers);
    if (!isSameStay(avant, apres) ||
        !(stays || changeDeMotif(avant, apres) || changeDeFinDeContrat(*plan, avant, apres)) ||
        isBefore(cloture, stays ? former : depart))
        return {};
    HistoriqueDePaie paie;
    const Periode periode{DonneDebutDeMois(former), cloture};
    paie.read(*ownerFile<F_SAL>(fichiers), periode);
    // The next payslip takes his leave back by itself.
    const auto conges = congesARendre(*plan, apres, cloture);
    double repris = conges ? conges->SO_Montant.get() : 0;
    QStringList paid;
    for (const F_RUB* rubrique : plan->rubriquesActives()) {
        if (!estPayeeAuDepart(*rubrique))
            continue;
        double amount =
            paie.rubrique(rubrique->RU_Rubrique, int(Element::MontantSalarial), periode);
        if (rubrique->RU_Rubrique == Rubrique::CongesAuDepart ||
            rubrique->RU_Rubrique == Rubrique::ComplementDesConges) {
            const double sien = std::min(amount, repris);
            repris -= sien;
            amount = ArrondiDecimales(2, amount - sien);
        }
        if (amount != 0)
            paid << withAmount(*rubrique, amount);
    }
    // His next departure pays the rest: leave that was paid starts again from 0, and the end of the
    // contract is paid once.
    const bool goesOn = isFixedTerm(apres) && !changeDeFinDeContrat(*plan, avant, apres);
    if (stays)
        return paid.isEmpty() ? QString()
                              : programText(goesOn ? u"SAI111" : u"SAI110").arg(paid.join(", "));
    return programText(u"SAI107").arg(paid.isEmpty() ? programText(u"SAI108") : paid.join(", "));
}

std::optional<F_RUB> rubriqueDesCongesManquante(FileOwner& fichiers)
{
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(fichiers);
    const std::shared_ptr<DonneesDePaie> plan = donneesDePaie(fichiers);
    const F_CST* taken = plan->constanteDuCumul(Cumul::CongesPris);
    const auto paysLeave = [&](const F_RUB* rubrique) {
        const Operand& days = operandeDeRubrique(*rubrique, Element::Nombre);
        return days.isCode() && days.code() == taken->CT_Code &&
               LigneBulletin(bulletin, *rubrique).estActive();
    };
    if (!taken || hasNoLeaveHere(*fichiers.files().add<F_RENSSAL>()) ||
        std::ranges::none_of(plan->rubriquesActives(), paysLeave))
        return std::nullopt;
    // Of the departure's questions, the one on a number asks for the days.
    const auto questions = openFile<F_QUESTION>();
    const auto rubriques = openFile<F_RUB>();
    PrepareCleQuestionGroupe(*questions, NatureQuestion::Bulletin, departureGroup, "");
    for (const F_QUESTION& question :
         recordsOf(questions, IndexParGroupe, &F_QUESTION::QUEST_NatureDeLaQuestion,
                   &F_QUESTION::QUEST_Groupe)) {
        PrepareCleRubrique(*rubriques, linkedItem(question));
        if (Element(question.QUEST_ELEM) == Element::Nombre && found(SCHERCHER(rubriques, 2)) &&
            !LigneBulletin(bulletin, *rubriques).estActive())
            return *rubriques;
    }
    return std::nullopt;
}

} // namespace ravo
