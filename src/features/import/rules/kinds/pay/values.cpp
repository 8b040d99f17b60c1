#include "features/import/rules/kinds/pay/values.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/payslip_events.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/pay/payslip_lines.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/reading/code_titles.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

constexpr int groupeValeur = 200;
constexpr int sansElement = 254;
constexpr int premierAutreCumul = 257;

int erreurDe(IssueDeValeur issue)
{
    switch (issue) {
    case IssueDeValeur::EnSommeil:
        return EnSommeil;
    case IssueDeValeur::RubriqueDesactivee:
        return RubriqueDesactivee;
    case IssueDeValeur::NombreDeVariable:
        return NombreDeVariable;
    case IssueDeValeur::PlaceInconnue:
        return ElementInconnu;
    case IssueDeValeur::BulletinPlein:
        return BulletinPlein;
    default:
        return 0;
    }
}

ValeurDonnee donneeDe(PlaceDeValeur place)
{
    return {place.element, place.numero};
}

} // namespace

// --- Reading

ValueRef ValeursLues::champ(const DescripteurChamp& champ)
{
    if (champ.CodeFile != groupeValeur)
        return {};
    const std::array<ValueRef, 5> values{ValueRef(), typeElement_, ValueRef(), reference_,
                                         valeur_.operande};
    return champ.CodeChamp < std::ssize(values) ? values[champ.CodeChamp] : ValueRef();
}

void ValeursLues::commence()
{
    typeElement_ = sansElement;
    reference_.clear();
    valeur_ = {};
}

void ValeursLues::take()
{
    valeur_.ligne = lu_.journal.ligne;
    valeur_.place.element = typeElement_;
    if (valeur_.place.numero == 0)
        lu_.journal.refuse(ElementInconnu);
    else if (const int refus = sansBulletinOuvert(lu_))
        lu_.journal.refuse(refus);
    else if (valeur_.operande.isEntered())
        valeurs_.push_back(valeur_);
    else
        lu_.journal.avertit(SansValeur);
}

void ValeursLues::declare()
{
    constexpr int operand = 1227;
    checkChamp(ControleDePaie::TypeDElement, [](const ChampLu& champ) {
        if (champ.valeur.integer() == ControleDePaie::choixCumul)
            champ.valeur.setNumber(PlaceDeValeur::Cumul);
        const long long element = champ.valeur.integer();
        return element == PlaceDeValeur::Cumul ||
               (element >= 0 && element <= int(Element::RapportTC)) ||
               element == int(Element::BaseCotisation) || refuseChamp(TypeDElement);
    });
    checkChamp(ControleDePaie::Element, [this](const ChampLu& champ) {
        const int error = checkElement(champ.valeur.text().trimmed());
        return error == 0 || refuseChamp(error);
    });
    checkChamp(operand, [](const ChampLu& champ) {
        return constanteExiste(*champ.valeur.operand()) || refuseChamp(Constante);
    });
}

int ValeursLues::checkElement(const QString& texte)
{
    if (typeElement_ == sansElement)
        return TypeDElement;
    bool number = false;
    valeur_.place.numero = texte.toInt(&number);
    // A variable of the month is a number.
    if (typeElement_ == int(Element::Nombre) && !number && lu_.donnees.BSEL_D_LitConstante(texte))
        typeElement_ = PlaceDeValeur::Cumul;
    if (typeElement_ == PlaceDeValeur::Cumul)
        return readCumulNomme(texte, number);
    const F_RUB* rubrique = number ? lu_.donnees.rubrique(valeur_.place.numero) : nullptr;
    return rubrique ? refusElement(*rubrique, typeElement_) : int(ElementInconnu);
}

int ValeursLues::readCumulNomme(const QString& texte, bool number)
{
    int& numero = valeur_.place.numero;
    if (number)
        return numero >= premierAutreCumul || lu_.donnees.constanteDuCumul(numero)
                   ? 0
                   : int(ElementInconnu);
    const F_CST* constante = lu_.donnees.BSEL_D_LitConstante(texte);
    if (!constante)
        return ElementInconnu;
    if (constante->CT_TypeCst != ConstanteCumul)
        constante = variableQuiPropose(*constante);
    if (!constante)
        return NonImportable;
    numero = constante->CT_Operande1;
    return 0;
}

// Payslip entry shows that constant beside the variable of the month, as its value.
const F_CST* ValeursLues::variableQuiPropose(const F_CST& constante)
{
    for (int numero = 1; numero < premierAutreCumul; ++numero) {
        const F_CST* cumul = lu_.donnees.constanteDuCumul(numero);
        if (cumul && isVariableDuMois(*cumul) && cumul->CT_Constante1.isCode() &&
            cumul->CT_Constante1.code() == constante.CT_Code)
            return cumul;
    }
    return nullptr;
}

