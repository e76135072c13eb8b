/*
 * Answers the app's calls to pay for a reservation, a download or a payment request, to read a
 * payment request and to store a card. Each payment passes the same checks, then the payable's
 * method chooses how the card is found, and `charge` settles it. Card numbers are refused here, so
 * cards arrive as tokens or as the stored card of the signed-in person. A payment that needs
 * another step is answered as ongoing and leaves the payable as it was.
 */
import { mayManage, people } from "../demo/people.ts";
import { type Envelope, lostAnswer, mistake, ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, flag, isRecord, text } from "../kernel/fields.ts";
import { payment } from "../resources/appointment.ts";
import { paymentRequests } from "./bills.ts";
import { type Card, issueCardToken, outcomeOf, takeCard } from "./cards.ts";
import { paymentBlock } from "./methods.ts";
import { findOrder, openOrder, payableOf } from "./orders.ts";
import { findPayable, isSettled, type Payable, type PayableKind } from "./payables.ts";

/**
 * openOrder reads the redirect addresses, pages and routes under these names. The pages and routes
 * for success are called "ok" and those for an error "ko", unlike the redirect addresses.
 */
export const returnParameters =
  "from_payment payment_redirect_success_url payment_redirect_cancel_url payment_redirect_error_url payment_return_dbName payment_return_memberid payment_ok_return_page payment_ok_return_route payment_cancel_return_page payment_cancel_return_route payment_ko_return_page payment_ko_return_route payment_mobileapp";

const model =
  "method endpoint currency_code amount subtotal item_name first_name last_name email address1 zip city custom invoice error_return lc cbt night_phone_a template timestamp hash user_payment user_paymentid resid downloadid requestid";
const cardFields = "payment_method_nonce holder device_data braintree_client_token paymillToken store_user_payment";
const adyenFields =
  "payment_data external_payment payment_ongoing javaEnabled colorDepth screenHeight screenWidth userAgent timeZoneOffset";
const billing = "address cp street_number province region neighborhood country";

/** A card number has no business here: providers turn it into a token before anything is sent. */
const refuseCardNumbers = (value: unknown): void => {
  // Searches nested objects and arrays down to the single values. The pattern finds 15 to 19
  // digits, with at most one space or hyphen between them, as in "1234 5678 9012 3456". A time in
  // milliseconds has 13 digits and passes, as do digits that directly follow a letter or a decimal
  // point.
  if (isRecord(value) || Array.isArray(value)) Object.values(value).forEach(refuseCardNumbers);
  else if (/(?<![\da-z.])(\d[ -]?){14,18}\d(?![\da-z])/i.test(text(value))) {
    throw mistake("A card number was sent to the platform.");
  }
};

const payableFor = ({ clinic, person, path }: SignedInCall, kind: PayableKind): Payable => {
  const payable = findPayable(clinic, kind, path.id ?? "");
  const owner = people(clinic).get(payable?.userid ?? "");
  // An unknown id, a missing owner and a person who may not act for the owner get the same
  // refusal, so the answer does not tell which it was.
  if (!payable || !owner || !mayManage(person, owner)) throw refusal("We could not find what you want to pay.");
  return payable;
};

/** What the app needs to open the payment; nothing when there is nothing to pay online. */
export const paymentFor = (call: SignedInCall, kind: PayableKind, id: string): Fields => {
  // Without the from_payment flag no order is opened. With it, each call opens another one, which
  // is why there can be several orders for the same payable.
  const payable = flag(call.data.from_payment) ? findPayable(call.clinic, kind, id) : undefined;
  if (!payable) return {};
  return paymentBlock(call.clinic, payable, openOrder(call.clinic, payable, call.person.id, call.data));
};

/**
 * One object shared by successive payments, so it must not be changed for a single answer.
 */
const paid = ok(undefined, { msg: "Thank you, your payment has arrived." });

const charge = async (payable: Payable, card: Card): Promise<Envelope | Response> => {
  // A PayPal account has no card digits to judge by and is accepted.
  const outcome = card.type === "card" ? outcomeOf(card.last_four) : "accepted";
  if (outcome === "refused") throw refusal("Your bank has refused this card. Nothing has been charged.");
  // The wait comes before the check below, because another request can settle the same payable
  // during these five seconds.
  if (outcome === "slow") await new Promise((done) => setTimeout(done, 5000));
  // Whoever pays twice at the same moment pays once.
  if (!isSettled(payable)) payable.settle(payment.verified);
  // The money is taken, and the connection breaks before the app hears of it.
  return outcome === "answerLost" ? lostAnswer() : paid;
};

const storedCard = ({ person, data }: SignedInCall): Card | undefined => {
  const stored = person.user_payment;
  // The id sent must be that of the card now stored. The card counts as verified, since that field
  // is not saved with it and a braintree-3d payment would otherwise be refused.
  return isRecord(stored) && text(stored.user_paymentid) === text(data.user_paymentid)
    ? { ...(stored as unknown as Card), verified: true }
    : undefined;
};

/**
 * The result is "ERROR" although nothing has failed: the exception name tells the app to carry out
 * the step described in the results.
 */
const ongoing = (results: Fields): Envelope => ({
  result: "ERROR",
  exception: "VELQUIN_PAYMENT_STATUS_ONGOING",
  msg: "",
  return: { results },
});

