#pragma once

#include "station/database/row.h"

#include <ibase.h>

/// The description of a statement's parameters or columns, with the memory for their values.
class FieldSet {
public:
    explicit FieldSet(int capacity);

    XSQLDA* Descriptor() { return reinterpret_cast<XSQLDA*>(m_descriptor.data()); }
    int Count() { return Descriptor()->sqld; }
    XSQLVAR& operator[](int index) { return *(Descriptor()->sqlvar + index); }
    /// Gives the field `size` bytes for its value and a NULL indicator.
    char* Reserve(int index, std::size_t size);

private:
    std::vector<char> m_descriptor;
    std::vector<std::vector<char>> m_values;
    std::vector<ISC_SHORT> m_nulls;
};

/// A prepared statement. The attachment whose handle it borrows outlives it.
class Statement {
public:
    Statement(isc_db_handle& db, isc_tr_handle& transaction, const QString& sql);

    /// DDL and SET GENERATOR, which are not worth keeping and cannot run while others hold the tables.
    bool ChangesSchema() const;

    void Execute(isc_tr_handle& transaction, const SqlParams& params);
    /// The next row of the last execution, or nothing at its end.
    std::optional<Row> Fetch(isc_tr_handle& transaction);
    /// Ends the reading of rows and returns how many the execution has changed.
    int Finish();

private:
    struct Handle {
        ~Handle();
        isc_stmt_handle value = 0;
    };

    void DescribeColumns();
    void DescribeParameters();
    void Bind(int index, const SqlValue& value, isc_tr_handle& transaction);
    Row ReadRow(isc_tr_handle& transaction);
    int ChangedRows();

    isc_db_handle& m_db;
    Handle m_handle;
    int m_kind = 0;
    FieldSet m_parameters{1};
    std::vector<bool> m_takesBlob;
    FieldSet m_columns{1};
    std::shared_ptr<ColumnNames> m_names = std::make_shared<ColumnNames>();
    bool m_cursorOpen = false;
    bool m_singleRowReady = false;
};
