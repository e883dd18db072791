/*
 * Declares the call that sets up practice in the app.
 */
#pragma once

class AppDelegate;

void addPractice(AppDelegate& delegate);
