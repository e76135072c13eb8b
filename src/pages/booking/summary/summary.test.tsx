/*
 * Checks the summary from the outside: most tests render SummaryRoot with a store and a configured
 * KIV, act on the page and look at the screen or the stored booking. openSummary prepares the
 * state that the page needs and turns off the loader, without which the adverts would show
 * instead. openWithSeveralSlots builds on it for bookings of more than one service. Many of the
 * expected texts are translation keys, not final wording.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, describe, expect, it, vi } from "vitest";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { KivProvider } from "../../../kit/index.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  setBookingData,
  setBookingMode,
  setLoader,
  setSelectedAvailabilities,
} from "../../../scheduling/store/index.ts";
import { addClientAvailabilityIds, buildBookingData } from "../booking-data.ts";
import { createBookingKiv, createStoreWithSlots, slot } from "../testing.ts";
import { getPageKind, SummaryRoot } from "./summary-root.tsx";

// Removes the rendered page after each test. getByE2eId searches the whole document and would
// otherwise find leftovers.
afterEach(cleanup);

type Settings = Parameters<typeof createBookingKiv>[0];
type Members = Parameters<typeof createBookingKiv>[1];
const trustedMembers = { isUserTrusted: () => true };

/** Opens the summary of these slots for a patient. */
async function openSummary(chosenSlots: Availability[], settings: Settings = {}, members: Members = {}) {
  const app = createBookingKiv(settings, { ...trustedMembers, ...members });
  const { KIV } = app;
  const store = createStoreWithSlots(app, ...chosenSlots);
  // The ids are added before the slots are stored, because the summary uses client_availabilityid
  // as the React key of each slot.
  const slots = addClientAvailabilityIds(chosenSlots);
  store.dispatch(setSelectedAvailabilities(slots));
  store.dispatch(setBookingData(buildBookingData(KIV, "5", slots, false)));
  store.dispatch(setBookingMode("PAY"));
  store.dispatch(setLoader(false));
  // Returned to the caller so that a test can unmount the page and render it again with the same
  // store and KIV.
  const renderSummary = () =>
    render(
      <KivProvider value={KIV}>
        <Provider store={store}>
          <SummaryRoot />
        </Provider>
      </KivProvider>,
    );
  return { ...app, store, renderSummary, ...renderSummary() };
}

/**
 * Gives null for a missing element, so it suits checks for absence. getButton throws instead,
 * which makes it usable inside waitFor.
 */
const getByE2eId = (name: string) => document.querySelector(`[data-e2eid="${name}"]`);
const getButton = (name: string | RegExp) => screen.getByRole("button", { name });
/**
 * payment_required 1 lets the patient pay online or at the clinic. Tests below override it with 2
 * for a required prepayment and 0 for no online payment.
 */
const payableFields = { activityPrice: "50.5", payment_required: 1, coupon: 0 } as const;

it.each([
  ["a patient", false, "45"],
  ["the front desk", true, "50.50"],
])("shows %s the price that will be paid", async (_, isStaff, price) => {
  // The list price 50.5 and the online price 45 differ, so the result shows which of the two was
  // used. The booking mode is PAY in both cases, yet staff get 50.50.
  const discountedSlot = slot({ ...payableFields, online_activityPrice: "45", discounted_amount: 5, discount: 1 });
  await openSummary([discountedSlot], {}, { isAdminLoggedIn: () => isStaff });
  expect(getByE2eId("summary-price")?.textContent).toContain(price);
});

