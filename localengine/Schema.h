// The schema collections: what tables, columns and keys a database has.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "DataTable.h"
#include "Database.h"

namespace vornask::local_engine {

// The names of the collections and how many restrictions each one takes.
std::shared_ptr<DataTable> ReadSchemaCollections();

// One collection. The restrictions are names that its rows must have, in order: the table, then the
// column or the key; an empty one, or one left out, restricts nothing.
std::shared_ptr<DataTable> ReadSchema(const std::shared_ptr<Database>& database,
                                      const Limits& limits, const std::string& collection,
                                      const std::vector<std::string>& restrictions);

// Restrictions as a host passes them: their number, then the length and the UTF-16 units of each.
std::vector<std::string> UnpackRestrictions(const std::uint8_t* buffer);

}  // namespace vornask::local_engine
