#include "core/datamodel/requests/query_manager.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/sql/sql_verbs.h"
#include "core/runtime/trace.h"

#include <algorithm>

namespace ravo {

TITemRequeteType::TITemRequeteType(int file, int kind, int request)
    : files_{file}, kind_(kind), request_(request)
{
}

void TITemRequeteType::FixeNumeroRequete(int request)
{
    if (std::exchange(request_, request) != request)
        aExecuter = true;
}

void TITemRequeteType::FixeParametresRequete(const SqlArguments& arguments)
{
    if (std::ranges::equal(arguments, arguments_, {}, &SqlArgument::fragment,
                           &SqlArgument::fragment))
        return;
    arguments_ = arguments;
    aExecuter = true;
}

int TITemRequeteType::AjouteFichiers(const std::vector<int>& files)
{
    const std::size_t before = files_.size();
    for (const int file : files) {
        if (std::ranges::find(files_, file) == files_.end())
            files_.push_back(file);
    }
    return int(files_.size() - before);
}

TITemRequeteType* TGestionnaireRequetes::TrouveRequete(int file, int kind)
{
    const auto item = std::ranges::find_if(items_, [&](const TITemRequeteType& candidate) {
        return candidate.fichier() == file && candidate.type() == kind;
    });
    return item == items_.end() ? nullptr : &*item;
}

TITemRequeteType& TGestionnaireRequetes::AjouteRequete(int file, int kind, int request,
                                                       TITemRequeteType::Callback callback)
{
    TITemRequeteType* known = TrouveRequete(file, kind);
    TITemRequeteType& item = known ? *known : items_.emplace_back(file, kind, request);
    item.FixeNumeroRequete(request);
    if (callback)
        item.callback = std::move(callback);
    return item;
}

TITemRequeteType&
TGestionnaireRequetes::AjouteRequeteMultiFichier(int file, const std::vector<int>& others, int kind,
                                                 int request, TITemRequeteType::Callback callback)
{
    TITemRequeteType& item = AjouteRequete(file, kind, request, std::move(callback));
    item.AjouteFichiers(others);
    return item;
}

bool TGestionnaireRequetes::ExecuteRequete(int file, int kind, const SqlArguments& arguments)
{
    TITemRequeteType* item = TrouveRequete(file, kind);
    return item ? Execution_Requete(*item, arguments) : !GSOC_ModeSQL();
}

bool TGestionnaireRequetes::Execution_Requete(TITemRequeteType& item, const SqlArguments& arguments)
{
    if (!GSOC_ModeSQL())
        return true;
    if (!arguments.empty())
        item.FixeParametresRequete(arguments);
    if (item.callback)
        item.callback(owner_, item);
    if (item.aExecuter)
        item.aExecuter = !run(item);
    return !item.aExecuter;
}

bool TGestionnaireRequetes::run(const TITemRequeteType& item) const
{
    const SqlRequest request =
        item.numeroRequete() == 0
            ? SqlRequest()
            : GSOC_ChargeRequeteStockee(nullptr, item.numeroRequete(), item.parametres());
    if (request.isEmpty()) {
        DEBUGW_EcritTrace(QStringLiteral("Message de TGestionnaireRequetes.Execution_Requete \n\r"
                                         "AVERTISSEMENT!!!! La requete est Vide; _NoFic :%1")
                              .arg(item.fichier()));
        return true;
    }

    std::vector<RecordFile> files;
    for (const int number : item.fichiers()) {
        const RecordFile held = OFIC_DonneFichier(owner_, number);
        if (!files.emplace_back(held ? held : owner_.files().add(number)))
            return false;
    }
    SPREPARERBATCH(files, request);
    return StatutFichier() != Status::Failed;
}

bool TGestionnaireRequetes::ExecuteRequetesType(int kind, const SqlArguments& arguments)
{
    bool succeeded = true;
    // By index: a callback may register further requests.
    for (std::size_t i = 0; i < items_.size(); ++i) {
        if (items_[i].type() == kind)
            succeeded &= Execution_Requete(items_[i], arguments);
    }
    return succeeded;
}

void TGestionnaireRequetes::MarqueRequetesType(int kind, bool aExecuter)
{
    for (TITemRequeteType& item : items_) {
        if (item.type() == kind)
            item.aExecuter = aExecuter;
    }
}

TGestionnaireRequetes* DonneGestionnaireRequetes(const FileOwner& owner)
{
    return OFIC_DonneObjet<TGestionnaireRequetes>(owner, ObjectNumber::QueryManager);
}

TGestionnaireRequetes& attachQueryManager(FileOwner& owner)
{
    if (TGestionnaireRequetes* manager = DonneGestionnaireRequetes(owner))
        return *manager;
    return *owner.files().AjouteObjet(std::make_unique<TGestionnaireRequetes>(owner),
                                      ObjectNumber::QueryManager);
}

TITemRequeteType* DeclareRequeteFichier(const FileOwner& owner, int file, int kind, int request)
{
    TGestionnaireRequetes* manager = DonneGestionnaireRequetes(owner);
    return manager ? &manager->AjouteRequete(file, kind, request) : nullptr;
}

bool LanceRequeteFichier(const FileOwner& owner, int file, int kind, const SqlArguments& arguments)
{
    TGestionnaireRequetes* manager = DonneGestionnaireRequetes(owner);
    return manager && manager->ExecuteRequete(file, kind, arguments);
}

RecordFile DefinitRequeteFichier(FileOwner& owner, int file, int request, int kind,
                                 const SqlArguments& arguments)
{
    const TBaseF* holder = OFIC_DonneBaseF(owner, file);
    if (!holder)
        owner.files();
    const RecordFile variable =
        holder ? holder->DonneFichier(file) : OFIC_AjouteFichier(owner, file);

    TGestionnaireRequetes* manager = GSOC_ModeSQL() ? DonneGestionnaireRequetes(owner) : nullptr;
    if (!manager)
        return variable;
    TITemRequeteType* item = request != 0 ? &manager->AjouteRequete(file, kind, request)
                                          : manager->TrouveRequete(file, kind);
    if (item && item->numeroRequete() != 0)
        manager->Execution_Requete(*item, arguments);
    return variable;
}

bool usesOracleSyntax()
{
    const Database* base = databaseOf();
    return base && base->hasOracleSyntax();
}

int DonneNumeroRequeteBase(int request)
{
    constexpr int oracleOffset = 1000;
    const bool differs = request == 1228 || request == 1234 || request == 1235;
    return differs && usesOracleSyntax() ? request + oracleOffset : request;
}

} // namespace ravo
