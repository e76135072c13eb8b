/**
 * Returns a promise that never settles. It stops a caller that must not continue, because the error was already shown
 * or the page is about to be replaced.
 */
export function neverSettles<Value = never>(): Promise<Value> {
  return new Promise(() => {});
}

export const sleep = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Waits until the platform has probably processed requests whose connection was lost. */
export const waitForLateRequests = (): Promise<void> => sleep(3000);

/**
 * Repeats a request until it has a result. A device reports that it is online before its connection works, and reports
 * it only once.
 */
export async function retryUntilDefined<Answer>(
  request: () => Promise<Answer | undefined>,
  attempts = 3,
): Promise<Answer | undefined> {
  const result = await request();
  if (result !== undefined || attempts <= 1 || !navigator.onLine) return result;
  await sleep(2000);
  return retryUntilDefined(request, attempts - 1);
}
