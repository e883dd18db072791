#pragma once

class AppDelegate;

/// Recorded lessons: studying them, downloading them and watching them offline.
void addVideo(AppDelegate& delegate);
