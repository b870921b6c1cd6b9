#pragma once

class ZELKDescription;

// Gives the script machine the functions of all words. Once at start, after the modules have added theirs.
void FillDispatchTables(const ZELKDescription& language);
