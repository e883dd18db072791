#pragma once

/// Makes the account screens known by their names.
void addAccountScreens();
