/*
 * Hooks the shop's pictures, screens and purchases into the application.
 */
#pragma once

class AppDelegate;

void addShop(AppDelegate& delegate);
