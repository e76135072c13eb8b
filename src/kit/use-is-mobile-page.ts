import { useKiv } from "./kiv-context.ts";
import { useIsNarrowWindow } from "./theme/theme-context.tsx";

/**
 * Whether a page has the mobile version: always in the phone app, otherwise in a narrow window. Resizing does not
 * change a page in use, because typed text would be lost.
 */
export function useIsMobilePage(): boolean {
  const KIV = useKiv();
  useIsNarrowWindow();
  return KIV.config.isMobile();
}
