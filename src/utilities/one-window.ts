/**
 * While one window of the browser does what has this name, the others wait with it, at most for so many milliseconds: a
 * window may sleep. A frame that may store nothing is given no locks, and does it all the same.
 */
export async function inOneWindow<Value>(name: string, run: () => Promise<Value>, patience?: number): Promise<Value> {
  let running: Promise<Value> | undefined;
  const runOnce = () => {
    running ??= run();
    return running;
  };
  if ("locks" in navigator) {
    const waiting = new AbortController();
    const timer = patience && setTimeout(() => waiting.abort(), patience);
    await navigator.locks.request(name, { signal: waiting.signal }, runOnce).catch(() => {});
    clearTimeout(timer);
  }
  return runOnce();
}
