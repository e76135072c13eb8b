interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/**
 * Calls `close` when the user presses the phone's back button, if the browser supports this. Otherwise the button would
 * leave the page instead of closing the overlay. Returns a function that removes the handler.
 */
export function closeOnPhoneBack(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  if (!CloseWatcher) return () => {};
  const watcher = new CloseWatcher();
  watcher.onclose = close;
  return () => watcher.destroy();
}
