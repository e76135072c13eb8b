/*
 * Plays the payment providers: it serves their scripts, turns card data into tokens and shows the
 * page on which a patient pays. A form sent to a payment page is checked by readForm, and the
 * order it yields is shown by payPage. That page posts to the route of the order, where the card's
 * outcome decides between asking again, failing and settling the payable. The browser then goes to
 * the order's return address, or a framed checkout sends a message to the page around it. Orders,
 * tokens and people belong to the clinic in the shared platform state.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import type { Context, Hono } from "hono";
import { people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { takeFailure } from "../kernel/control.ts";
import { isRecord, text } from "../kernel/fields.ts";
import { escapeMarkup, markupPage } from "../pages/markup.ts";
import { payment } from "../resources/appointment.ts";
import type { PlatformState } from "../server.ts";
import { bankCode, type Card, issueCardToken, outcomeOf, readCard, takeCard } from "./cards.ts";
import { readForm, redsysParameters } from "./forms.ts";
import { findOrder, type Order, payableOf } from "./orders.ts";
import { isSettled } from "./payables.ts";

/** What the card is for, when the order itself does not say. */
type CardUse = "new" | "once" | "stored";

const style = `<style>
  form { display: grid; gap: 1rem; margin: 1.5rem 0 }
  label { display: grid; gap: .25rem }
  input, button { font: inherit; min-height: 2.75rem; padding: 0 .75rem; box-sizing: border-box; width: 100% }
  [role=alert] { border-left: .25rem solid #b3261e; padding: .5rem 1rem }
</style>`;

/**
 * Asks either for the card or for the bank's code. Nothing is kept on the server between the two
 * steps: the code form carries the card number and the use in hidden fields, so the next post is
 * judged from the start.
 */
const payPage = (state: PlatformState, order: Order, use: CardUse, question: "card" | "code", card = "", told = "") => {
  const { amount, title } = payableOf(state.clinic, order);
  const stored = people(state.clinic).get(order.payer)?.user_payment;
  // A stored card is shown by its last digits. If the payer has none, the page asks for a number
  // even when the use is "stored".
  const field =
    question === "code"
      ? `<input type="hidden" name="number" value="${escapeMarkup(card)}"><label>Code that your bank has sent you <input name="code" inputmode="numeric" autocomplete="one-time-code" required></label>`
      : use === "stored" && isRecord(stored)
        ? `<p>Card ending in ${escapeMarkup(text(stored.last_four))}</p>`
        : `<label>Card number <input name="number" inputmode="numeric" autocomplete="cc-number" required></label>`;
  // Paying and cancelling are separate forms, because the required fields of the first would
  // otherwise keep the browser from sending a cancellation.
  const target = `action="/providers/orders/${order.id}" method="post"`;
  return markupPage(
    "Demo payment page",
    `${style}<p>${escapeMarkup(title)}, Tre Tigli Clinic</p><p><strong>€ ${amount}</strong></p>${
      told ? `<p role="alert">${escapeMarkup(told)}</p>` : ""
    }<form ${target}><input type="hidden" name="use" value="${use}">${field}<button name="do" value="pay">Pay € ${amount}</button></form>
    <form ${target}><button name="do" value="cancel">Cancel and go back</button></form>`,
  );
};

/** A checkout that lies over the app tells its end there; the app asks the clinic's system. */
const framed = new Set(["getnet"]);

const endInFrame = (outcome: "success" | "close" | "error", msg: string) =>
  markupPage(msg, `<script>parent.postMessage({ status: "${outcome}" }, "*")</script>`);

/** Seconds after which the clinic hears of a payment, by its own clock. */
const clinicHears = { late: 5, veryLate: 60 };

/**
 * Checks the clinic's clock every 100 milliseconds instead of sleeping for the whole time, so a
 * clock that jumps forward ends the wait at the next check. The timer is cleared before `settle`
 * runs, which makes it run once, and unref lets the process end while a payment is still waiting.
 */
const settleLater = (clinic: Clinic, seconds: number, settle: () => void) => {
  const due = clinic.unix() + seconds;
  const timer = setInterval(() => {
    if (clinic.unix() < due) return;
    clearInterval(timer);
    settle();
  }, 100).unref();
};

