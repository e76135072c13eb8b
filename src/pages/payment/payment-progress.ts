/**
 * The steps of a payment on its page. An event changes the step only if this table contains it. All other events are
 * ignored, such as a second tap on the pay button or a late response, so that the patient is not charged twice.
 *
 * | step | event | next | what happens |
 * |---|---|---|---|
 * | form | press | checking | the patient has tapped the pay button |
 * | form | reopen | unknown | the page was left or reloaded while a payment was being sent |
 * | checking | stop | form | a check has failed, for example because the terms are not accepted: the patient can try
 * again |
 * | form, checking | leave | done | too late to pay, or the price or status has changed: another page opens |
 * | checking | pass | provider | all checks have passed: the provider's form, script or frame can start |
 * | provider | press | checking | the patient pays again after a refusal, or after closing the provider's window |
 * | provider | post | sending | the payment is sent to the platform |
 * | provider | wait | waiting | the provider charges the patient, and the app polls the platform for the payment |
 * | provider | openProvider | away | the browser opens the provider's own page |
 * | provider, waiting | report | unknown | the provider's window has reported its result: the app checks it |
 * | provider, waiting | end | done | the payment was stopped, or the wait for the provider is over |
 * | sending | accepted | done | the payment was successful |
 * | sending | refused | provider | nothing was charged, and the patient can try again |
 * | sending | ongoing | provider | the payment needs another step, such as a code from the bank |
 * | sending | leave | done | the record has changed, or another attempt cannot succeed: another page opens |
 * | sending | found | done | the record was already paid, in another window or by a request without a response |
 * | sending | silence | unknown | there was no response: the card may have been charged |
 * | form, provider, unknown | found | done | the platform has found the payment |
 * | unknown | missing | provider | the platform has no payment, even after some time: the patient can pay again |
 * | unknown | end | done | there was no payment, or the platform will receive it later |
 * | unknown | close | form | the patient has closed the provider's window without paying, and stays on the page |
 *
 * `done` and `away` are final. A patient who returns opens a new page, which checks the platform first.
 */
const TRANSITIONS = {
  form: { press: "checking", reopen: "unknown", leave: "done", found: "done" },
  checking: { stop: "form", leave: "done", pass: "provider" },
  provider: {
    press: "checking",
    post: "sending",
    wait: "waiting",
    openProvider: "away",
    end: "done",
    report: "unknown",
    found: "done",
  },
  sending: {
    accepted: "done",
    refused: "provider",
    ongoing: "provider",
    leave: "done",
    found: "done",
    silence: "unknown",
  },
  waiting: { end: "done", report: "unknown" },
  unknown: { found: "done", missing: "provider", end: "done", close: "form" },
  away: {},
  done: {},
} as const;

export type PaymentStep = keyof typeof TRANSITIONS;
type EventsOf<Step> = Step extends PaymentStep ? keyof (typeof TRANSITIONS)[Step] : never;
export type PaymentEvent = EventsOf<PaymentStep>;

export const getStepAfterEvent = (step: PaymentStep, event: PaymentEvent): PaymentStep | undefined =>
  (TRANSITIONS[step] as Partial<Record<PaymentEvent, PaymentStep>>)[event];

/** The current step of the payment on an open page. */
export class PaymentProgress {
  step: PaymentStep = "form";

  /**
   * Goes to the next step. Returns false and keeps the current step if the event is not allowed. Callers that would
   * start or send a payment must then stop.
   */
  advance(event: PaymentEvent): boolean {
    const nextStep = getStepAfterEvent(this.step, event);
    if (nextStep) this.step = nextStep;
    return nextStep !== undefined;
  }
}