describe("a patient whom the clinic does not trust", () => {
  const untrustedMembers = { isUserTrusted: () => false };
  const slotWithoutPayment = slot({ payment_required: 0, activityPrice: "20" });

  it.each([
    [
      "has to request a slot that cannot be paid online",
      { allowBooking: 1 },
      untrustedMembers,
      slotWithoutPayment,
      "PAGE_UNTRUSTED",
    ],
    [
      "has to request a slot that is free of charge",
      { allowBooking: 1 },
      untrustedMembers,
      slot({ payment_required: 2 }),
      "PAGE_UNTRUSTED",
    ],
    [
      "can book a slot that can be paid online",
      { allowBooking: 1 },
      untrustedMembers,
      slot(payableFields),
      "PAGE_SUMMARY",
    ],
    [
      "can book any slot if the clinic does not restrict such patients",
      { allowBooking: 0 },
      untrustedMembers,
      slotWithoutPayment,
      "PAGE_SUMMARY",
    ],
    [
      "can get any slot through staff",
      { allowBooking: 1 },
      { ...untrustedMembers, isAdminLoggedIn: () => true },
      slotWithoutPayment,
      "PAGE_SUMMARY",
    ],
  ])("%s", (_, settings, members, chosenSlot, pageKind) => {
    // No rendering is needed, as getPageKind takes KIV and the state. The slot must be dispatched
    // as selected, because the rule reads selectedAvailabilities.
    const app = createBookingKiv(settings, members);
    const store = createStoreWithSlots(app, chosenSlot);
    store.dispatch(setSelectedAvailabilities([chosenSlot]));
    expect(getPageKind(app.KIV, store.getState())).toBe(pageKind);
  });

  it("sends a request, and can send it again after an error", async () => {
    const { responses, sentRequests, openedPages } = await openSummary(
      [slotWithoutPayment],
      { allowBooking: 1 },
      { ...untrustedMembers, execute: vi.fn() },
    );
    // Makes the first request fail. The button has to come back under the same name before the
    // second click can succeed.
    responses["POST users/_untrustablemail"] = "lost";
    fireEvent.click(getButton("Deferred Email Btn"));
    await waitFor(() => getButton("Deferred Email Btn"));
    responses["POST users/_untrustablemail"] = { result: "OK" };
    fireEvent.click(getButton("Deferred Email Btn"));
    await waitFor(() => expect(openedPages).toHaveLength(1));
    expect(sentRequests.at(-1)?.data[0]).toMatchObject({
      start_date: "28/03/2026",
      end_date: "28/03/2026",
      startTime: "09:00",
    });
  });
});

it.each([
  ["even if the user cannot select a family member", 0],
  ["if the user can select a family member", 1],
])("shows the patients of booking and prescription, %s", async (_, allowFamilies) => {
  const { store } = await openSummary([slot()], { allowFamilies });
  const findHeading = () => screen.queryByText("Kiv Book For");
  expect(findHeading() !== null).toBe(allowFamilies === 1);
  // The heading starts out according to the setting. Once the booking is for 6 and the
  // prescription for 5, it must be there in both cases.
  act(() => void store.dispatch(setBookingData({ userid: "6", prescribedPatientId: "5" })));
  expect(findHeading()).not.toBeNull();
  expect(screen.getAllByText("Leo Rossi")).toHaveLength(2);
  screen.getByText(/^Kiv Prescription Patient/);
});

