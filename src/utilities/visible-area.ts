/** The visible part of the frame that contains the app, in pixels from the top of the frame. */
export interface VisibleArea {
  top: number;
  height: number;
}

const MIN_DIALOG_HEIGHT_PX = 320;

let parentHeaderHeight = 0;

/** Sets the height of the parent page's sticky header, which covers part of the frame. */
export function setParentHeaderHeight(pixels: number): void {
  parentHeaderHeight = Math.max(pixels || 0, 0);
}

export function calculateVisibleArea(
  intersection: Pick<DOMRect, "top" | "height">,
  frameHeight: number,
): VisibleArea | undefined {
  if (intersection.height >= frameHeight) return undefined;
  // The parent page's header covers the frame if the page is scrolled down. If the top of the frame is visible, the
  // frame begins below the header.
  const coveredHeight = intersection.top > 0 ? parentHeaderHeight : 0;
  const [top, height] = [intersection.top + coveredHeight, intersection.height - coveredHeight];
  const areaHeight = Math.min(frameHeight, Math.max(height, MIN_DIALOG_HEIGHT_PX));
  return { top: Math.max(0, Math.min(top, frameHeight - areaHeight)), height: areaHeight };
}

/**
 * Measures which part of the app's frame is visible in the window, and calls the callback once. The callback gets
 * undefined if the whole frame is visible. Uses an observer, because the app cannot read the scroll position of another
 * site's page. Returns a function that cancels the measurement.
 */
export function measureVisibleArea(callback: (visibleArea: VisibleArea | undefined) => void): () => void {
  // Observes an invisible element that fills the whole frame, because the frame may be taller than the page inside.
  const probe = document.createElement("div");
  probe.style.cssText = "position: fixed; inset: 0; visibility: hidden; pointer-events: none";
  document.body.append(probe);
  const observer = new IntersectionObserver(([entry]) => {
    stop();
    if (entry) callback(calculateVisibleArea(entry.intersectionRect, window.innerHeight));
  });
  const stop = () => {
    observer.disconnect();
    probe.remove();
  };
  observer.observe(probe);
  return stop;
}

/**
 * Opens a dialog in the visible part of the app's frame. Otherwise the browser would center the dialog in the whole
 * frame, where the user may not see it.
 */
export function showModalInVisibleArea(dialog: HTMLDialogElement, show = () => dialog.showModal()): void {
  const openDialog = () => {
    show();
    // Scrolls to the top of the dialog, because the browser may have scrolled to the focused button.
    dialog.scrollTop = 0;
  };
  if (window.parent === window || !("IntersectionObserver" in window)) {
    openDialog();
    return;
  }
  // Opens the dialog after the measurement, because the new focus could scroll the page.
  measureVisibleArea((visibleArea) => {
    if (!dialog.isConnected || dialog.open) return;
    if (visibleArea) {
      dialog.style.top = `${visibleArea.top}px`;
      // Sets the bottom relative to the frame's height, so that the dialog stays in place if the frame grows with its
      // content.
      dialog.style.bottom = `calc(100% - ${visibleArea.top + visibleArea.height}px)`;
      dialog.style.setProperty("--screen-height", `${visibleArea.height}px`);
    }
    openDialog();
  });
}
