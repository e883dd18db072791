/*
 * Declares the call that registers the pictures and screens of the course part.
 */
#pragma once

class AppDelegate;

void addCourse(AppDelegate& delegate);
