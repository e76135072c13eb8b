/** The state of a request in a page's store. */
export const ApiStatus = {
  initial: "initial",
  pending: "pending",
  fulfilled: "fulfilled",
  rejected: "rejected",
} as const;
export type ApiStatus = (typeof ApiStatus)[keyof typeof ApiStatus];
