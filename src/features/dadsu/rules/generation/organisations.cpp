// The bodies that a period is declared to, its exemptions, and the provident contracts.
#include "core/datamodel/company/company.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/payroll/parameters/item_totals.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/dadsu/rules/records/F_TDU_PREVETAB.h"

namespace ravo {
namespace {

constexpr Byte horsDeLaDeclaration = 0x02;
constexpr int motifInconnu = 10;

QString changeCode(int motif)
{
    constexpr const char* codes[] = {"01", "02", "03", "04", "10", "50", "60", "70", "80", "81"};
    return motif < int(std::size(codes)) ? codes[motif] : "";
}

QString populationCode(int population)
{
    return population <= 9    ? QString("%1").arg(population + 1, 2, 10, QChar('0'))
           : population <= 11 ? QString::number(80 + population)
                              : QString();
}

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
        if (!item.estCotisation() || item.rubrique.RU_Caisse == 0 ||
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
    if (const F_KES* general = fund(caisse))
        take(general->KE_OrgDestin, general->KE_NumRattachement, general->KE_No_Affiliation,
             general->KE_OrganismeGestionnaire, general->KE_CodePrevoyance);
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
        if (item.estCotisation() &&
            employee.paie.contient(item.rubrique.RU_Rubrique, complete.paie))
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
        if (!item.estCotisation())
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
        return sens == 0 ? 0 : sens * employee.paie.rubrique(rubrique.RU_Rubrique, 1, jours);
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
        if (employee.paie.rubrique(rubrique.RU_Rubrique, 5, jours) != 0) {
            record.BaseBrute = complete.periode.BaseBrute;
            record.BasePlafonnee = complete.periode.BasePlafonnee;
        }
    } else if (basesOfTheDay.contains(number)) {
        // The whole bases of the payslips on which the exemption was applied.
        for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
            const DayNumber date = bulletin.affectation.HA_Date;
            const LignePayee* line = bulletin.ligne(rubrique.RU_Rubrique);
            if (date < jours.debut || date > jours.fin || !line || line->colonne(5) == 0)
                continue;
            for (const RubriqueDeclaree& item : rubriques_) {
                const LignePayee* base = bulletin.ligne(item.rubrique.RU_Rubrique);
                if (!base || UGENUTIL_ModeBaseDAS(item.rubrique) != 1)
                    continue;
                record.BaseBrute +=
                    sensDeclare(item.rubrique, Declaration::Das, 7) * base->colonne(1);
                record.BasePlafonnee +=
                    sensDeclare(item.rubrique, Declaration::Das, 6) * base->colonne(1);
            }
        }
    } else {
        record.BaseBrute += gross;
        record.BasePlafonnee += capped;
    }
    if (record.BaseBrute != 0 || record.BasePlafonnee != 0)
        complete.exonerations[name.left(6)] = record;
}

