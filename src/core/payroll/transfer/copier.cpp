#include "core/payroll/transfer/copier.h"
#include "core/datamodel/employee/payroll_state.h"

#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

bool isPlanStandard(const TDescripteurBase* bases)
{
    return GSOC_TypeBases(bases) == int(FileType::StandardPlan);
}

Periode moisDePaie(const TDescripteurBase* bases)
{
    Class_PAI paie(bases);
    paie.Charge();
    return paie.DonneMoisDePaie();
}

// The target's record of the same item or fund.
template <typename R>
std::optional<R> correspondant(const File<R>& fichier, bool codesStandard, const R& record,
                               Int16 R::*code, int parCode, Int16 R::*codeStandard,
                               int parCodeStandard)
{
    if (codesStandard) {
        SVIDER(fichier);
        (*fichier).*codeStandard = record.*code;
        if (found(SCHERCHER(fichier, parCodeStandard)))
            return *fichier;
    }
    SVIDER(fichier);
    (*fichier).*code = codesStandard ? contrepartie(record, codeStandard, code) : int(record.*code);
    return found(SCHERCHER(fichier, parCode)) ? std::optional<R>(*fichier) : std::nullopt;
}

} // namespace

QString libelle(LibelleTransfert numero)
{
    return LibelleCodeC(int(numero));
}

Copieur::Copieur(const TDescripteurBase* source, const TDescripteurBase* cible,
                 const DemandeTransfert& demande, const OptionsTransfert& options,
                 bool depuisLePlan, ResultatTransfert& resultat)
    : source(source), cible(cible), options(options),
      dUneSociete(GSOC_TypeBases(source) == int(FileType::Company)), depuisLePlan(depuisLePlan),
      codesStandard(isPlanStandard(source) && !isPlanStandard(cible)),
      moisDeLaCible(moisDePaie(cible)), demande_(demande), resultat_(resultat),
      calcules_(bulletinsCalcules()), constantesSource_(openFile<F_CST>(source)),
      constantesCible_(openFile<F_CST>(cible)), caissesSource_(openFile<F_KES>(source)),
      caissesCible_(openFile<F_KES>(cible)), rubriquesCible_(openFile<F_RUB>(cible)),
      rubriquesSource_(openFile<F_RUB>(source)), modeles_(source, cible, [&](const F_BMOD& modele) {
          return estMarque(GenreTransfert::Modeles, modele.NoEnreg);
      })
{
    resultat_.mois = moisDeLaCible;
    for (const FicheTransfert& fiche : options.ecartees) {
        if (fiche.categorie.genre == GenreTransfert::Rubriques)
            rubriquesEcartees_.insert(fiche.rubrique);
    }
}

void Copieur::copy(const CategorieTransfert& categorie)
{
    name({}, {});
    resultat_.lignes.push_back({LigneDeTransfert::Categorie, titreCategorie(categorie)});
    switch (categorie.genre) {
    case GenreTransfert::Caisses:
        return TRANSFERT_CopieCaisses(*this);
    case GenreTransfert::Rubriques:
        return TRANSFERT_CopieRubriques(*this);
    case GenreTransfert::Constantes:
        return TRANSFERT_CopieConstantes(*this);
    case GenreTransfert::Groupes:
        return TRANSFERT_CopieGroupes(*this);
    case GenreTransfert::Modeles:
        return TRANSFERT_CopieModeles(*this);
    case GenreTransfert::Natures:
        return TRANSFERT_CopieNaturesEvenements(*this);
    case GenreTransfert::Questions:
        return TRANSFERT_CopieQuestions(*this);
    case GenreTransfert::Actions:
        return TRANSFERT_CopieActions(*this);
    case GenreTransfert::Conventions:
        return TRANSFERT_CopieConventions(*this);
    case GenreTransfert::Montants:
        return TRANSFERT_CopieMontants(*this);
    case GenreTransfert::Table:
    case GenreTransfert::TableGRH:
    case GenreTransfert::TableGCC:
        return TRANSFERT_CopieTable(*this, categorie);
    }
}

void Copieur::name(const QString& code, const QString& titre)
{
    code_ = code;
    titre_ = titre;
}

void Copieur::erreur(const QString& texte)
{
    resultat_.lignes.push_back({LigneDeTransfert::Erreur, texte, code_, titre_});
}

