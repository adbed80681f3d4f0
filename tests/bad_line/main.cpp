/*
 * Runs a BadLine between the ports given on the command line, serving in steps until SIGINT or
 * SIGTERM, and then prints its traffic. The signal handlers only change two atomic flags, which
 * the loop reads between steps.
 */
#include "../bad_line.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>

namespace {
std::atomic<bool> isCut, isOver;
}

int main(int count, char** words) try {
    if (count < 3) {
        std::puts("torvex_bad_line PORT SERVER_PORT [DELAY JITTER LOSS]: milliseconds each way, and percent\n"
                  "A player then uses --server 127.0.0.1:PORT. The signal USR1 cuts the line or mends it.");
        return 1;
    }
    BadLine line(std::atoi(words[1]), std::atoi(words[2]));
    std::atomic<int>* const more[] = {&line.delay, &line.jitter, &line.loss};
    // Words 3 to 5 are optional: with `80 20` after the ports, delay is 80, jitter 20, and loss
    // keeps its default.
    for (int i = 3; i < std::min(count, 6); ++i) *more[i - 3] = std::atoi(words[i]);
    std::signal(SIGUSR1, [](int) { isCut = !isCut; });
    for (int end : {SIGINT, SIGTERM}) std::signal(end, [](int) { isOver = true; });
    while (!isOver) {
        line.isCut = isCut.load();
        line.Serve(50);
    }
    std::fputs(line.DescribeTraffic().c_str(), stdout);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