void Generateur::addProvidentContracts(PeriodeComplete& complete, Salarie& employee)
{
    F_TDU_PERIODE& p = complete.periode;
    const auto forget = [&p] {
        p.DebutAnciennete = p.Embauche = 0;
        p.OrganismeSecu.clear();
        p.RangNaissance = 0;
        p.Code1732.clear();
        p.Code1735.clear();
        p.SituationFamille2.clear();
        p.MoisAnciennete = p.MoisProfession = 0;
    };
    if (genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::Institutions &&
        genre_ != GenreDADSU::Prevoyance)
        return;
    if (sansMontant_ || complete.apresDepart)
        return forget();

    const QString site = file<F_RENSSAL>()->FP_Etab_.Code;
    const auto own = file<F_PREVOYANCESALARIE>();
    const auto history = file<F_HST_PREVOYANCE>();
    std::vector<F_HST_PREVOYANCE> changes;
    HST_PrepareClePrevoyance(history, employee.salarie.SA_Matricule, addDays(p.Debut, -1));
    for (const F_HST_PREVOYANCE& change : recordsFromKey(history, 1)) {
        if (change.SA_Matricule != employee.salarie.SA_Matricule || change.ACP_Date > p.Fin)
            break;
        if (!(change.ZR_ACP_InfosGenerales & horsDeLaDeclaration))
            changes.push_back(change);
    }

    for (const F_PREVOYANCE& contrat : contrats_) {
        if (contrat.CP_NatureDuContrat != 0 || contrat.CP_DebutContrat > p.Fin ||
            (contrat.CP_FinContrat != 0 && contrat.CP_FinContrat < p.Debut))
            continue;
        PrepareClePrevoyanceSalarie(own, employee.salarie.SA_Matricule, contrat.CP_Code);
        const bool joined = found(SCHERCHER(own, 1));
        const F_PREVOYANCESALARIE mine = own;
        Day start = p.Debut;
        if (joined && mine.PS_DateAffiliation > start && mine.PS_DateAffiliation <= p.Fin)
            start = mine.PS_DateAffiliation;

        DayNumber counted = addDays(complete.paie.debut, -1); // the last payslip that is
        QString before = joined && mine.PS_DateAffiliation >= p.Debut ? "01" : "90";
        std::optional<ContratDeLaPeriode> declared;
        const auto addBlock = [&](DayNumber end, const QString& reference, int caisse,
                                  const QString& base, int population,
                                  const std::array<int, 3>& covered, const QString& motif) {
            if (!declared) {
                F_TDU_PREVOYANCE& c = declared.emplace().contrat;
                c.Debut = start;
                c.Reference = reference;
                if (base.trimmed().size() > 1)
                    c.Base = base.left(2);
                c.Population = populationCode(population);
                c.SituationFamille = p.SituationFamille;
                c.Enfants = QString::number(covered[0]);
                c.Option = mine.PS_CodeOption;
                c.LibellePopulation = mine.PS_CodePopulation;
                const CaisseDeclaree& organisme = fundIn(site, caisse);
                c.Gestionnaire = organisme.gestionnaire;
                c.Organisme = enCapitales(organisme.prevoyance);
            }
            declared->contrat.Fin = end;
            if (before != "90" && start != 0)
                declared->motifs.push_back(F_TDU_MOTIFPREV{{}, 0, before, start});
            before = motif;

            F_TDU_BASEPREV& bases = declared->bases.emplace_back();
            bases.Debut = start;
            bases.Fin = end;
            const QString code = declared->contrat.Base;
            if (code < QString("01") || code > QString("04"))
                bases.Code = code;
            const Periode jours = payslipsOf(employee.paie, {start, end}, counted);
            counted = std::max(counted, jours.fin);
            for (const RubriqueDeclaree& item : rubriques_) {
                const F_RUB& rubrique = item.rubrique;
                const int number = rubrique.RU_Rubrique;
                if (!item.estCotisation() || !employee.paie.contient(number, jours))
                    continue;
                if (UGENUTIL_ModeBaseDAS(rubrique) != 0)
                    bases.Brut += sensDeclare(rubrique, Declaration::Das, 7) *
                                  employee.paie.rubrique(number, 250, jours);
                if (rubrique.RU_ContratPrevoyance != contrat.CP_Code)
                    continue;
                for (int bracket = 0; bracket < int(bases.Tranches.size()); ++bracket) {
                    if (const int sens = sensDeclare(rubrique, Declaration::Prevoyance, bracket))
                        bases.Tranches[bracket] +=
                            sens * employee.paie.rubrique(number, bracket == 0 ? 250 : 1, jours);
                }
                bases.Cotisations += employee.paie.rubrique(number, 252, jours);
            }
            if (!bases.Code.isEmpty()) {
                for (std::size_t bracket = 1; bracket < bases.Tranches.size(); ++bracket)
                    bases.Total += bases.Tranches[bracket];
            }
            bases.Enfants = Byte(covered[0]);
            bases.Adultes = Byte(covered[1]);
            bases.Autres = Byte(covered[2]);
            start = addDays(end, 1);
        };

        for (const F_HST_PREVOYANCE& change : changes) {
            if (change.ACP_Prevoyance != contrat.CP_Code)
                continue;
            if (change.ACP_Date < p.Debut) {
                before = changeCode(change.ACP_Motif);
                continue;
            }
            if (change.ACP_Date < start)
                continue;
            if (change.ACP_AdherentALaDADSU && change.ACP_Motif <= motifInconnu)
                addBlock(std::min(change.ACP_Date.get(), p.Fin.get()), change.ACP_Reference,
                         change.ACP_Caisse, change.ACP_Base, change.ACP_Population,
                         {change.ACP_NbEnfantCouvert, change.ACP_NbAdultesAyantsDroit,
                          change.ACP_NbAutresAyantsDroit},
                         changeCode(change.ACP_Motif));
            else
                start = addDays(change.ACP_Date, 1);
        }
        if (joined && start <= p.Fin && mine.PS_AdherentALaDADSU)
            addBlock(p.Fin, mine.PS_Reference, mine.PS_Caisse, mine.PS_Base, mine.PS_Population,
                     {mine.PS_NbEnfantCouvert, mine.PS_NbAdultesAyantsDroit,
                      mine.PS_NbAutresAyantsDroit},
                     "90");
        if (declared)
            complete.contrats.push_back(*declared);
    }
    if (complete.contrats.empty())
        forget();
}