void Copieur::erreur(LibelleTransfert quoi, const QString& code, LibelleTransfert pourquoi)
{
    erreur(libelle(quoi) + u' ' + code.trimmed() + u' ' + libelle(pourquoi));
}

void Copieur::message(LibelleTransfert numero)
{
    resultat_.lignes.push_back({LigneDeTransfert::Message, libelle(numero)});
}

void Copieur::reportBulletinsCalcules()
{
    const bool calculChange =
        std::ranges::any_of(resultat_.remplacements, [this](const ValeurRemplacee& remplacement) {
            using enum GenreTransfert;
            const GenreTransfert genre = remplacement.fiche.categorie.genre;
            if (remplacement.surDemande && !options.demandees.contains(remplacement.fiche))
                return false;
            return genre == Rubriques || genre == Constantes || genre == Modeles;
        });
    if (!calculChange || calcules_ == 0)
        return;
    resultat_.bulletinsCalcules = calcules_;
    resultat_.lignes.push_back(
        {LigneDeTransfert::Message, libelle(LibelleTransfert::BulletinsCalcules).arg(calcules_)});
}

int Copieur::bulletinsCalcules() const
{
    int count = 0;
    if (options.cibles == CiblesTransfert::Societes) {
        for (const F_SAL& salarie : records(openCible<F_SAL>(), 1))
            count += isCalculated(salarie);
    }
    return count;
}

bool Copieur::constanteExiste(const FixedText<10>& code)
{
    BSEL_D_PoseCleConstante(constantesCible_, code, 0);
    return found(SCHERCHER(constantesCible_, 1));
}

void Copieur::reportConstanteAbsente(std::initializer_list<Operand> operandes)
{
    // Constants come after the items that name them.
    const auto arrive = [this](const FixedText<10>& code) {
        BSEL_D_PoseCleConstante(constantesSource_, code, 0);
        return found(SCHERCHER(constantesSource_, 1)) &&
               estMarque(GenreTransfert::Constantes, constantesSource_->NoEnreg);
    };
    for (const Operand& operande : operandes) {
        if (operande.kind != Operand::Literal && !constanteExiste(operande.code()) &&
            !arrive(operande.code()))
            return erreur(operande.code().text() + " :" +
                          libelle(LibelleTransfert::ConstanteInconnue));
    }
}

std::optional<F_KES> Copieur::caisseDeLaCible(const F_KES& caisse)
{
    return correspondant(caissesCible_, codesStandard, caisse, &F_KES::KE_Code, 1,
                         &F_KES::KE_CodeKELM, 2);
}

// A client may have given the number to another fund, or only another name to the same one: who
// knows the client tells them apart.
int Copieur::caisseDesCotisations(int code)
{
    const QString numero = QString::number(code);
    PoseCleNumero(caissesSource_, code);
    const std::optional<F_KES> caisse =
        found(SCHERCHER(caissesSource_, 1)) ? caisseDeLaCible(caissesSource_) : std::nullopt;
    if (!caisse || caisse->KE_NatureOrganisme != caissesSource_->KE_NatureOrganisme) {
        erreur(LibelleTransfert::Caisse, numero,
               caisse ? LibelleTransfert::AutreNature : LibelleTransfert::Absente);
        return 0;
    }
    const QString ici = caissesSource_->KE_Intitule1, laBas = caisse->KE_Intitule1;
    if (foldText(ici.trimmed()) == foldText(laBas.trimmed()))
        return caisse->KE_Code;

    const FicheTransfert lien{.categorie = {GenreTransfert::Caisses},
                              .numero = caissesSource_->NoEnreg,
                              .objet = ObjetTransfert::Cotisations};
    if (options.ecartees.contains(lien)) {
        erreur(libelle(LibelleTransfert::AutreCaisse).arg(numero, ici, laBas));
        return 0;
    }
    if (caissesMontrees_.insert(code).second)
        resultat_.remplacements.push_back(
            {lien, numero, ici, programText(u"TRFCOT"), {}, numero + ' ' + laBas});
    return caisse->KE_Code;
}

std::optional<F_RUB> Copieur::rubriqueDeLaCible(const F_RUB& rubrique)
{
    return correspondant(rubriquesCible_, codesStandard, rubrique, &F_RUB::RU_Rubrique, 2,
                         &F_RUB::RU_CodeKELM, 5);
}

