import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const editProfile: Screen<void> = comingScreen;
