declare global {
  /** Milliseconds from the start of the page until the first matching element was painted. */
  var firstRenderTime: Promise<number>;
}

/**
 * Returns a script with which the page itself measures when an element is painted. Polling from outside would be less
 * precise.
 */
export const createRenderTimerScript = (selector: string): string =>
  `(${watchFirstRender})(${JSON.stringify(selector)})`;

/** Runs in the page, and sets `firstRenderTime`. */
function watchFirstRender(selector: string): void {
  globalThis.firstRenderTime = new Promise((resolve) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(selector)) return;
      observer.disconnect();
      // Waits for a task that is created in an animation frame, because this task runs after the frame has been
      // painted.
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    }).observe(document, { childList: true, subtree: true });
  });
}
