// The bodies that a period is declared to, its specific bases and its exemptions.
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/calculation/item_totals.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

template <typename Records>
auto& ofCode(Records& records, const ShortString<10>& code, int length)
{
    return records[code.text().trimmed().left(length)];
}

} // namespace

// UGENUTIL_CaisseDeNature
bool Generateur::paysOrganisationOf(int kind, const Salarie& employee, const Periode& jours)
{
    return std::ranges::any_of(rubriques_, [&](const RubriqueDeclaree& item) {
        if (!item.isCotisation() || item.rubrique.RU_Caisse == 0 ||
            !employee.paie.contient(item.rubrique.RU_Rubrique, jours))
            return false;
        const auto& known =
            fundIn(employee.salarie.ET_Etablissement, item.rubrique.RU_Caisse).destinataires;
        const F_TAB* entry = known.empty()
                                 ? nullptr
                                 : code(TypeTable::OrganismeDestinataire, known.front().organisme);
        return entry && entry->TA_TypeOrganismeDestinataire == kind;
    });
}

const CaisseDeclaree& Generateur::fundIn(const QString& etablissement, int caisse)
{
    auto [known, isNew] = caissesDeclarees_.try_emplace({etablissement, caisse});
    CaisseDeclaree& declared = known->second;
    if (!isNew)
        return declared;
    const auto take = [&declared](const auto& organisme, const auto& contrat,
                                  const auto& affiliation, const auto& gestionnaire,
                                  const auto& prevoyance) {
        if (!organisme.isBlank())
            declared.destinataires.push_back({organisme.text().trimmed(), contrat});
        const auto complete = [](QString& text, const auto& value) {
            text = text.trimmed().isEmpty() ? value.text() : text;
        };
        complete(declared.affiliation, affiliation);
        complete(declared.gestionnaire, gestionnaire);
        complete(declared.prevoyance, prevoyance);
    };
    const auto organismes = file<F_ETC>();
    PrepareCleAdresseOrganismeNumero(organismes, etablissement, caisse);
    if (found(SCHERCHER(organismes, 2)))
        take(organismes->EC_OrgDestin, organismes->EC_NumRattachement,
             organismes->EC_No_Affiliation, organismes->EC_OrganismeGestionnaire,
             organismes->EC_CodePrevoyance);
    const F_KES* general = fund(caisse);
    if (general)
        take(general->KE_OrgDestin, general->KE_NumRattachement, general->KE_No_Affiliation,
             general->KE_OrganismeGestionnaire, general->KE_CodePrevoyance);
    if (general && general->KE_NatureOrganisme == NatureCaisse::Retraite &&
        declared.destinataires.empty()) {
        if (const QString seule = seuleRetraiteComplementaire(); !seule.isEmpty())
            declared.destinataires.push_back({seule, general->KE_NumRattachement});
    }
    return declared;
}

QString Generateur::declaredCode(const QString& organisme)
{
    const F_TAB* entry = code(TypeTable::OrganismeDestinataire, organisme);
    return entry && !entry->TA_Variable.Departement.isBlank()
               ? entry->TA_Variable.Departement.text().trimmed()
               : organisme;
}