// --- Writing

void ValeursLues::write(ContexteEvaluation& contexte)
{
    for (const Valeur& valeur : valeurs_) {
        lu_.journal.ligne = valeur.ligne;
        put(contexte, valeur);
    }
    for (const Valeur& valeur : valeurs_) {
        lu_.journal.ligne = valeur.ligne;
        noteSansEffet(contexte, valeur);
        if (lu_.journal.estEcrite(valeur.ligne) &&
            !lu_.avant.note(faitDe(contexte, valeur), etatDe(contexte, valeur)))
            lu_.journal.refuse(EcritureRefusee);
    }
}

void ValeursLues::put(ContexteEvaluation& contexte, const Valeur& valeur)
{
    const PlaceDeValeur place = placeCommune(contexte, valeur.place);
    const bool again =
        !lu_.estDonnee(donneeDe(place)) && valeurSaisie(contexte, valeur.place) == valeur.operande;
    const bool isAcompte = place.isCumul() && place.numero >= NumeroCumul::PremierAcompte &&
                           place.numero <= NumeroCumul::DernierAcompte;
    if (!isAcompte && !lu_.estDonnee(donneeDe(place)) && estCorrigee(contexte, valeur))
        return;
    const int error =
        isAcompte
            ? putAcompte(contexte, valeur)
            : erreurDe(saisitValeur(contexte, valeur.place, valeur.operande, givesMontant(valeur)));
    if (error == AcompteEnPlus)
        lu_.journal.avertit(error);
    else if (error != 0)
        return lu_.journal.refuse(error);
    moisDAvant_.estNouveau |= again || isAcompte;
    if (!moisDAvant_.estNouveau)
        compareAuMoisDAvant(contexte, valeur, place);
    setBackToCalculate(*contexte.fiche);
    lu_.noteSiDejaDonnee(donneeDe(place));
    Lue& lue = lues_[place];
    if (again)
        lue.repetes.insert(lu_.matricule);
    lue.ligne = valeur.ligne;
    lue.matricules.insert(lu_.matricule);
    lue.valeurs.insert(texteDe(valeur.operande));
    const bool nothing = !valeur.operande.isCode() && valeur.operande.value() == 0;
    if (const double paye = nothing ? 0 : valeurDejaComptee(contexte, valeur.place))
        lu_.journal.avertit(texteErreur(DejaPayeeCeMois).arg(formatAmount(paye)));
}

int ValeursLues::putAcompte(ContexteEvaluation& contexte, const Valeur& valeur)
{
    Acompte acompte = acompteASaisir(contexte.fichiers.files(), valeur.place.numero);
    acompte.ElementAVerser = valeur.operande;
    return saisitAcompte(contexte, valeur.place.numero, acompte, lu_.avant);
}

// The line has an amount in this file: it stays beside a number.
bool ValeursLues::givesMontant(const Valeur& valeur) const
{
    const PlaceDeValeur montant{int(Element::MontantSalarial), valeur.place.numero};
    return valeur.place.element >= montant.element || lu_.estDonnee(donneeDe(montant)) ||
           std::ranges::count(valeurs_, montant, &Valeur::place) != 0;
}

// The next payslip takes the same value anew.
FaitDit ValeursLues::faitDe(const ContexteEvaluation& contexte, const Valeur& valeur) const
{
    return {.genre = FaitDit::Valeur,
            .salarie = contexte.salarie->SA_No_Salarie,
            .quoi = QString("%1 %2").arg(valeur.place.element).arg(valeur.place.numero),
            .dit = QString("%1 %2")
                       .arg(contexte.fiche->FP_Salaire_.CompteurCloture.get())
                       .arg(texteDe(valeur.operande))};
}

// An amount that was typed beside a number is paid in its place.
Operand ValeursLues::montantACote(ContexteEvaluation& contexte, const Valeur& valeur)
{
    const int montant = int(Element::MontantSalarial);
    return valeur.place.element < montant ? valeurPosee(contexte, {montant, valeur.place.numero})
                                          : Operand();
}

// Dated events have their own part of a variable.
QString ValeursLues::etatDe(ContexteEvaluation& contexte, const Valeur& valeur)
{
    return texteDe(valeurPosee(contexte, placeCommune(contexte, valeur.place))) + ' ' +
           texteDe(montantACote(contexte, valeur));
}

// It was typed since the last file said the same: it stays.
bool ValeursLues::estCorrigee(ContexteEvaluation& contexte, const Valeur& valeur)
{
    const Operand montant = givesMontant(valeur) ? Operand() : montantACote(contexte, valeur);
    const QString actuelle =
        texteDe(montant.isEntered() ? montant : valeurPosee(contexte, valeur.place));
    if (actuelle == texteDe(valeur.operande) ||
        !lu_.avant.estCorrige(faitDe(contexte, valeur), etatDe(contexte, valeur)))
        return false;
    const bool isGone = actuelle.isEmpty() || actuelle == "0";
    lu_.journal.refuse(isGone ? programText(u"IMDCOV")
                              : programText(u"IMDCOR").arg(QString(actuelle).replace('.', ',')));
    return true;
}

