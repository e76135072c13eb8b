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

/** Creates a successful response with a list, which may be empty. */
export const okList = (results: unknown[], otherMembers: Record<string, unknown> = {}): Envelope =>
  ok({ results }, otherMembers);

/** Thrown to end a call. The app receives `envelope` as the response. */
export class EndpointError extends Error {
  constructor(
    readonly envelope: Envelope,
    /**
     * True if the app has sent a request that the platform's API does not allow. False if the platform refuses a valid
     * request.
     */
    readonly isAppMistake = false,
  ) {
    super(envelope.msg);
  }
}

/** Creates an error that the requesting page handles itself. */
export const refusal = (msg: string, exception = "", value?: unknown): EndpointError =>
  new EndpointError({ result: "ERROR", exception, msg, ...(value === undefined ? {} : { return: value }) });

/**
 * Creates an error for which the app shows an alert, the sign-in page or the maintenance page. A page can also handle
 * this error itself.
 */
export const exception = (code: string, msg: string): EndpointError =>
  new EndpointError({ result: "EXCEPTION", exception: code, msg });

/** Creates an error for a request that the platform's API does not allow, which is a bug of the app. */
export const appMistake = (msg: string, code = "STAND_IN_UNKNOWN_REQUEST"): EndpointError =>
  new EndpointError({ result: "EXCEPTION", exception: code, msg }, true);

const lostResponses = new WeakSet<Response>();

/**
 * Creates a response that is never sent, although the platform has carried out the call. The connection closes instead.
 */
export const createLostResponse = (): Response => {
  const response = new Response();
  lostResponses.add(response);
  return response;
};

export const isLostResponse = (response: Response): boolean => lostResponses.has(response);
