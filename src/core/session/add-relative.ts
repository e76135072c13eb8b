import { t } from "../../phrases/translator.ts";
import { routeForUser } from "../../utilities/index.ts";
import { newPersonId } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { bookingWaits, keepWayBackBehind, setWayBack, wayBack } from "../navigation/way-back.ts";
import { announceChange, awaitOutcome } from "../page/outcome.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { keepDraft, NEW_RELATIVE } from "./drafts.ts";
import { forgetSentRelative, rememberSentRelative } from "./sent-relative.ts";

type Relative = Partial<UserFields>;

/** Numbers are written with blanks, and with or without the country. */
function isSameNumber(one = "", other = ""): boolean {
  const [shorter = "", longer = ""] = [one, other]
    .map((number) => number.replace(/\D/g, "").replace(/^0+/, ""))
    .sort((first, second) => first.length - second.length);
  return shorter.length > 5 && longer.endsWith(shorter);
}

const isSameAddress = (one = "", other = "") =>
  one.trim() !== "" && one.trim().toLowerCase() === other.trim().toLowerCase();

const sharesContact = (user: Relative, relative: Relative): boolean =>
  isSameAddress(user.email, relative.email) ||
  [user.phone, user.otherphone, user.hometel].some((number) => isSameNumber(number, relative.phone));

/** A contact that is the holder's is none of the relative's own: stored, it would outlive the holder's next change. */
function withoutHoldersContacts(user: Relative, { phone, email, ...others }: Relative): Relative {
  return {
    ...others,
    ...(!isSameNumber(user.phone, phone) && { phone }),
    ...(!isSameAddress(user.email, email) && { email }),
  };
}

/** Adds somebody who has waited (`waiting-relative.ts`) to the family of the patient who has just signed in. */
export async function addWaitingRelative(KIV: Kiv, relative: Relative): Promise<void> {
  KIV.localStorage.unset("familyToAdd");
  if (KIV.isAdminLoggedIn()) return KIV.notUserLandingPageAfterLogin();
  const holder = KIV.getLoggedUserData() ?? {};
  if (!sharesContact(holder, relative)) {
    const alert = { type: "warning" as const, msg: t("Kiv Relative Of Another Account") };
    return KIV.goToAnchorPage(alert, KIV.getFirstActivePage().page);
  }
  const outcome = awaitOutcome(KIV, { about: `${relative.fname ?? ""} ${relative.lname ?? ""}`.trim() });
  // What was typed for the relative waits in the form where it can be mended.
  const keep = () => keepDraft(KIV, NEW_RELATIVE, relative as Parameters<typeof keepDraft>[2]);
  if (KIV.isLoginCodePending()) {
    // Whoever knows the password only must not change the family. The code page leads on to the form.
    keep();
    keepWayBackBehind(KIV);
    return KIV.changePage("login", "otp", { anchor: { page: "profile", route: "profile/family/new" } });
  }

  const fields = { ...withoutHoldersContacts(holder, relative), parentid: KIV.getLoggedUserId() };
  const record = KIV.request("user:entity:new");
  rememberSentRelative(KIV, relative);
  const saving = record.save(fields, true, { outcome });
  const answer = await (saving || undefined)?.catch(() => undefined);
  const isLost = answer?.exception === NO_ANSWER;
  // The form looks in the family before it sends them once more.
  if (!isLost) forgetSentRelative(KIV);
  const id = answer?.result === "OK" ? newPersonId(answer) : undefined;
  if (!id) {
    const errors = saving ? undefined : (record.validationError as Record<string, string>);
    const reason = isLost ? t("Kiv Relative Unknown") : answer?.msg || t("Something Went Wrong");
    const msg = errors ? KIV.TM.validationErrorToString(errors) : reason;
    const alert = { type: "danger" as const, msg };
    keep();
    if (outcome.isHere()) KIV.changePage("profile", "profile/family/new", { alert });
    else outcome.tell(alert);
    return;
  }
  KIV.updateLoggedUserDataParents(id, fields);
  announceChange(KIV, "family");
  const alert = { type: "success" as const, msg: t("Successfull Relative Registration") };
  if (!outcome.isHere()) return outcome.tell(alert);
  // The appointment that is being booked is for the person who wanted to register.
  if (bookingWaits(KIV)) {
    const { page, route } = wayBack(KIV);
    setWayBack(KIV, { page, route: routeForUser(route, id) });
  }
  KIV.goToAnchorPage(alert, "profile");
}
