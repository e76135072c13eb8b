import { beforeEach, expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import { View } from "../../../screen/index.ts";
import { defaultUtilities } from "../../payment/contract.ts";
import { paymentMethod } from "./index.ts";

class CardForm extends View {
  constructor(
    _KIV: unknown,
    readonly options: { payment_model: Record<string, unknown> },
  ) {
    super();
  }
}

const provider = vi.hoisted(() => ({ current: undefined as unknown }));
vi.mock("../../payment/providers/index.ts", () => ({ loadProvider: async () => provider.current }));

const user = {
  user_payment: { user_paymentid: "7", card_type: "VISA" },
  user_payment_info: { payment_method: "paymill", payment_data: { data_1: "clinic" } },
};

function clinic(answer: object, store: Record<string, unknown> = {}) {
  const shown: View[] = [];
  const show = (view: View) => {
    shown.at(-1)?.destroy();
    shown.push(view);
  };
  const [alert, reopened] = [vi.fn(), vi.fn()];
  const ajaxRest = vi.fn().mockResolvedValue(answer);
  const members = { ajaxRest, goToAnchorPage: vi.fn(), updateLoggedUserData: vi.fn() };
  const KIV = fakeKiv({
    ...members,
    mainRegion: { show },
    localStorage: windowStore(store),
    getLoggedUserId: () => "1001",
    isLoggedIn: () => true,
    isOneTimeUser: () => false,
    getLoggedUserData: () => user,
    getLoggedUserDataField: (name: keyof typeof user) => user[name],
  });
  KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:clearAlert": () => {} });
  KIV.on("profile:payment_method", reopened).on("profile:edit", reopened);
  KIV.on("profile:edit", () => KIV.trigger("route:action"));
  const open = async () => {
    const screen = await paymentMethod(KIV, undefined);
    if (typeof screen === "function") return void screen();
    const view = screen[0] as CardForm;
    show(view);
    return view;
  };
  return { open, shown, alert, reopened, ...members };
}

beforeEach(() => {
  provider.current = { ProviderView: { View: CardForm }, ProviderUtilities: defaultUtilities };
});

it("stores the card without what only the form needed, and shows it", async () => {
  const stored = { user_paymentid: "8" };
  const page = clinic({ result: "OK", return: stored });
  const form = await page.open();
  expect(form?.options.payment_model).toMatchObject({
    method: "paymill",
    business: "clinic",
    user_paymentid: "7",
    user_payment: { card_type: "visa" },
  });
  form?.trigger("form:submit:card", { ...form.options.payment_model, public_key: "k", paymillToken: "t" });
  await vi.waitFor(() => expect(page.reopened).toHaveBeenCalled());
  expect(page.ajaxRest.mock.calls[0]?.[0].ajax.data).toEqual({ user_paymentid: "7", paymillToken: "t" });
  expect(page.updateLoggedUserData).toHaveBeenCalledWith({ user_payment: stored });
});

it("goes back to a booking that waits for the card", async () => {
  const page = clinic({ result: "OK" }, { last_availability_selected: {} });
  (await page.open())?.trigger("form:submit:card", {});
  await vi.waitFor(() => expect(page.goToAnchorPage).toHaveBeenCalled());
  expect(page.reopened).not.toHaveBeenCalled();
});

it("opens the form anew after a refused card", async () => {
  const page = clinic({ result: "ERROR", msg: "Refused" });
  (await page.open())?.trigger("form:submit:card", {});
  await vi.waitFor(() =>
    expect(page.alert).toHaveBeenCalledWith(expect.objectContaining({ type: "danger", msg: "Refused" })),
  );
  expect(page.shown.map(({ isDestroyed }) => isDestroyed)).toEqual([true, false]);
  expect(page.updateLoggedUserData).not.toHaveBeenCalled();
});

it("leads back to the profile when the clinic has no provider for cards", async () => {
  provider.current = undefined;
  const page = clinic({});
  await page.open();
  expect(page.reopened).toHaveBeenCalled();
  expect(page.alert).toHaveBeenCalledWith({ type: "danger", msg: "Kiv Stored Card Unavailable" });
});
