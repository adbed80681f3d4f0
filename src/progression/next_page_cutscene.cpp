#include "progression/next_page_cutscene.h"
COMPONENT(NextPageCutscene)
