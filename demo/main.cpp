// Both products at work without a display.

#include <exception>
#include <iostream>

void showSketch();
void showPlan();

int main() try {
    showSketch();
    showPlan();
} catch (const std::exception& error) {
    std::cerr << "The demonstration failed: " << error.what() << ".\n";
    return 1;
}