std::optional<F_RUB> Copieur::rubriqueDeLaCible(int code)
{
    PrepareCleRubrique(rubriquesCible_, code);
    return found(SCHERCHER(rubriquesCible_, 2)) ? std::optional<F_RUB>(*rubriquesCible_)
                                                : std::nullopt;
}

bool Copieur::rubriquePropre(int code)
{
    const std::optional<F_RUB> sienne = rubriqueDeLaCible(code);
    if (!sienne)
        return false;
    PrepareCleRubrique(
        rubriquesSource_,
        codesStandard ? contrepartie(*sienne, &F_RUB::RU_CodeKELM, &F_RUB::RU_Rubrique) : code);
    return !found(SCHERCHER(rubriquesSource_, 2)) || !estLaMemeRubrique(rubriquesSource_, *sienne);
}

// One of the plan that the source lacks may have been replaced there.
bool Copieur::cumulPropre(const FixedText<10>& code)
{
    if (!constanteExiste(code) || constantesCible_->CT_TypeCst != ConstanteCumul ||
        constantesCible_->CT_Operande1 < Cumul::PremierUtilisateur)
        return false;
    BSEL_D_PoseCleConstante(constantesSource_, code, 0);
    return !found(SCHERCHER(constantesSource_, 1));
}

bool Copieur::cumulPropre(int numero)
{
    BSEL_D_PoseCleTypeNumero(constantesCible_, ConstanteCumul, numero);
    return found(SCHERCHER(constantesCible_, 2)) &&
           cumulPropre(FixedText<10>(constantesCible_->CT_Code));
}

bool Copieur::vientDArriver(int rubrique) const
{
    return std::ranges::any_of(rubriquesCopiees_, [=](const RubriqueCopiee& each) {
        return each.nouvelle && each.copie.RU_Rubrique == rubrique;
    });
}

void Copieur::reportCodesAbsents()
{
    F_RUB vide;
    for (auto& [rubrique, colonne, nouvelle] : rubriquesCopiees_) {
        name(colonne, rubrique.RU_Intitule);
        F_RUB dOrigine = rubrique;
        if (codesStandard)
            dOrigine.RU_Rubrique = rubrique.RU_CodeKELM;
        // Nobody's payslip would have it.
        if (nouvelle && modelesDeLaRubrique(rubrique, cible).empty() &&
            !modelesDeLaRubrique(dOrigine, source).empty())
            erreur(libelle(LibelleTransfert::SurAucunModele));
        // Constants are reported with the operand that names them.
        while (const auto perdu = premierCodePerdu(
                   *databaseOf(cible), {F_RUB::table(), bytesOf(rubrique), bytesOf(vide)})) {
            if (perdu->field->type == FieldType::Operand)
                break;
            const ValueRef code = fieldValue(bytesOf(rubrique), *perdu->field);
            erreur(perdu->title + ' ' + texteDuChamp(*perdu->field, bytesOf(rubrique)) + ' ' +
                   libelle(LibelleTransfert::CodeAbsent));
            code.clear();
        }
    }
    rubriquesCopiees_.clear();
    name({}, {});
}

void Copieur::propage(int modele, const Class_BulletinModele& lignes,
                      const ChangementModele& changement) const
{
    if (options.cibles != CiblesTransfert::Societes ||
        (changement.ajoutees.empty() && changement.retirees.empty()))
        return;
    const QString echec = propageModele(cible, modele, lignes, changement, true);
    if (!echec.isEmpty())
        throw CibleRefusee{echec};
}

int Copieur::cumulDeLaCible(int numero, const CumulAbsent& absent)
{
    BSEL_D_PoseCleTypeNumero(constantesSource_, ConstanteCumul, numero);
    if (!found(SCHERCHER(constantesSource_, 2)))
        return 0;
    const auto code = constantesSource_->CT_Code;
    if (numero < Cumul::PremierUtilisateur) {
        BSEL_D_PoseCleTypeNumero(constantesCible_, ConstanteCumul, numero);
        if (found(SCHERCHER(constantesCible_, 2)))
            return numero;
    } else if (constanteExiste(code) && constantesCible_->CT_TypeCst == ConstanteCumul &&
               constantesCible_->CT_Operande1 >= Cumul::PremierUtilisateur) {
        return constantesCible_->CT_Operande1;
    }
    absent(code.text());
    return 0;
}

