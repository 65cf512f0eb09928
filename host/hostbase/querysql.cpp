#include "host/hostbase/querysql.h"

#include "host/storehost/statement.h"

#include <algorithm>
#include <charconv>
#include <set>
#include <string_view>

namespace {

constexpr std::int32_t lastGeneralKind = 3; // upper halves up to this one name no kind of rows
constexpr std::int64_t waitsToBeSent = 1;   // ONLINE_TO_SEND, the online state of few transactions

struct Refused {};

const char* Comparison(SelectOp op) {
    switch (op) {
    case SelectOp::Equal: return " = ";
    case SelectOp::NotEqual: return " <> ";
    case SelectOp::Greater: return " > ";
    case SelectOp::Less: return " < ";
    case SelectOp::AtLeast: return " >= ";
    case SelectOp::AtMost: return " <= ";
    default: throw Refused();
    }
}

// "(5, 9, 12)" as a JSON array, so that lists of any length are one bound value.
std::string JsonList(std::string_view text) {
    const auto skipBlanks = [&] { text.remove_prefix(std::min(text.find_first_not_of(' '), text.size())); };
    const auto take = [&](char character) {
        skipBlanks();
        if (!text.starts_with(character)) return false;
        text.remove_prefix(1);
        return true;
    };
    std::string list = "[";
    if (!take('(')) throw Refused();
    for (bool end = take(')'); !end;) {
        skipBlanks();
        std::int64_t number = 0;
        const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error != std::errc()) throw Refused();
        text.remove_prefix(static_cast<std::size_t>(stop - text.data()));
        list += std::to_string(number);
        end = take(')');
        if (!end && !take(',')) throw Refused();
        if (!end) list += ',';
    }
    skipBlanks();
    if (!text.empty()) throw Refused();
    return list + "]";
}

class Compiler {
public:
    Compiler(const QuerySpec& query, const RowSource& rows, const std::vector<std::int32_t>& kinds)
        : m_query(query), m_rows(rows), m_kinds(kinds) {}

    QuerySql Compile() {
        if (m_query.selects.empty()) throw Refused();
        const std::string selects = Selects();
        m_sql.text = "SELECT " + selects + " FROM " + From() + " WHERE " + (NeedsFewRows() ? "+" : "") + Kinds();
        if (!m_query.drafts && !m_rows.withoutDrafts.empty()) m_sql.text += " AND (" + m_rows.withoutDrafts + ")";
        for (const QuerySpec::Condition& condition : m_query.conditions) {
            if (!condition.used) m_sql.text += " AND " + Text(condition);
        }
        m_sql.text += Groups() + Order();
        if (m_query.limit) m_sql.text += " LIMIT " + Bound(*m_query.limit);
        return std::move(m_sql);
    }

private:
    const QueryColumn& Column(ColumnId id) const {
        const auto found = m_rows.columns.find(id.Column());
        if (found == m_rows.columns.end()) throw Refused();
        return found->second;
    }

    // Returns the condition that this column equals something, or null.
    const QuerySpec::Condition* EqualityOf(ColumnId column) const {
        const auto found = std::ranges::find_if(m_query.conditions, [&](const QuerySpec::Condition& condition) {
            return !condition.used && condition.op == SelectOp::Equal && condition.column &&
                   condition.column->Column() == column.Column();
        });
        return found == m_query.conditions.end() ? nullptr : &*found;
    }

    // Whether only the first few transactions are wanted, or those that wait to be sent. A "+" then keeps SQLite from
    // using the index by view, with which it would read them all.
    bool NeedsFewRows() const {
        const bool stopsEarly = m_query.limit && !m_query.sorts.empty() &&
                                m_query.sorts.front().column.Column() == Col::Transaction.Column();
        const QuerySpec::Condition* const state = EqualityOf(Col::OnlineState);
        return stopsEarly || (state && state->value.number == waitsToBeSent);
    }

