import { useEffect, useState } from "react";
import { findSeenPart, type SeenPart } from "../../utilities/seen-part.ts";
import { useUiTheme } from "../theme/theme-context.tsx";

/** "unknown" for the moment in which the browser looks: whatever takes the focus before would move the page. */
export function useSeenPart(open: boolean): SeenPart | undefined | "unknown" {
  const { iframe, KIVLauncher } = useUiTheme();
  const isFramed = iframe && !KIVLauncher && "IntersectionObserver" in window;
  const [seen, setSeen] = useState<SeenPart | undefined | "unknown">(isFramed ? "unknown" : undefined);
  // A dialog in view must not jump, so it is placed once, when it opens.
  useEffect(() => {
    if (!open || !isFramed) return;
    setSeen("unknown");
    return findSeenPart(setSeen);
  }, [open, isFramed]);
  return seen;
}
