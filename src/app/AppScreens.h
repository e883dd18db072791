#pragma once

void addAppScreens(); // to the factories of Screens.h
