import { comingScreen } from "../coming.ts";
import type { Screen } from "../screen.ts";

export const invitation: Screen<{ searchQueryString?: string; fromSearchFallbackInvitation?: boolean }> = comingScreen;
