/*
 * Checks a race on the prescriptions page: a stored prescription is read again on opening, the
 * user discards it before the answer comes, and the late answer must not store it anew.
 */
import "../../kit/test-setup.ts";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { KivProvider } from "../../kit/index.ts";
import phrases from "../../phrases/prescriptions/en.json";
import { extendPhrases } from "../../phrases/translator.ts";
import { prescriptionsPage } from "./page.tsx";

test("a prescription that was put away stays away, whatever the platform still says of it", async () => {
  extendPhrases(phrases);
  const activities = [{ activityid: "1", activityTitle: "Blood test" }];
  const localStorage = windowStore({ foundPrescription: { prescription_code: "050A", user_idnumber: "", activities } });
  // Replaced by the resolver of the latest request once ajax is called, so the test decides when
  // the platform answers.
  let answer = (_: unknown) => {};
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
        answer = resolve;
      }),
    getCurrentPage: () => "prescriptions",
    isAdminLoggedIn: () => false,
    isKioskKiv: () => false,
  });
  render(<KivProvider value={KIV}>{prescriptionsPage({})}</KivProvider>);
  fireEvent.click(screen.getByRole("button", { name: "Use another prescription" }));
  // Answers only after the click has put the prescription away; act lets the resulting updates
  // finish before the store is examined.
  await act(async () => answer({ result: "OK", return: activities }));
  expect(localStorage.has("foundPrescription")).toBe(false);
});
