import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, describe, expect, it, vi } from "vitest";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { KivProvider } from "../../../kit/index.ts";
import type { Availability } from "../../../visit/slot.ts";
import { setBookingData, setBookingMode, setLoader, setSelectedAvailabilities } from "../../../visit/store/index.ts";
import { buildBookingData, withClientIds } from "../booking-data.ts";
import { bookingKiv, slot, withSlots } from "../testing.ts";
import { pageKind, SummaryRoot } from "./root.tsx";

afterEach(cleanup);

type Settings = Parameters<typeof bookingKiv>[0];
type Members = Parameters<typeof bookingKiv>[1];
const trusted = { isUserTrusted: () => true };

/** The page with these slots, as the patient finds it. */
async function open(chosen: Availability[], settings: Settings = {}, members: Members = {}) {
  const harness = bookingKiv(settings, { ...trusted, ...members });
  const { KIV } = harness;
  const store = withSlots(harness, ...chosen);
  const slots = withClientIds(chosen);
  store.dispatch(setSelectedAvailabilities(slots));
  store.dispatch(setBookingData(buildBookingData(KIV, "5", slots, false)));
  store.dispatch(setBookingMode("PAY"));
  store.dispatch(setLoader(false));
  const draw = () =>
    render(
      <KivProvider value={KIV}>
        <Provider store={store}>
          <SummaryRoot />
        </Provider>
      </KivProvider>,
    );
  return { ...harness, store, draw, ...draw() };
}

const hook = (name: string) => document.querySelector(`[data-e2eid="${name}"]`);
const button = (name: string | RegExp) => screen.getByRole("button", { name });
const payable = { activityPrice: "50.5", payment_required: 1, coupon: 0 } as const;

it.each([
  ["a patient", false, "45"],
  ["the front desk", true, "50.50"],
])("tells %s the price that will be paid", async (_, isStaff, price) => {
  const discounted = slot({ ...payable, online_activityPrice: "45", discounted_amount: 5, discount: 1 });
  await open([discounted], {}, { isAdminLoggedIn: () => isStaff });
  expect(hook("summary-price")?.textContent).toContain(price);
});

describe("a patient whom the clinic does not trust", () => {
  const untrusted = { isUserTrusted: () => false };
  const free = slot({ payment_required: 0, activityPrice: "20" });

  it.each([
    ["asks for what cannot be paid online", { allowBooking: 1 }, untrusted, free, "PAGE_UNTRUSTED"],
    ["asks for what costs nothing", { allowBooking: 1 }, untrusted, slot({ payment_required: 2 }), "PAGE_UNTRUSTED"],
    ["books what can be paid online", { allowBooking: 1 }, untrusted, slot(payable), "PAGE_SUMMARY"],
    ["books where the clinic does not mind", { allowBooking: 0 }, untrusted, free, "PAGE_SUMMARY"],
    [
      "is no concern of staff",
      { allowBooking: 1 },
      { ...untrusted, isAdminLoggedIn: () => true },
      free,
      "PAGE_SUMMARY",
    ],
  ])("%s", (_, settings, members, chosen, kind) => {
    const harness = bookingKiv(settings, members);
    const store = withSlots(harness, chosen);
    store.dispatch(setSelectedAvailabilities([chosen]));
    expect(pageKind(harness.KIV, store.getState())).toBe(kind);
  });

  it("sends the wish, and can try again when that fails", async () => {
    const { replies, sent, visits } = await open([free], { allowBooking: 1 }, { ...untrusted, execute: vi.fn() });
    replies["POST users/_untrustablemail"] = "lost";
    fireEvent.click(button("Deferred Email Btn"));
    await waitFor(() => button("Deferred Email Btn"));
    replies["POST users/_untrustablemail"] = { result: "OK" };
    fireEvent.click(button("Deferred Email Btn"));
    await waitFor(() => expect(visits).toHaveLength(1));
    expect(sent.at(-1)?.data[0]).toMatchObject({
      start_date: "28/03/2026",
      end_date: "28/03/2026",
      startTime: "09:00",
    });
  });
});

it.each([
  ["where nobody can be chosen", 0],
  ["where anybody of the family can", 1],
])("tells for whom it is booked, and whose the prescription is, %s", async (_, allowFamilies) => {
  const { store } = await open([slot()], { allowFamilies });
  const heading = () => screen.queryByText("Kiv Book For");
  expect(heading() !== null).toBe(allowFamilies === 1);
  act(() => void store.dispatch(setBookingData({ userid: "6", prescribedid: "5" })));
  expect(heading()).not.toBeNull();
  expect(screen.getAllByText("Leo Rossi")).toHaveLength(2);
  screen.getByText(/^Kiv Prescription Patient/);
});