void ValeursLues::noteSansEffet(ContexteEvaluation& contexte, const Valeur& valeur)
{
    const auto [element, numero] = valeur.place;
    if (const int absente = valeur.place.isCumul() ? rubriqueManquante(contexte, numero) : 0)
        lu_.journal.avertit(texteErreur(SansRubrique).arg(absente));
    // An amount is paid as it stands: the number, the base and the rate given beside it show as 0.
    const int montant = int(Element::MontantSalarial);
    const F_RUB* rubrique = element == montant ? lu_.donnees.rubrique(numero) : nullptr;
    if (rubrique && rubrique->RU_type != RubriqueCotisation &&
        std::ranges::any_of(valeurs_, [=](const Valeur& autre) {
            return autre.place.numero == numero && autre.place.element < montant;
        }))
        lu_.journal.avertit(programText(u"RAP970"));
}

// --- The end of the file

QString ValeursLues::titre(PlaceDeValeur place)
{
    const F_CST* cumul = place.isCumul() ? lu_.donnees.constanteDuCumul(place.numero) : nullptr;
    return cumul ? cumul->CT_Intitule.text()
                 : lu_.donnees.rubrique(place.numero)->RU_Intitule.text();
}

void ValeursLues::compareAuMoisDAvant(ContexteEvaluation& contexte, const Valeur& valeur,
                                      PlaceDeValeur place)
{
    moisDAvant_.ligne = std::max(moisDAvant_.ligne, valeur.ligne);
    switch (ravo::compareAuMoisDAvant(contexte, place, valeur.operande)) {
    case ComparaisonAuMoisDAvant::LaMeme:
        ++moisDAvant_.memes[lu_.matricule.trimmed()];
        moisDAvant_.valeurs.insert(texteDe(valeur.operande));
        break;
    case ComparaisonAuMoisDAvant::Autre:
        ++moisDAvant_.autres;
        break;
    case ComparaisonAuMoisDAvant::PremierMois:
        moisDAvant_.estNouveau = true;
        break;
    case ComparaisonAuMoisDAvant::NeDitRien:
        break;
    }
}

// Values have no dates: last month's file may have been taken for that of this one, or have come
// back with a correction or two. Those of one person may be the same each month, or one value for
// all, as a week on call.
void ValeursLues::nommeLeMoisDAvant()
{
    const auto& [memes, valeurs, autres, ligne, estNouveau] = moisDAvant_;
    int ensemble = 0;
    QStringList matricules;
    for (const auto& [matricule, siennes] : memes) {
        matricules << matricule;
        ensemble += siennes;
    }
    if (estNouveau || memes.size() < 2 || valeurs.size() < 2 || ensemble < 2 * autres)
        return;
    lu_.journal.noteEnsemble(programText(autres == 0 ? u"IMDGAM" : u"IMDGAN"), ligne, matricules);
}

// What a file gave him, and no hand has changed since.
bool ValeursLues::gardeCeQuUnFichierDonnait(ContexteEvaluation& contexte, PlaceDeValeur place) const
{
    const Valeur sienne{.place = place, .operande = valeurSaisie(contexte, place)};
    return sienne.operande.isEntered() &&
           (sienne.operande.isCode() || sienne.operande.value() != 0) &&
           lu_.avant.estRedit(faitDe(contexte, sienne), etatDe(contexte, sienne));
}

// A file that takes the place of another repeats more people than it leaves out: one with a
// correction or two says nothing of the others.
void ValeursLues::finish()
{
    nommeLeMoisDAvant();
    std::erase_if(lues_, [](const auto& lue) { return lue.second.repetes.size() < 2; });
    if (lues_.empty())
        return;
    std::map<PlaceDeValeur, QStringList> gardent;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!hasOpenBulletin(salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        *lu_.salarie = salarie;
        if (!LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
            continue;
        ContexteEvaluation contexte(lu_.owner);
        for (const auto& [place, lue] : lues_) {
            if (!lue.matricules.contains(salarie.SA_Matricule) &&
                gardeCeQuUnFichierDonnait(contexte, place))
                gardent[place] << salarie.SA_Matricule.text().trimmed();
        }
    }
    for (const auto& [place, matricules] : gardent) {
        const Lue& lue = lues_[place];
        if (std::size_t(matricules.size()) <= lue.repetes.size())
            lu_.journal.noteEnsemble(programText(u"IMDGAR").arg(titre(place)), lue.ligne,
                                     matricules);
    }
}

} // namespace ravo
