#include "host/recordstore/recordpart.h"

#include <iterator>

std::vector<Field> ListFields(std::vector<Field> own) {
    std::vector<Field> fields{
        FieldOf("name", &ListRecord::name, 0x400),     FieldOf("parent", &ListRecord::parent),
        FieldOf("hidden", &ListRecord::hidden, 0x2FA), FieldOf("deleted", &ListRecord::deleted, 0x2D5),
        FieldOf("created", &ListRecord::created),      FieldOf("modified", &ListRecord::modified),
    };
    fields.insert(fields.end(), std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
    return fields;
}
