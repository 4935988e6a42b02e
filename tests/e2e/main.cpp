// The program as it is, except that a WebDriver may control its page. Only tests build this.

#include "app/run_app.h"

int main(int argument_count, char** arguments) {
    return orvan::app::run_app(argument_count, arguments, {.automation = true});
}