EnsembleCumuls Copieur::cumulsDeLaCible(const EnsembleCumuls& ensemble, const CumulAbsent& absent)
{
    EnsembleCumuls traduit{};
    for (int classe = 0; classe < int(ensemble.size()); ++classe) {
        for (int indice = 0; indice < CumulsParClasse; ++indice) {
            if (ensemble[classe].test(indice))
                BSEL_D_AjouteCumulEnsemble(
                    traduit, cumulDeLaCible(BSEL_D_NumeroCumul(classe, indice), absent));
        }
    }
    return traduit;
}

void Copieur::gardeCumulsPropres(const EnsembleCumuls& ancien, EnsembleCumuls& nouveau)
{
    for (int classe = 0; classe < int(ancien.size()); ++classe) {
        for (int indice = 0; indice < CumulsParClasse; ++indice) {
            const int numero = BSEL_D_NumeroCumul(classe, indice);
            if (ancien[classe].test(indice) && cumulPropre(numero))
                BSEL_D_AjouteCumulEnsemble(nouveau, numero);
        }
    }
}

void Copieur::oublieCompteurs(const TableDescription& table, RecordBytes ligne)
{
    std::ranges::fill(ligne.first(sizeof(RecordPosition)), 0);
    for (const FieldDescription& field : table.fields) {
        if (field.counter)
            std::ranges::fill(ligne.subspan(field.offset, field.size), 0);
    }
}

bool Copieur::rubriqueRefusee(const F_RUB& rubrique, const std::optional<F_RUB>& ancienne)
{
    if (ancienne) {
        using enum LibelleTransfert;
        const auto differe = [&](Byte F_RUB::*champ) {
            return rubrique.*champ != (*ancienne).*champ;
        };
        for (const auto& [champ, raison] :
             {std::pair(&F_RUB::RU_type, AutreType), std::pair(&F_RUB::RU_Formule, AutreFormule),
              std::pair(&F_RUB::RU_gain, AutreSens)}) {
            if (differe(champ)) {
                erreur(raison);
                return true;
            }
        }
    }
    return dateRefusee(rubrique, ancienne, &F_RUB::RU_DateEffet,
                       &F_RUB::RU_DateDeDebutDApplication);
}

bool Copieur::dateRefusee(DayNumber effet, DayNumber ancienne)
{
    if (options.cibles != CiblesTransfert::Societes)
        return false;
    // A record that was changed since keeps the date of its former change.
    if (effet == 0 || (effet == ancienne && effet <= moisDeLaCible.fin)) {
        resultat_.sansDate.insert(fiche_);
        return false;
    }
    if (effet > moisDeLaCible.fin) {
        resultat_.enAvance.insert((code_.trimmed() + ' ' + titre_).trimmed());
        if (!options.controleDates && !options.attendLeurMois)
            return false;
        erreur(LibelleTransfert::DateFuture);
        return true;
    }
    return options.controleDates && effet < ancienne;
}

bool estLaMemeRubrique(const F_RUB& source, const F_RUB& cible)
{
    const auto intitule = [](const F_RUB& rubrique) {
        return foldText(rubrique.RU_Intitule.text().trimmed());
    };
    return source.RU_type == cible.RU_type && intitule(source) == intitule(cible);
}

bool estUneAutreRubrique(const F_RUB& source, const F_RUB& cible)
{
    if (estLaMemeRubrique(source, cible))
        return false;
    const bool autreCaisse = source.RU_Caisse != 0 && source.RU_Caisse != cible.RU_Caisse;
    return autreCaisse || std::ranges::any_of(elementsDUneRubrique, [&](Element element) {
               return operandeDeRubrique(source, element) != operandeDeRubrique(cible, element);
           });
}

QString colonneDuCode(int code, int contrepartie)
{
    constexpr int codeWidth = 4;
    constexpr int columnWidth = 10;
    const QString own = QString::number(code).rightJustified(codeWidth);
    const QString shown =
        contrepartie == 0
            ? own
            : QString::number(contrepartie).rightJustified(codeWidth) + '(' + own + ')';
    return shown.rightJustified(columnWidth);
}

} // namespace ravo