it("asks for the patient again if the family member was removed on another device", async () => {
  const { KIV, store } = await openSummary([slot()], { allowFamilies: 1 });
  act(() => void store.dispatch(setBookingData({ userid: "6" })));
  // The first event comes while the family member still exists, and the button must stay enabled.
  // Only the second, after parents has been taken out of the user data, may make the page ask for
  // a patient again.
  act(() => void KIV.trigger("data:changed", "family"));
  expect(getByE2eId("summary-book-btn")?.getAttribute("aria-disabled")).toBe(null);
  const { parents: _, ...userWithoutFamily } = KIV.getLoggedUserData() ?? {};
  vi.spyOn(KIV, "getLoggedUserData").mockReturnValue(userWithoutFamily);
  act(() => void KIV.trigger("data:changed", "family"));
  screen.getByText("User is required.");
  expect(getByE2eId("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  act(() => void store.dispatch(setBookingData({ userid: "5" })));
  // The user has no family members any more, so the page does not have to name the patient.
  expect(screen.queryByText(/^Kiv Booked For/)).toBeNull();
});

it("disables the book button for staff until the patient is loaded", async () => {
  const { store } = await openSummary([slot()], {}, { isAdminLoggedIn: () => true });
  // The request for the patient has not started yet, for example because its lazy code is still loading.
  expect(getByE2eId("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  // Dispatches the thunk's own action types by hand to hold the request between pending and
  // fulfilled. Both carry the same request id, as in a real run.
  act(() => void store.dispatch({ type: getPatient.pending.type, meta: { requestId: "late" } }));
  expect(getByE2eId("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  const patientRow = { firstRow: "Anna", secondRow: "", memberid: "5", raw: { memberid: "5" } };
  act(
    () => void store.dispatch({ type: getPatient.fulfilled.type, payload: [patientRow], meta: { requestId: "late" } }),
  );
  expect(getByE2eId("summary-book-btn")?.getAttribute("aria-disabled")).toBe(null);
});

it("shows the patient's name to a one-time user", async () => {
  await openSummary([slot()], {}, { isOneTimeUser: () => true });
  expect(screen.getAllByText("Ana Rossi")).toHaveLength(2);
});

it("shows no location for an appointment by phone", async () => {
  // Both flags are needed: with the doctor alone hidden, the avatar would show the location
  // instead.
  const hiddenFields = { insurance_isHiddenResource: 1, isHiddenArea: "1" } as const;
  const locationFields = { areaTitle: "Centro", address: "Via Roma 1" };
  await openSummary([slot({ ...hiddenFields, ...locationFields, activityTitle: "Telephone consultation" })]);
  screen.getAllByText(/Telephone consultation/);
  expect(screen.queryByText(/Centro|Via Roma/)).toBeNull();
});

/** Opens the summary of these slots as one booking. */
async function openWithSeveralSlots(...chosenSlots: Availability[]) {
  const { store } = await openSummary(chosenSlots);
  // Removes the page that openSummary rendered, or texts would be found twice.
  cleanup();
  // Overrides the state without dispatching. The store below returns this one object from
  // getState, so later dispatches would not change what the page sees.
  const stateWithSeveralSlots = { ...store.getState(), isMultiple: true, bookingMode: "BOOK" as const };
  render(
    <KivProvider value={createBookingKiv({}, trustedMembers).KIV}>
      <Provider store={{ ...store, getState: () => stateWithSeveralSlots }}>
        <SummaryRoot />
      </Provider>
    </KivProvider>,
  );
}

// In each row, 1 and 2 are the payment_required values of the slots priced 35 and 70, and just
// those with 2 count as prepayment. The price is 105 throughout. The chip in the third row has no
// amount because 35 + 70 equals the full price, but the button still names it.
it.each<[string, (1 | 2)[], string, string]>([
  ["only the first is prepaid", [2, 1], "Kiv Prepayment Required: €\u00a035", "Kiv Book and Pay €\u00a035"],
  ["only the second is prepaid", [1, 2], "Kiv Prepayment Required: €\u00a070", "Kiv Book and Pay €\u00a070"],
  ["both are prepaid", [2, 2], "Kiv Prepayment Required", "Kiv Book and Pay €\u00a0105"],
  ["none is prepaid", [1, 1], "", "Kiv Book Button"],
])("shows the prepayment for two appointments: %s", async (_, [firstPayment, secondPayment], prepaymentText, label) => {
  await openWithSeveralSlots(
    slot({ activityPrice: 35, payment_required: firstPayment }),
    slot({ id: "s2", activityid: "13", activityPrice: 70, payment_required: secondPayment }),
  );
  // The parent holds price and chip, so comparing its whole text also proves that no chip follows
  // when nothing is prepaid.
  expect(getByE2eId("summary-price")?.parentElement?.textContent).toBe(`€\u00a0105\u00a0${prepaymentText}`);
  expect(getByE2eId("summary-book-btn")?.textContent).toBe(label);
});

it("adds the exact prices of several appointments, and hides prices if the insurer wants that", async () => {
  const twoSlots = [slot({ activityPrice: "20.50" }), slot({ id: "s2", activityid: "13", activityPrice: 15 })];
  await openSummary(twoSlots);
  // isMultiple is false here, so two selected slots still show the price of the first, 20.50. As
  // one booking they add up to 35.50. trim removes the non-breaking space that follows the price.
  expect(getByE2eId("summary-price")?.textContent?.trim()).toBe("€\u00a020.50");
  cleanup();
  await openWithSeveralSlots(...twoSlots);
  expect(getByE2eId("summary-price")?.textContent?.trim()).toBe("€\u00a035.50");
  cleanup();
  await openSummary([slot({ activityPrice: "20.50", insurance_isHiddenPrice: 1 })]);
  expect(getByE2eId("summary-price")).toBeNull();
});

describe("the payment section", () => {
  // In the next test, type 1 appears as the amount 2.90 and type 0 as 5%, with its total of 3 in
  // currency. Together with the price of 50.50 they make the 56.40 expected for cash.
  const surcharges = [
    { label: "Photographs", type: 1, amount: 2.9, total: 2.9 },
    { label: "Second reading", type: 0, amount: 5, total: 3 },
  ];

  it("shows the price of each way to pay", async () => {
    const { store } = await openSummary([slot({ ...payableFields, surcharges, online_activityPrice: "51.40" })]);
    expect(getByE2eId("summary-total-price")?.textContent).toBe("€\u00a051.40");
    // A normal space matches here because getByText turns white space, including non-breaking
    // spaces, into single spaces. Names passed to getByRole keep them, hence the \s in the pattern
    // for the cash button.
    expect(screen.getByText("+€ 2.90")).toBeTruthy();
    expect(screen.getByText("+5%")).toBeTruthy();
    expect(getButton(/KIV Payment Online/).textContent).toContain("51.40");
    const paymentOptions = screen.getByRole("heading", { name: "KIV Payment Selector Title" }).nextElementSibling;
    expect(paymentOptions?.contains(getButton(/KIV Payment Online/))).toBe(true);
    fireEvent.click(getButton(/^€\s56.40 - KIV Payment Cash/));
    expect(store.getState().bookingMode).toBe("BOOK");
    expect(getButton(/KIV Payment Cash/).getAttribute("aria-pressed")).toBe("true");
  });

  it("shows the amount of a prepayment even if the clinic hides its prices", async () => {
    // The setting price: 0 hides the clinic's prices, but the button must still name the sum that
    // will be paid online.
    await openSummary([slot({ ...payableFields, payment_required: 2 })], { price: 0 });
    expect(getByE2eId("summary-price")).toBeNull();
    getButton(/^Kiv Book and Pay €\s50.50$/);
  });

  const discountFields = { discount: "5.00", discounted_type: 1, discounted_amount: 5 };
  it.each([
    ["offers no payment at the clinic if the appointment must be prepaid", { payment_required: 2 }, null, false],
    [
      "offers no payment at the clinic if a discounted appointment must be prepaid",
      { payment_required: 2, ...discountFields },
      "Kiv Booking Summary Payment Options",
      false,
    ],
    [
      "offers no payment at the clinic if a discount covers the whole price",
      { ...discountFields, online_activityPrice: 0 },
      "KIV Payment Selector Title",
      false,
    ],
    ["offers payment at the clinic if the appointment can also be paid there", {}, "KIV Payment Selector Title", true],
    ["offers no choice if the appointment cannot be paid online", { payment_required: 0 }, null, false],
  ])("%s", async (_, fields, title, isCashOffered) => {
    await openSummary([slot({ ...payableFields, ...fields })]);
    // getByRole throws when the heading is missing. For null, the next line checks that neither
    // heading exists.
    expect(title === null || screen.getByRole("heading", { name: title })).toBeTruthy();
    if (title === null) expect(screen.queryByText(/Payment Selector Title|Summary Payment Options/)).toBeNull();
    expect(screen.queryByText("KIV Payment Cash") !== null).toBe(isCashOffered);
  });
});

it.each([
  ["cannot book a slot that must be prepaid", { payment_required: 2 }, false],
  ["can book a slot that can be paid at the clinic", { payment_required: 1 }, true],
] as const)("a patient who may not pay online %s", async (_, fields, isBookable) => {
  // Certification is enabled but the user is not certified, which bars online payment. Of the two
  // slots this blocks just the one with payment_required 2, where the notice replaces the form.
  const settings = { externalUserCertification: { enabled: 1 } };
  await openSummary([slot({ ...payableFields, ...fields })], settings, {
    getLoggedUser: () => ({ isUserCertified: () => false }),
  });
  expect(getByE2eId("summary-book-btn") !== null).toBe(isBookable);
  expect(screen.queryByText("Kiv Prepayment Barred") === null).toBe(isBookable);
});

describe("the clinic's own fields", () => {
  const createField = (type: number, properties: object) => ({
    enabled: 1,
    policy: 2,
    properties: { type, ...properties },
  });
  const settings = {
    customsReservationConfigurations: {
      custom_0: createField(2, { description_title: "First visit?", options: "Yes, No" }),
      custom_1: createField(3, { description_title: "Since when?", date_type: 1 }),
      custom_2: createField(6, {
        description: "I come fasting",
        policy_type: 1,
        policy_external_link: "clinic.example",
      }),
      custom_3: createField(5, { description_title: "Pain" }),
    },
  };
  // res_custom_policy names the configured fields that this slot uses. The survey id contains &:
  // unencoded, the query string would split there and id would come back as a.
  const slotWithFields = slot({
    res_custom_policy: ["custom_0", "custom_1", "custom_2", "custom_3"],
    res_custom_survey_field: { custom_3: "a&b" },
  });

  it("keep their values when the page renders again", async () => {
    const openURLNewTab = vi.fn();
    const { store, renderSummary, unmount } = await openSummary([slotWithFields], settings, { DM: { openURLNewTab } });
    fireEvent.click(getButton(/First visit/));
    fireEvent.click(screen.getByRole("option", { name: "No" }));
    fireEvent.change(screen.getByRole("textbox", { name: /Since when/ }), { target: { value: "03/2025" } });
    fireEvent.click(screen.getByRole("checkbox"));
    // customFields groups the fields one level deeper, so this takes the first group; one slot is
    // selected.
    const fields = Object.values(store.getState().bookingData.customFields ?? {})[0];
    expect([fields?.custom_0?.data, fields?.custom_1?.data, fields?.custom_2?.data]).toEqual(["No", "03/2025", true]);

    // The new render gets the same store, so the values can survive only if they were kept outside
    // the unmounted components.
    unmount();
    renderSummary();
    expect(getButton(/First visit.*No/)).toBeTruthy();
    expect(screen.getByRole<HTMLInputElement>("textbox", { name: /Since when/ }).value).toBe("03/2025");
    expect(screen.getByRole("checkbox", { checked: true })).toBeTruthy();
  });

  it("open the survey with the encoded id and the chosen patient", async () => {
    await openSummary([slotWithFields], settings);
    fireEvent.click(getButton("KIV Summary Take Me To Survey"));
    const { searchParams } = new URL(document.querySelector("iframe")?.src ?? "");
    expect([searchParams.get("id"), searchParams.get("memberid")]).toEqual(["a&b", "5"]);
  });
});

it.each([
  ["the note", /KIV Write Note For/, "summary"],
  ["a custom field", /Complaints/, "customFields"],
] as const)("saves %s while it is typed, however the dialog is closed", async (_, rowName, fieldName) => {
  const textField = { enabled: 1, policy: 1, properties: { type: 1, description_title: "Complaints" } };
  const settings = { customsReservationConfigurations: { custom_0: textField } };
  const { store } = await openSummary([slot({ res_custom_policy: ["custom_0"] })], settings);
  // Reads the store and not the dialog, which shows that typing alone saves the text, before Close
  // or Insert is pressed.
  const getFieldText = () => JSON.stringify(store.getState().bookingData[fieldName]);
  const typeText = (value: string) => fireEvent.change(screen.getByRole("textbox"), { target: { value } });
  fireEvent.click(getButton(rowName));
  typeText("I use a wheelchair");
  expect(getFieldText()).toContain("I use a wheelchair");
  fireEvent.click(getButton("Close"));
  // While a text is saved, the row's button has that text in its name. Once the text is cleared,
  // the button can be found by its first name again.
  fireEvent.click(await waitFor(() => getButton(/I use a wheelchair/)));
  typeText("");
  fireEvent.click(getButton("Insert"));
  await waitFor(() => getButton(rowName));
  expect(getFieldText()).not.toContain("wheelchair");
});

it("shows the weekday in the current language, not in that of the search", async () => {
  // The slot brings its weekday in Italian, but the page must work it out from the slot's date.
  await openSummary([slot({ start_date_day_week: "sabato" })]);
  screen.getByText(/^Saturday Abbr 28/);
});
