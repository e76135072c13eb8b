// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type Platform, startPlatform } from "../start-platform.ts";
import { createTestClient, getRecord, getResults } from "../testing.ts";

/**
 * Each test gets a newly started platform, so this variable changes between tests. Helpers read it
 * at the moment of a call; a copy taken when the module loads would be undefined. Two tests pay
 * for reservation 7201, and both need it to begin unpaid.
 */
let platform: Platform;

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Port 0 lets the operating system pick a free port, so requests must build their address from
  // platform.url.
  platform = await startPlatform({ port: 0, skipsResponseVariants: true });
});

afterEach(() => platform.close());

const { call, rest, signIn } = createTestClient(() => platform);

/**
 * Trades card data for a token, as the provider's script does in the browser. Later entries win in
 * the spread, so otherFields can replace the expiry date as well as add fields.
 */
const createCardToken = async (number: string, path = "cards", otherFields = {}) => {
  const data = { number, expiry: "12/30", ...otherFields };
  const response = await fetch(`${platform.url}/providers/${path}`, { method: "POST", body: JSON.stringify(data) });
  return ((await response.json()) as { token: string }).token;
};

const fetchPaymentStatus = async (session: string, resid: string) =>
  getRecord(await rest("GET", `reservations/${resid}`, session)).payment_status;

it("charges a card only once, reports the bank's refusal, and rejects requests that contain a card number", async () => {
  const session = await signIn("petra.lenz@demo.example");
  const pay = async (data: object) => rest("POST", "reservations/7201/_pay", session, data);
  expect(await pay({ payment_method_nonce: await createCardToken("4000 0000 0000 0002") })).toMatchObject({
    result: "ERROR",
    msg: expect.stringMatching("refused"),
  });
  // The card number sits in the holder field, so this shows that a number is rejected even outside
  // a field meant for one.
  expect(await pay({ holder: "4000 0000 0000 1000" })).toMatchObject({ exception: "STAND_IN_UNKNOWN_REQUEST" });
  // Neither the refusal nor the rejected request may leave a trace: the status must still be 0
  // before the valid card is tried.
  expect(await fetchPaymentStatus(session, "7201")).toBe(0);
  const payment_method_nonce = await createCardToken("4000 0000 0000 1000");
  expect(await pay({ payment_method_nonce })).toMatchObject({ result: "OK" });
  // The second attempt uses another means of payment, a saved one, so its rejection cannot be put
  // down to a token that was already used.
  expect(await pay({ user_paymentid: "4001" })).toMatchObject({ exception: "VELQUIN_RESERVATION_ERROR" });
  expect(await fetchPaymentStatus(session, "7201")).toBe(2);
});

it("cancels an unpaid appointment after the clinic's time limit for advance payment", async () => {
  // Both variants carry the same two-hour limit and differ only in the switch, so a changed result
  // can come only from enabling the policy.
  const createCancellationSettings = (enabled: 0 | 1) => ({
    reservationPaymentPolicy: { patientCancellationIfNotPaidWithin: { enabled, advance: "2 hours" } },
  });
  // The limits on the session are set before the clock moves, because the same session is still
  // needed more than an hour later.
  platform.control({ sessionLimits: { idle: 0, absolute: 0 }, settings: createCancellationSettings(0) });
  const session = await signIn("petra.lenz@demo.example");
  const fetchAppointmentStatus = async (resid: string) =>
    getRecord(await rest("GET", `reservations/${resid}`, session)).is_pending;
  // The appointment was booked one hour before the test began.
  platform.control({ advance: 61 * 60 });
  // The booking is now 60 + 61 = 121 minutes old, one minute over the limit of two hours. It still
  // counts as pending because the policy is switched off.
  expect(await fetchAppointmentStatus("7213")).toBe(1);
  platform.control({ settings: createCancellationSettings(1) });
  // Merely reading the appointment shows the cancellation, as status 4. Reservation 7201 is read
  // too, to show that the policy leaves it at 0.
  expect([await fetchAppointmentStatus("7213"), await fetchAppointmentStatus("7201")]).toEqual([4, 0]);
  expect(await rest("PUT", "reservations/7213/_payment_timeout", session)).toMatchObject({ result: "ERROR" });
});

it("charges the card even if the response is lost", async () => {
  const session = await signIn("petra.lenz@demo.example");
  const payment_method_nonce = await createCardToken("4000 0000 0000 0005");
  // The request itself fails, yet the status read afterwards is 2. A client therefore cannot
  // conclude from a failed request that nothing was charged.
  await expect(rest("POST", "reservations/7201/_pay", session, { payment_method_nonce })).rejects.toThrow();
  expect(await fetchPaymentStatus(session, "7201")).toBe(2);
});

it("signs in the user who requested the payment link, also for a relative's appointment", async () => {
  const anna = await signIn("patient@demo.example");
  // Anna's own id is 1001, and the appointment is taken from user 1002. The two ids must differ,
  // or the last assertion could not tell the requester from the patient.
  const [appointment] = getResults<{ resid: string }>(await rest("GET", "reservations?userid=1002", anna));
  const tokenRequest = { entity: "Reservation", entity_id: appointment?.resid, reason: 21 };
  const { token } = (await rest("POST", "token", anna, tokenRequest)).return as { token: string };
  const link = `/token.php?service=user&fn=loginUserWithAuthMode&token=${token}&auth_mode=from_payment`;
  // No session is passed here, so the token in the link alone decides who is signed in.
  const { body } = await call("GET", link);
  expect(getRecord(body)).toMatchObject({ id: "1001" });
});

it("returns from a payment page to the URL that the app requested", async () => {
  const session = await signIn("petra.lenz@demo.example");
  const returnParameters =
    "from_payment=1&payment_redirect_success_url=http://clinic.example/a%3Fb=1&payment_ok_return_page=payment&payment_ok_return_route=payment/request/8102/userid/1017/success&payment_redirect_cancel_url=demo-app://%3Fresponse=error";
  const { return: request } = await rest("GET", `payment_requests/8102?${returnParameters}`, session);
  const { redsys_data, payment_endpoint } = request as {
    payment_endpoint: string;
    redsys_data: Record<string, Record<string, string>>;
  };
  // The given fields are spread after the prepared ones, so a test can replace the signature and
  // leave the rest of the signed request intact.
  const openPaymentPage = (fields = {}) =>
    fetch(payment_endpoint, {
      method: "POST",
      body: new URLSearchParams({ ...redsys_data.without_saving_payment_method, ...fields }),
    });
  expect((await openPaymentPage({ Ds_Signature: "forged" })).status).toBe(400);
  const [, action] = /action="([^"]+)/.exec(await (await openPaymentPage()).text()) ?? [];
  const submitPaymentPage = async (fields: Record<string, string>) => {
    const body = new URLSearchParams(fields);
    // The redirect is not followed, because the test needs the Location header itself, and fetch
    // could not open a demo-app address.
    const response = await fetch(`${platform.url}${action}`, { method: "POST", body, redirect: "manual" });
    return response.headers.get("location");
  };
  expect(await submitPaymentPage({ do: "cancel" })).toBe("demo-app://?response=error");
  expect(await submitPaymentPage({ do: "pay", number: "4000000000001000" })).toBe(
    "http://clinic.example/a?b=1#payment/request/8102/userid/1017/success",
  );
  expect((await rest("GET", "payment_requests/8102", session)).return).toMatchObject({ payment_status: 2 });
});
