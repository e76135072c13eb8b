/**
 * Runs the action while no other window of the browser runs an action with the same name. Runs it anyway after the
 * timeout, because the other window may be asleep, and in frames in which the browser refuses locks.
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
