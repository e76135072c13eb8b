export interface Envelope {
  result: "OK" | "ERROR" | "EXCEPTION";
  exception?: string;
  msg?: string;
  return?: unknown;
  [beside: string]: unknown;
}

export const ok = (value?: unknown, beside: Record<string, unknown> = {}): Envelope => ({
  result: "OK",
  ...(value === undefined ? {} : { return: value }),
  ...beside,
});

/** A list answer, also when nothing was found. */
export const found = (results: unknown[], beside: Record<string, unknown> = {}): Envelope => ok({ results }, beside);

/** Thrown to end a call; what it holds is the answer. */
export class Refusal extends Error {
  constructor(
    readonly envelope: Envelope,
    /** The caller broke the contract, as opposed to a patient who may not do something. */
    readonly mistake = false,
  ) {
    super(envelope.msg);
  }
}

/** Refused, and the page that asked deals with it. */
export const refusal = (msg: string, exception = "", value?: unknown): Refusal =>
  new Refusal({ result: "ERROR", exception, msg, ...(value === undefined ? {} : { return: value }) });

/** The request layer answers for the page: it alerts, opens the sign-in page or the maintenance page. */
export const exception = (code: string, msg: string): Refusal =>
  new Refusal({ result: "EXCEPTION", exception: code, msg });

/** The app asked for something that the platform's contract does not know. */
export const mistake = (msg: string, code = "STAND_IN_UNKNOWN_REQUEST"): Refusal =>
  new Refusal({ result: "EXCEPTION", exception: code, msg }, true);

const lost = new WeakSet<Response>();

/** The call was carried out, but its answer never arrives. */
export const lostAnswer = (): Response => {
  const response = new Response();
  lost.add(response);
  return response;
};

export const isLost = (response: Response): boolean => lost.has(response);
