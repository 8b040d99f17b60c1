#include "app/shell/company/company_files.h"

#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/disk_space.h"
#include "core/database/company/progress_run.h"
#include "core/database/engine/engine_database.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int liste = 1;
constexpr int messageReorganises = 870;
enum Commande { Basculer = 214, ToutPrendre = 215, ToutLaisser = 216 };

struct LigneFichier {
    const TableDescription* table = nullptr;
    int numero = 0;
    QString nom;
    int fiches = 0;
    int kilooctets = 0;
    QString marque;
};

std::vector<LigneFichier> readFiles()
{
    const Sablier sablier;
    std::vector<LigneFichier> lignes;
    for (const TableDescription* table : GSOC_Dictionnaire()->tables) {
        const RecordFile file;
        if ((GSOC_ModeSQL() && table->sqlTable.empty()) || !openTable(nullptr, file, *table))
            continue;
        const qint64 count = SFINFO(file, true).used;
        lignes.push_back({table, table->number(), QString::fromUtf8(QByteArrayView(table->title)),
                          int(count), int((count * qint64(table->bufferSize) + 1023) / 1024), "*"});
    }
    std::ranges::sort(lignes, {}, &LigneFichier::numero);
    return lignes;
}

QString sizeText(qint64 bytes)
{
    return QLocale(QLocale::French).formattedDataSize(bytes, 1, QLocale::DataSizeSIFormat);
}

class ContexteFichiers : public ContexteEcran {
public:
    ContexteFichiers()
    {
        bind(groupe, 1, shown_.numero);
        bind(groupe, 2, shown_.nom);
        bind(groupe, 3, shown_.fiches);
        bind(groupe, 4, shown_.kilooctets);
        bind(groupe, 5, shown_.marque);
        bind(groupe, 10, chemin_);
        bind(groupe, 11, taille_);
        bind(groupe, 12, libre_);
        onField(liste, FieldEvents{.display = [](FieldCall&) { return Answer::Refill; }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        MemoryRows::declare(*this, liste, lignes_, [this](const auto& ligne) { shown_ = ligne; });
    }

private:
    ScreenAnswer run(int request)
    {
        if (request == commandeValider)
            return rebuild() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        if (request < Basculer || request > ToutLaisser)
            return ScreenAnswer::Close;
        for (LigneFichier& ligne : lignes_) {
            if (request != Basculer)
                ligne.marque = request == ToutPrendre ? "*" : "";
            else if (ligne.table == shown_.table)
                ligne.marque = ligne.marque.isEmpty() ? "*" : "";
        }
        return ScreenAnswer::Redisplay;
    }

    bool rebuild() const
    {
        if (std::ranges::all_of(lignes_, &QString::isEmpty, &LigneFichier::marque)) {
            MAIN_AfficheBoite(Boite::Information, programText(u"REOAUC"));
            return false;
        }
        auto* base = dynamic_cast<EngineDatabase*>(databaseOf());
        const auto rebuildOne = [&](int n) {
            const LigneFichier& ligne = lignes_[n - 1];
            return ligne.marque.isEmpty() || base->rebuildIndexes(*ligne.table) ? 0
                                                                                : progressFailed;
        };
        if (!base || ExecuteAvecProgression(1, int(lignes_.size()), "Réorganisation des fichiers",
                                            rebuildOne) == progressFailed)
            return false;
        MAIN_AfficheMessage(Boite::Information, messageReorganises);
        return true;
    }

    std::vector<LigneFichier> lignes_ = readFiles();
    LigneFichier shown_;
    QString chemin_ = GSOC_CheminBase();
    QString taille_ = GSOC_ModeSQL() ? "Sur le serveur" : sizeText(GSOC_TailleFichier(chemin_));
    QString libre_ = sizeText(DiskInfo(GSOC_DossierBase()));
};

} // namespace

void OuvreDialogueFichiersDossier(DialogueFichiers genre)
{
    OuvreEcran(GSOC_Entete(genre == DialogueFichiers::Etat ? LettreEcran::EtatFichiers
                                                           : LettreEcran::Reorganisation),
               std::make_shared<ContexteFichiers>());
}

} // namespace ravo
