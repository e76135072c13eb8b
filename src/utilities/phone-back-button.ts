interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/**
 * Closes an overlay with the phone's back button, if the browser supports it. Otherwise the button would leave the
 * page. Returns a function that stops this.
 */
export function closeOnPhoneBack(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  if (!CloseWatcher) return () => {};
  const watcher = new CloseWatcher();
  watcher.onclose = close;
  return () => watcher.destroy();
}
