/*
 * Plays the part of the payment providers: it serves their scripts, exchanges card data for tokens
 * and shows a payment page. There are two paths. Scripts inside the app post a card to get a
 * token, which the app then sends to the clinic's pay endpoint. Other methods open a page under
 * /providers, whose form posts to /providers/orders, where the order is settled and the browser is
 * sent back. Both paths share the clinic's orders and the card stored in the person's record.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import type { Context, Hono } from "hono";
import { people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { takeMatchingFailure } from "../kernel/control.ts";
import { isRecord, toText } from "../kernel/fields.ts";
import { createHtmlPage, escapeHtml } from "../pages/html.ts";
import { paymentStatus } from "../resources/appointment.ts";
import type { PlatformState } from "../start-platform.ts";
import {
  BANK_CONFIRMATION_CODE,
  type Card,
  getCardOutcome,
  issueCardToken,
  parseCard,
  redeemCardToken,
} from "./cards.ts";
import { isPaid } from "./payables.ts";
import { findOrder, getOrderPayable, type PaymentOrder } from "./payment-orders.ts";
import { parseRedsysParameters, validateFormAndFindOrder } from "./payment-page-forms.ts";

/** Whether the patient pays with a new card that is stored, with a card for one payment, or with a stored card. */
type CardUse = "new" | "once" | "stored";

const style = `<style>
  form { display: grid; gap: 1rem; margin: 1.5rem 0 }
  label { display: grid; gap: .25rem }
  input, button { font: inherit; min-height: 2.75rem; padding: 0 .75rem; box-sizing: border-box; width: 100% }
  [role=alert] { border-left: .25rem solid #b3261e; padding: .5rem 1rem }
</style>`;

/**
 * Builds the page for a first visit and for each further attempt. The question decides whether it
 * asks for a card or for the bank's code.
 */
const createPaymentPage = (
  state: PlatformState,
  order: PaymentOrder,
  use: CardUse,
  question: "card" | "code",
  card = "",
  errorMessage = "",
) => {
  const { amount, title } = getOrderPayable(state.clinic, order);
  const storedCard = people(state.clinic).get(order.payerId)?.user_payment;
  // The page for the code carries the card number in a hidden field, because the server does not
  // keep the number between the two requests. A stored card shows only its last digits and needs
  // no input.
  const field =
    question === "code"
      ? `<input type="hidden" name="number" value="${escapeHtml(card)}"><label>Code that your bank has sent you <input name="code" inputmode="numeric" autocomplete="one-time-code" required></label>`
      : use === "stored" && isRecord(storedCard)
        ? `<p>Card ending in ${escapeHtml(toText(storedCard.last_four))}</p>`
        : `<label>Card number <input name="number" inputmode="numeric" autocomplete="cc-number" required></label>`;
  // Paying and cancelling post to the same address and differ in the value of "do". Cancelling has
  // its own form, so the browser does not insist on the required card number.
  const target = `action="/providers/orders/${order.id}" method="post"`;
  return createHtmlPage(
    "Demo payment page",
    `${style}<p>${escapeHtml(title)}, Tre Tigli Clinic</p><p><strong>€ ${amount}</strong></p>${
      errorMessage ? `<p role="alert">${escapeHtml(errorMessage)}</p>` : ""
    }<form ${target}><input type="hidden" name="use" value="${use}">${field}<button name="do" value="pay">Pay € ${amount}</button></form>
    <form ${target}><button name="do" value="cancel">Cancel and go back</button></form>`,
  );
};

/**
 * Methods whose payment page sends its result to the app as a message. The pages of other methods open a return URL
 * after the payment.
 */
const methodsWithResultMessage = new Set(["getnet"]);

/**
 * Reports the result to the page that contains this frame, instead of opening another URL.
 */
const createFrameMessagePage = (outcome: "success" | "close" | "error", msg: string) =>
  createHtmlPage(msg, `<script>parent.postMessage({ status: "${outcome}" }, "*")</script>`);

/**
 * Seconds until the clinic learns of a payment, by the outcome of the card. They are counted by the clinic's clock,
 * which tests can move forward.
 */
const notificationDelaySeconds = { late: 5, veryLate: 60 };

/**
 * Calls settle once the clinic's clock has advanced by the given seconds. With a clock at 1000 and
 * a delay of 5, it runs at the first check that sees 1005 or more. The clock is read every 100
 * milliseconds, because a single timeout would follow real time and miss a clock that a test has
 * moved. The interval is cleared first, so settle cannot run twice. Through unref, a waiting
 * payment does not keep the process alive.
 */