    // From version 3.46 on, SQLite would look for one employee's lines in everybody's transactions of some dates.
    const std::string& From() const {
        const bool startsFromLines = !m_rows.fromLines.empty() && !NeedsFewRows() && EqualityOf(Col::Employee);
        return startsFromLines ? m_rows.fromLines : m_rows.from;
    }

    std::string Selects() {
        std::string text;
        for (const QuerySpec::Select& select : m_query.selects) {
            const QueryColumn& column = Column(select.column);
            if (!text.empty()) text += ", ";
            switch (select.aggregation) {
            case DQE::NoAggregation: text += column.sql; break;
            case DQE::Count: text += "COUNT(" + column.sql + ")"; break;
            case DQE::Smallest: text += "MIN(" + column.sql + ")"; break;
            case DQE::Largest: text += "MAX(" + column.sql + ")"; break;
            default: throw Refused();
            }
            m_sql.kinds.push_back(select.aggregation == DQE::Count ? FieldKind::Int32 : column.kind);
            m_aggregated = m_aggregated || select.aggregation != DQE::NoAggregation;
        }
        return text;
    }

    std::string Kinds() const {
        std::set<std::string_view> conditions;
        for (std::int32_t kind : m_kinds) conditions.insert(m_rows.kinds.at(kind));
        if (conditions.contains("")) return "1";
        std::string text;
        for (std::string_view condition : conditions) text.append(text.empty() ? "(" : " OR ").append(condition);
        return text + ")" + CommonCondition(conditions);
    }

    // SQLite does not use an index for a condition that only appears in each branch of an OR, so it is repeated.
    std::string CommonCondition(const std::set<std::string_view>& conditions) const {
        if (conditions.size() < 2 || m_rows.commonCondition.empty()) return "";
        const std::string ending = " AND " + m_rows.commonCondition;
        const auto hasEnding = [&](std::string_view condition) { return condition.ends_with(ending); };
        return std::ranges::all_of(conditions, hasEnding) ? ending : "";
    }

    std::string Bound(QueryValue value) {
        m_sql.values.push_back(std::move(value));
        return "?";
    }

    std::string Text(const QuerySpec::Condition& condition) {
        if (!condition.column) {
            const auto part = [&](std::int32_t number) { return Text(m_query.conditions[number]); };
            const std::string a = part(condition.a);
            return "(" + a + (condition.op == SelectOp::And ? " AND " : " OR ") + part(condition.b) + ")";
        }
        const std::string& column = Column(*condition.column).sql;
        if (condition.among) return Among(column, condition);
        const QueryValue& value = condition.value;
        if (value.kind == QueryValue::Kind::Text) return WithText(column, condition.op, value.text);
        const std::string compared = "(" + column + Comparison(condition.op);
        if (value.kind == QueryValue::Kind::Number) return compared + Bound(value) + ")";
        return compared + Column(ColumnId(static_cast<std::uint32_t>(value.number))).sql + ")";
    }

    std::string Among(const std::string& column, const QuerySpec::Condition& condition) {
        auto other = CompileQuery(*condition.among);
        if (!other) throw Refused();
        for (auto& value : other->values) m_sql.values.push_back(std::move(value));
        return "(" + column + (condition.op == SelectOp::In ? " IN (" : " NOT IN (") + other->text + "))";
    }

    std::string WithText(const std::string& column, SelectOp op, const std::string& text) {
        const std::string list = " IN (SELECT value FROM json_each(";
        switch (op) {
        case SelectOp::In: return "(" + column + list + Bound(JsonList(text)) + ")))";
        case SelectOp::NotIn:
            return "(" + column + " IS NOT NULL AND " + column + " NOT" + list + Bound(JsonList(text)) + ")))";
        case SelectOp::BeginsWith: {
            const std::string length = Bound(text);
            return "(substr(" + column + ", 1, length(" + length + ")) = " + Bound(text) + ")";
        }
        case SelectOp::Is:
        case SelectOp::IsNot:
            if (text != "NULL") throw Refused();
            return "(" + column + (op == SelectOp::Is ? " IS NULL)" : " IS NOT NULL)");
        default: return "(" + column + Comparison(op) + Bound(text) + ")";
        }
    }

