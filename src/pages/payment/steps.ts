/**
 * The way of a payment on its page. An event leads on only where the table says so: whatever else happens (a second
 * press of the button, a late answer) charges nothing and shows nothing.
 *
 * | step | event | next | what happens |
 * |---|---|---|---|
 * | form | press | checking | the patient has pressed the button that pays |
 * | form | reopen | unknown | the page was left or loaded again while a payment was being sent |
 * | checking | stop | form | terms not accepted, billing address incomplete or not saved |
 * | form, checking | leave | done | too late to pay, or another price or state by now: the patient is led to it |
 * | checking | pass | provider | the provider may start: its form, script or frame has the word |
 * | provider | press | checking | the patient pays again after a refusal, or after closing the provider's window |
 * | provider | post | sending | the platform is asked to charge |
 * | provider | wait | waiting | the provider charges by itself, and the platform is asked until it knows |
 * | provider | handOver | away | the browser goes to the provider's own page |
 * | provider, waiting | report | unknown | the provider's window says how it ended, and the platform is asked |
 * | provider, waiting | end | done | the payment is over for this page, or the wait for it |
 * | sending | accepted | done | paid |
 * | sending | refused | provider | nothing was charged; the patient may try again, or with another card |
 * | sending | ongoing | provider | the provider needs one more step, such as a code from the bank |
 * | sending | leave | done | the same, or refused in a way that no other attempt can mend |
 * | sending | found | done | paid before, in another window or by a request that went unanswered |
 * | sending | silence | unknown | no usable answer: the card may have been charged |
 * | form, provider, unknown | found | done | the platform knows of the payment |
 * | unknown | missing | provider | it does not, even after a while: only now can the patient pay again |
 * | unknown | end | done | the platform agrees that the provider's window has ended without a payment, or will hear of it |
 * | unknown | close | form | the same, and the patient stays on the page |
 *
 * `done` and `away` lead nowhere. Whoever comes back opens the page anew, and it asks the platform first.
 */
const edges = {
  form: { press: "checking", reopen: "unknown", leave: "done", found: "done" },
  checking: { stop: "form", leave: "done", pass: "provider" },
  provider: {
    press: "checking",
    post: "sending",
    wait: "waiting",
    handOver: "away",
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

export type PaymentStep = keyof typeof edges;
type EventsOf<Step> = Step extends PaymentStep ? keyof (typeof edges)[Step] : never;
export type PaymentEvent = EventsOf<PaymentStep>;

export const nextStep = (step: PaymentStep, event: PaymentEvent): PaymentStep | undefined =>
  (edges[step] as Partial<Record<PaymentEvent, PaymentStep>>)[event];

/** Where the payment of one opened page stands. */
export class PaymentProgress {
  step: PaymentStep = "form";

  /** Answers whether the event has led on; if not, its cause must not have any effect. */
  advance(event: PaymentEvent): boolean {
    const next = nextStep(this.step, event);
    if (next) this.step = next;
    return next !== undefined;
  }
}
