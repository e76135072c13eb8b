declare global {
  /** Milliseconds from the page's beginning until the first of what is waited for has been painted. */
  var firstDrawn: Promise<number>;
}

/** With this script a page notes that by itself: whoever looks from outside sees it only now and then. */
export const noteFirstDrawn = (selector: string): string => `(${watch})(${JSON.stringify(selector)})`;

/** Runs in the page. */
function watch(selector: string): void {
  globalThis.firstDrawn = new Promise((resolve) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(selector)) return;
      observer.disconnect();
      // The task after the frame begins when the frame has been painted.
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now());
        port2.postMessage(null);
      });
    }).observe(document, { childList: true, subtree: true });
  });
}
