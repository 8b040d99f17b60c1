#include "features/import/rules/kinds/records/record_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/forms/field_input.h"
#include "core/forms/handler_tables.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/text_forms.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/links.h"
#include "features/import/rules/kinds/records/record_rules.h"

#include <QRegularExpression>

namespace ravo {
namespace {

using namespace ErreurImportation;

constexpr int groupeValeurs = 105; // of a check, stored in no record
constexpr int groupeBanque = 246;
constexpr int champIBAN = 174;

} // namespace

ImportFiches::ImportFiches(JournalImportation& journal, const TParamImportation& options,
                           std::function<bool(const QString&)> confirme)
    : journal_(journal), options_(options), confirme_(std::move(confirme))
{
}

LigneDeFiche& ImportFiches::ligneDe(const TableDescription& table)
{
    auto [fiche, added] = fiches_.try_emplace(table.number());
    if (added) {
        fiche->second.octets.resize(table.bufferSize);
        fiche->second.donnes.resize(table.bufferSize);
    }
    return fiche->second;
}

void ImportFiches::mark(const DescripteurChamp& champ)
{
    const NamedField& named = namedField(champ.NomDonnee);
    if (named.field)
        std::fill_n(ligneDe(*named.table).donnes.begin() + named.field->offset, named.field->size,
                    Byte(1));
}

ValueRef ImportFiches::champ(const DescripteurChamp& champ)
{
    if (champ.CodeFile == groupeValeurs)
        return champ.CodeChamp < std::ssize(textes_) ? ValueRef(textes_[champ.CodeChamp])
                                                     : ValueRef();
    if (champ.CodeFile == groupeBanque && champ.CodeChamp == champIBAN)
        return iban_;
    const NamedField& named = namedField(champ.NomDonnee);
    return named.field ? fieldValue(lue(*named.table), *named.field) : ValueRef();
}

// --- The key

void ImportFiches::declare()
{
    for (const Lien& lien : liens()) {
        for (const int controle : lien.controles) {
            checkChamp(controle, [this, &lien](const ChampLu& champ) {
                if (champ.valeur.isInteger() && champ.valeur.integer() == 0)
                    return true;
                if (findRecord(owner_, lien.recherche, champ.valeur))
                    return true;
                if (!lien.vide)
                    return refuseChamp(lien.erreur);
                champ.valeur.clear();
                IMPORTE_FixeErreur(lien.erreur);
                return true;
            });
        }
    }
    declareSalarie();
    declareOptions();
    const FormatImport format =
        FormatImport::load(options_.fichierDefinition.text()).value_or(FormatImport());
    QString liste;
    for (const FormatImport::Element& element : format.elements()) {
        if (element.genre == FormatImport::Element::Selecteur)
            liste = element.cle;
        if (estUnSalarie(element.champ.NoFonction) || estUnLien(element.champ.NoFonction))
            references_[liste].push_back(element.champ);
    }
    constexpr int premier = 1001;
    constexpr int dernier = 1516;
    for (int controle = premier; controle <= dernier; ++controle) {
        const NatureFiche* nature = natureFiche(INTEG_NatureDeCheck(controle));
        if (!nature || HandlerTable::current().hasField(controle))
            continue;
        // The only record of a file needs no key: its first column is a value like the others.
        checkChamp(
            controle,
            [this, nature](const ChampLu& champ) {
                const int erreur = find(*nature, champ.valeur);
                return erreur == 0 || refuseChamp(erreur);
            },
            nature->unique);
    }
}

void ImportFiches::declareSalarie()
{
    constexpr int importer = 11705;
    const auto declare = [this](int controle) {
        checkChamp(controle, [this](const ChampLu& champ) {
            const auto salarie = owner_.files().add<F_SAL>();
            const Recherche recherche{&F_SAL::table(), "SA_Matricule", 1, {}, codeDeSalarie()};
            if (!findRecord(owner_, recherche, champ.valeur))
                return refuseChamp(hasLostZeros(champ.valeur.text()) ? ZerosPerdus
                                                                     : SalarieInconnu);
            if (!UFILED_FonctionAutorisee(importer, salarie->SA_Confidentialite))
                return refuseChamp(DroitManquant);
            niveau_ = salarie->SA_Confidentialite;
            // Held until the transaction ends.
            return found(SLOCK(salarie)) || refuseChamp(SalarieVerrouille);
        });
    };
    std::ranges::for_each(salarieDUneFiche, declare);
    declare(salarieDUneReponse);
}

// An export writes "Oui" or nothing for an option that is stored as a letter or as a number.
// In a column that is a text: "Oui", "1", a cross, "Vrai".
static std::optional<bool> ouiOuNon(const ChampLu& champ)
{
    const QString first = champ.valeur.text().trimmed().toUpper().left(1);
    const bool yes = QString("O1XV").contains(first);
    return yes || QString("N0F-").contains(first) ? std::optional(yes) : std::nullopt;
}

void ImportFiches::declareOptions()
{
    struct Option {
        int controle;
        const char* champ;
        const char* oui; // null for a number
    };
    static constexpr std::array options{Option{1168, "F_TAB.TA_CodeBilanSocial", "L"},
                                        Option{1169, "F_TAB.TA_CodeMouvement", "M"},
                                        Option{1170, "F_TAB.TA_CodeDasCRC", "F"},
                                        Option{1502, "F_TAB.TA_TauxNominal", nullptr},
                                        Option{1180, "F_TABGRH.TG_.ImpactPaie", nullptr},
                                        Option{1181, "F_TABGRH.TG_.Paliers", nullptr},
                                        Option{1182, "F_TABGRH.TG_.Differentiel", nullptr},
                                        Option{1183, "F_TABGRH.TG_.UtilBaremes", nullptr},
                                        Option{1184, "F_TABGRH.TG_.AvecAffectation", nullptr}};
    for (const Option& option : options) {
        checkChamp(option.controle, [=, this, &option](const ChampLu& champ) {
            const std::optional<bool> yes = ouiOuNon(champ);
            if (!yes)
                return refuseChamp(int(ImportError::NotYesOrNo));
            const ValueRef target = this->champ({.NomDonnee = option.champ});
            mark({.NomDonnee = option.champ});
            return option.oui ? target.setText(QString(*yes ? option.oui : ""))
                              : target.setNumber(*yes);
        });
    }
    // Two options of a DUCS code have a letter each in one text.
    for (const auto& [controle, rang, lettre] : {std::tuple(1195, 0, 'D'), {1366, 1, 'F'}}) {
        checkChamp(controle, [=, this, rang = rang, lettre = lettre](const ChampLu& champ) {
            const std::optional<bool> yes = ouiOuNon(champ);
            if (!yes)
                return refuseChamp(int(ImportError::NotYesOrNo));
            const DescripteurChamp options{.NomDonnee = "F_TAB.TA_CodeASS"};
            const ValueRef target = this->champ(options);
            mark(options);
            QString lettres = target.text().leftJustified(2, lettreConservee);
            lettres[rang] = *yes ? QLatin1Char(lettre) : QChar(' ');
            return target.setText(lettres);
        });
    }
    // The other assignments that one asks for, and the axes of an accounting line: "1 3"
    constexpr int affectations = 1520;
    constexpr int axes = 1522;
    for (const auto& [controle, ensemble] :
         {std::pair(affectations, "F_GHRTAB.GT_Sequence"), std::pair(axes, "F_SEL.SE_Axes")}) {
        checkChamp(controle,
                   [this, controle = controle, ensemble = ensemble](const ChampLu& champ) {
                       const int dernier = controle == affectations ? 4 : dernierAxe;
                       const ValueRef cible = this->champ({.NomDonnee = ensemble});
                       cible.clear();
                       mark({.NomDonnee = ensemble});
                       for (const QString& each : codesCites(champ.valeur.text())) {
                           const int rang = each.toInt();
                           if (rang < 1 || rang > dernier)
                               return refuseChamp(HorsDesBornes);
                           cible.setBit(rang - 1, true);
                       }
                       return true;
                   });
    }
    // The conversion to another currency changes a constant's amounts of money.
    constexpr int monetaire = 1521;
    checkChamp(monetaire, [this](const ChampLu& champ) {
        F_CST& constante = ficheDe<F_CST>(lue(F_CST::table()));
        const std::array valeurs{&constante.CT_Constante1, &constante.CT_Constante2,
                                 &constante.CT_Constante3, &constante.CT_Constante4};
        const std::optional<bool> yes = ouiOuNon(champ);
        if (!yes)
            return refuseChamp(int(ImportError::NotYesOrNo));
        markMonetaire(constante, *valeurs[champ.rang - 1], *yes);
        return true;
    });
    // The greatest value of a list, which its digits give.
    constexpr int liste = 1317;
    checkChamp(liste, [](const ChampLu& champ) {
        const long long lue = champ.valeur.integer();
        return (lue >= 0 && lue <= champ.rang) || refuseChamp(HorsDesBornes);
    });
    constexpr int ponderation = 1329;
    checkChamp(ponderation, [](const ChampLu& champ) {
        const long long lue = champ.valeur.integer();
        return (lue >= 0 && lue <= 999) || refuseChamp(HorsDesBornes);
    });
    // The benefits in kind of who receives fees: a letter each, "-" for none.
    constexpr int avantages = 1523;
    checkChamp(avantages, [](const ChampLu& champ) {
        static const QRegularExpression lettres("^(-|[NLVA]{1,4})$");
        const QString lues = champ.valeur.text().trimmed().toUpper();
        champ.valeur.setText(lues == "-" ? QString() : lues);
        return lettres.match(lues).hasMatch() || refuseChamp(ElementInconnu);
    });
    declareCumuls();
    declareEnsembles();
}

void ImportFiches::declareCumuls()
{
    // The constant of a cumul, in place of its number.
    constexpr int cumul = 58;
    checkChamp(cumul, [this](const ChampLu& champ) {
        const auto constante = openFile<F_CST>();
        BSEL_D_PoseCleConstante(constante, champ.valeur.text(), 0);
        if (!found(SCHERCHER(constante, 1)))
            return refuseChamp(Constante);
        if (constante->CT_TypeCst != ConstanteCumul)
            return refuseChamp(PasUnCumul);
        const int numero = constante->CT_Operande1;
        return std::ranges::all_of(
            std::array{"F_CUMSAL.VB_Numero", "F_HCUM.HU_Constante", "F_VAN.RU_Rubrique"},
            [&](const char* name) { return this->champ({.NomDonnee = name}).setNumber(numero); });
    });
    // Where a nature adds up: the number of an item, or the constant of a cumul.
    constexpr int cible = 1270;
    checkChamp(cible, [this](const ChampLu& champ) {
        F_ACUMULERGHR& lue = ficheDe<F_ACUMULERGHR>(this->lue(F_ACUMULERGHR::table()));
        const QString code = champ.valeur.text().trimmed();
        if (lue.ACG_Type == VersRubrique) {
            const auto rubriques = openFile<F_RUB>();
            PrepareCleRubrique(rubriques, code.toInt());
            if (!found(SCHERCHER(rubriques, 2)))
                return refuseChamp(RubriqueInconnue);
            lue.ACG_Rubrique = rubriques->RU_Rubrique;
        } else {
            const auto constante = openFile<F_CST>();
            BSEL_D_PoseCleConstante(constante, code, 0);
            if (!found(SCHERCHER(constante, 1)) || constante->CT_TypeCst != ConstanteCumul)
                return refuseChamp(Constante);
            lue.ACG_Constante = Int16(constante->CT_Operande1);
        }
        mark({.NomDonnee = "F_ACUMULERGHR.ACG_Rubrique"});
        mark({.NomDonnee = "F_ACUMULERGHR.ACG_Constante"});
        const int erreur = find(*natureFiche(INTEG_NatureDeCheck(cible)), lue.ACG_Rubrique);
        return erreur == 0 || refuseChamp(erreur);
    });
    // The cumuls that an item feeds, as "1 3 5".
    constexpr int cumuls = 1151;
    constexpr int soustraits = 3;
    checkChamp(cumuls, [this](const ChampLu& champ) {
        F_RUB& rubrique = ficheDe<F_RUB>(lue(F_RUB::table()));
        return putCumuls(rubrique, champ.valeur.text(), champ.rang == soustraits) ||
               refuseChamp(ElementInconnu);
    });
}

// Sets that are typed as the numbers of their members, "-" for none. What is subtracted, with the
// digits 03, is not added any more.
void ImportFiches::declareEnsembles()
{
    struct Ensemble {
        int controle;
        const char* champ;
        const char* retranches = nullptr;
    };
    static constexpr std::array ensembles{
        Ensemble{1152, "F_RUB.RU_DASEnPlus", "F_RUB.RU_DASEnMoins"},
        Ensemble{1153, "F_RUB.RU_BulletinsInterdits"},
        Ensemble{1154, "F_RUB.RU_Divers_EnPlus", "F_RUB.RU_Divers_EnMoins"},
        Ensemble{1155, "F_RUB.RU_CumulRegul_Ajouter", "F_RUB.RU_CumulRegul_Soustraire"},
        Ensemble{1156, "F_RUB.RU_Crc_EnPlus", "F_RUB.RU_Crc_EnMoins"},
        Ensemble{1178, "F_RUB.RU_DasEnPlus2", "F_RUB.RU_DasEnMoins2"},
        Ensemble{1285, "F_RUB.RU_AjouterDADSU", "F_RUB.RU_SoustraireDADSU"},
        Ensemble{1286, "F_RUB.RU_AjouterDADSUGHR", "F_RUB.RU_SoustraireDADSUGHR"},
        Ensemble{1289, "F_RUB.RU_Divers_EnPlus2", "F_RUB.RU_Divers_EnMoins2"},
        Ensemble{1179, "F_KES.KE_DUCS_.P_.Effectifs"},
        Ensemble{1204, "F_ETC.EC_PDUCS_.Effectifs"},
        Ensemble{1205, "F_ETC.EC_PDucsV2_.TypeSpecifique"},
        Ensemble{1517, "F_KES.KE_DucsV2.P_.TypeSpecifique"},
        Ensemble{1524, "F_PAI.PP_ReportConges"},
        Ensemble{1292, "F_TAB.TA_MontantEDI"},
        Ensemble{1253, "F_SALIV_A.FA_.StatutInteresse"},
        Ensemble{1187, "F_GHR.NE_BaseDeCalcul"},
        Ensemble{1514, "F_GHR.NE_Axes"}, // these three are ours
        Ensemble{1515, "F_GHR.NE_CtrlAAjouter", "F_GHR.NE_CtrlASoustraire"},
        Ensemble{1516, "F_GHR.NE_TravailAAjouter", "F_GHR.NE_TravailASoustraire"}};
    constexpr int soustraits = 3;
    for (const Ensemble& ensemble : ensembles) {
        checkChamp(ensemble.controle, [this, &ensemble](const ChampLu& champ) {
            const bool retranche = ensemble.retranches && champ.rang == soustraits;
            const ValueRef cible =
                this->champ({.NomDonnee = retranche ? ensemble.retranches : ensemble.champ});
            const ValueRef autre =
                ensemble.retranches
                    ? this->champ({.NomDonnee = retranche ? ensemble.champ : ensemble.retranches})
                    : ValueRef();
            mark({.NomDonnee = retranche ? ensemble.retranches : ensemble.champ});
            const auto membres = nombresCites(champ.valeur.text(), int(cible.bytes().size()) * 8);
            if (!membres)
                return refuseChamp(HorsDesBornes);
            cible.clear();
            for (const int membre : *membres) {
                cible.setBit(membre, true);
                if (autre)
                    autre.setBit(membre, false);
            }
            return true;
        });
    }
    // The elements of an item that are printed and totalled, and those that survive the closing
    constexpr int conserves = 1171;
    constexpr int totalises = 1172;
    for (const auto& [controle, indicateur] : {std::pair(conserves, IndicateurElement::Conserve),
                                               std::pair(totalises, IndicateurElement::Totalise)}) {
        checkChamp(controle, [this, indicateur = indicateur](const ChampLu& champ) {
            F_RUB& rubrique = ficheDe<F_RUB>(lue(F_RUB::table()));
            constexpr int limite = int(Element::BaseCotisation) + 1;
            const auto choisis = nombresCites(champ.valeur.text(), limite);
            if (!choisis)
                return refuseChamp(HorsDesBornes);
            for (const Element element : elementsDUneRubrique)
                setIndicateurElement(operandeDeRubrique(rubrique, element), indicateur,
                                     std::ranges::count(*choisis, int(element)) > 0);
            return true;
        });
    }
}

int ImportFiches::find(const NatureFiche& nature, const ValueRef& cle)
{
    nature_ = &nature;
    if (nature.table == &F_ECR::table())
        ecritures_.commence();
    cle_ = cle.isText() ? cle.text().trimmed() : QString::number(cle.integer());
    const TableDescription& table = *nature.table;
    const RecordBytes fiche = lue(table);
    putValeurs(fiche, table, nature.valeurs);
    if (nature.forme) {
        const QString complete = nature.forme(trimmedRight(cle.text()));
        if (isBlank(complete) || !cle.setText(complete))
            return CleInvalide;
    }
    if (nature.prepareCle)
        nature.prepareCle(fiche);
    if (!importAutorise(nature, fiche, niveau_))
        return DroitManquant;
    if (nature.rattache) {
        const auto autre = [this](const TableDescription& other) { return lue(other); };
        if (const int erreur = nature.rattache({owner_, table, fiche, autre}))
            return erreur;
    }

    if (!nature.toujoursNouvelle) {
        const RecordFile fichier = owner_.files().add(table.number());
        std::ranges::copy(fiche, fichier.buffer().begin());
        const Status status =
            nature.unique ? SPREMIERE(fichier, 0) : SCHERCHER(fichier, nature.index);
        if (found(status) || (nature.unique && hasRecord(status)) ||
            (hasRecord(status) && memeCle(nature, fichier, fiche)))
            return openExistante(fichier, fiche);
    }
    if (nature.prepare) {
        std::vector<Byte> neuve(fiche.size());
        nature.prepare(neuve);
        completeVides(fiche, table, neuve, ligneDe(table).donnes);
    }
    return 0;
}

// Some keys end with a number that the database gives: `cles` is the part before it.
bool ImportFiches::memeCle(const NatureFiche& nature, const RecordFile& fichier,
                           RecordBytes fiche) const
{
    if (nature.cles == 0)
        return false;
    const auto segments = nature.table->indexes[nature.index - 1].segments.first(nature.cles);
    return std::ranges::all_of(segments, [&](const KeySegment& segment) {
        const FieldDescription& field = nature.table->fields[segment.field];
        const ValueRef a = fieldValue(fichier.buffer(), field);
        const ValueRef b = fieldValue(fiche, field);
        return a.text() == b.text() && a.number() == b.number();
    });
}

int ImportFiches::openExistante(const RecordFile& fichier, RecordBytes fiche)
{
    const auto ecrite = [this](const RecordFile& file) {
        return ecrites_.contains({file.table().number(), file.recordNumber()});
    };
    const bool ours = ecrite(fichier) ||
                      (nature_->parent && ecrite(owner_.files().add(nature_->parent->number())));
    if (!ours && !replace(designation(fichier)))
        return FicheConservee;
    // Held until the transaction ends.
    if (!found(SLOCK(fichier)))
        return FicheVerrouillee;
    stockee_.assign(fichier.buffer().begin(), fichier.buffer().end());
    // The key may come after other fields of the line.
    const std::vector<Byte>& donnes = ligneDe(fichier.table()).donnes;
    for (std::size_t i = 0; i < fiche.size(); ++i) {
        if (donnes[i] == 0)
            fiche[i] = stockee_[i];
    }
    if (!nature_->unique)
        keepSpelling(fiche);
    return 0;
}

// "prod" has found PROD, which others name.
void ImportFiches::keepSpelling(RecordBytes fiche)
{
    const TableDescription& table = *nature_->table;
    for (const KeySegment& segment : table.indexes[nature_->index - 1].segments) {
        const FieldDescription& field = table.fields[segment.field];
        if (const ValueRef code = fieldValue(fiche, field); code.isText())
            code.setText(fieldValue(stockee_, field).text());
    }
}

bool ImportFiches::replace(const QString& fiche) const
{
    return options_.mode == ModeImportation::Remplace ||
           (options_.mode == ModeImportation::Demande && confirme_(fiche));
}

// The file, then the key and what follows it.
QString ImportFiches::designation(const RecordFile& fichier) const
{
    QStringList parts(QString::fromUtf8(fichier.table().title) + " :");
    constexpr int longueur = 4;
    for (const FieldDescription& field : fichier.table().fields) {
        const ValueRef value = fieldValue(fichier.buffer(), field);
        if (value.isText() && !isBlank(value.text()) && parts.size() < longueur)
            parts << value.text().trimmed();
    }
    return parts.join(' ');
}

} // namespace ravo
