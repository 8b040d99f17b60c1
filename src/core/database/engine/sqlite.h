// The little of SQLite that the engine uses, with ownership. Results are SQLite's own codes.
#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

namespace ravo::sqlite {

class Statement {
public:
    bool isPrepared() const { return handle_ != nullptr; }

    // Parameters count from 1. Bytes are not copied: they must last until the statement is reset.
    Statement& bind(int parameter, std::int64_t value);
    Statement& bind(int parameter, std::string_view bytes);
    Statement& bind(int parameter, std::span<const std::uint8_t> bytes);

    // Calls `onRow` until it answers false, then resets the statement, so that no lock outlives the
    // call. Answers 0, or the error.
    template <typename OnRow>
    int forEachRow(OnRow onRow)
    {
        while (step() && onRow()) {
        }
        return reset();
    }
    int run();

    // Columns count from 0.
    std::int64_t integer(int column) const;
    std::string_view bytes(int column) const;

private:
    friend class Connection;
    struct Finalize {
        void operator()(sqlite3_stmt* statement) const;
    };

    bool step();
    int reset();

    std::unique_ptr<sqlite3_stmt, Finalize> handle_;
    int preparation_ = 0; // what running answers when there is no handle
};

class Connection {
public:
    enum Mode { ReadOnly, ReadWrite, Create };

    int open(const QString& path, Mode mode);
    // Statements that are still alive keep the file open until they go.
    void close() { handle_.reset(); }
    bool isOpen() const { return handle_ != nullptr; }

    // Whether a statement waits for another workstation's transaction, as it does at first.
    void setWaiting(bool waiting);

    int execute(const std::string& script);
    // A statement that could not be prepared answers that error when it is run.
    Statement prepare(const std::string& text);
    int queryInteger(const std::string& text, std::int64_t& value);

    int changedRows() const;
    std::int64_t lastInsertedRow() const;
    bool inTransaction() const;
    QString lastMessage() const;

private:
    struct Close {
        void operator()(sqlite3* connection) const;
    };
    std::unique_ptr<sqlite3, Close> handle_;
};

bool isBusy(int result);
bool isDuplicate(int result);
// The code of engine_errors.h that tells the user of this result.
int engineError(int result);

} // namespace ravo::sqlite