void Generateur::addOrganisations(PeriodeComplete& complete, Salarie& employee)
{
    if (genre_ > GenreDADSU::Retraite && genre_ != GenreDADSU::Conges)
        return;
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = file<F_RENSSAL>();
    int lastKind = -1;
    bool pension = false;
    bool complementary = false;
    const auto accepts = [&](int kind) {
        if (genre_ == GenreDADSU::Conges)
            return kind == CongesPayes && complete.organismes.empty();
        return kind == RetraiteComplementaire || kind == RetraitePublique ||
               kind == AutreRetraite || kind == RetraiteCadresEtendue;
    };
    const auto add = [&](int caisse, std::optional<QString> contrat) {
        for (const auto& each : fundIn(fiche.FP_Etab_.Code, caisse).destinataires) {
            const F_TAB* entry = code(TypeTable::OrganismeDestinataire, each.organisme);
            const int kind = entry ? entry->TA_TypeOrganismeDestinataire : -1;
            if (!accepts(kind))
                continue;
            lastKind = kind;
            const bool ofPension = kind == RetraiteComplementaire;
            if (genre_ == GenreDADSU::TDS ? ofPension
                                          : !ofPension && (genre_ == GenreDADSU::Institutions ||
                                                           genre_ == GenreDADSU::Retraite))
                return;
            F_TDU_ORGANISME organisme;
            organisme.Organisme = declaredCode(each.organisme);
            organisme.Contrat = contrat.value_or(each.contrat);
            const bool known = std::ranges::any_of(complete.organismes, [&](const auto& other) {
                return other.Organisme == organisme.Organisme && other.Contrat == organisme.Contrat;
            });
            if (!known)
                complete.organismes.push_back(organisme);
            pension |= QString("ACG").contains(organisme.Organisme.text().left(1));
            complementary |= ofPension;
            return;
        }
    };

    std::vector<int> funds; // of what he was paid
    for (const RubriqueDeclaree& item : rubriques_) {
        if (item.isCotisation() && employee.paie.contient(item.rubrique.RU_Rubrique, complete.paie))
            funds.push_back(item.rubrique.RU_Caisse);
    }
    bool attached = false;
    const auto attachments = file<F_RATTACHEMENTCAISSE>();
    for (const int id : fiche.FP_IdRattachementCaisse) {
        if (id == 0 || funds.empty())
            continue;
        RattachementCaisse_PoseCleIdentifiant(attachments, id);
        if (found(SCHERCHER(attachments, 2))) {
            attached = true;
            add(attachments->KE_Caisse, attachments->RC_NumRattachement.text());
        }
    }
    for (const int caisse : funds) {
        if (!attached && caisse != 0)
            add(caisse, std::nullopt);
    }
    if (genre_ == GenreDADSU::Conges)
        return;
    if (complete.organismes.empty())
        complete.organismes.emplace_back().Organisme = organismeParDefaut;
    if (!complementary) {
        p.UniteTemps.clear();
        p.HeuresEffectives = 0;
    }
    if (!pension)
        p.StatutCategoriel.clear();
    if (lastKind != RetraiteCadresEtendue)
        p.Extension.clear();
}

void Generateur::addSpecificBases(PeriodeComplete& complete, Salarie& employee)
{
    using enum Declaration;
    const Periode& jours = complete.paie;
    for (const RubriqueDeclaree& item : rubriques_) {
        const F_RUB& rubrique = item.rubrique;
        if (!employee.paie.contient(rubrique.RU_Rubrique, jours))
            continue;
        const auto sum = [&](Declaration declaration, int bit, int column) {
            const int sens = sensDeclare(rubrique, declaration, bit);
            return sens == 0 ? 0
                             : sens * employee.paie.rubrique(rubrique.RU_Rubrique, column, jours);
        };
        if (genre_ <= GenreDADSU::Prevoyance) {
            if (const double saving = sum(DadsuTemps, 13, 3); saving != 0)
                complete.basesBrutes["58"].Montant += saving;
        }
        if (!item.isCotisation())
            continue;
        if (genre_ != GenreDADSU::Conges) {
            if (const double gross = sum(Dadsu, 7, 1); gross != 0)
                ofCode(complete.basesBrutes, rubrique.RU_TypeBaseBruteSpecifique, 2).Montant +=
                    gross;
            if (const double capped = sum(Dadsu, 14, 1); capped != 0)
                ofCode(complete.basesPlafonnees, rubrique.RU_TypeBaseBrutePlafonnee, 2).Montant +=
                    capped;
            const double gross = sum(Dadsu, 8, 1);
            const double capped = sum(Dadsu, 9, 1);
            if ((gross != 0 || capped != 0) && genre_ != GenreDADSU::Prevoyance &&
                !(filtreGroupe_ && groupe_ == 1)) {
                F_TDU_ISOLEE& isolee = ofCode(complete.isolees, rubrique.RU_TypeSommesIsolees, 2);
                isolee.Annee = std::int16_t(DateDepuisJour(declaree_.fin).annee);
                isolee.MontantBrut += gross;
                isolee.MontantPlafonne += capped;
            }
        }
        if (genre_ <= GenreDADSU::Prevoyance)
            addExemption(complete, employee, rubrique);
    }
    const auto round = [](auto& records, auto... fields) {
        for (auto& [code, record] : records)
            ((record.*fields = arrondi(record.*fields)), ...);
    };
    round(complete.basesBrutes, &F_TDU_BASEBRUTE::Montant);
    round(complete.basesPlafonnees, &F_TDU_BASEPLAFONNEE::Montant);
    round(complete.isolees, &F_TDU_ISOLEE::MontantBrut, &F_TDU_ISOLEE::MontantPlafonne);
    round(complete.exonerations, &F_TDU_EXONERATION::BaseBrute, &F_TDU_EXONERATION::BasePlafonnee);
}

