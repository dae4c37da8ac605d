// The general ledger's block of each task.
#pragma once

void ini_G_ledger();
