/*
 * Sends wishes through a faked KIV and checks what identifies them in alerts and what the clinic
 * reads. Each helper starts the sending without awaiting it, waits until the replies have settled,
 * and returns the newest recorded value.
 */
import { expect, test } from "vitest";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { changeVisit } from "../../../visit/visit.ts";
import { bookingKiv, settled, slot, withFakeTimers } from "../testing.ts";
import { sendWishes, slotWish } from "./wishes.ts";

withFakeTimers();

test("what is said of a wish stays when the same service is asked for at another time or for another person", async () => {
  const { KIV, alerts, replies } = bookingKiv();
  // Only a wish that fails raises the alert whose `matter` is compared here.
  replies["POST users/_untrustablemail"] = { result: "ERROR", msg: "No" };
  const ask = async (fields = {}) => {
    const wanted = slot({ activityTitle: "Visit", ...fields });
    void sendWishes(KIV, [wanted], [slotWish(wanted)]);
    await settled();
    return (alerts.at(-1) as AlertOptions).matter;
  };
  const first = await ask();
  expect(await ask()).toBe(first);
  const later = await ask({ startTime: "10:00" });
  changeVisit(KIV, { answers: { patient: { fields: { userid: "6" }, own: { userid: "6" } } } } as never);
  // A set drops duplicates, so a size of 3 proves that neither the time nor the person shares a
  // matter with the first wish.
  expect(new Set([first, later, await ask()]).size).toBe(3);
});

test("the clinic reads that a wish is for a relative", async () => {
  const { KIV, sent } = bookingKiv();
  const summaries = async (requestedFor: string) => {
    // The person is passed explicitly here, so the visit's own answers play no part.
    void sendWishes(KIV, [slot()], [slotWish(slot(), "Mornings")], requestedFor);
    await settled();
    return JSON.stringify(sent.at(-1)?.data);
  };
  expect(await summaries("5")).toContain('"summary":"Mornings"');
  expect(await summaries("6")).toContain('"summary":"Kiv Wish For Mornings"');
});
