/*
 * Opens the shared unavailable view, whatever `id` is passed.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const complete: Screen<{ id?: string }> = comingScreen;
