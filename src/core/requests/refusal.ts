const NAME = "Refusal";

/** A failure whose words are meant for the person: the platform's, or a page's own. */
export class Refusal extends Error {
  override name = NAME;
}

/** What can be said of a failure, also of one that a store has kept; a program's own words help nobody. */
export const reasonOf = (failure: unknown): string => {
  const { name, message } = (failure ?? {}) as Partial<Error>;
  return name === NAME ? (message ?? "") : "";
};