// DADSU_EcritPrevoyanceEtablissements: the supplementary pensions, by contract.
void Generateur::writeProvidentAmounts(Salarie& employee)
{
    constexpr int retraiteSupplementaire = 1;
    constexpr int bitRegularisation = 12;
    const QString siege = parametresSociete().ET_Etablissement;
    const QString site = employee.salarie.ET_Etablissement;
    rencontres_.insert(site);
    if (premierEtablissement_.isEmpty())
        premierEtablissement_ = site;
    siegeDeclare_ |= site == siege;
    const auto history = file<F_HST_PREVOYANCE>();
    const auto own = file<F_PREVOYANCESALARIE>();
    std::vector<F_PREVOYANCESALARIE> contracts;
    PrepareClePrevoyanceSalarie(own, employee.salarie.SA_Matricule, {});
    for (const F_PREVOYANCESALARIE& contrat : recordsFromKey(own, 1)) {
        if (contrat.SA_Matricule != employee.salarie.SA_Matricule)
            break;
        if (contrat.PS_NatureDuContrat == retraiteSupplementaire &&
            contrat.PS_DateAffiliation != 0 && contrat.PS_DateAffiliation <= declaree_.fin &&
            contrat.PS_DebutContrat <= declaree_.fin &&
            (contrat.PS_FinContrat == 0 || contrat.PS_FinContrat >= declaree_.debut) &&
            !(contrat.ZR_PS_FlagInfosGenerales & horsDeLaDeclaration) && fund(contrat.PS_Caisse))
            contracts.push_back(contrat);
    }

    for (const F_PREVOYANCESALARIE& contrat : contracts) {
        const auto addRecord = [&](const Periode& jours, const QString& unite, const QString& base,
                                   int caisse, int enfants, const QString& reference) {
            const F_RENSSAL& fiche = asOf(employee, jours.fin).fiche;
            F_TDU_PREVETAB r;
            r.TDU_Declaration = declaration_.IdDeclaration;
            r.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
            if (const F_ETA* etablissement = establishment(fiche.FP_Etab_.Code))
                r.NIC = etablissement->ET_NIC;
            r.Unite = unite;
            r.Debut = jours.debut;
            r.Fin = jours.fin;
            r.CodePCS = fiche.FP_DAS_.CodeINSEE;
            r.Reference = reference;
            const CaisseDeclaree& organisme = fundIn(site, caisse);
            if (!organisme.destinataires.empty())
                r.Organisme = declaredCode(organisme.destinataires.front().organisme);
            r.Gestionnaire = organisme.gestionnaire;
            r.SituationFamille = familyCode(fiche.FP_Famille_.Situation);
            r.Base = base.trimmed().size() > 1 ? base.left(3) : QString();
            r.Matricule = employee.salarie.SA_Matricule;
            r.Embauche = fiche.FP_Societe_.DateDEmbauche;
            r.Decalage = shiftCode(employee.decale, fiche);
            r.Enfants =
                fiche.FP_InfosDADSU_.EnfantsNonConnu ? QString("90") : QString::number(enfants);

            const bool flat = r.Base.text() >= "041" && r.Base.text() <= "049";
            double contributions = 0;
            for (const RubriqueDeclaree& item : rubriques_) {
                const int number = item.rubrique.RU_Rubrique;
                if (!item.estCotisation() ||
                    item.rubrique.RU_ContratPrevoyance != contrat.CP_Code ||
                    !employee.paie.contient(number, jours))
                    continue;
                const double amount = employee.paie.rubrique(number, 252, jours);
                const double assessed = employee.paie.rubrique(number, 1, jours);
                const LignePayee* line =
                    employee.paie.derniereLigne(number, jours, [](const LignePayee& each) {
                        return each.colonne(2) + each.colonne(4) != 0;
                    });
                const double rate = line && assessed != 0 ? line->colonne(2) + line->colonne(4) : 0;
                const int sens =
                    sensDeclare(item.rubrique, Declaration::DadsuTemps, bitRegularisation);
                if (sens != 0) {
                    if (flat)
                        continue;
                    r.BaseRegul += sens * assessed;
                    r.CotisationRegul += sens * amount;
                    if (r.TauxRegul == 0)
                        r.TauxRegul = rate;
                } else if (flat) {
                    r.CotisationForfait += amount;
                    contributions += amount;
                } else {
                    r.MontantBase += assessed;
                    contributions += amount;
                    if (r.Taux == 0)
                        r.Taux = rate;
                }
            }
            Recapitulatif& recap = recapitulatifs_[{siege, r.Organisme, reference}];
            recap.base += contributions;
            recap.montant += r.CotisationRegul;
            create(r);
        };

        // A change from before he joined is that of an earlier stay in a contract.
        DayNumber start = std::max(declaree_.debut, contrat.PS_DateAffiliation.get());
        std::vector<F_HST_PREVOYANCE> changes;
        HST_PrepareClePrevoyance(history, employee.salarie.SA_Matricule, declaree_.debut);
        for (const F_HST_PREVOYANCE& change : recordsFromKey(history, 1)) {
            if (change.SA_Matricule != employee.salarie.SA_Matricule)
                break;
            changes.push_back(change);
        }
        if (!changes.empty() && changes.front().ACP_Date < start)
            start = declaree_.debut;
        bool changed = false;
        for (const F_HST_PREVOYANCE& change : changes) {
            if (start > declaree_.fin)
                break;
            if (change.ACP_Prevoyance != contrat.CP_Code ||
                change.ZR_ACP_InfosGenerales & horsDeLaDeclaration || change.ACP_Date < start)
                continue;
            addRecord({start, std::min(change.ACP_Date.get(), declaree_.fin)},
                      change.ACP_UniteDeGestion, change.ACP_Base, change.ACP_Caisse,
                      change.ACP_NbEnfantCouvert, change.ACP_Reference);
            start = addDays(change.ACP_Date, 1);
            changed = true;
        }
        if (!changed)
            start = std::max(start, contrat.PS_DateAffiliation.get());
        const DayNumber end = contrat.PS_FinContrat == 0
                                  ? declaree_.fin
                                  : std::min(contrat.PS_FinContrat.get(), declaree_.fin);
        if (start <= end)
            addRecord({start, end}, contrat.PS_UniteDeGestion, contrat.PS_Base, contrat.PS_Caisse,
                      contrat.PS_NbEnfantCouvert, contrat.PS_Reference);
    }
}

} // namespace ravo
