const ERROR_NAME = "Refusal";

/** An error whose message can be shown to the user. It comes from the platform or from a page. */
export class UserFacingError extends Error {
  override name = ERROR_NAME;
}

/**
 * Returns the message of a `UserFacingError`, also if a store has turned it into a plain object. Returns an empty text
 * for other errors.
 */
export const getUserFacingMessage = (failure: unknown): string => {
  const { name, message } = (failure ?? {}) as Partial<Error>;
  return name === ERROR_NAME ? (message ?? "") : "";
};
