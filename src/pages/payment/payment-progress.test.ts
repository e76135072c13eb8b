/*
 * Checks the payment's step table against a second copy that is arranged by event instead of by
 * step. The first test tries every event on every step, so an added, removed or redirected
 * transition fails until both tables agree. The second runs one payment through a
 * `PaymentProgress` object, where each result depends on the events before it.
 */
import { expect, test } from "vitest";
import { getStepAfterEvent, type PaymentEvent, PaymentProgress, type PaymentStep } from "./payment-progress.ts";

/**
 * A new step must be added here by hand, because the type accepts an incomplete list.
 */
const steps: PaymentStep[] = ["form", "checking", "provider", "sending", "waiting", "unknown", "away", "done"];

/** The steps that react to each event, with their next steps. All other steps ignore the event. */
const expectedTransitions: Record<PaymentEvent, Partial<Record<PaymentStep, PaymentStep>>> = {
  press: { form: "checking", provider: "checking" },
  reopen: { form: "unknown" },
  stop: { checking: "form" },
  pass: { checking: "provider" },
  leave: { form: "done", checking: "done", sending: "done" },
  report: { provider: "unknown", waiting: "unknown" },
  close: { unknown: "form" },
  post: { provider: "sending" },
  wait: { provider: "waiting" },
  openProvider: { provider: "away" },
  end: { provider: "done", waiting: "done", unknown: "done" },
  accepted: { sending: "done" },
  refused: { sending: "provider" },
  ongoing: { sending: "provider" },
  silence: { sending: "unknown" },
  missing: { unknown: "provider" },
  found: { form: "done", provider: "done", sending: "done", unknown: "done" },
};

test.each(Object.entries(expectedTransitions) as [PaymentEvent, Partial<Record<PaymentStep, PaymentStep>>][])(
  'the event "%s" changes only the steps %j',
  (event, expected) => {
    // Every step starts as undefined, and the expected transitions overwrite some of them. For
    // "stop", only `checking` gets a value, `form`, so a reaction of another step to it would
    // fail.
    expect(Object.fromEntries(steps.map((step) => [step, getStepAfterEvent(step, event)]))).toEqual({
      ...Object.fromEntries(steps.map((step) => [step, undefined])),
      ...expected,
    });
  },
);

test("ignores a second tap and a second submission", () => {
  const progress = new PaymentProgress();
  // The steps run from form to checking, provider, sending and done. The second "press", the
  // second "post", the "press" while sending and the "post" after the end change nothing and
  // return false.
  const events: PaymentEvent[] = ["press", "press", "pass", "post", "post", "press", "accepted", "post"];
  expect(events.map((event) => progress.advance(event))).toEqual([true, false, true, true, false, false, true, false]);
});
