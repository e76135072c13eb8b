/*
 * Opens the card page with a fake provider and a fake KIV, submits cards by triggering the form's
 * event, and checks the request and where the user ends up. createClinic takes the platform's
 * answer and the values in local storage, and openCardPage plays the caller of the page: it shows
 * the view or runs the redirect. The provider is a shared holder that is filled again before each
 * test, because one test empties it.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { View } from "../../../framework/index.ts";
import { DEFAULT_PROVIDER_UTILITIES } from "../../payment/provider-contract.ts";
import { paymentMethod } from "./index.ts";

/**
 * Stands for the provider's form. It keeps its options so that a test can read the payment model
 * with which the page created it.
 */
class CardForm extends View {
  constructor(
    _KIV: unknown,
    readonly options: { payment_model: Record<string, unknown> },
  ) {
    super();
  }
}

/**
 * Vitest moves vi.mock above the imports, so the holder must be hoisted too. The mock reads
 * `current` at each call, which lets a test change the provider after the page's module is loaded.
 */
const provider = vi.hoisted(() => ({ current: undefined as unknown }));
vi.mock("../../payment/providers/index.ts", () => ({ loadProvider: async () => provider.current }));

const user = {
  user_payment: { user_paymentid: "7", card_type: "VISA" },
  user_payment_info: { payment_method: "paymill", payment_data: { data_1: "clinic" } },
};

function createClinic(response: object, storedValues: Record<string, unknown> = {}) {
  const shownViews: View[] = [];
  // Destroys the previous view when a new one comes. The page's isShown check and the test for a
  // refused card both depend on `isDestroyed`.
  const show = (view: View) => {
    shownViews.at(-1)?.destroy();
    shownViews.push(view);
  };
  const [alert, onPageOpened] = [vi.fn(), vi.fn()];
  const ajaxRest = vi.fn().mockResolvedValue(response);
  // The same mocks go into the fake KIV and back to the test, which can then check their calls.
  const members = { ajaxRest, goToAnchorPage: vi.fn(), updateLoggedUserData: vi.fn() };
  const KIV = fakeKiv({
    ...members,
    mainRegion: { show },
    localStorage: createTestWindowStore(storedValues),
    getLoggedUserId: () => "1001",
    isLoggedIn: () => true,
    isOneTimeUser: () => false,
    getLoggedUserData: () => user,
    getLoggedUserDataField: (name: keyof typeof user) => user[name],
  });
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:clearAlert": () => {} });
  // One mock listens to both events, so a call tells that the card page or the profile was opened,
  // but not which.
  KIV.on("profile:payment_method", onPageOpened).on("profile:edit", onPageOpened);
  KIV.on("profile:edit", () => KIV.trigger("route:action"));
  const openCardPage = async () => {
    const viewOrRedirect = await paymentMethod(KIV, undefined);
    // A redirect is run at once and yields undefined, which is why the tests reach the form with
    // `?.`.
    if (typeof viewOrRedirect === "function") return void viewOrRedirect();
    const view = viewOrRedirect[0] as CardForm;
    show(view);
    return view;
  };
  return { openCardPage, shownViews, alert, onPageOpened, ...members };
}

beforeEach(() => {
  provider.current = { ProviderView: { View: CardForm }, ProviderUtilities: DEFAULT_PROVIDER_UTILITIES };
});

it("saves the card without the fields that only the form needs, and shows it", async () => {
  const savedPayment = { user_paymentid: "8" };
  const page = createClinic({ result: "OK", return: savedPayment });
  const cardForm = await page.openCardPage();
  expect(cardForm?.options.payment_model).toMatchObject({
    method: "paymill",
    business: "clinic",
    user_paymentid: "7",
    user_payment: { card_type: "visa" },
  });
  cardForm?.trigger("form:submit:card", { ...cardForm.options.payment_model, public_key: "k", paymillToken: "t" });
  // The page does not hand out the promise of the save, so the test has to wait for its effect.
  await vi.waitFor(() => expect(page.onPageOpened).toHaveBeenCalled());
  // The model also held `user_payment_info`, `user_payment`, `business` and `method`, and the test
  // added `public_key`. Those five are dropped, which leaves the id of the old card and the new
  // token.
  expect(page.ajaxRest.mock.calls[0]?.[0].ajax.data).toEqual({ user_paymentid: "7", paymillToken: "t" });
  expect(page.updateLoggedUserData).toHaveBeenCalledWith({ user_payment: savedPayment });
});

it("returns to an interrupted booking after saving the card", async () => {
  // An empty object is enough for a draft, because the page only compares it with undefined.
  const page = createClinic({ result: "OK" }, { last_availability_selected: {} });
  (await page.openCardPage())?.trigger("form:submit:card", {});
  await vi.waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalled());
  expect(page.onPageOpened).not.toHaveBeenCalled();
});

it("shows a new form after a refused card", async () => {
  const page = createClinic({ result: "ERROR", msg: "Refused" });
  (await page.openCardPage())?.trigger("form:submit:card", {});
  await vi.waitFor(() =>
    expect(page.alert).toHaveBeenCalledWith(expect.objectContaining({ type: "danger", msg: "Refused" })),
  );
  // Exactly two forms were shown: the refused one is destroyed, and its replacement is still in
  // place.
  expect(page.shownViews.map(({ isDestroyed }) => isDestroyed)).toEqual([true, false]);
  expect(page.updateLoggedUserData).not.toHaveBeenCalled();
});

it("returns to the profile if the clinic has no payment provider for cards", async () => {
  provider.current = undefined;
  const page = createClinic({});
  await page.openCardPage();
  expect(page.onPageOpened).toHaveBeenCalled();
  expect(page.alert).toHaveBeenCalledWith({ type: "danger", msg: "Kiv Stored Card Unavailable" });
});