const dropInPayment = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  const details = isRecord(data.payment_data) ? data.payment_data : {};
  // Second round, after the bank's question: the token now lies in the inner `details`, and the
  // card is charged without asking again.
  if (flag(data.payment_ongoing)) {
    const answer = isRecord(details.details) ? details.details : {};
    const card = takeCard(clinic, answer.token);
    if (!card) throw refusal("Your bank could not confirm that this is you. Nothing has been charged.");
    return charge(payable, card);
  }
  const chosen = isRecord(details.paymentMethod) ? details.paymentMethod : {};
  // Any type but "scheme" is paid on the wallet page. The payable is then settled there, through
  // the order named in `reference`, and not by this call.
  if (text(chosen.type) !== "scheme") {
    const order = findOrder(clinic, text(details.reference));
    return ongoing({
      type: "redirect",
      method: "GET",
      url: `http://${clinic.host}/providers/wallet?order=${order?.id}`,
    });
  }
  const card = takeCard(clinic, chosen.token);
  if (!card) throw refusal("This card could not be read. Please enter it again.");
  // A challenged card is not charged yet; the app gets a new token to take through the bank's
  // confirmation.
  return card.outcome === "challenged"
    ? ongoing({ type: "challenge", token: issueCardToken(clinic, card) })
    : charge(payable, card);
};

const wallPayment = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  // The payment id is the order id with "PAY-" before it, and `payerid` holds the card token.
  const order = findOrder(clinic, text(data.paymentid).replace("PAY-", ""));
  const card = takeCard(clinic, data.payerid);
  // The order must be for the very payable named in the path, or an order for one bill could pay
  // another.
  if (!order || payableOf(clinic, order).id !== payable.id || !card) throw refusal("This payment is no longer open.");
  return charge(payable, card);
};

const cardPayment = (call: SignedInCall, payable: Payable) => {
  const { clinic, data } = call;
  const token = data.payment_method_nonce ?? data.paymillToken ?? data.token_id;
  // The stored card is used only when no token is sent. A token that leads to no card is refused
  // and does not fall back to it.
  const card = text(token) ? takeCard(clinic, token) : storedCard(call);
  if (!card) throw refusal("Please enter your card again.");
  // Such a card needs the token that the bank's confirmation gives out, or must be the stored one.
  // PayPal accounts are exempt.
  if (payable.method === "braintree-3d" && card.type === "card" && !card.verified) {
    throw refusal("Your bank has to confirm this card first.");
  }
  return charge(payable, card);
};

const pay = (kind: PayableKind) =>
  rest(
    "POST",
    `${kind}/:id/_pay`,
    "signedIn",
    {
      accepts: `${model} ${cardFields} ${adyenFields} paymentid payerid token_id order_id redirect_url user_payment_info`,
    },
    (call) => {
      refuseCardNumbers(call.data);
      const payable = payableFor(call, kind);
      // An obstacle is reported before the settled check, with its own message and exception.
      // Neither refusal uses up a card token, because tokens are read further down.
      if (payable.obstacle) throw refusal(payable.obstacle.msg, payable.obstacle.exception);
      if (isSettled(payable)) {
        throw refusal(
          "This has already been paid.",
          kind === "reservations"
            ? "VELQUIN_RESERVATION_ERROR"
            : `E_VELQUIN_${kind === "downloads" ? "DOWNLOAD" : "REQUEST"}_ERROR`,
        );
      }
      if (payable.method === "adyen") return dropInPayment(call, payable);
      if (payable.method === "ppplus") return wallPayment(call, payable);
      // Methods without a branch of their own are paid with a card token or the stored card.
      return cardPayment(call, payable);
    },
  );

export const payments: Endpoint[] = [
  pay("reservations"),
  pay("downloads"),
  pay("payment_requests"),

  rest("GET", "payment_requests/:id", "signedIn", { accepts: `userid ${returnParameters}` }, (call) => {
    const payable = payableFor(call, "payment_requests");
    // payableFor has already refused unknown ids; should the bill still be absent, both times are
    // undefined.
    const { created, payment_timestamp } = paymentRequests(call.clinic).get(payable.id) ?? {};
    return ok({
      payment_requestid: payable.id,
      userid: payable.userid,
      payment_reason: payable.title,
      price: payable.amount,
      created,
      paymentid: isSettled(payable) ? `PAY-${payable.id}` : "",
      payment_timestamp,
      payment_status: payable.status,
      payment_required: 1,
      ...paymentFor(call, "payment_requests", payable.id),
    });
  }),

  rest(
    "POST",
    "user_payments",
    "signedIn",
    {
      accepts: `${model} ${cardFields} ${billing} payment_item amount account account_type return cancel_return notify_url`,
    },
    ({ clinic, data, person }) => {
      refuseCardNumbers(data);
      const card = takeCard(clinic, data.payment_method_nonce ?? data.paymillToken);
      if (!card) throw refusal("This card could not be read. Please enter it again.");
      if (card.outcome === "refused") throw refusal("Your bank has refused this card. It has not been stored.");
      const { outcome: _, verified: __, ...stored } = card;
      // A person has one stored card. The new one replaces it under a new id, so payments that
      // still name the old id no longer find a card. A holder typed in the form wins over the one
      // in the token.
      person.user_payment = { ...stored, holder: text(data.holder) || card.holder, user_paymentid: clinic.newId() };
      return ok(person.user_payment, { msg: "Your card is stored." });
    },
  ),
];
