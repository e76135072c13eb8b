import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { keepRelative } from "../../../core/memory/waiting-relative.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { ownSignIn } from "../../../core/session/insurer-portal.ts";
import { t } from "../../../phrases/translator.ts";
import { askQuestion } from "../../../shell/question.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { anchorAfterRegistration } from "../anchor-page.ts";
import type { FormHandle, FormValues } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { refuse } from "../refusal.ts";
import { answeredOnly } from "../validation/index.ts";
import { checkDuplicates, type Match, matchMessage, readMatch } from "./match.ts";

export { checkDuplicates, type ListedMatch, listedMatches, matchMessage, readMatch } from "./match.ts";

const { STRONG_MATCHING, CONTACT_MATCHING, UNIQUE_MATCHING } = constants;

/** The draft of a new account. */
export const REGISTRATION = "registration";

/** In place of a message: the contact's holder cannot take relatives in, and may only recover the password. */
const FORGOT_PASSWORD = "FORGOT_PASSWORD";

/** A visitor takes along the form of the page from which they sign in, which this one is no part of otherwise. */
function leadToSignIn({ localStorage }: Kiv): void {
  const { [REGISTRATION]: draft, ...others } = localStorage.get("drafts") ?? {};
  const page = localStorage.get("visitedPage") ?? "";
  if (draft) localStorage.set("drafts", { ...others, [REGISTRATION]: { ...draft, page } });
}

function openPasswordRecovery(KIV: Kiv, userName?: string): void {
  // The clinic may still lack what was typed.
  leadToSignIn(KIV);
  const route = userName ? `login/forgot/username/${encodeQuery(userName)}` : "login/forgot";
  KIV.changePage("login", route, anchorAfterRegistration(KIV, "profile"));
}

/** The sign-in that follows adds the person to the family of the contact's holder. */
function rememberRelativeAndLogin(KIV: Kiv, { password: _, ...data }: FormValues, holder?: string): void {
  keepRelative(KIV, asRecord(data), holder);
  KIV.changePage("login", ownSignIn(KIV), anchorAfterRegistration(KIV));
}

async function offerRecovery(KIV: Kiv, message: string): Promise<void> {
  const answer = await askQuestion(KIV, message, [
    { action: "ko", label: t("Cancel") },
    { action: "ok", label: t("Kiv Recover Password") },
  ]);
  if (answer === "ok") openPasswordRecovery(KIV);
}

/** Whoever takes the account for their own by mistake would replace another person's password, and book in their name. */
async function explainContact(
  KIV: Kiv,
  [contact = "", message = ""]: string[],
  data: FormValues,
  form: FormHandle,
): Promise<void> {
  const canBeRelative = KIV.config.allowFamilies() && message && message !== FORGOT_PASSWORD;
  const explained = canBeRelative ? `${message}<br>${t("Kiv Contact Perhaps Own")}` : t("Address already exist");
  const text = `<strong>${escapeMarkup(contact)}</strong><br>${explained}`;
  const answer = await askQuestion(KIV, text, [
    { action: "change", label: t("Kiv Change Contact"), look: "secondary" },
    { action: "recover", label: t("Forgot My User Password"), look: canBeRelative ? "secondary" : "primary" },
    ...(canBeRelative ? [{ action: "add" as const, label: t("Kiv Sign In To Go On") }] : []),
  ]);
  if (answer === "change")
    form.showErrors({ [contact.includes("@") ? "email" : "phone"]: t("Kiv Contact Of Another Account") });
  if (answer === "recover") openPasswordRecovery(KIV, contact);
  if (answer === "add") rememberRelativeAndLogin(KIV, data, contact);
}

/** Married since, with a second name or the two names swapped, they would register with another document and be two. */
async function explainDocument(KIV: Kiv, number: string): Promise<void> {
  const answer = await askQuestion(KIV, t("Kiv Document Perhaps Own", [escapeMarkup(number)]), [
    { action: "check", label: t("Kiv Check Document") },
    { action: "signIn", label: t("Kiv Sign In To Go On") },
  ]);
  if (answer !== "signIn") return;
  leadToSignIn(KIV);
  KIV.localStorage.set("forgotPasswordOptions", { phone: number });
  KIV.changePage("login", ownSignIn(KIV), anchorAfterRegistration(KIV));
}

const tell = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

/** The data to register with, when the match lets the person go on. */
async function handleMatch(
  KIV: Kiv,
  match: Match,
  data: FormValues,
  form: FormHandle,
  msg?: string,
): Promise<FormValues | undefined> {
  const { code, details } = match;
  const [id = "", message] = details;
  switch (code) {
    case STRONG_MATCHING:
      // The clinic knows the person, who has had no account so far.
      if (!message) return { ...(answeredOnly(data) as FormValues), userid: id };
      await offerRecovery(KIV, message);
      return undefined;
    case CONTACT_MATCHING:
      await explainContact(KIV, details, data, form);
      return undefined;
    case UNIQUE_MATCHING:
      if (data.idnumber && KIV.config.isSettingOn("idnumberKivRegistration")) {
        await explainDocument(KIV, String(data.idnumber));
        return undefined;
      }
      tell(KIV, t("User Signup Unique Matching"));
      return undefined;
    default:
      tell(KIV, matchMessage(match, msg));
      return undefined;
  }
}

/**
 * Looks for the visitor among the clinic's patients before an account is made. Resolves with the data to register with,
 * or with nothing when the visitor has to do something else first, of which the page has told. `onRefused` hears why.
 */
export async function passDuplicateCheck(
  KIV: Kiv,
  data: FormValues,
  form: FormHandle,
  onRefused: (reason: string) => void,
  outcome: Outcome,
): Promise<FormValues | undefined> {
  const answer = await checkDuplicates(KIV, data);
  if (!answer) return undefined;
  // Nothing is made yet, and a question would stand over another page.
  if (!outcome.isHere()) {
    outcome.tell({ type: "warning", msg: t("Kiv Registration Left") });
    return undefined;
  }
  if (answer.result !== "OK") {
    const errors = typeof answer.return === "object" ? answer.return : {};
    const names = Object.keys(errors);
    if (answer.exception === "VELQUIN_VALIDATION_ERROR") onRefused(`Invalid fields: ${names.join(",")}`);
    if (names.length) form.showErrors(errors, answer.msg);
    else refuse(outcome, answer, form);
    return undefined;
  }
  const match = readMatch(answer.return);
  if (!match) return data;
  onRefused("User duplicate");
  return handleMatch(KIV, match, data, form, answer.msg);
}
