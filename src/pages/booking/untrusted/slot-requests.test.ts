/*
 * Runs slot requests against a faked KIV and checks which alert subject they get and which note
 * reaches the clinic. Both tests start a request without awaiting it, let the faked responses
 * settle, and then read the last alert or the last sent request that the fake has recorded.
 */
import { expect, test } from "vitest";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { createBookingKiv, installFakeTimers, slot, waitForResponses } from "../testing.ts";
import { createSlotRequest, submitSlotRequests } from "./slot-requests.ts";

installFakeTimers();

test("uses a separate alert subject for each requested slot and patient", async () => {
  const { KIV, alerts, responses } = createBookingKiv();
  // The request has to fail here: the refusal leads to an alert whose subject the test can read.
  responses["POST users/_untrustablemail"] = { result: "ERROR", msg: "No" };
  const sendRequest = async (fields = {}) => {
    const requestedSlot = slot({ activityTitle: "Visit", ...fields });
    void submitSlotRequests(KIV, [requestedSlot], [createSlotRequest(requestedSlot)]);
    await waitForResponses();
    return (alerts.at(-1) as AlertOptions).subject;
  };
  const firstSubject = await sendRequest();
  expect(await sendRequest()).toBe(firstSubject);
  const subjectOfLaterSlot = await sendRequest({ startTime: "10:00" });
  // No patient is passed to `submitSlotRequests`, so it takes the patient from the draft. The last
  // request has the first slot again and differs only in the patient.
  updateBookingDraft(KIV, { criteria: { patient: { fields: { userid: "6" }, userChoice: { userid: "6" } } } } as never);
  expect(new Set([firstSubject, subjectOfLaterSlot, await sendRequest()]).size).toBe(3);
});

test("tells the clinic if a request is for a family member", async () => {
  const { KIV, sentRequests } = createBookingKiv();
  const getSentSummary = async (requestedForUserid: string) => {
    void submitSlotRequests(KIV, [slot()], [createSlotRequest(slot(), "Mornings")], requestedForUserid);
    await waitForResponses();
    return JSON.stringify(sentRequests.at(-1)?.data);
  };
  expect(await getSentSummary("5")).toContain('"summary":"Mornings"');
  expect(await getSentSummary("6")).toContain('"summary":"Kiv Wish For Mornings"');
});
