/** In pixels from the top of the frame. */
export interface SeenPart {
  top: number;
  height: number;
}

/** So much a dialog takes in any case, also where the frame has all but left the window. */
const LEAST_HEIGHT = 320;

let headerHeight = 0;

/** The page around the app has a header of so many pixels that stays on top of what is seen. */
export function keepClearOfHeader(pixels: number): void {
  headerHeight = Math.max(pixels || 0, 0);
}

export function seenPart(seen: Pick<DOMRect, "top" | "height">, frameHeight: number): SeenPart | undefined {
  if (seen.height >= frameHeight) return undefined;
  // A frame whose beginning is in sight has come to stand below the header.
  const covered = seen.top > 0 ? headerHeight : 0;
  const [top, height] = [seen.top + covered, seen.height - covered];
  const taken = Math.min(frameHeight, Math.max(height, LEAST_HEIGHT));
  return { top: Math.max(0, Math.min(top, frameHeight - taken)), height: taken };
}

/**
 * Tells which part of the page the person sees while the app stands in a frame as tall as its content; nothing where all
 * of it is seen. Only the browser knows, as the page around the app belongs to somebody else. Answers how to stop.
 */
export function findSeenPart(tell: (seen: SeenPart | undefined) => void): () => void {
  // As large as the frame, which may be taller than the page in it.
  const probe = document.createElement("div");
  probe.style.cssText = "position: fixed; inset: 0; visibility: hidden; pointer-events: none";
  document.body.append(probe);
  const observer = new IntersectionObserver(([entry]) => {
    stop();
    if (entry) tell(seenPart(entry.intersectionRect, window.innerHeight));
  });
  const stop = () => {
    observer.disconnect();
    probe.remove();
  };
  observer.observe(probe);
  return stop;
}

/** Opens a dialog in the middle of what the person sees. */
export function showModalInView(dialog: HTMLDialogElement, show = () => dialog.showModal()): void {
  const open = () => {
    show();
    // The first answer has the focus, and a low screen has moved to it.
    dialog.scrollTop = 0;
  };
  if (window.parent === window || !("IntersectionObserver" in window)) {
    open();
    return;
  }
  // Not before: whatever takes the focus elsewhere would move the page.
  findSeenPart((seen) => {
    if (!dialog.isConnected || dialog.open) return;
    if (seen) {
      dialog.style.top = `${seen.top}px`;
      // Also once the frame has grown with its content.
      dialog.style.bottom = `calc(100% - ${seen.top + seen.height}px)`;
      dialog.style.setProperty("--screen-height", `${seen.height}px`);
    }
    open();
  });
}