void Generateur::addExemption(PeriodeComplete& complete, Salarie& employee, const F_RUB& rubrique)
{
    static const std::set<int> wholeBases{8, 29, 30, 32};
    static const std::set<int> basesOfTheDay{6, 7, 19, 27, 31, 33, 52};
    const Periode& jours = complete.paie;
    const QString name = rubrique.RU_TypeExoneration.text().trimmed();
    if (name.isEmpty())
        return;
    const int number = name.toInt();
    const auto sum = [&](int bit) {
        const int sens = sensDeclare(rubrique, Declaration::Dadsu, bit);
        return sens == 0
                   ? 0
                   : sens * employee.paie.rubrique(rubrique.RU_Rubrique, Colonne::Base, jours);
    };
    const double gross = sum(11);
    const double capped = sum(12);
    const bool byRule = wholeBases.contains(number) || basesOfTheDay.contains(number);
    if (gross == 0 && capped == 0 && !byRule)
        return;

    F_TDU_EXONERATION record = complete.exonerations.contains(name.left(6))
                                   ? complete.exonerations[name.left(6)]
                                   : F_TDU_EXONERATION();
    if (wholeBases.contains(number)) {
        if (employee.paie.rubrique(rubrique.RU_Rubrique, Colonne::MontantPatronal, jours) != 0) {
            record.BaseBrute = complete.periode.BaseBrute;
            record.BasePlafonnee = complete.periode.BasePlafonnee;
        }
    } else if (basesOfTheDay.contains(number)) {
        // The whole bases of the payslips on which the exemption was applied.
        for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
            const DayNumber date = bulletin.affectation.HA_Date;
            const LignePayee* line = bulletin.ligne(rubrique.RU_Rubrique);
            if (date < jours.debut || date > jours.fin || !line ||
                line->colonne(Colonne::MontantPatronal) == 0)
                continue;
            for (const RubriqueDeclaree& item : rubriques_) {
                const LignePayee* base = bulletin.ligne(item.rubrique.RU_Rubrique);
                if (!base || UGENUTIL_ModeBaseDAS(item.rubrique) != 1)
                    continue;
                record.BaseBrute +=
                    sensDeclare(item.rubrique, Declaration::Das, 7) * base->colonne(Colonne::Base);
                record.BasePlafonnee +=
                    sensDeclare(item.rubrique, Declaration::Das, 6) * base->colonne(Colonne::Base);
            }
        }
    } else {
        record.BaseBrute += gross;
        record.BasePlafonnee += capped;
    }
    if (record.BaseBrute != 0 || record.BasePlafonnee != 0)
        complete.exonerations[name.left(6)] = record;
}

} // namespace ravo
