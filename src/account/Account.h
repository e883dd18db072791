/*
 * Declares the one call that registers the account's pictures and screens.
 */
#pragma once

class AppDelegate;

void addAccount(AppDelegate& delegate);
