import { useKiv } from "./kiv-context.ts";
import { useMobileLayout } from "./theme/theme-context.tsx";

/**
 * Whether a page has its phone form: always in the phone app, and in a narrow window. A page in use keeps its form when
 * the window changes, since parts that are drawn anew would lose what is typed in them.
 */
export function useWindowForm(): boolean {
  const KIV = useKiv();
  useMobileLayout();
  return KIV.config.isMobile();
}