const settleAfterDelay = (clinic: Clinic, seconds: number, settle: () => void) => {
  const dueTime = clinic.unixSeconds() + seconds;
  const timer = setInterval(() => {
    if (clinic.unixSeconds() < dueTime) return;
    clearInterval(timer);
    settle();
  }, 100).unref();
};

/**
 * Registers the routes. The fixed addresses for cards, confirmations and accounts have to come
 * before "/providers/:page", which accepts every method and would otherwise take their requests as
 * unknown payment pages.
 */
export const addProviderPages = (router: Hono<{ Bindings: HttpBindings }>, state: PlatformState): void => {
  /** Applies the delays and failures of the control endpoint to a provider's scripts and pages. */
  const delayOrFail = async (context: Context) => {
    if (state.delay) await pause(state.delay);
    // A failure is matched against the method and the path without its leading slash, such as
    // "POST providers/paypal".
    return takeMatchingFailure(state.failures, `${context.req.method} ${new URL(context.req.url).pathname.slice(1)}`)
      ? context.text("The payment provider does not answer.", 503)
      : undefined;
  };
  // Shows the problem in the browser and also records it in the console and the call log, marked
  // as a mistake, because the page may be hidden in a frame of the app.
  const rejectAppMistake = (context: Context, msg: string) => {
    console.error(msg);
    state.log.push({
      time: state.clinic.now().toISOString(),
      call: `${context.req.method} ${new URL(context.req.url).pathname.slice(1)}`,
      query: "",
      body: "",
      status: 400,
      result: "EXCEPTION",
      exception: "STAND_IN_UNKNOWN_REQUEST",
      msg,
      mistake: true,
    });
    return context.html(createHtmlPage("This payment cannot be opened", escapeHtml(msg)), 400);
  };
  const sendScript = async (context: Context, name: string) => {
    const failureResponse = await delayOrFail(context);
    if (failureResponse) return failureResponse;
    // A minified name leads to the normal file, so "card.min.js" is read from "card.js".
    const file = join(import.meta.dirname, "scripts", name.replace(".min.", "."));
    // A file that cannot be read becomes empty text, which is answered as not found below.
    const code = await readFile(file, "utf8").catch(() => "");
    const type = name.endsWith(".css") ? "text/css" : "text/javascript";
    return code ? context.body(code, 200, { "content-type": `${type}; charset=utf-8` }) : context.notFound();
  };

  router.get("/loader.js", (context) => sendScript(context, "getnet.js"));
  // The name may have one folder and consists of lowercase letters and hyphens, apart from its
  // ending. A path with ".." does not match.
  router.get("/providers/scripts/:name{([a-z-]+/)?[a-z-]+(\\.min)?\\.(js|css)}", (context) =>
    sendScript(context, context.req.param("name")),
  );

  // The card fields of the providers' scripts send the card number here, never to the clinic.
  router.post("/providers/cards", async (context) => {
    const { number, holder, expiry } = (await context.req.json()) as Record<string, string>;
    const card = parseCard(number ?? "", holder, expiry);
    if (!card || card.outcome === "unreadable") return context.json({ error: "card_unreadable" });
    const { card_type, last_four } = card;
    // The answer holds a token and the last four digits but not the number. The outcome tells the
    // script whether a confirmation is needed.
    return context.json({ token: issueCardToken(state.clinic, card), card_type, last_four, outcome: card.outcome });
  });
  // Returns a new token when the bank accepts the card. For some cards the bank first asks for a code.
  router.post("/providers/confirmations", async (context) => {
    const { token = "", code } = (await context.req.json()) as Record<string, string>;
    const card = redeemCardToken(state.clinic, token);
    if (!card) return context.json({ error: "unknown_card" });
    const needsBankCode = card.outcome === "challenged";
    // A missing code means that the bank has not asked yet, so the script gets the question and a
    // new token for its next request. A wrong code is an error instead.
    if (needsBankCode && code === undefined) {
      return context.json({ question: true, token: issueCardToken(state.clinic, card) });
    }
    if (needsBankCode && code !== BANK_CONFIRMATION_CODE) return context.json({ error: "not_confirmed" });
    // The verified mark is what payWithCard requires for "braintree-3d".
    return context.json({ token: issueCardToken(state.clinic, { ...card, verified: true }) });
  });
  router.post("/providers/accounts", async (context) => {
    const { email = "" } = (await context.req.json()) as Record<string, string>;
    // Starts from a parsed card to get a complete object, then replaces the fields that differ for
    // an account. The spread has to come first, or it would overwrite them. With the type
    // "paypal", chargeCard accepts the payment without looking at any digits.
    const card: Card = {
      ...(parseCard("400000000000") as Card),
      type: "paypal",
      card_type: "",
      last_four: "",
      account: email,
    };
    return context.json({ token: issueCardToken(state.clinic, card) });
  });

  router.all("/providers/:page", async (context) => {
    const failureResponse = await delayOrFail(context);
    if (failureResponse) return failureResponse;
    const { method } = context.req;
    // A POST carries its fields in the body and a GET in the query, which loses its question mark
    // here. Both then pass the same checks.
    const sentFields = new URLSearchParams(
      method === "POST" ? await context.req.text() : new URL(context.req.url).search.slice(1),
    );
    const order = validateFormAndFindOrder(state.clinic, context.req.param("page"), method, sentFields);
    if (typeof order === "string") return rejectAppMistake(context, order);
    // Only Redsys forms say how the card is used. Without that value, and for all other methods,
    // the card serves for one payment.
    const use = order.method === "redsys" ? ((parseRedsysParameters(sentFields).card ?? "once") as CardUse) : "once";
    return context.html(createPaymentPage(state, order, use, "card"));
  });

  router.post("/providers/orders/:id", async (context) => {
    const order = findOrder(state.clinic, context.req.param("id"));
    if (!order) return context.text("This payment is no longer open.", 410);
    const form = new URLSearchParams(await context.req.text());
    // Ends the visit in the way that the method expects. Status 303 makes the browser open the
    // return URL with a GET, although it has just sent a POST. For a message, "cancel" is renamed
    // to "close".
    const finishPayment = (result: "success" | "cancel", msg: string) =>
      methodsWithResultMessage.has(order.method)
        ? context.html(createFrameMessagePage(result === "cancel" ? "close" : result, msg))
        : context.redirect(order[result], 303);
    // Cancelling is handled before any card data is read, so it changes neither the payable nor
    // the stored card.
    if (form.get("do") === "cancel") return finishPayment("cancel", "The payment is cancelled.");

    const payable = getOrderPayable(state.clinic, order);
    const person = people(state.clinic).get(order.payerId);
    const use = (form.get("use") ?? "once") as CardUse;
    const number = form.get("number") ?? "";
    const showPageAgain = (question: "card" | "code", errorMessage: string) =>
      context.html(createPaymentPage(state, order, use, question, number, errorMessage));
    const card = use === "stored" ? (person?.user_payment as Card | undefined) : parseCard(number);
    // For getnet, an unreadable card ends the payment with an error message to the app, while
    // other methods let the patient correct the number.
    if (card?.outcome === "unreadable" && order.method === "getnet") {
      return context.html(createFrameMessagePage("error", "The payment has failed."));
    }
    if (!card || card.outcome === "unreadable") return showPageAgain("card", "This card number is not complete.");
    const outcome = getCardOutcome(card.last_four);
    if (outcome === "refused")
      return showPageAgain("card", "Your bank has refused this card. Nothing has been charged.");
    // The first form has no code field, so the page asks for one. If a code was sent but is wrong,
    // the same page appears again with another message. The number travels along each time.
    if (outcome === "challenged" && form.get("code") !== BANK_CONFIRMATION_CODE) {
      return showPageAgain(
        "code",
        form.has("code") ? "This code is not right." : "Your bank wants to know that this is you.",
      );
    }
    if (outcome === "slow") await pause(5000);
    // Runs only after the bank has accepted the card, so a refused or unconfirmed card is not
    // stored.
    if (use === "new" && person) {
      // The outcome is derived from the last four digits at each payment, so it need not be
      // stored.
      const { outcome: _, verified: __, ...storedFields } = card;
      person.user_payment = { ...storedFields, user_paymentid: state.clinic.newId() };
    }
    // Accepts the payment even if the appointment has been cancelled, because a payment provider does not know about
    // the cancellation.
    const settle = () => !isPaid(payable) && payable.setPaid(paymentStatus.verified);
    // Only "late" and "veryLate" have a delay, of 5 and 60 seconds. Other outcomes give undefined
    // and settle before the browser is sent back.
    const notificationDelay = notificationDelaySeconds[outcome as keyof typeof notificationDelaySeconds];
    if (notificationDelay) settleAfterDelay(state.clinic, notificationDelay, settle);
    else settle();
    // The patient sees success even while the clinic still waits for the notification. With
    // "veryLate", the record stays unpaid for 60 seconds of the clinic's clock after the app is
    // open again.
    return finishPayment("success", "Thank you, your payment is complete.");
  });
};
