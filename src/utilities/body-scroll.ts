declare global {
  interface Window {
    kivQVPreviouslyScrollPosition?: number;
    kivQVBodyPreviouslyOriginalStyle?: string;
  }
}

const scroller = () => document.scrollingElement ?? document.documentElement;

/** Keeps the page behind an overlay where it is. */
export function lockBodyScroll(): void {
  // A second overlay must not take the locked page for the original one.
  if (window.kivQVBodyPreviouslyOriginalStyle !== undefined) return;
  const position = scroller().scrollTop;
  window.kivQVPreviouslyScrollPosition = position;
  window.kivQVBodyPreviouslyOriginalStyle = document.body.style.cssText;
  document.body.style.cssText = `overflow: hidden; position: fixed; width: 100%; top: ${-position}px;`;
}

/** Gives the page back as it was before the lock; without one it changes nothing. */
export function unlockBodyScroll(): void {
  const { kivQVPreviouslyScrollPosition: position, kivQVBodyPreviouslyOriginalStyle: style } = window;
  if (style === undefined) return;
  document.body.style.cssText = style;
  scroller().scrollTop = position ?? 0;
  delete window.kivQVPreviouslyScrollPosition;
  delete window.kivQVBodyPreviouslyOriginalStyle;
}
