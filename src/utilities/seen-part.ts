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
export function showModalInView(dialog: HTMLDialogElement): void {
  const open = () => {
    dialog.showModal();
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
      dialog.style.bottom = `${window.innerHeight - seen.top - seen.height}px`;
      dialog.style.setProperty("--screen-height", `${seen.height}px`);
    }
    open();
  });
}
