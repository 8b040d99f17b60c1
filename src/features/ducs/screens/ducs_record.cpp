// One declaration: its header, its lines, its payments and its head counts, saved together.
#include "features/ducs/screens/ducs_screens.h"

#include "core/database/company/bases.h"
#include "core/database/lines_edit.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "features/company/establishments/fund_attachments.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/screens/ducs_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

namespace {

enum Champ { Periode = 115, Banque = 117, Acomptes, PeriodeEditee = 121, EffectifAnnuel = 130 };
// clang-format off
enum CommandeDeclaration { Solder = 220, NouvelleLigne = 301, ModifierLigne, SupprimerLigne,
                           ModifierEffectif = 311, SupprimerEffectif };
// clang-format on
enum Liste { Lignes = 1, EffectifsParSite = 2 };
constexpr int groupeLibelles = 200;
constexpr int messageCompteIncomplet = 462;
constexpr int tableVersions = 231;

bool memeCotisation(const F_DUCS2& a, const F_DUCS2& b)
{
    return a.D2_CodeOrganisme == b.D2_CodeOrganisme && a.D2_CodeDUCS == b.D2_CodeDUCS &&
           a.D2_CodeCommune == b.D2_CodeCommune && a.D2_TauxNominal == b.D2_TauxNominal &&
           a.D2_EtabCodeDUCS == b.D2_EtabCodeDUCS && a.D2_Taux.get() == b.D2_Taux.get() &&
           a.D2_DebutPeriode == b.D2_DebutPeriode;
}

class FicheDUCS : public Fiche<F_DUCS1> {
public:
    explicit FicheDUCS(const OptionsFiche& options, Reservation reservation = {})
        : Fiche(options), reservation_(std::move(reservation))
    {
        bindRecord(ligne_, "ligne");
        bindRecord(effectif_, "effectif");
        bind("anneeEditee", anneeEditee_);
        bindTexts(*this, groupeLibelles, [this](int numero) { return label(numero); });
        bind("cotisations", cotisations_);
        bind("aPayer", aPayer_);
        bind("paiements", paiements_);
        declareLines();
        declareHeadCounts();
        declarePayments();
        declarePeriods();
        editBeside(corps_);
        editBeside(autres_);
        followsFromOthers(fiche.D1_MontantAPayer);
        visibleIf(fiche.D1_GroupeInterne, [this] { return !fiche.D1_GroupeInterne.isBlank(); });
        followsFromOthers(fiche.Banque_);
        beforeSaving([](CommandCall&) { return Check::GoOn; });
        whileSaving([this] { return writeParts() && longues_->suivent(); });
        afterClosing([this](CommandCall& call) {
            if (call.outcome != Outcome::Done)
                return;
            ditChangementApresRemise(avant_, montantAvant_,
                                     montantDemande(fiche, DUCS_E_SommeLignes(lignes_)));
            ditPlusLongues(*longues_);
        });
        FIN_STD_FixeProcsEnregistrement(
            [this] { return confirmePaiement() && (ecriture_ = ReserveTraitementListe(2001)); },
            [this] { ecriture_ = {}; });
    }

private:
    QString label(int numero) const
    {
        switch (numero) {
        case 1:
            return nomEtablissement(fiche.ET_Etablissement);
        case 2:
            return nomDeLaCaisse(fiche.EC_Caisse);
        case 3:
            return libellePeriodeDUCS(fiche);
        case 4:
            return LibelleCodeTable(tableVersions, fiche.D1_DUCSVersion + 1);
        case 5:
            return nomEtablissement(effectif_.D1E_Etablissement);
        case 6: {
            const auto sites = openFile<F_ETA>();
            ChercheEtablissement(sites, effectif_.D1E_Etablissement);
            return siretDe(*sites);
        }
        case 7:
            return QString::number(headCount(effectif_));
        case 8:
            return QString::number(std::transform_reduce(effectifs_.begin(), effectifs_.end(), 0,
                                                         std::plus(), headCount));
        case 9:
            return rattachementDUCS(effectif_.D1E_Etablissement, fiche.EC_Caisse)
                .EC_EDI_.NoAffilRegroup;
        case 10:
            return typeDeDeclaration(fiche.D1_TypeDUCSSpecifique);
        case 11:
            return codeAPEDe(fiche);
        default:
            return numero < 200 ? bothOf(fiche.D1_EffAss_, fiche.D1_EffCT_, numero % 100)
                                : bothOf(effectif_.D1E_EffAss_, effectif_.D1E_EffCT_, numero % 100);
        }
    }

