declare global {
  interface Window {
    kivQVPreviouslyScrollPosition?: number;
    kivQVBodyPreviouslyOriginalStyle?: string;
  }
}

const getScrollElement = () => document.scrollingElement ?? document.documentElement;

/** Stops the page behind an overlay from scrolling. */
export function lockBodyScroll(): void {
  // Does nothing if another overlay has already locked the page. Otherwise the locked style would be saved as the
  // original one.
  if (window.kivQVBodyPreviouslyOriginalStyle !== undefined) return;
  const position = getScrollElement().scrollTop;
  window.kivQVPreviouslyScrollPosition = position;
  window.kivQVBodyPreviouslyOriginalStyle = document.body.style.cssText;
  document.body.style.cssText = `overflow: hidden; position: fixed; width: 100%; top: ${-position}px;`;
}

/** Restores the page's style and scroll position. Does nothing if the page is not locked. */
export function unlockBodyScroll(): void {
  const { kivQVPreviouslyScrollPosition: position, kivQVBodyPreviouslyOriginalStyle: style } = window;
  if (style === undefined) return;
  document.body.style.cssText = style;
  getScrollElement().scrollTop = position ?? 0;
  delete window.kivQVPreviouslyScrollPosition;
  delete window.kivQVBodyPreviouslyOriginalStyle;
}
