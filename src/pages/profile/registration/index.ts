/*
 * Exports `comingScreen` as `newProfile`, typed with the registration's options.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const newProfile: Screen<{ showOTRegistration?: boolean; fromSpid?: boolean; tokenid?: string }> = comingScreen;
