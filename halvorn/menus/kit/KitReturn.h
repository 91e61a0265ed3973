#pragma once

#include "halvorn/Engine.h"

namespace halvorn {

class ContentCatalog;

/// The kit that he has chosen for this run can be given back before he has used any of it: then he
/// has what he had before, his coins too if he has bought it since his last level.
namespace KitReturn {

/// He is about to take it.
void Prepare(const ContentCatalog& kit);
/// Its things are all there, as he got them, and so is he.
bool IsPossible();
/// Only in the records: what he holds goes with whoever holds it.
void GiveBack();

}  // namespace KitReturn

}  // namespace halvorn
