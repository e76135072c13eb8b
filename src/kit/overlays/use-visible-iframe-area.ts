import { useEffect, useState } from "react";
import { measureVisibleArea, type VisibleArea } from "../../utilities/visible-area.ts";
import { useUiTheme } from "../theme/theme-context.tsx";

/**
 * Returns the visible part of the app's iframe. Returns undefined if the app is not in an iframe, or if a launcher
 * positions the dialogs. Returns "unknown" until the area has been measured. Until then, do not focus anything, because
 * the page would scroll.
 */
export function useVisibleIframeArea(open: boolean): VisibleArea | undefined | "unknown" {
  const { iframe, KIVLauncher } = useUiTheme();
  const isInIframe = iframe && !KIVLauncher && "IntersectionObserver" in window;
  const [visibleArea, setVisibleArea] = useState<VisibleArea | undefined | "unknown">(
    isInIframe ? "unknown" : undefined,
  );
  // Measures only when the dialog opens, because an open dialog must not jump.
  useEffect(() => {
    if (!open || !isInIframe) return;
    setVisibleArea("unknown");
    return measureVisibleArea(setVisibleArea);
  }, [open, isInIframe]);
  return visibleArea;
}
