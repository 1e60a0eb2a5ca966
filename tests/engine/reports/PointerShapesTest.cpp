/*
 * Drives the mouse pointer shapes that programs set with OSC 22, and compares what the host hears.
 * A shape can be set, pushed or popped, and the host is called when the shape on top changes. Each
 * screen has its own stack.
 */
#include "engine/reports/OscServices.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

TEST(PointerShapes, areSetPushedAndPopped) {
    ServiceHost host;
    // The rows build on each other. After hand the stack holds pointer, then text, then text
    // twice, then an unknown name on top that shows as none. Popping bares a text, the empty set
    // blanks it, and two more pops show the last text and then nothing.
    const ServiceCase cases[] = {
        {"\033]22;\a\033]22;<\a\033]22;Hand\a\033]22;pointer,text\a", ""},
        {"\033]22;hand\a", "{pointer pointer}"},
        {"\033]22;=text\a", "{pointer text}"},
        {"\033]22;>text\a", ""},
        {"\033]22;>nonsense\a", "{pointer none}"},
        {"\033]22;<whatever\a", "{pointer text}"},
        {"\033]22;\a", "{pointer none}"},
        {"\033]22;<\a", "{pointer text}"},
        {"\033]22;<\a", "{pointer none}"},
        {"\033]22;?__current__,pointer,nonsense\a", "\033]22;0,1,0\a"},
        {"\033]22;none\a\033]22;?__current__,__default__,__grabbed__,\033\\",
         "{pointer none}\033]22;none,text,default,0\033\\"},
    };
    expectAnswers(host, cases);

    host.showsShapes = false;
    EXPECT_EQ(host.after("\033]22;help\a\033]22;?__current__,__default__,help\a"), "\033]22;none,0,0\a");
    EXPECT_EQ(host.after("\033]22;>" + std::string(4092, ',') + "help\a"), "") << "too long";
}

TEST(PointerShapes, staySixteenDeepAndWithTheirScreen) {
    ServiceHost host;
    // Of these twenty names the four waits fall off the bottom, which leaves help first. The host
    // hears once, of the final shape.
    EXPECT_EQ(host.after("\033]22;>wait,wait,wait,wait,help,a,a,a,a,a,a,a,a,a,a,a,a,a,a,text\a"),
              "{pointer text}");
    EXPECT_EQ(host.terminal->buffer().mousePointerShapes.size(), 16U);
    EXPECT_EQ(host.terminal->buffer().mousePointerShapes.front(), MousePointerShape::help);
    EXPECT_EQ(host.after("\033]22;>move\a"), "{pointer move}");
    EXPECT_EQ(host.terminal->buffer().mousePointerShapes.front(), std::nullopt);

    EXPECT_EQ(host.after("\033[?1049h"), "{pointer none}");
    EXPECT_EQ(host.after("\033[?1049l"), "{pointer move}");
    host.log.clear();
    resetMousePointerShapes(*host.terminal);
    resetMousePointerShapes(*host.terminal);
    // The second reset finds nothing to change and is silent.
    EXPECT_EQ(host.log, "{pointer none}");
}

} // namespace
} // namespace cobaltine
