#include "host/recordstore/recordpart.h"

#include <iterator>

std::vector<Field> ListFields(std::vector<Field> own) {
    std::vector<Field> fields{
        FieldOf("name", &ListRecord::name, Col::Name),
        FieldOf("parent", &ListRecord::parent),
        FieldOf("hidden", &ListRecord::hidden, Col::IsInactive),
        FieldOf("deleted", &ListRecord::deleted, Col::IsDeleted),
        FieldOf("created", &ListRecord::created),
        FieldOf("modified", &ListRecord::modified),
    };
    fields.insert(fields.end(), std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
    return fields;
}