    std::string Groups() const {
        std::string text;
        if (!m_aggregated) return text;
        for (const QuerySpec::Select& select : m_query.selects) {
            if (select.aggregation == DQE::NoAggregation)
                text += (text.empty() ? " GROUP BY " : ", ") + Column(select.column).sql;
        }
        return text;
    }

    // Grouped rows are sorted by their selected values, and come in the order of their first records.
    std::string Order() const {
        std::string text = " ORDER BY ";
        for (const QuerySpec::Sort& sort : m_query.sorts) {
            const auto shown = std::find_if(m_query.selects.begin(), m_query.selects.end(), [&](const auto& select) {
                return select.column.Column() == sort.column.Column();
            });
            const std::string& column = Column(sort.column).sql;
            if (!m_aggregated) text += column;
            else if (shown == m_query.selects.end()) text += "MIN(" + column + ")";
            else text += std::to_string(shown - m_query.selects.begin() + 1);
            text += sort.descending ? " DESC, " : ", ";
        }
        return text + (m_aggregated ? "MIN(" + m_rows.record + ")" : m_rows.record);
    }

    const QuerySpec& m_query;
    const RowSource& m_rows;
    const std::vector<std::int32_t>& m_kinds;
    QuerySql m_sql;
    bool m_aggregated = false;
};

// The kinds for which the query's column numbers were written.
std::vector<std::int32_t> KindsOfColumns(const QuerySpec& query) {
    std::vector<std::int32_t> kinds;
    const auto add = [&](ColumnId column) {
        if (column.Kind() > lastGeneralKind && std::ranges::find(kinds, column.Kind()) == kinds.end()) {
            kinds.push_back(column.Kind());
        }
    };
    for (const auto& select : query.selects) add(select.column);
    for (const auto& condition : query.conditions) {
        if (condition.column) add(*condition.column);
    }
    for (const auto& sort : query.sorts) add(sort.column);
    return kinds;
}

} // namespace

const RowSource* RowsOf(const std::vector<std::int32_t>& kinds) {
    if (kinds.empty()) return nullptr;
    const auto& all = AllRows();
    const auto found = std::find_if(all.rbegin(), all.rend(), [&](const RowSource& rows) {
        return std::ranges::all_of(kinds, [&](std::int32_t kind) { return rows.kinds.contains(kind); });
    });
    return found == all.rend() ? nullptr : &*found;
}

std::optional<QuerySql> CompileQuery(const QuerySpec& query) {
    const std::vector<std::int32_t> kinds = query.kinds.empty() ? KindsOfColumns(query) : query.kinds;
    const RowSource* rows = RowsOf(kinds);
    if (!rows) return {};
    try {
        return Compiler(query, *rows, kinds).Compile();
    } catch (const Refused&) {
        return {};
    }
}

void BindValues(Statement& statement, const QuerySql& sql) {
    int place = 0;
    for (const QueryValue& value : sql.values) {
        ++place;
        if (value.kind == QueryValue::Kind::Text) statement.Bind(place, std::string_view(value.text));
        else statement.Bind(place, value.number);
    }
}

QueryRows RunQuery(const QuerySql& sql) {
    Statement statement(sql.text);
    BindValues(statement, sql);
    QueryRows rows;
    for (FieldKind kind : sql.kinds) rows.columns.emplace_back(kind);
    const int count = static_cast<int>(rows.columns.size());
    while (statement.Step()) {
        for (int column = 0; column < count; ++column) rows.columns[column].Append(statement, column);
        ++rows.count;
    }
    for (QueryColumnData& column : rows.columns) column.Finish();
    return rows;
}
