#include "script/language/HtmlDocumentation.h"

namespace {

std::vector<const DocumentationTable*>& GetRegistry() {
    static std::vector<const DocumentationTable*> tables;
    return tables;
}

}  // namespace

void RegisterDocumentationTable(const DocumentationTable& table) {
    GetRegistry().push_back(&table);
}

const std::vector<const DocumentationTable*>& GetDocumentationTables() {
    return GetRegistry();
}