    static int headCount(const F_DUCS1EFF& effectif)
    {
        return effectif.D1E_Effectifs_Hommes + effectif.D1E_Effectifs_Femmes;
    }

    // The men of a kind of contract have that number, and the women the next one.
    static QString bothOf(const TEffectifsChomage& chomage, const TEffectifsContrats& contrats,
                          int numero)
    {
        const int both = TObjetDUCS::DonneEffectif(chomage, contrats, numero) +
                         TObjetDUCS::DonneEffectif(chomage, contrats, numero + 1);
        return both != 0 ? QString::number(both) : QString();
    }

    void recordLoaded() override
    {
        corps_.load();
        autres_.load();
        showTotals();
        setSubtitle(nomDeLaDeclaration(fiche));
    }

    void showRecord() override { anneeEditee_ = widenYear(fiche.D1_AnneeEditee); }

    bool otherChanges() override { return corps_.modified() || autres_.modified(); }

    // What it owes follows from the lines and the advances of both sides.
    void othersMerged() override
    {
        const double somme = DUCS_E_SommeLignes(lignes_);
        fiche.D1_MontantAPayer = fichier->D1_MontantAPayer;
        carryLignesModifiees(fiche, somme - DUCS_E_SommeLignes(corps_.before()), somme,
                             organisme());
        showTotals();
    }

    void beforeWrite() override
    {
        longues_.emplace(fiche);
        avant_ = *fichier;
        montantAvant_ = montantDemande(avant_);
        if (fiche.D1_NumeroInterne != fichier->D1_NumeroInterne)
            fiche.ZR_D1_FlagInfosGenerales |= affiliationSaisie;
        horodateDUCS(fiche);
    }

    // The header itself is written by the record screen, in the same transaction.
    bool writeParts() { return writeCorpsDUCS(fiche, lignes_, effectifs_); }

    void showTotals()
    {
        cotisations_ = DUCS_E_SommeLignes(lignes_);
        paiements_ = totalDesPaiements(fiche);
        aPayer_ = montantDemande(fiche, cotisations_);
    }

    bool paysInFull() const { return paieParBanque(fiche); }

    bool paysByBank() const
    {
        return paysInFull() &&
               std::ranges::any_of(fiche.Banque_, [](const auto& p) { return p.No != 0; });
    }

    // What would leave a part of it unpaid.
    bool confirmePaiement() const
    {
        const double due = std::max<double>(fiche.D1_MontantAPayer, 0);
        QString risk;
        if (fiche.D1_DeclarationNeant && due != 0)
            risk = programText(u"DUCNEA").arg(formatAmount(due));
        else if (paysByBank() && enCentimes(paiements_ - due) != 0)
            risk = programText(u"DUCPAI").arg(formatAmount(paiements_), formatAmount(due));
        return risk.isEmpty() || MAIN_AfficheBoite(Boite::Question, risk) == Reponse::Oui;
    }

    // --- Lines

