/**
 * Returns a promise that never settles. This stops a caller that must not continue, because an error was already shown
 * or the page is about to be replaced.
 */
export function waitForever<Value = never>(): Promise<Value> {
  return new Promise(() => {});
}

export const sleep = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Waits three seconds. By then, the platform has probably processed the requests that were sent before the connection
 * was lost.
 */
export const waitAfterLostResponse = (): Promise<void> => sleep(3000);

/**
 * Repeats a request until it returns a value, because a device reports that it is online before its connection works.
 * Stops after the last attempt, or if the device is offline.
 */
export async function retryUntilDefined<Result>(
  request: () => Promise<Result | undefined>,
  attempts = 3,
): Promise<Result | undefined> {
  const result = await request();
  if (result !== undefined || attempts <= 1 || !navigator.onLine) return result;
  await sleep(2000);
  return retryUntilDefined(request, attempts - 1);
}
