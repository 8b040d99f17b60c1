// The general parameters of training, with the seven steps of a session.
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "features/training/training.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecran = 7200;
enum Message { EtapeEnDouble = 7200, ExerciceACorriger, EtapeSansCode = 7206 };

class ParametresFormation : public ContexteStandard {
public:
    ParametresFormation()
    {
        bindRecord(general_);
        bindRecord(etape_);
        bind("periodeRef", libelle_);
        bind("suivies", suivies_);
        MemoryRows& rows =
            MemoryRows::declare(*this, 1, etapes_, [this](const F_PARFOR_ETA& etape) {
                etape_ = etape;
                lisSuivies();
            });
        for (const int texte : {20, 21})
            onValidate(texte, [this, &rows](FieldCall&) {
                etapes_[rows.current()] = etape_;
                return Answer::YesRedisplay;
            });
        constexpr int active = 22; // a box is stored only after its handler
        onValidate(active, [this, &rows](FieldCall& call) {
            etapes_[rows.current()].FE_.FORM_.Actif = Byte(call.value.integer());
            return Answer::YesRedisplay;
        });
        onValidate(23, [this, &rows](FieldCall& call) {
            return writeSuivies(call.value.text(), etapes_[rows.current()]);
        });
        onValidate(general_.PF_.FORM_.PeriodeRef, [this](FieldCall& call) {
            if (!call.zoom() && !call.changed())
                return Answer::Yes;
            int periode = int(call.value.integer());
            if (call.zoom() && !PARCAL_L_ChoisitPeriode(periode))
                return Answer::No;
            F_PARFOR_PER choisie;
            if (periode != 0 && !Get_PARFOR(periode, choisie))
                return Answer::No;
            call.value.setNumber(periode);
            libelle_ = libellePeriode(periode);
            return Answer::YesRedisplay;
        });
        // The codes on file were completed so.
        auto& p = general_.PF_.FORM_;
        const bool stages = hasRecord(SPREMIERE(openFile<F_STAGE>(), 1));
        const bool sessions = hasRecord(SPREMIERE(openFile<F_FORMATION>(), 1));
        for (const auto& [champ, fige] : std::initializer_list<std::pair<FieldKey, bool>>{
                 {p.CadrageCodeStage, stages},
                 {p.CodeStage_numerique, stages},
                 {p.CodeStage_alphabetique, stages},
                 {p.CodeStage_alphanumerique, stages},
                 {p.CadrageCodeFormation, sessions},
                 {p.CodeForm_numerique, sessions},
                 {p.CodeForm_alphabetique, sessions},
                 {p.CodeForm_alphanumerique, sessions}})
            enabledIf(champ, [fige] { return !fige; });
        for (int indice = 0; indice < nombreDEtapes; ++indice)
            Get_PARFOR(indice, etapes_.emplace_back());
        general_ = SocieteCourante->DonneParforPG().fiche();
        libelle_ = libellePeriode(general_.PF_.FORM_.PeriodeRef);
        avant_ = {general_, etapes_};
        declareSaving([this] { return avant_ != std::pair(general_, etapes_); },
                      [this] { return validate(); });
    }

private:
    static constexpr int nombreDEtapes = 7;

    // The steps that may follow this one, by their codes.
    void lisSuivies()
    {
        QStringList codes;
        for (int i = 0; i < nombreDEtapes; ++i) {
            if (ValueRef(etape_.FE_.FORM_.EvenementDirection).bytes()[i])
                codes << etapes_[i].FE_.FORM_.CodeEtape;
        }
        suivies_ = codes.join(' ');
    }

    Answer writeSuivies(const QString& typed, F_PARFOR_ETA& etape)
    {
        const auto octets = ValueRef(etape_.FE_.FORM_.EvenementDirection).bytes();
        std::array<Byte, nombreDEtapes> suivies{};
        for (const QString& code : typed.toUpper().split(' ', Qt::SkipEmptyParts)) {
            const auto suivie = std::ranges::find_if(etapes_, [&](const F_PARFOR_ETA& autre) {
                return autre.FE_.FORM_.CodeEtape.text() == code;
            });
            if (suivie == etapes_.end())
                return Answer::No;
            suivies[suivie - etapes_.begin()] = 1;
        }
        std::ranges::copy(suivies, octets.begin());
        etape = etape_;
        return Answer::YesRedisplay;
    }

