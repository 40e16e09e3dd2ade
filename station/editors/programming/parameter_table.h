#pragma once

#include "station/editors/programming/parameter_controls.h"

#include <list>
#include <map>

/// Ties the controls of any pages to a device's parameter map, as a table of descriptors says.
/// The pages and the map must outlive it, and the map must keep its size.
class s_SDT_table : public QObject {
public:
    /// By the numbers that the descriptors give them.
    using Pages = std::map<int, QWidget*>;

    /// Binds the rows in order. Each writes its minimum into the map, and leaves its control as it is.
    s_SDT_table(const std::vector<s_SDT_ParamInfo>& rows, Pages pages, QByteArray& map);

    /// Why some rows were not bound, each reason once. Their controls are disabled.
    const QStringList& Errors() const { return m_errors; }
    /// The descriptor as bound, with the flags noted from its control; null for a row that was not.
    const s_SDT_ParamInfo* Bound(int page, const QString& control);

    void Load();
    /// Afterwards the controls show the values as stored, within their bounds.
    void Store();

private:
    struct Parameter {
        s_SDT_ParamInfo info;
        ParameterControl control;
        /// One for each row of the sub-table. Their addresses are those of the step that is shown.
        std::list<Parameter> subParameters = {};
        int stepSize = 0;
        int stepCount = 0;
        int step = 0;
    };

    Result<Parameter> SetDataType(const s_SDT_ParamInfo& info);
    Status TakeSharedList(const Parameter& parameter) const;
    Status BindSubTable(Parameter& owner);
    void Refuse(const s_SDT_ParamInfo& info, const QString& reason);
    void Activate(Parameter& parameter);
    Parameter* Find(int page, const QString& control);
    void CheckMirror(Parameter& parameter);

    void Load(const Parameter& parameter);
    void Store(Parameter& parameter, int depth = 0);
    static void Show(const Parameter& parameter, ParameterValue value);
    static std::optional<ParameterValue> Entered(const Parameter& parameter);
    void Select(Parameter& parameter, int index, int depth = 0);
    static void MoveToStep(Parameter& owner, int step);

    const std::vector<s_SDT_ParamInfo> m_rows;
    const Pages m_pages;
    QByteArray& m_map;
    std::list<Parameter> m_parameters;
    QStringList m_errors;
};
