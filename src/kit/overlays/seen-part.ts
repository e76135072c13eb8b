import { useEffect, useState } from "react";
import { useUiTheme } from "../theme/theme-context.tsx";

/** In pixels from the top of the frame. */
export interface SeenPart {
  top: number;
  height: number;
}

/** So much a dialog takes in any case, also where the frame has all but left the window. */
const LEAST_HEIGHT = 320;

export function seenPart({ top, height }: Pick<DOMRect, "top" | "height">, frameHeight: number): SeenPart | undefined {
  if (height >= frameHeight) return undefined;
  const taken = Math.min(frameHeight, Math.max(height, LEAST_HEIGHT));
  return { top: Math.max(0, Math.min(top, frameHeight - taken)), height: taken };
}

/**
 * The part of the page that the person sees while the app stands in a frame as tall as its content. Only the browser
 * knows, as the page around the app belongs to somebody else. Nothing where all of it is seen, "unknown" for the moment
 * in which the browser looks: whatever takes the focus before would move the page.
 */
export function useSeenPart(open: boolean): SeenPart | undefined | "unknown" {
  const { iframe, KIVLauncher } = useUiTheme();
  const isFramed = iframe && !KIVLauncher && "IntersectionObserver" in window;
  const [seen, setSeen] = useState<SeenPart | undefined | "unknown">(isFramed ? "unknown" : undefined);
  // A dialog in view must not jump, so it is placed once, when it opens.
  useEffect(() => {
    if (!open || !isFramed) return;
    setSeen("unknown");
    // As large as the frame, which may be taller than the page in it.
    const probe = document.createElement("div");
    probe.style.cssText = "position: fixed; inset: 0; visibility: hidden; pointer-events: none";
    document.body.append(probe);
    const observer = new IntersectionObserver(([entry]) => {
      stop();
      if (entry) setSeen(seenPart(entry.intersectionRect, window.innerHeight));
    });
    const stop = () => {
      observer.disconnect();
      probe.remove();
    };
    observer.observe(probe);
    return stop;
  }, [open, isFramed]);
  return seen;
}
