/*
 * Both screens are the same imported value, typed for different parameters.
 */
import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const newFamily: Screen<{ showForm?: boolean }> = comingScreen;
export const editFamily: Screen<{ id: string }> = comingScreen;
