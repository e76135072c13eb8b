interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/**
 * On phones whose browser allows it, "back" closes what covers the page, instead of leaving the page behind it. Answers
 * how to stop that.
 */
export function closeWithPhoneBack(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  if (!CloseWatcher) return () => {};
  const watcher = new CloseWatcher();
  watcher.onclose = close;
  return () => watcher.destroy();
}
