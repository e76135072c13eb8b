/*
 * Takes payments that the app sends to the clinic's API, shows payment requests and stores cards.
 * A pay request is searched for card numbers, matched to a payable that the person may manage, and
 * checked for a refusal or an earlier payment. The payable's method then selects one of three
 * functions, which turn a token or a stored card into a Card and pass it to chargeCard. Before
 * that, startPayment has created the order and the fields with which the app opens the payment.
 */
import { mayManage, people } from "../demo/people.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, isRecord, toText } from "../kernel/fields.ts";
import { appMistake, createLostResponse, type Envelope, ok, refusal } from "../kernel/responses.ts";
import { paymentStatus } from "../resources/appointment.ts";
import { paymentRequests } from "./bills.ts";
import { type Card, getCardOutcome, issueCardToken, redeemCardToken } from "./cards.ts";
import { findPayable, isPaid, type Payable, type PayableKind } from "./payables.ts";
import { createPaymentFields } from "./payment-methods.ts";
import { createOrder, findOrder, getOrderPayable } from "./payment-orders.ts";

/**
 * The flag from_payment switches startPayment on, and createOrder builds the three return URLs
 * from the redirect, page and route fields. Names are separated by spaces, as in the other lists
 * here, so that endpoints can join several lists in accepts.
 */
export const returnUrlParameterNames =
  "from_payment payment_redirect_success_url payment_redirect_cancel_url payment_redirect_error_url payment_return_dbName payment_return_memberid payment_ok_return_page payment_ok_return_route payment_cancel_return_page payment_cancel_return_route payment_ko_return_page payment_ko_return_route payment_mobileapp";

const paymentFieldNames =
  "method endpoint currency_code amount subtotal item_name first_name last_name email address1 zip city custom invoice error_return lc cbt night_phone_a template timestamp hash user_payment user_paymentid resid downloadid requestid";
const cardFieldNames = "payment_method_nonce holder device_data braintree_client_token paymillToken store_user_payment";
const adyenFieldNames =
  "payment_data external_payment payment_ongoing javaEnabled colorDepth screenHeight screenWidth userAgent timeZoneOffset";
const billingFieldNames = "address cp street_number province region neighborhood country";

/** Rejects requests with a card number, because only the payment provider may receive it. The app must send a token. */
const rejectCardNumbers = (value: unknown): void => {
  // Searches nested objects and arrays down to their single values. The pattern finds 15 to 19
  // digits, with at most one space or hyphen between two of them, so "4111 1111 1111 1111" is
  // found with its 16 digits. Digits that touch a letter, or that follow a decimal point, do not
  // count, which lets tokens and long fractions pass.
  if (isRecord(value) || Array.isArray(value)) Object.values(value).forEach(rejectCardNumbers);
  else if (/(?<![\da-z.])(\d[ -]?){14,18}\d(?![\da-z])/i.test(toText(value))) {
    throw appMistake("A card number was sent to the platform.");
  }
};

const requirePayable = ({ clinic, person, path }: SignedInCall, kind: PayableKind): Payable => {
  const payable = findPayable(clinic, kind, path.id ?? "");
  const owner = people(clinic).get(payable?.userid ?? "");
  // A missing payable, a missing owner and a lack of permission give the same answer, so the
  // caller does not learn whether the id exists.
  if (!payable || !owner || !mayManage(person, owner)) throw refusal("We could not find what you want to pay.");
  return payable;
};

/**
 * Creates a payment order and returns the fields that the app needs for it. Returns no fields if the request lacks
 * `from_payment`, or if nothing can be paid online.
 */
export const startPayment = (call: SignedInCall, kind: PayableKind, id: string): Fields => {
  const payable = isFlagOn(call.data.from_payment) ? findPayable(call.clinic, kind, id) : undefined;
  if (!payable) return {};
  // Each call creates another order, so one payable can have several. The payer is the signed-in
  // person, who need not be the payable's own user.
  return createPaymentFields(call.clinic, payable, createOrder(call.clinic, payable, call.person.id, call.data));
};