    void declareLines()
    {
        FIN_STD_DeclareCommande(NouvelleLigne, [this] {
            F_DUCS2 ligne;
            attachLigne(ligne, fiche);
            ligne.D2_CaissePourCodeDUCS = fiche.EC_Caisse;
            ligne.D2_CodeOrganisme = organisme();
            ligne.D2_IndiceTaux = 255;
            if (DUCS_G_SaisitLigne(fiche, ligne)) {
                lignes_.push_back(ligne);
                linesChanged();
                rows_.select(int(lignes_.size()) - 1);
            }
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(ModifierLigne, [this] {
            if (!rows_.hasCurrent())
                return ScreenAnswer::Stay;
            F_DUCS2 ligne = lignes_[rows_.current()];
            if (DUCS_G_SaisitLigne(fiche, ligne)) {
                lignes_[rows_.current()] = ligne;
                linesChanged();
            }
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(SupprimerLigne, [this] {
            if (rows_.hasCurrent() && confirms()) {
                lignes_.erase(lignes_.begin() + rows_.current());
                linesChanged();
            }
            return ScreenAnswer::Redisplay;
        });
    }

    static bool confirms()
    {
        return MAIN_AfficheMessage(Boite::Confirmation, MessageStandard::RetirerLaLigne) ==
               Reponse::Oui;
    }

    QString organisme() const
    {
        return readCaisse(fiche.EC_Caisse).value_or(F_KES()).KE_DUCS_.CodeOrganisme;
    }

    void linesChanged()
    {
        carryLignesModifiees(fiche, DUCS_E_SommeLignes(lignes_) - cotisations_,
                             DUCS_E_SommeLignes(lignes_), organisme());
        showTotals();
    }

    // --- Head counts of the other establishments

    void declareHeadCounts()
    {
        onValidate(EffectifAnnuel, [](FieldCall& call) { return redisplayIfChanged(call); });
        auto& effectifs = fiche.D1_Effectifs_;
        for (const auto& [nombre, autre] : {std::pair(&effectifs.Hommes, &effectifs.Femmes),
                                            {&effectifs.Femmes, &effectifs.Hommes}})
            onValidate(*nombre, [&total = effectifs.Total, autre = autre](FieldCall& call) {
                if (call.changed())
                    total = int(call.value.integer()) + *autre;
                return redisplayIfChanged(call);
            });
        FIN_STD_DeclareCommande(ModifierEffectif, [this] {
            if (!counts_.hasCurrent())
                return ScreenAnswer::Stay;
            F_DUCS1EFF& enregistre = effectifs_[counts_.current()];
            effectif_ = enregistre;
            int answer = Reponse::Annuler;
            while (answer == Reponse::Annuler) {
                const bool valide =
                    WINSTD_OuvreEcranStandard(*this, EcranDUCS::Effectifs) == Commande::Valider;
                answer = valide                    ? Reponse::Enregistrer
                         : effectif_ == enregistre ? Reponse::Abandonner
                                                   : MAIN_AfficheBoite(Boite::Enregistrer);
            }
            if (answer == Reponse::Enregistrer)
                enregistre = effectif_;
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(SupprimerEffectif, [this] {
            if (counts_.hasCurrent() && confirms())
                effectifs_.erase(effectifs_.begin() + counts_.current());
            return ScreenAnswer::Redisplay;
        });
    }

    // --- What is owed, and how it is paid

    void declarePayments()
    {
        onField(Acomptes, {.display =
                               [this](FieldCall& call) {
                                   const bool imposed = fiche.D1_DUCSVersion > 1 &&
                                                        (fiche.D1_TypeDUCSSpecifique & 1);
                                   const bool summed =
                                       fiche.D1_TypeDUCS == TypeDUCS::AnnuelleUrssaf &&
                                       call.field.donnee == ValueRef(fiche.D1_AcomptesVerses);
                                   return imposed || summed ? Answer::Disabled : Answer::Yes;
                               },
                           .validate =
                               [this](FieldCall& call) {
                                   if (!call.changed())
                                       return Answer::Yes;
                                   takeVersement(call);
                                   if (fiche.D1_DUCSVersion != 0)
                                       setMontantAPayer(fiche, cotisations_);
                                   showTotals();
                                   return Answer::YesRedisplay;
                               }});
        onField(fiche.D1_EditionVCPA,
                {.display =
                     [this](FieldCall&) {
                         MENU_ActiveCommande(paysInFull(), Solder);
                         return fiche.D1_DUCSVersion != 0 && (fiche.D1_TypeDUCSSpecifique & 1) == 0
                                    ? Answer::Yes
                                    : Answer::Disabled;
                     },
                 .validate = [](FieldCall& call) { return redisplayIfChanged(call); }});
        bindTexts(*this, groupeModes, [this](int rang) {
            return titreTypePaiement(fiche.Banque_[rang - 1].TypePaiement);
        });
        onField(Banque, {.display = [this](FieldCall& call) { return bankState(call); },
                         .validate = [this](FieldCall& call) { return takeBank(call); }});
        FIN_STD_DeclareCommande(Solder, [this] {
            if (!paysByBank()) {
                MAIN_AfficheBoite(Boite::Information, programText(u"DUCBAN"));
                return ScreenAnswer::Stay;
            }
            soldePaiements(fiche, fiche.D1_MontantAPayer);
            showTotals();
            return ScreenAnswer::Redisplay;
        });
    }

    void takeVersement(FieldCall& call)
    {
        const double typed = call.value.number() - call.field.donnee.number();
        Real& saisi = call.field.donnee == ValueRef(fiche.D1_AcomptesVerses)
                          ? fiche.D1_AcomptesSaisis
                          : fiche.D1_RegulSaisie;
        saisi = enCentimes(saisi + typed);
        call.field.donnee.setNumber(call.value.number());
    }

    // The payment that a field belongs to.
    std::size_t slotOf(const FieldCall& call) const
    {
        std::size_t slot = 0;
        for (std::size_t i = 0; i < fiche.Banque_.size(); ++i) {
            auto& paiement = const_cast<F_DUCS1&>(fiche).Banque_[i];
            for (const ValueRef& value :
                 {ValueRef(paiement.No), ValueRef(paiement.TypePaiement),
                  ValueRef(paiement.CodeDevise), ValueRef(paiement.Montant),
                  ValueRef(paiement.DatePrelevement),
                  ValueRef(const_cast<F_DUCS1&>(fiche).D1_ReferenceSociale[i])}) {
                if (value == call.field.donnee)
                    slot = i;
            }
        }
        return slot;
    }

    Answer bankState(const FieldCall& call) const
    {
        const auto& paiement = fiche.Banque_[slotOf(call)];
        const bool isNumber = call.field.donnee.type() == ValueRef::Type::Byte;
        return paysInFull() && (isNumber || paiement.No != 0) ? Answer::Yes : Answer::Disabled;
    }

    bool chooseBank(const FieldCall& call) const
    {
        const auto banque =
            BANQUE_L_ChoisitBanque(fiche.ET_Etablissement, int(call.value.integer()));
        return banque && call.value.setNumber(banque->RI_Numero);
    }

    Answer takeBank(FieldCall& call)
    {
        const std::size_t slot = slotOf(call);
        auto& paiement = fiche.Banque_[slot];
        const bool isNumber = call.field.donnee == ValueRef(paiement.No);
        const bool isType = call.field.donnee == ValueRef(paiement.TypePaiement);
        if ((isType && !accepts(controlTypePaiement(call))) ||
            (isNumber && call.zoom() && !chooseBank(call)))
            return Answer::No;
        if (!call.changed())
            return Answer::Yes;
        if (isNumber) {
            const int numero = int(call.value.integer());
            if (numero != 0 && !DUCS_E_RIBComplet(fiche.ET_Etablissement, numero)) {
                MAIN_AfficheMessage(Boite::Information, messageCompteIncomplet);
                return Answer::No;
            }
            if (numero == 0) {
                paiement = {};
                fiche.D1_ReferenceSociale[slot].clear();
            } else if (paiement.No == 0) {
                paiement.TypePaiement = "031";
                paiement.CodeDevise = fiche.D1_UniteMonetaire;
                paiement.DatePrelevement = fiche.D1_.DatedePaiement;
            }
        } else if (call.field.donnee == ValueRef(paiement.Montant)) {
            const F_ETC caisse = rattachementDUCS(fiche.ET_Etablissement, fiche.EC_Caisse);
            call.value.setNumber(arrondiDUCS(call.value.number(), caisse.EC_PDUCS_.Montant));
            paiement.Montant = call.value.number();
        } else if (isType && call.value.text() == "30") {
            fiche.D1_ReferenceSociale[slot] = referenceSociale(
                fiche, lignes_.empty() ? organisme() : QString(lignes_[0].D2_CodeOrganisme));
        }
        showTotals();
        return Answer::YesRedisplay;
    }

    // --- The period that is printed

    void declarePeriods()
    {
        onValidate(Periode, [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            call.field.donnee.setNumber(call.value.number());
            DUCS_E_PeriodeEditee(fiche);
            anneeEditee_ = widenYear(fiche.D1_AnneeEditee);
            return Answer::YesRedisplay;
        });
        onField(PeriodeEditee,
                {.display =
                     [this](FieldCall&) {
                         return fiche.D1_DecalagePaiement ? Answer::Yes : Answer::Disabled;
                     },
                 .validate =
                     [this](FieldCall& call) {
                         if (call.changed() && call.field.donnee == ValueRef(anneeEditee_))
                             fiche.D1_AnneeEditee = Byte(call.value.integer() % 100);
                         if (call.changed() &&
                             call.field.donnee == ValueRef(fiche.D1_TrimestreEdite))
                             fiche.D1_MoisEdite = 0;
                         return redisplayIfChanged(call);
                     }});
    }

    const Reservation reservation_; // its fund stays while it is open
    Reservation ecriture_;
    std::optional<DeclarationsPlusLongues> longues_;
    F_DUCS1 avant_; // as it was stored, with what it asked for
    double montantAvant_ = 0;
    LinesEdit<F_DUCS2> corps_{{.read = [this] { return lignesDUCS(fiche); },
                               .same = memeCotisation,
                               .name =
                                   [](const F_DUCS2& ligne) {
                                       return QString("%1 %2").arg(
                                           ligne.D2_CodeDUCS.text().trimmed(),
                                           ligne.D2_IntituleDUCS.text());
                                   }}};
    LinesEdit<F_DUCS1EFF> autres_{
        {.read = [this] { return effectifsDUCS(fiche); },
         .same = [](const F_DUCS1EFF& a,
                    const F_DUCS1EFF& b) { return a.D1E_Etablissement == b.D1E_Etablissement; },
         .name = [](const F_DUCS1EFF& site) { return nomEtablissement(site.D1E_Etablissement); }}};
    std::vector<F_DUCS2>& lignes_ = corps_.rows;
    std::vector<F_DUCS1EFF>& effectifs_ = autres_.rows;
    F_DUCS2 ligne_;
    F_DUCS1EFF effectif_;
    Real cotisations_;
    Real paiements_;
    Real aPayer_;
    Int16 anneeEditee_;
    MemoryRows rows_{*this, Lignes, [this] { return int(lignes_.size()); },
                     [this](int row) { ligne_ = lignes_[row]; }};
    MemoryRows counts_{*this, EffectifsParSite, [this] { return int(effectifs_.size()); },
                       [this](int row) { effectif_ = effectifs_[row]; }};
};

// The first declaration of the open company, which gets those of its last month when it has none.
RecordNumber declarationExemple()
{
    const auto declarations = openFile<F_DUCS1>();
    if (!hasRecord(SPREMIERE(declarations, 1))) {
        const DayNumber veille = addDays(DUCS_E_CalculeBornes(GenreDUCS::Mois).debut, -1);
        DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere(),
                            .genre = GenreDUCS::Mois,
                            .periode = {DonneDebutDeMois(veille), veille}});
        SPREMIERE(declarations, 1);
    }
    return declarations.recordNumber();
}

} // namespace

void DUCS_G2_SaisitDeclaration(const OptionsFiche& options)
{
    constexpr int traitementDeclaration = 2202;
    if (Reservation reservation = ReserveTraitement(traitementDeclaration))
        OuvreEcran(EcranDUCS::Declaration,
                   std::make_shared<FicheDUCS>(options, std::move(reservation)),
                   {.workspace = true});
}

void declareDucsRecordSamples()
{
    declareScreenSample(EcranDUCS::Declaration,
                        [] { DUCS_G2_SaisitDeclaration({.record = declarationExemple()}); });
    declareScreenSample(EcranDUCS::Effectifs, [] {
        const OptionsFiche options{.record = declarationExemple()};
        OuvreEcran(EcranDUCS::Effectifs, std::make_shared<FicheDUCS>(options));
    });
    declareScreenSample(EcranDUCS::Ligne, [] {
        F_DUCS2 ligne;
        DUCS_G_SaisitLigne({}, ligne);
    });
}

} // namespace ravo
