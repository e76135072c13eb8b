/*
 * Uses the same comingScreen for creating and for editing a profile.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const newProfile: Screen<void> = comingScreen;
export const editProfile: Screen<{ id: string }> = comingScreen;