const paymentSuccessResponse = ok(undefined, { msg: "Thank you, we have received your payment." });

const chargeCard = async (payable: Payable, card: Card): Promise<Envelope | Response> => {
  // Only real cards have an outcome that depends on their last four digits. Other types, such as a
  // PayPal account, are accepted at once.
  const outcome = card.type === "card" ? getCardOutcome(card.last_four) : "accepted";
  // Throws before setPaid, so a refused card leaves the record as it was.
  if (outcome === "refused") throw refusal("Your bank has refused this card. Nothing has been charged.");
  if (outcome === "slow") await new Promise((resolve) => setTimeout(resolve, 5000));
  // Checks the status again after the wait. Otherwise two payments at the same moment would both be charged.
  if (!isPaid(payable)) payable.setPaid(paymentStatus.verified);
  // With the outcome "answerLost", the card is charged, but the connection closes before the app receives the response.
  return outcome === "answerLost" ? createLostResponse() : paymentSuccessResponse;
};

/**
 * Finds the person's stored card, but only if the request names its user_paymentid. The card is
 * marked as verified because that mark is removed when a card is stored, and payWithCard would
 * otherwise refuse it for "braintree-3d".
 */
const findStoredCard = ({ person, data }: SignedInCall): Card | undefined => {
  const stored = person.user_payment;
  return isRecord(stored) && toText(stored.user_paymentid) === toText(data.user_paymentid)
    ? { ...(stored as unknown as Card), verified: true }
    : undefined;
};

/**
 * Tells the app that the payment needs another step, although the result is "ERROR". The results
 * describe this step: a redirect to the wallet page or a challenge by the bank.
 */
const createOngoingPaymentResponse = (results: Fields): Envelope => ({
  result: "ERROR",
  exception: "VELQUIN_PAYMENT_STATUS_ONGOING",
  msg: "",
  return: { results },
});

/**
 * Handles both requests of an Adyen payment. The first one carries payment_data.paymentMethod. If
 * the bank wants a confirmation, the app sends a second one with payment_ongoing and a token in
 * payment_data.details.
 */
const payWithAdyen = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  const details = isRecord(data.payment_data) ? data.payment_data : {};
  if (isFlagOn(data.payment_ongoing)) {
    const bankResponse = isRecord(details.details) ? details.details : {};
    const card = redeemCardToken(clinic, bankResponse.token);
    if (!card) throw refusal("Your bank could not confirm that this is you. Nothing has been charged.");
    return chargeCard(payable, card);
  }
  const paymentMethod = isRecord(details.paymentMethod) ? details.paymentMethod : {};
  // Any type other than "scheme", such as "demo_wallet", is paid on a separate page, so no card
  // token is read here.
  if (toText(paymentMethod.type) !== "scheme") {
    const order = findOrder(clinic, toText(details.reference));
    return createOngoingPaymentResponse({
      type: "redirect",
      method: "GET",
      url: `http://${clinic.host}/providers/wallet?order=${order?.id}`,
    });
  }
  const card = redeemCardToken(clinic, paymentMethod.token);
  if (!card) throw refusal("This card could not be read. Please enter it again.");
  // A challenged card is not charged yet. The app receives a new token for the same card to
  // continue with.
  return card.outcome === "challenged"
    ? createOngoingPaymentResponse({ type: "challenge", token: issueCardToken(clinic, card) })
    : chargeCard(payable, card);
};

const payWithPaypalPlus = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  // The app sends the paymentid from createPaymentFields, so "PAY-12" leads to the order "12".
  const order = findOrder(clinic, toText(data.paymentid).replace("PAY-", ""));
  const card = redeemCardToken(clinic, data.payerid);
  // The order must exist before its payable is looked up. The comparison stops an order for one id
  // from paying for another.
  if (!order || getOrderPayable(clinic, order).id !== payable.id || !card)
    throw refusal("This payment is no longer open.");
  return chargeCard(payable, card);
};