export const addProviderPages = (app: Hono<{ Bindings: HttpBindings }>, state: PlatformState): void => {
  /** Scripts and pages of providers can be slow or missing, like every other call. */
  const disturbed = async (context: Context) => {
    if (state.delay) await pause(state.delay);
    // A failure is looked up by method and path without the leading slash, such as "GET
    // providers/getnet". Callers return the 503 answer if there is one and go on when they get
    // undefined.
    return takeFailure(state.failures, `${context.req.method} ${new URL(context.req.url).pathname.slice(1)}`)
      ? context.text("The payment provider does not answer.", 503)
      : undefined;
  };
  // Records a wrong request in the log as a mistake and shows the same text to the visitor. The
  // text can repeat field names from the request, so it is escaped for the page.
  const mistaken = (context: Context, msg: string) => {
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
    return context.html(markupPage("This payment cannot be opened", escapeMarkup(msg)), 400);
  };
  const script = async (context: Context, name: string) => {
    const failed = await disturbed(context);
    if (failed) return failed;
    // A file that cannot be read becomes empty text, which ends in a 404 below.
    const code = await readFile(join(import.meta.dirname, "scripts", name), "utf8").catch(() => "");
    const type = name.endsWith(".css") ? "text/css" : "text/javascript";
    return code ? context.body(code, 200, { "content-type": `${type}; charset=utf-8` }) : context.notFound();
  };

  app.get("/loader.js", (context) => script(context, "getnet.js"));
  // Names consist of lower-case letters and hyphens before the extension; a script with a digit or
  // a capital in its name would not match this route.
  app.get("/providers/scripts/:name{[a-z-]+\\.(js|css)}", (context) => script(context, context.req.param("name")));

  // Card fields of the providers' scripts send what was typed here, never to the clinic.
  app.post("/providers/cards", async (context) => {
    const { number, holder, expiry } = (await context.req.json()) as Record<string, string>;
    const card = readCard(number ?? "", holder, expiry);
    // Errors of the card routes come with status 200, so the calling script has to look for
    // `error` in the answer.
    if (!card || card.outcome === "unreadable") return context.json({ error: "card_unreadable" });
    const { card_type, last_four } = card;
    return context.json({ token: issueCardToken(state.clinic, card), card_type, last_four, outcome: card.outcome });
  });
  // The bank lets most cards pass, asks for a code with some, and vouches with a new token.
  app.post("/providers/confirmations", async (context) => {
    const { token = "", code } = (await context.req.json()) as Record<string, string>;
    const card = takeCard(state.clinic, token);
    if (!card) return context.json({ error: "unknown_card" });
    const challenged = card.outcome === "challenged";
    // A challenged card takes two calls. The first has no code and gets a question with a new
    // token; the second sends that token with the code and gets one for a verified card.
    if (challenged && code === undefined) {
      return context.json({ question: true, token: issueCardToken(state.clinic, card) });
    }
    // A wrong code brings no new token back.
    if (challenged && code !== bankCode) return context.json({ error: "not_confirmed" });
    return context.json({ token: issueCardToken(state.clinic, { ...card, verified: true }) });
  });
  app.post("/providers/accounts", async (context) => {
    const { email = "" } = (await context.req.json()) as Record<string, string>;
    // The number only serves to fill the remaining fields of a Card. Those that describe a card
    // are overwritten, and the type "paypal" lets `charge` accept it without looking at card
    // digits.
    const card: Card = {
      ...(readCard("400000000000") as Card),
      type: "paypal",
      card_type: "",
      last_four: "",
      account: email,
    };
    return context.json({ token: issueCardToken(state.clinic, card) });
  });

  // Must stay below the routes for cards, confirmations and accounts: Hono runs handlers in the
  // order they were added, and this one would take "cards" for a payment page.
  app.all("/providers/:page", async (context) => {
    const failed = await disturbed(context);
    if (failed) return failed;
    const { method } = context.req;
    const sent = new URLSearchParams(
      method === "POST" ? await context.req.text() : new URL(context.req.url).search.slice(1),
    );
    const order = readForm(state.clinic, context.req.param("page"), method, sent);
    if (typeof order === "string") return mistaken(context, order);
    // Only a redsys form says what the card is for; other payments use it once.
    const use = order.method === "redsys" ? ((redsysParameters(sent).card ?? "once") as CardUse) : "once";
    return context.html(payPage(state, order, use, "card"));
  });

  app.post("/providers/orders/:id", async (context) => {
    const order = findOrder(state.clinic, context.req.param("id"));
    if (!order) return context.text("This payment is no longer open.", 410);
    const form = new URLSearchParams(await context.req.text());
    // Status 303 makes the browser open the return address with GET, although it has just sent a
    // POST.
    const end = (way: "success" | "cancel", msg: string) =>
      framed.has(order.method)
        ? context.html(endInFrame(way === "cancel" ? "close" : way, msg))
        : context.redirect(order[way], 303);
    // Comes before the card is read, so that cancelling needs no card number.
    if (form.get("do") === "cancel") return end("cancel", "The payment is cancelled.");

    const payable = payableOf(state.clinic, order);
    const person = people(state.clinic).get(order.payer);
    const use = (form.get("use") ?? "once") as CardUse;
    const number = form.get("number") ?? "";
    const again = (question: "card" | "code", told: string) =>
      context.html(payPage(state, order, use, question, number, told));
    const card = use === "stored" ? (person?.user_payment as Card | undefined) : readCard(number);
    // In the frame of getnet, an unreadable card ends the checkout with an error message to the
    // app; other pages ask for the number again.
    if (card?.outcome === "unreadable" && order.method === "getnet") {
      return context.html(endInFrame("error", "The payment has failed."));
    }
    if (!card || card.outcome === "unreadable") return again("card", "This card number is not complete.");
    // Worked out again from the last digits, because a stored card has been saved without its
    // outcome.
    const outcome = outcomeOf(card.last_four);
    if (outcome === "refused") return again("card", "Your bank has refused this card. Nothing has been charged.");
    if (outcome === "challenged" && form.get("code") !== bankCode) {
      return again("code", form.has("code") ? "This code is not right." : "Your bank wants to know that this is you.");
    }
    if (outcome === "slow") await pause(5000);
    if (use === "new" && person) {
      // The outcome and the bank's confirmation are left out of the stored card, and a new id lets
      // later payments refer to it.
      const { outcome: _, verified: __, ...kept } = card;
      person.user_payment = { ...kept, user_paymentid: state.clinic.newId() };
    }
    // A provider knows nothing of the appointment: the money comes also when that was cancelled meanwhile.
    const settle = () => !isSettled(payable) && payable.settle(payment.verified);
    // Only "late" and "veryLate" have an entry. With "late", the patient is sent back at once, and
    // the payable is settled five seconds later by the clinic's clock. Other outcomes settle
    // before the answer.
    const wait = clinicHears[outcome as keyof typeof clinicHears];
    if (wait) settleLater(state.clinic, wait, settle);
    else settle();
    return end("success", "Thank you, your payment is complete.");
  });
};