it("books for nobody in the place of a relative who was removed on another device", async () => {
  const { KIV, store } = await open([slot()], { allowFamilies: 1 });
  act(() => void store.dispatch(setBookingData({ userid: "6" })));
  act(() => void KIV.trigger("data:changed", "family"));
  expect(hook("summary-book-btn")?.getAttribute("aria-disabled")).toBe(null);
  const { parents: _, ...alone } = KIV.getLoggedUserData() ?? {};
  vi.spyOn(KIV, "getLoggedUserData").mockReturnValue(alone);
  act(() => void KIV.trigger("data:changed", "family"));
  screen.getByText("User is required.");
  expect(hook("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  act(() => void store.dispatch(setBookingData({ userid: "5" })));
  // With the only relative gone, it is obvious for whom the user books.
  expect(screen.queryByText(/^Kiv Booked For/)).toBeNull();
});

it("lets staff book only once the patient stands there", async () => {
  const { store } = await open([slot()], {}, { isAdminLoggedIn: () => true });
  // Not even asked for yet: the code that does so may still be on its way.
  expect(hook("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  act(() => void store.dispatch({ type: getPatient.pending.type, meta: { requestId: "late" } }));
  expect(hook("summary-book-btn")?.getAttribute("aria-disabled")).toBe("true");
  const anna = { firstRow: "Anna", secondRow: "", memberid: "5", raw: { memberid: "5" } };
  act(() => void store.dispatch({ type: getPatient.fulfilled.type, payload: [anna], meta: { requestId: "late" } }));
  expect(hook("summary-book-btn")?.getAttribute("aria-disabled")).toBe(null);
});

it("tells a visitor without an account in whose name it is", async () => {
  await open([slot()], {}, { isOneTimeUser: () => true });
  expect(screen.getAllByText("Ana Rossi")).toHaveLength(2);
});

it("names no place for a visit by telephone", async () => {
  const hidden = { insurance_isHiddenResource: 1, isHiddenArea: "1" } as const;
  const centro = { areaTitle: "Centro", address: "Via Roma 1" };
  await open([slot({ ...hidden, ...centro, activityTitle: "Telephone consultation" })]);
  screen.getAllByText(/Telephone consultation/);
  expect(screen.queryByText(/Centro|Via Roma/)).toBeNull();
});

/** The same appointments as one visit. */
async function openSeveral(...chosen: Availability[]) {
  const { store } = await open(chosen);
  cleanup();
  const several = { ...store.getState(), isMultiple: true, bookingMode: "BOOK" as const };
  render(
    <KivProvider value={bookingKiv({}, trusted).KIV}>
      <Provider store={{ ...store, getState: () => several }}>
        <SummaryRoot />
      </Provider>
    </KivProvider>,
  );
}

it.each<[string, (1 | 2)[], string, string]>([
  ["the first", [2, 1], "Kiv Prepayment Required: €\u00a035", "Kiv Book and Pay €\u00a035"],
  ["the second", [1, 2], "Kiv Prepayment Required: €\u00a070", "Kiv Book and Pay €\u00a070"],
  ["both", [2, 2], "Kiv Prepayment Required", "Kiv Book and Pay €\u00a0105"],
  ["none", [1, 1], "", "Kiv Book Button"],
])("says what is paid in advance of two appointments: %s", async (_, [first, second], told, label) => {
  await openSeveral(
    slot({ activityPrice: 35, payment_required: first }),
    slot({ id: "s2", activityid: "13", activityPrice: 70, payment_required: second }),
  );
  expect(hook("summary-price")?.parentElement?.textContent).toBe(`€\u00a0105\u00a0${told}`);
  expect(hook("summary-book-btn")?.textContent).toBe(label);
});

it("adds up the prices of several appointments to the cent, and hides what an insurer hides", async () => {
  const two = [slot({ activityPrice: "20.50" }), slot({ id: "s2", activityid: "13", activityPrice: 15 })];
  await open(two);
  expect(hook("summary-price")?.textContent?.trim()).toBe("€\u00a020.50");
  cleanup();
  await openSeveral(...two);
  expect(hook("summary-price")?.textContent?.trim()).toBe("€\u00a035.50");
  cleanup();
  await open([slot({ activityPrice: "20.50", insurance_isHiddenPrice: 1 })]);
  expect(hook("summary-price")).toBeNull();
});

describe("payment", () => {
  const surcharges = [
    { label: "Photographs", type: 1, amount: 2.9, total: 2.9 },
    { label: "Second reading", type: 0, amount: 5, total: 3 },
  ];

  it("says what each way of paying costs", async () => {
    const { store } = await open([slot({ ...payable, surcharges, online_activityPrice: "51.40" })]);
    expect(hook("summary-total-price")?.textContent).toBe("€\u00a051.40");
    expect(screen.getByText("+€ 2.90")).toBeTruthy();
    expect(screen.getByText("+5%")).toBeTruthy();
    expect(button(/KIV Payment Online/).textContent).toContain("51.40");
    const answers = screen.getByRole("heading", { name: "KIV Payment Selector Title" }).nextElementSibling;
    expect(answers?.contains(button(/KIV Payment Online/))).toBe(true);
    fireEvent.click(button(/^€\s56.40 - KIV Payment Cash/));
    expect(store.getState().bookingMode).toBe("BOOK");
    expect(button(/KIV Payment Cash/).getAttribute("aria-pressed")).toBe("true");
  });

  it("names the sum that is paid at once also where the clinic hides its prices", async () => {
    await open([slot({ ...payable, payment_required: 2 })], { price: 0 });
    expect(hook("summary-price")).toBeNull();
    button(/^Kiv Book and Pay €\s50.50$/);
  });

  const discount = { discount: "5.00", discounted_type: 1, discounted_amount: 5 };
  it.each([
    ["a plain prepayment", { payment_required: 2 }, null, false],
    ["a prepayment with discount", { payment_required: 2, ...discount }, "Kiv Booking Summary Payment Options", false],
    ["nothing left to pay online", { ...discount, online_activityPrice: 0 }, "KIV Payment Selector Title", false],
    ["a choice", {}, "KIV Payment Selector Title", true],
    ["no online payment", { payment_required: 0 }, null, false],
  ])("with %s shows what is left to decide", async (_, fields, title, hasChoice) => {
    await open([slot({ ...payable, ...fields })]);
    expect(title === null || screen.getByRole("heading", { name: title })).toBeTruthy();
    if (title === null) expect(screen.queryByText(/Payment Selector Title|Summary Payment Options/)).toBeNull();
    expect(screen.queryByText("KIV Payment Cash") !== null).toBe(hasChoice);
  });
});

it.each([
  ["has to pay in advance and may not", { payment_required: 2 }, false],
  ["may also pay at the centre", { payment_required: 1 }, true],
] as const)("offers no booking that could not be paid: a patient who %s", async (_, fields, isOffered) => {
  const settings = { externalUserCertification: { enabled: 1 } };
  await open([slot({ ...payable, ...fields })], settings, { getLoggedUser: () => ({ isUserCertified: () => false }) });
  expect(hook("summary-book-btn") !== null).toBe(isOffered);
  expect(screen.queryByText("Kiv Prepayment Barred") === null).toBe(isOffered);
});

describe("the clinic's questions", () => {
  const question = (type: number, properties: object) => ({
    enabled: 1,
    policy: 2,
    properties: { type, ...properties },
  });
  const settings = {
    customsReservationConfigurations: {
      custom_0: question(2, { description_title: "First visit?", options: "Yes, No" }),
      custom_1: question(3, { description_title: "Since when?", date_type: 1 }),
      custom_2: question(6, { description: "I come fasting", policy_type: 1, policy_external_link: "clinic.example" }),
      custom_3: question(5, { description_title: "Pain" }),
    },
  };
  const asked = slot({
    res_custom_policy: ["custom_0", "custom_1", "custom_2", "custom_3"],
    res_custom_survey_field: { custom_3: "a&b" },
  });

  it("keep their answers while the page is drawn anew", async () => {
    const openURLNewTab = vi.fn();
    const { store, draw, unmount } = await open([asked], settings, { DM: { openURLNewTab } });
    fireEvent.click(button(/First visit/));
    fireEvent.click(screen.getByRole("option", { name: "No" }));
    fireEvent.change(screen.getByRole("textbox", { name: /Since when/ }), { target: { value: "03/2025" } });
    fireEvent.click(screen.getByRole("checkbox"));
    const fields = Object.values(store.getState().bookingData.customFields ?? {})[0];
    expect([fields?.custom_0?.data, fields?.custom_1?.data, fields?.custom_2?.data]).toEqual(["No", "03/2025", true]);

    unmount();
    draw();
    expect(button(/First visit.*No/)).toBeTruthy();
    expect(screen.getByRole<HTMLInputElement>("textbox", { name: /Since when/ }).value).toBe("03/2025");
    expect(screen.getByRole("checkbox", { checked: true })).toBeTruthy();
  });

  it("open a questionnaire for the person who is booked for, whatever its id holds", async () => {
    await open([asked], settings);
    fireEvent.click(button("KIV Summary Take Me To Survey"));
    const { searchParams } = new URL(document.querySelector("iframe")?.src ?? "");
    expect([searchParams.get("id"), searchParams.get("memberid")]).toEqual(["a&b", "5"]);
  });
});

it.each([
  ["the note", /KIV Write Note For/, "summary"],
  ["a longer answer", /Complaints/, "customFields"],
] as const)("%s counts as it is typed, however its window is left", async (_, row, field) => {
  const complaints = { enabled: 1, policy: 1, properties: { type: 1, description_title: "Complaints" } };
  const settings = { customsReservationConfigurations: { custom_0: complaints } };
  const { store } = await open([slot({ res_custom_policy: ["custom_0"] })], settings);
  const kept = () => JSON.stringify(store.getState().bookingData[field]);
  const type = (value: string) => fireEvent.change(screen.getByRole("textbox"), { target: { value } });
  fireEvent.click(button(row));
  type("I use a wheelchair");
  expect(kept()).toContain("I use a wheelchair");
  fireEvent.click(button("Close"));
  fireEvent.click(await waitFor(() => button(/I use a wheelchair/)));
  type("");
  fireEvent.click(button("Insert"));
  await waitFor(() => button(row));
  expect(kept()).not.toContain("wheelchair");
});

it("names the day in the language of whoever has signed in since the time was chosen", async () => {
  await open([slot({ start_date_day_week: "sabato" })]);
  screen.getByText(/^Saturday Abbr 28/);
});
