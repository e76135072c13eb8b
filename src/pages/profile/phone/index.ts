/*
 * Provides `addPhone` as the shared `comingScreen`, with no behaviour of its own.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const addPhone: Screen<void> = comingScreen;
