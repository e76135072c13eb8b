/*
 * Tests the race between discarding a prescription and the refresh that the page starts when it is
 * shown. The response is held back until the user has discarded the prescription, and storage must
 * then stay empty.
 */
import "../../kit/test-setup.ts";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { KivProvider } from "../../kit/index.ts";
import phrases from "../../translations/prescriptions/en.json";
import { extendPhrases } from "../../translations/translator.ts";
import { renderPrescriptionsPage } from "./prescriptions-page.tsx";

test("a discarded prescription does not return when a late response arrives", async () => {
  extendPhrases(phrases);
  const activities = [{ activityid: "1", activityTitle: "Blood test" }];
  // With a stored prescription the page opens on the list of services, not on the form.
  const localStorage = createTestWindowStore({
    foundPrescription: { prescription_code: "050A", user_idnumber: "", activities },
  });
  // Replaced by the resolver of the promise that `ajax` returns, so the test decides when the
  // response arrives.
  let respond = (_: unknown) => {};
  const KIV = fakeKiv({
    localStorage,
    config: {
      getInstanceConfig: () => undefined,
      isPrescriptionPriorityConvenzionato: () => false,
      getDefaultSearchEntity: () => "activity",
      getSecondSearchEntity: () => "prescription",
    },
    ajax: () =>
      new Promise((resolve) => {
        respond = resolve;
      }),
    getCurrentPage: () => "prescriptions",
    isAdminLoggedIn: () => false,
    isKioskKiv: () => false,
  });
  render(<KivProvider value={KIV}>{renderPrescriptionsPage({})}</KivProvider>);
  fireEvent.click(screen.getByRole("button", { name: "Use another prescription" }));
  // `act` lets the promise callbacks and state updates finish before storage is checked.
  await act(async () => respond({ result: "OK", return: activities }));
  expect(localStorage.has("foundPrescription")).toBe(false);
});
