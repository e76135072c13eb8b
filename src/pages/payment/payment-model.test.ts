/*
 * Checks the payment data and the return addresses that are built before a provider takes over.
 * The tests create a fake KIV with chosen members and URL parameters, pass it to the model or URL
 * functions, and compare the exact text of the result. The later tests cover the way back: which
 * page opens after paying or cancelling, when a phone app's URL scheme replaces the web address,
 * and whether an alert survives the trip through such a URL.
 */
import { expect, test, vi } from "vitest";
import { handleSchemaUrl } from "../../services/deep-links.ts";
import { createPaymentModel, fetchingPaymentParams } from "./payment-model.ts";
import type { PayableRecord } from "./payment-types.ts";
import { buildDocumentReturnUrl, buildReservationReturnUrl, findPhoneAppScheme } from "./return-urls.ts";
import { appointment, createPaymentKiv } from "./testing.ts";

/**
 * Both flags are true here, so that in the tests with these members only the `schemaUrl` parameter
 * decides whether a phone app is used.
 */
const phoneAppMembers = { isFromAuthModePayment: () => true, isAuthModeEnabled: () => true };
/**
 * The three addresses differ, so that a mix-up of success, cancel and error would show.
 */
const RETURN_URLS = {
  payment_success_return_url: "https://clinic.example/ok",
  payment_cancel_return_url: "https://clinic.example/cancel",
  payment_error_return_url: "https://clinic.example/error",
};

test("names payer, service and amount of an appointment", () => {
  const { KIV } = createPaymentKiv();
  const model = createPaymentModel(
    KIV,
    "12",
    "8",
    { ...appointment, resourceName: "Dr. Conti", ...RETURN_URLS },
    "reservation",
  );
  expect(model).toMatchObject({
    amount: "45.00",
    subtotal: "45.00",
    first_name: "Ana",
    last_name: "Rossi Gil",
    custom: "demo###12",
    return: RETURN_URLS.payment_success_return_url,
    cancel_return: RETURN_URLS.payment_cancel_return_url,
  });
  // The `.*` parts skip the translated words between service, date, time and doctor, so the test
  // does not depend on their wording.
  expect(model.item_name).toMatch(/^Cardiology - Visit .* 14\/05\/2030 .* 10:00 .* Dr. Conti$/);
  // The item name above contains spaces, and the invoice must have an underscore for each of them.
  expect(model.invoice).not.toContain(" ");
});

// An online price of zero counts only together with a coupon: "0.00" without one falls back to the
// list price of "50", while 0 with `couponid` 3 stays 0.
test.each<[string, PayableRecord, string | number]>([
  ["the discounted price", { activityPrice: "50", online_activityPrice: "45" }, "45"],
  ["the list price if there is no discounted price", { activityPrice: "50", online_activityPrice: "" }, "50"],
  ["the list price if the online price is 0", { activityPrice: "50", online_activityPrice: "0.00" }, "50"],
  ["nothing if a coupon covers the whole price", { activityPrice: "50", online_activityPrice: 0, couponid: 3 }, 0],
])("an appointment costs %s", (_case, prices, amount) => {
  // `toBe` does not convert types, so the amount must also stay the string or number that the
  // record contained.
  expect(createPaymentModel(createPaymentKiv().KIV, "1", "7", prices, "reservation").amount).toBe(amount);
});

// The id "12@verona" is split at the "@": the part after it replaces the database name of KIV,
// which gives "verona###12". The double space in the reason must survive in the item name and
// become two underscores in the invoice.
test("names a payment request by its reason, and uses the clinic's own id in a portal", () => {
  const request = { payment_reason: "Copy of  files", price: "5" };
  const model = createPaymentModel(createPaymentKiv().KIV, "12@verona", "7", request, "request");
  expect([model.item_name, model.custom, model.amount]).toEqual(["Copy of  files", "verona###12", "5"]);
  expect(model.invoice).toBe("Rossi_Gil_Copy_of__files");
});

// The id "a/b" contains a slash, which must arrive as "%2F", or the route would get an additional
// segment. Without a user id, the `userid/` part is left out, as in "print/a%2Fb".
test.each([
  ["an appointment", "reservation", "7", ["reservations", "userid/7/print/a%2Fb"]],
  ["the user's own appointment", "reservation", null, ["reservations", "print/a%2Fb"]],
  ["a document", "document", "7", ["dossier", "user/7/documents/a%2Fb"]],
  ["a request", "request", "7", ["payment", "payment/request/a%2Fb/userid/7/success"]],
] as const)("tells the platform which page to open after the payment of %s", (_case, kind, userid, [page, route]) => {
  const query = fetchingPaymentParams(createPaymentKiv().KIV, kind, "a/b", userid);
  expect(query).toMatchObject({ payment_ok_return_page: page, payment_ok_return_route: route });
  // After cancelling on the provider's page, the patient can pay again there.
  expect([query.payment_cancel_return_page, query.payment_cancel_return_route]).toEqual([
    page,
    route.replace("/success", "/failed"),
  ]);
  expect(query.payment_redirect_success_url).toBe("https://clinic.example/kiv/index.php");
});

