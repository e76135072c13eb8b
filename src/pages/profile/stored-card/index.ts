import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const paymentMethod: Screen<void> = comingScreen;
