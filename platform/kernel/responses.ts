export interface Envelope {
  result: "OK" | "ERROR" | "EXCEPTION";
  exception?: string;
  msg?: string;
  return?: unknown;
  [member: string]: unknown;
}

export const ok = (value?: unknown, otherMembers: Record<string, unknown> = {}): Envelope => ({
  result: "OK",
  ...(value === undefined ? {} : { return: value }),
  ...otherMembers,
});

/** A successful response with a list, which may be empty. */
export const found = (results: unknown[], otherMembers: Record<string, unknown> = {}): Envelope =>
  ok({ results }, otherMembers);

/** Thrown to end a call. The app receives `envelope` as the response. */
export class Refusal extends Error {
  constructor(
    readonly envelope: Envelope,
    /** True when the app broke the platform's contract, false when the patient may not do something. */
    readonly isAppMistake = false,
  ) {
    super(envelope.msg);
  }
}

/** An error that the requesting page handles itself. */
export const refusal = (msg: string, exception = "", value?: unknown): Refusal =>
  new Refusal({ result: "ERROR", exception, msg, ...(value === undefined ? {} : { return: value }) });

/**
 * An error that the app's request layer handles for every page: it shows an alert, the sign-in page or the maintenance
 * page.
 */
export const exception = (code: string, msg: string): Refusal =>
  new Refusal({ result: "EXCEPTION", exception: code, msg });

/** An error for a request that the platform's contract does not contain: a bug of the app. */
export const appMistake = (msg: string, code = "STAND_IN_UNKNOWN_REQUEST"): Refusal =>
  new Refusal({ result: "EXCEPTION", exception: code, msg }, true);

const lostResponses = new WeakSet<Response>();

/** Marks a response that is never sent, although the platform has carried out the call. */
export const createLostResponse = (): Response => {
  const response = new Response();
  lostResponses.add(response);
  return response;
};

export const isLostResponse = (response: Response): boolean => lostResponses.has(response);
