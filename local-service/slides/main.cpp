/*
 * Turns a drawing into a page file from the command line, with exit code 2 for wrong usage and 1
 * for failure.
 */
#include <fstream>
#include <iostream>

#include "local-service/slides/Drawing.h"

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: make-slide DRAWING.svg PAGE.swf\n";
        return 2;
    }
    try {
        const std::string page = slides::pageFromDrawing(arguments[1]);
        // Flushed so that a failed write shows in the exit code.
        return std::ofstream(arguments[2], std::ios::binary) << page << std::flush ? 0 : 1;
    } catch (const std::exception& error) {
        std::cerr << arguments[1] << ": " << error.what() << '\n';
        return 1;
    }
}