    bool validate()
    {
        const auto& p = general_.PF_.FORM_;
        if (p.DerCloture >= p.EnCours)
            return refuseFormation(ExerciceACorriger);
        for (std::size_t i = 0; i < etapes_.size(); ++i) {
            const auto code = [&](std::size_t rang) { return etapes_[rang].FE_.FORM_.CodeEtape; };
            for (std::size_t j = 0; j < i; ++j) {
                if (!code(i).isBlank() && code(i) == code(j))
                    return refuseFormation(EtapeEnDouble);
            }
        }
        const std::map<QString, ShortString<3>> codes = codesChanges();
        for (const auto& [ancien, nouveau] : codes) {
            if (nouveau.isBlank() && anyRecord<F_FORMATION>([&](const F_FORMATION& session) {
                    return session.FO_Statut.text() == ancien;
                }))
                return refuseFormation(EtapeSansCode, ancien);
        }
        suisDansLesDossiers(codes);
        auto& formats = general_.PF_.FORM_;
        formats.LongueurCodeStage = Byte(formats.FormatCodeStage.text().size());
        formats.LongueurCodeFormation = Byte(formats.FormatCodeFormation.text().size());
        const auto etapes = openFile<F_PARFOR_ETA>();
        Transaction transaction;
        for (const F_PARFOR_ETA& etape : etapes_) {
            *etapes = etape;
            if (!written(SMODIFIER(etapes)))
                return refuseFormation(MessageStandard::EcritureRefusee);
        }
        // What the sessions of a closed exercise cost no longer changes: it is brought up to date
        // first.
        const int clos = general_.PF_.FORM_.DerCloture;
        if (!suisDansLesSessions(codes) ||
            (clos > dernierExerciceCloture() &&
             !actualiseCoutsDesSessions(
                 [=](const F_FORMATION& session) { return session.FO_Exercice <= clos; })))
            return refuseFormation(MessageStandard::EcritureRefusee);
        Class_PARFOR_PG& parametres = SocieteCourante->DonneParforPG();
        parametres.CopieDepuisEnregistrement(general_);
        if (parametres.Sauve() && transaction.commit())
            return true;
        transaction.rollback();
        parametres.Charge();
        return refuseFormation(MessageStandard::EcritureRefusee);
    }

    // The codes that steps had, with those that they have now.
    std::map<QString, ShortString<3>> codesChanges() const
    {
        std::map<QString, ShortString<3>> codes;
        for (std::size_t i = 0; i < etapes_.size(); ++i) {
            const ShortString<3>& ancien = avant_.second[i].FE_.FORM_.CodeEtape;
            const ShortString<3>& nouveau = etapes_[i].FE_.FORM_.CodeEtape;
            if (!ancien.isBlank() && ancien != nouveau)
                codes.emplace(ancien.text(), nouveau);
        }
        return codes;
    }

    // An element of the file that was just given a step is left to the user.
    void suisDansLesDossiers(const std::map<QString, ShortString<3>>& codes)
    {
        auto& dossiers = general_.PF_.FORM_.Dossiers;
        const auto& anciens = avant_.first.PF_.FORM_.Dossiers;
        for (std::size_t i = 0; i < dossiers.size(); ++i) {
            const auto code = codes.find(dossiers[i].EtapeControle.text());
            if (code != codes.end() && dossiers[i].EtapeControle == anciens[i].EtapeControle)
                dossiers[i].EtapeControle = code->second;
        }
    }

    static bool suisDansLesSessions(const std::map<QString, ShortString<3>>& codes)
    {
        const auto sessions = openFile<F_FORMATION>();
        for (const F_FORMATION& session : records(sessions, 0)) {
            const auto code = codes.find(session.FO_Statut.text());
            if (code == codes.end())
                continue;
            sessions->FO_Statut = code->second;
            if (!written(SMODIFIER(sessions)))
                return false;
        }
        return true;
    }

    F_PARFOR_PG general_;
    std::vector<F_PARFOR_ETA> etapes_;
    std::pair<F_PARFOR_PG, std::vector<F_PARFOR_ETA>> avant_;
    F_PARFOR_ETA etape_;
    QString suivies_;
    QString libelle_;
};

} // namespace

void PARFOR_G_GereParametresFormation()
{
    OuvreEcran(ecran, std::make_shared<ParametresFormation>());
}

void registerTrainingParameters()
{
    registerCommand({.numero = CommandeFormation::Parametres,
                     .prealables = {Prealable::Societe},
                     .run = PARFOR_G_GereParametresFormation,
                     .droit = CommandeFormation::Parametres * 100});
    declareScreenSample(ecran, PARFOR_G_GereParametresFormation);
}

} // namespace ravo