// Requests are absent because staff have no special routes for them. After cancelling, an
// appointment leads to its own entry under the patient, but a document only to the patient.
test.each([
  ["an appointment", "reservation", "payment/pay/12/userid/7", "patients/user/7/print/12"],
  ["a document", "document", "payment/document/12/userid/7", "patients/user/7"],
] as const)(
  "staff who pay for %s return to the payment page, or to the patient if they cancel",
  (_case, kind, successRoute, cancelRoute) => {
    const { KIV } = createPaymentKiv({ members: { isAdminLoggedIn: () => true } });
    expect(fetchingPaymentParams(KIV, kind, "12", "7")).toMatchObject({
      payment_ok_return_page: "payment",
      payment_ok_return_route: successRoute,
      payment_cancel_return_page: "patients",
      payment_cancel_return_route: cancelRoute,
    });
  },
);

// The columns are the kind of window, the parent page's URL, the expected return URL and the app's
// own URL parameters. A parent page counts only inside a frame and with a web address; otherwise
// the app's own address is used. The token and the fragment are dropped, `page_id` stays, and the
// app's `lang=it` replaces the parent's `lang=en`.
test.each<[string, string, string, Record<string, string>?]>([
  ["a frame", "https://clinic.example/book?token=1&page_id=2#downloads", "https://clinic.example/book?page_id=2"],
  ["a frame", "javascript:alert(1)", "https://clinic.example/kiv/index.php"],
  ["a window of its own", "https://elsewhere.example/", "https://clinic.example/kiv/index.php"],
  ["a frame", "https://clinic.example/book?lang=en", "https://clinic.example/book?lang=it", { lang: "it" }],
])("in %s, with %s as parent page, returns the patient to %s", (frameOrWindow, parentUrl, expected, query = {}) => {
  // The `parent` of a top-level window is the window itself. Another object in its place makes the
  // page look framed.
  if (frameOrWindow === "a frame") vi.spyOn(window, "parent", "get").mockReturnValue({} as Window);
  const { KIV } = createPaymentKiv({ members: { getParentLocation: () => parentUrl }, query });
  expect(fetchingPaymentParams(KIV, "reservation", "1", "7").payment_redirect_cancel_url).toBe(expected);
});

test.each([
  ["the phone app", "tretigli", "tretigli"],
  ["the phone app", "tre.tigli+x-1", "tre.tigli+x-1"],
  ["the website", "javascript", undefined],
  ["the website", "JavaScript", undefined],
  ["the website", "https", undefined],
  ["the website", "1app", undefined],
  ["the website", "app://x", undefined],
  ["the website", undefined, undefined],
])(
  "after the payment, the patient returns to %s if the URL parameter schemaUrl is %o",
  (_case, schemaUrl, expected) => {
    const { KIV } = createPaymentKiv({ members: phoneAppMembers, query: { schemaUrl } });
    expect(findPhoneAppScheme(KIV, "reservation")).toBe(expected);
    expect(findPhoneAppScheme(KIV, "document")).toBe(expected);
    const { return: returnUrl } = createPaymentModel(KIV, "12", "7", { ...appointment, ...RETURN_URLS }, "reservation");
    // Without a scheme, the model keeps the platform's own return URL, which starts with "https:".
    expect(returnUrl.startsWith(expected ? `${expected}://?auth_mode=from_payment&` : "https:")).toBe(true);
  },
);

test("shows the result on the page if there is no valid URL scheme of an app", () => {
  const { KIV } = createPaymentKiv({ members: { isAuthModeEnabled: () => true } });
  expect(findPhoneAppScheme(KIV, "document")).toBeUndefined();
});

test("passes a message with special characters to the app unchanged", async () => {
  const { KIV } = createPaymentKiv({ members: phoneAppMembers, query: { schemaUrl: "tretigli" } });
  // Each part can break a careless URL: a bare "%" fails to decode, "& userid=9" could pass for a
  // parameter and replace user 7, and the tags could reach the page as markup.
  const message = "100 % & userid=9 <b>è</b>";
  const returnUrl = buildReservationReturnUrl(KIV, "error", "error", message, "12", "7");
  expect(returnUrl).toContain("&alertType=error&alertMsg=100%20%25%20%26");
  const goToMyReservations = vi.fn();
  // The app's return handler gets a browser view that can be hidden, and a recorder in place of
  // the navigation, so that the test can read the alert it would show.
  Object.assign(KIV, { bridge: { browserView: { hide: () => {} } }, goToMyReservations });
  handleSchemaUrl(KIV, returnUrl);
  // Waits for the lazy code, which may load slowly.
  await vi.dynamicImportSettled();
  // On the way back, the alert type "error" becomes "danger", and the decoded text is escaped for
  // HTML.
  const alert = { type: "danger", msg: "100 % &amp; userid=9 &lt;b&gt;è&lt;/b&gt;" };
  await vi.waitFor(() => expect(goToMyReservations).toHaveBeenCalledWith("7", alert, true, true));
});

test("writes null for missing values into the URL that returns to the phone app", () => {
  const { KIV } = createPaymentKiv({ query: { schemaUrl: "tretigli" } });
  // Compares the whole URL, so the order of the parameters counts too. The missing episode becomes
  // the text "null", while the empty message leaves `alertMsg=` without a value.
  expect(buildDocumentReturnUrl(KIV, "success", "success", "", null, "8", "7")).toBe(
    "tretigli://?auth_mode=from_payment&response=success&alertType=success&alertMsg=&episodeid=null&downloadid=8&userid=7&type=document",
  );
});
