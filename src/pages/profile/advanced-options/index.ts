/*
 * Exposes the shared comingScreen value unchanged as the advancedOptions screen.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const advancedOptions: Screen<void> = comingScreen;
