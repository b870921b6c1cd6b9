#include "app/assets/PendingUpdates.h"

std::set<std::string>& GetDeferredAssetSet() {
    static std::set<std::string> paths;
    return paths;
}

void ClearDeferredAssetSet() {
    GetDeferredAssetSet().clear();
}
