/*
 * Checks the step table against a second one that is written the other way round, by event, and
 * then the class that walks through it. A change made on one side only fails here.
 */
import { expect, test } from "vitest";
import { nextStep, type PaymentEvent, PaymentProgress, type PaymentStep } from "./steps.ts";

/**
 * The compiler does not notice a step that is missing from this array, so a new step has to be
 * added by hand.
 */
const steps: PaymentStep[] = ["form", "checking", "provider", "sending", "waiting", "unknown", "away", "done"];

/** Every event with the steps in which it leads on; in all others nothing may happen. */
const ways: Record<PaymentEvent, Partial<Record<PaymentStep, PaymentStep>>> = {
  press: { form: "checking", provider: "checking" },
  reopen: { form: "unknown" },
  stop: { checking: "form" },
  pass: { checking: "provider" },
  leave: { form: "done", checking: "done", sending: "done" },
  report: { provider: "unknown", waiting: "unknown" },
  close: { unknown: "form" },
  post: { provider: "sending" },
  wait: { provider: "waiting" },
  handOver: { provider: "away" },
  end: { provider: "done", waiting: "done", unknown: "done" },
  accepted: { sending: "done" },
  refused: { sending: "provider" },
  ongoing: { sending: "provider" },
  silence: { sending: "unknown" },
  missing: { unknown: "provider" },
  found: { form: "done", provider: "done", sending: "done", unknown: "done" },
};

test.each(Object.entries(ways) as [PaymentEvent, Partial<Record<PaymentStep, PaymentStep>>][])(
  '"%s" leads on from its own steps only',
  (event, expected) => {
    // Each step starts as undefined and the expected ones overwrite it: for "stop", checking must
    // give "form" and the other seven nothing.
    expect(Object.fromEntries(steps.map((step) => [step, nextStep(step, event)]))).toEqual({
      ...Object.fromEntries(steps.map((step) => [step, undefined])),
      ...expected,
    });
  },
);

test("a second press, and a second sending, have no effect", () => {
  const progress = new PaymentProgress();
  const events: PaymentEvent[] = ["press", "press", "pass", "post", "post", "press", "accepted", "post"];
  // The second press meets checking, the second post sending, and the last post done.
  expect(events.map((event) => progress.advance(event))).toEqual([true, false, true, true, false, false, true, false]);
});
