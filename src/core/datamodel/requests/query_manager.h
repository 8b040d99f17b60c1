// In SQL mode a batch hands each of its files a stored request before it walks it. The manager
// keeps those requests, one for each file and kind, and runs one again only when its number or its
// arguments changed, or when it was marked. Outside SQL mode it runs nothing.
#pragma once

#include "core/database/file_set.h"

#include <deque>
#include <functional>

namespace ravo {

// The kinds in common use; the manager gives them no meaning.
namespace TypeRequete {
constexpr int Avant = 0;
constexpr int Apres = 1;
constexpr int ParSalarie = 2;
constexpr int ParFichier = 3;
constexpr int Selection = 4;
constexpr int Initiale = 8;
} // namespace TypeRequete

class TITemRequeteType {
public:
    // Called before each run; it may change the arguments, the number or the mark.
    using Callback = std::function<void(FileOwner&, TITemRequeteType&)>;

    TITemRequeteType(int file, int kind, int request);

    int fichier() const { return files_.front(); }
    int type() const { return kind_; }

    // 0 is "no request".
    int numeroRequete() const { return request_; }
    void FixeNumeroRequete(int request);

    // Argument i goes to marker "%<i + 1>", as a bound value.
    const SqlArguments& parametres() const { return arguments_; }
    void FixeParametresRequete(const SqlArguments& arguments);

    // The files that the request fills, its own first. Answers how many were new.
    const std::vector<int>& fichiers() const { return files_; }
    int AjouteFichiers(const std::vector<int>& files);

    bool aExecuter = true;
    Callback callback;

private:
    std::vector<int> files_;
    int kind_;
    int request_;
    SqlArguments arguments_;
};

class TGestionnaireRequetes {
public:
    explicit TGestionnaireRequetes(FileOwner& owner) : owner_(owner) {}

    // Registers the request of a file and kind, or changes it. An empty callback keeps the old one.
    TITemRequeteType& AjouteRequete(int file, int kind, int request,
                                    TITemRequeteType::Callback callback = {});
    TITemRequeteType& AjouteRequeteMultiFichier(int file, const std::vector<int>& others, int kind,
                                                int request,
                                                TITemRequeteType::Callback callback = {});
    TITemRequeteType* TrouveRequete(int file, int kind);

    // No arguments: those of the last run. False when a request failed, which the base has told the
    // user; it stays marked.
    bool ExecuteRequete(int file, int kind, const SqlArguments& arguments = {});
    bool Execution_Requete(TITemRequeteType& item, const SqlArguments& arguments = {});
    bool ExecuteRequetesType(int kind, const SqlArguments& arguments = {});
    void MarqueRequetesType(int kind, bool aExecuter = true);

private:
    bool run(const TITemRequeteType& item) const;

    FileOwner& owner_;
    std::deque<TITemRequeteType> items_;
};

// Null when the owner has none.
TGestionnaireRequetes* DonneGestionnaireRequetes(const FileOwner& owner);
// The owner's manager; one is attached to its first file set when it has none.
TGestionnaireRequetes& attachQueryManager(FileOwner& owner);

// Null and false when the owner has no manager.
TITemRequeteType* DeclareRequeteFichier(const FileOwner& owner, int file, int kind, int request);
bool LanceRequeteFichier(const FileOwner& owner, int file, int kind,
                         const SqlArguments& arguments = {});

// The owner's file, opened if need be, once its request has run. Request 0 is the registered one.
RecordFile DefinitRequeteFichier(FileOwner& owner, int file, int request = 0,
                                 int kind = TypeRequete::ParFichier,
                                 const SqlArguments& arguments = {});

template <DictionaryRecord R>
File<R> DefinitRequeteFichier(FileOwner& owner, int request = 0, int kind = TypeRequete::ParFichier,
                              const SqlArguments& arguments = {})
{
    return File<R>(DefinitRequeteFichier(owner, R::table().number(), request, kind, arguments));
}

// Whether the open company is on a server that speaks Oracle's syntax, where a few requests have
// another text.
bool usesOracleSyntax();
int DonneNumeroRequeteBase(int request);

} // namespace ravo
