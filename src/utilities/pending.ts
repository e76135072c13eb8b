/**
 * A promise for a caller who must not go on: the request layer has already told the user what happened, or the page
 * is about to be replaced.
 */
export function neverSettles<Value = never>(): Promise<Value> {
  return new Promise(() => {});
}

export const pause = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Gives a request that has lost its sender the time that it may still take to be carried out. */
export const lateRequestsArrive = (): Promise<void> => pause(3000);

/**
 * Asks a few times for what nobody could answer: a device says that it is online before it reaches anybody, and says it
 * only once.
 */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer | undefined>,
  tries = 3,
): Promise<Answer | undefined> {
  const answer = await ask();
  if (answer !== undefined || tries <= 1 || !navigator.onLine) return answer;
  await pause(2000);
  return untilAnswered(ask, tries - 1);
}
