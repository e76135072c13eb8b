/** Where a request of a page's store stands. */
export const ApiStatus = {
  initial: "initial",
  pending: "pending",
  fulfilled: "fulfilled",
  rejected: "rejected",
} as const;
export type ApiStatus = (typeof ApiStatus)[keyof typeof ApiStatus];
