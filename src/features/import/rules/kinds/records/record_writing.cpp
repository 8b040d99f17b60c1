// The end of a line, and of the file: what it said is written, or refused.
#include "features/import/rules/kinds/records/record_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/forms/field_input.h"
#include "core/forms/handler_tables.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/time_generation.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/links.h"
#include "features/import/rules/kinds/records/record_rules.h"

#include <QRegularExpression>

namespace ravo {

using namespace ErreurImportation;

bool ImportFiches::store(const FicheLue& ligne)
{
    const RecordFile fichier = owner_.files().add(nature_->table->number());
    std::ranges::copy(ligne.fiche, fichier.buffer().begin());
    if (!written(ligne.nouvelle() ? SCREER(fichier) : SMODIFIER(fichier)))
        return false;
    ecrites_.insert({nature_->table->number(), fichier.recordNumber()});
    return true;
}

// An error when the line leaves blank the column of what its record hangs on: an employee, or a
// record that the key names.
int ImportFiches::sansParent() const
{
    const auto references = references_.find(IMPORTE_CleDeLaFiche());
    if (references == references_.end())
        return 0;
    const TableDescription& table = *nature_->table;
    const auto inKey = [&](const NamedField& named) {
        return named.table == &table && !nature_->unique &&
               std::ranges::any_of(table.indexes[0].segments, [&](const KeySegment& segment) {
                   return table.fields[segment.field].offset == named.field->offset;
               });
    };
    for (const DescripteurChamp& champ : references->second) {
        const NamedField& named = namedField(champ.NomDonnee);
        if (!named.field)
            continue;
        const auto ligne = fiches_.find(named.table->number());
        if (ligne != fiches_.end() && ligne->second.donnes[named.field->offset] != 0)
            continue;
        if (estUnSalarie(champ.NoFonction))
            return Matricule;
        if (inKey(named))
            return CleInvalide;
    }
    return 0;
}

// A record whose key tells no two apart: a fee, a wish. When its file comes again, what is there
// already is refused, and what has the same key but other values is told, as an absence.
int ImportFiches::revient()
{
    if (!nature_->toujoursNouvelle || nature_->sansFichier)
        return 0;
    const LigneDeFiche& ligne = ligneDe(*nature_->table);
    const RecordFile fichier = owner_.files().add(nature_->table->number());
    const auto segments = nature_->table->indexes[0].segments;
    const auto hasKey = [&] {
        return std::ranges::all_of(segments, [&](const KeySegment& segment) {
            const FieldDescription& field = nature_->table->fields[segment.field];
            return std::ranges::equal(fichier.buffer().subspan(field.offset, field.size),
                                      std::span(ligne.octets).subspan(field.offset, field.size));
        });
    };
    const auto saysTheSame = [&] {
        for (std::size_t i = 0; i < ligne.octets.size(); ++i) {
            if (ligne.donnes[i] != 0 && fichier.buffer()[i] != ligne.octets[i])
                return false;
        }
        return true;
    };
    int erreur = 0;
    std::ranges::copy(ligne.octets, fichier.buffer().begin());
    for (Status status = SCHERCHER(fichier, 1); hasRecord(status) && hasKey();
         status = SAVANCER(fichier, 1)) {
        // Two lines of one file are two records.
        if (ecrites_.contains({fichier.table().number(), fichier.recordNumber()}))
            continue;
        if (saysTheSame())
            return FicheEnregistree;
        erreur = FicheRepetee;
    }
    if (erreur != 0)
        journal_.note(LigneImportation::Avertissement, texteErreur(erreur));
    return 0;
}

void ImportFiches::write()
{
    if (const int erreur = sansParent())
        return journal_.refuse(erreur);
    if (const int erreur = revient())
        return journal_.refuse(erreur);
    const TableDescription& table = *nature_->table;
    FicheLue ligne{
        .owner = owner_,
        .rang = journal_.ligne,
        .fiche = lue(table),
        .donnes = ligneDe(table).donnes,
        .stockee = stockee_,
        .iban = iban_.text().trimmed(),
        .texte = [this](int numero) { return textes_[numero].text().trimmed(); },
        .avertit =
            [this](int erreur) {
                journal_.note(LigneImportation::Avertissement, texteErreur(erreur));
            },
        .previent =
            [this](const QString& texte) { journal_.note(LigneImportation::Avertissement, texte); },
        .autre = [this](const TableDescription& other) -> LigneDeFiche& { return ligneDe(other); },
        .ecriteIci =
            [this](const RecordFile& file) {
                return ecrites_.contains({file.table().number(), file.recordNumber()});
            },
        .noteEcrite =
            [this](const RecordFile& file) {
                ecrites_.insert({file.table().number(), file.recordNumber()});
            },
        .remplaceDetail =
            [this](const DetailRemplace& detail) {
                details_.push_back({detail, journal_.ligne, journal_.cle});
            },
        .changeModele =
            [this](int modele, int rubrique, bool ajoutee) {
                ModeleChange& change = modeles_[modele];
                change.ligne = journal_.ligne;
                change.cle = journal_.cle;
                if (ajoutee)
                    change.changement.ajoutees.insert(rubrique);
            },
        .changeSemaines =
            [this](const QString& modelePaye) {
                autresSemaines_ = journal_.ligne;
                if (!modelePaye.isEmpty())
                    modelesPayes_ << modelePaye;
            },
        .ventilations = ventilations_,
        .ecritures = ecritures_,
        .options = options_,
        .remplace = [this](const QString& fiche) { return replace(fiche); }};
    if (!acheveLesChoix())
        return journal_.refuse(texteErreur(EcritureRefusee));
    if (const int erreur = nature_->verifie ? nature_->verifie(ligne) : 0)
        return journal_.refuse(erreur);
    if ((!nature_->sansFichier && !store(ligne)) ||
        (nature_->complete && !nature_->complete(ligne))) {
        journal_.refuse(texteErreur(EcritureRefusee));
        journal_.echec = true;
        return;
    }
    journal_.crees += ligne.nouvelle() && !ligne.existait;
    if (table.number() == F_ETA::table().number() && ligne.nouvelle())
        etablissements_.push_back(ligne.lue<F_ETA>());
    if (table.number() == F_CST::table().number() && ligne.lue<F_CST>().CT_NoOrdre == 0)
        constantes_.try_emplace(ligne.lue<F_CST>().CT_Code.text(),
                                ligne.nouvelle() ? journal_.ligne : 0);
}

void ImportFiches::noteRefus()
{
    const auto journal = [this] { return ficheDe<F_ECR>(lue(F_ECR::table())).JL_Journal; };
    for (auto& [numero, ligne] : fiches_) {
        if (std::ranges::count(ligne.donnes, Byte(0)) == std::ssize(ligne.donnes))
            continue;
        refusees_.emplace_back(numero, ligne.octets);
        if (numero == F_VAN::table().number())
            ventilations_.noteRefus(ficheDe<F_VAN>(ligne.fiche()), ouverte());
        for (const TableDescription* table : {&F_ECR::table(), &F_MOD::table(), &F_ANA::table()}) {
            if (numero == table->number())
                ecritures_.noteRefus(journal());
        }
    }
}

// The last ones first: a record that the file gives twice ends as its last line says.
bool ImportFiches::remetLesDetails(int numeroDeFichier, RecordBytes fiche)
{
    const auto current = qScopeGuard([this, ligne = journal_.ligne, cle = journal_.cle] {
        journal_.ligne = ligne;
        journal_.cle = cle;
    });
    const auto stays = [&](const Detail& detail) {
        return numeroDeFichier != 0 && !detail.estALui(numeroDeFichier, fiche);
    };
    const auto first = std::stable_partition(details_.begin(), details_.end(), stays);
    const std::vector<Detail> finis(first, details_.end());
    details_.erase(first, details_.end());
    return std::all_of(finis.rbegin(), finis.rend(), [this](const Detail& detail) {
        const bool refusee = std::ranges::any_of(
            refusees_, [&](auto& each) { return detail.estALui(each.first, each.second); });
        journal_.ligne = detail.ligne;
        journal_.cle = detail.cle;
        if (refusee)
            journal_.note(LigneImportation::Avertissement, texteErreur(DetailConserve));
        return detail.remets(refusee);
    });
}

// An answer is one of the choices that the question has by now: their lines come before it.
bool ImportFiches::acheveLesChoix()
{
    if (nature_->table->number() != F_REPONSE::table().number())
        return true;
    F_CHOIX sien;
    sien.QUEST_CODE = ficheDe<F_REPONSE>(lue(F_REPONSE::table())).QUEST_Code;
    return remetLesDetails(F_CHOIX::table().number(), octetsDe(sien));
}

// A constant that sums others is nothing without them; one that sums items has the employee's own.
bool ImportFiches::completeConstantes()
{
    const auto constantes = owner_.files().add<F_CST>();
    for (const auto& [code, ligne] : constantes_) {
        BSEL_D_PoseCleConstante(constantes, code, 0);
        if (!found(SCHERCHER(constantes, 1)))
            continue;
        if (constantes->CT_TypeCst == ConstanteSommeRubriques &&
            !BSEL_D_LigneRubriqueDefaut(owner_.files().add<F_CST_RUBRIQUE>(), code,
                                        lowByte(constantes->CT_CodeOperateur) != 0))
            return false;
        if (constantes->CT_TypeCst != ConstanteSommeCumuls || ligne == 0 ||
            !lignesDeConstante(owner_.files().add<F_CST_CUMUL>(), code).empty())
            continue;
        journal_.ligne = ligne;
        journal_.cle = {code};
        journal_.refuse(texteErreur(SommeSansCumul));
        --journal_.crees;
        if (!BSEL_D_SupprimeConstante(constantes, code, 0))
            return false;
    }
    return true;
}

// Like one that is typed, a new establishment has the company's funds and accounts, but for those
// that the file gives it.
bool ImportFiches::completeEtablissements()
{
    const QString principal = parametresSociete().ET_Etablissement;
    return std::ranges::all_of(etablissements_, [&](const F_ETA& each) {
        return attachToCaisses(each.ET_Code, principal) && giveComptes(each);
    });
}

// As a model that is saved on its screen.
void ImportFiches::suitLesModeles()
{
    for (const auto& [code, change] : std::exchange(modeles_, {})) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(modeles, code);
        Class_BulletinModele lignes;
        const QString echec =
            found(SCHERCHER(modeles, 1)) && lignes.LireFichier(BMOD_DonneCompteurNumero(modeles))
                ? propageModele(nullptr, code, lignes, change.changement, true)
                : texteErreur(EcritureRefusee);
        if (echec.isEmpty())
            continue;
        journal_.ligne = change.ligne;
        journal_.cle = change.cle;
        journal_.refuse(echec);
        journal_.echec = true;
    }
}

void ImportFiches::finish()
{
    suitLesModeles();
    if (autresSemaines_ != 0 && quelquUnADesJoursGeneres()) {
        journal_.ligne = autresSemaines_;
        journal_.cle = {};
        journal_.avertit(programText(u"TPSGEN"));
    }
    if (completeEtablissements() && remetLesDetails() &&
        ecritures_.write(owner_.files(), journal_, options_.remplaceVentilations) &&
        completeConstantes() &&
        ventilations_.write(owner_, journal_, options_.remplaceVentilations))
        return;
    journal_.refuse(texteErreur(EcritureRefusee));
    journal_.echec = true;
}

void ImportFiches::reset()
{
    for (auto& [numero, ligne] : fiches_) {
        std::ranges::fill(ligne.octets, Byte(0));
        std::ranges::fill(ligne.donnes, Byte(0));
    }
    stockee_.clear();
    iban_.clear();
    textes_ = {};
    nature_ = nullptr;
    niveau_ = UnDroit;
    cle_.clear();
    SVIDER(owner_.files().add<F_SAL>());
}

} // namespace ravo
