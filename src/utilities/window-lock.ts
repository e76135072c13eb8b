/**
 * Runs the action while no other window of the browser runs one with the same name. After the timeout the action runs
 * anyway, because the other window may be asleep. It also runs in frames, where the browser may refuse locks.
 */
export async function runWithWindowLock<Value>(
  name: string,
  action: () => Promise<Value>,
  timeoutMs?: number,
): Promise<Value> {
  let result: Promise<Value> | undefined;
  const runOnce = () => {
    result ??= action();
    return result;
  };
  if ("locks" in navigator) {
    const lockRequest = new AbortController();
    const timer = timeoutMs && setTimeout(() => lockRequest.abort(), timeoutMs);
    await navigator.locks.request(name, { signal: lockRequest.signal }, runOnce).catch(() => {});
    clearTimeout(timer);
  }
  return runOnce();
}
