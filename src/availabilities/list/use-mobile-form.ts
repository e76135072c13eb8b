import { useKiv, useMobileLayout } from "../../kit/index.ts";

/** Whether to draw the phone form; follows the window's width, and always holds in the phone app. */
export function useMobileForm(): boolean {
  const KIV = useKiv();
  useMobileLayout();
  return KIV.config.isMobile();
}
