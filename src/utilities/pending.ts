/**
 * A promise for a caller who must not go on: the request layer has already told the user what happened, or the page
 * is about to be replaced.
 */
export function neverSettles<Value = never>(): Promise<Value> {
  return new Promise(() => {});
}
