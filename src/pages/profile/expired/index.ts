import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const index: Screen<{ enableOtpForExpiredPassword?: boolean }> = comingScreen;