const payWithCard = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  // The providers' scripts use different names for the token. The operator ?? skips only missing
  // fields, so an empty payment_method_nonce ends the search and leads to the stored card.
  const token = data.payment_method_nonce ?? data.paymillToken ?? data.token_id;
  const card = toText(token) ? redeemCardToken(clinic, token) : findStoredCard(call);
  if (!card) throw refusal("Please enter your card again.");
  // The verified mark comes from the confirmations page or from findStoredCard. PayPal accounts
  // have another type and need no confirmation.
  if (payable.method === "braintree-3d" && card.type === "card" && !card.verified) {
    throw refusal("Your bank has to confirm this card first.");
  }
  return chargeCard(payable, card);
};

const createPayEndpoint = (kind: PayableKind) =>
  rest(
    "POST",
    `${kind}/:id/_pay`,
    "signedIn",
    {
      accepts: `${paymentFieldNames} ${cardFieldNames} ${adyenFieldNames} paymentid payerid token_id order_id redirect_url user_payment_info`,
    },
    (call) => {
      rejectCardNumbers(call.data);
      const payable = requirePayable(call, kind);
      // The refusal comes before the check for an earlier payment, so a paid appointment that was
      // cancelled is reported as cancelled.
      if (payable.refusal) throw refusal(payable.refusal.msg, payable.refusal.exception);
      if (isPaid(payable)) {
        throw refusal(
          "This has already been paid.",
          kind === "reservations"
            ? "VELQUIN_RESERVATION_ERROR"
            : `E_VELQUIN_${kind === "downloads" ? "DOWNLOAD" : "REQUEST"}_ERROR`,
        );
      }
      if (payable.method === "adyen") return payWithAdyen(call, payable);
      if (payable.method === "ppplus") return payWithPaypalPlus(call, payable);
      // Serves every method without a branch above, including those that normally use a payment
      // page.
      return payWithCard(call, payable);
    },
  );

export const paymentEndpoints: Endpoint[] = [
  createPayEndpoint("reservations"),
  createPayEndpoint("downloads"),
  createPayEndpoint("payment_requests"),

  rest("GET", "payment_requests/:id", "signedIn", { accepts: `userid ${returnUrlParameterNames}` }, (call) => {
    const payable = requirePayable(call, "payment_requests");
    // Reads the bill a second time, because a Payable carries neither its creation time nor its
    // payment time.
    const { created, payment_timestamp } = paymentRequests(call.clinic).get(payable.id) ?? {};
    return ok({
      payment_requestid: payable.id,
      userid: payable.userid,
      payment_reason: payable.title,
      price: payable.amount,
      created,
      paymentid: isPaid(payable) ? `PAY-${payable.id}` : "",
      payment_timestamp,
      payment_status: payable.status,
      payment_required: 1,
      ...startPayment(call, "payment_requests", payable.id),
    });
  }),

  rest(
    "POST",
    "user_payments",
    "signedIn",
    {
      accepts: `${paymentFieldNames} ${cardFieldNames} ${billingFieldNames} payment_item amount account account_type return cancel_return notify_url`,
    },
    ({ clinic, data, person }) => {
      rejectCardNumbers(data);
      const card = redeemCardToken(clinic, data.payment_method_nonce ?? data.paymillToken);
      if (!card) throw refusal("This card could not be read. Please enter it again.");
      if (card.outcome === "refused") throw refusal("Your bank has refused this card. It has not been stored.");
      // The outcome need not be stored, because chargeCard derives it again from the last four
      // digits.
      const { outcome: _, verified: __, ...stored } = card;
      // A person has one stored card. A new card replaces it and gets a new id, so requests with
      // the old user_paymentid no longer find a card.
      person.user_payment = { ...stored, holder: toText(data.holder) || card.holder, user_paymentid: clinic.newId() };
      return ok(person.user_payment, { msg: "Your card is stored." });
    },
  ),
];
