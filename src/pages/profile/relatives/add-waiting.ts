import { type Id, newPersonId } from "../../../core/envelope.ts";
import type { Kiv, UserFields } from "../../../core/kiv.ts";
import { forgetSentDraft, keepDraft, NEW_RELATIVE } from "../../../core/memory/drafts.ts";
import { bookingWaits, keepWayBackBehind, setWayBack, wayBack } from "../../../core/navigation/way-back.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { routeForUser } from "../../../utilities/index.ts";
import { isSameNumber } from "../../../utilities/phone-number.ts";
import { newRelative, relativeInLedger } from "./changes.ts";
import { findInFamily, isHolder, keepTyped } from "./namesakes.ts";

type Relative = Partial<UserFields>;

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

/** The appointment that is being booked is for the person who wanted to register. */
function bookFor(KIV: Kiv, id: Id): void {
  if (!bookingWaits(KIV)) return;
  const { page, route } = wayBack(KIV);
  setWayBack(KIV, { page, route: routeForUser(route, id) });
}

/**
 * Adds somebody who has waited (`waiting-relative.ts`) to the family of the patient who has just signed in. Whoever has
 * turned out to be that very patient goes on by `goOn`.
 */
export async function addWaitingRelative(KIV: Kiv, relative: Relative, goOn: () => void): Promise<void> {
  KIV.localStorage.unset("familyToAdd");
  if (KIV.isAdminLoggedIn()) return KIV.notUserLandingPageAfterLogin();
  const holder = KIV.getLoggedUserData() ?? {};
  if (!sharesContact(holder, relative)) {
    const alert = { type: "warning" as const, msg: t("Kiv Relative Of Another Account") };
    return KIV.goToAnchorPage(alert, KIV.getFirstActivePage().page);
  }
  const isTheirOwn = await isHolder(KIV, relative);
  if (isTheirOwn) {
    keepTyped(KIV, KIV.getLoggedUserId() ?? "", relative);
    return goOn();
  }
  // What was typed for the relative waits in the form where it can be mended.
  keepDraft(KIV, NEW_RELATIVE, relative as Parameters<typeof keepDraft>[2]);
  if (KIV.isLoginCodePending()) {
    // Whoever knows the password only must not change the family. The code page leads on to the form.
    keepWayBackBehind(KIV);
    return KIV.changePage("login", "otp", { anchor: { page: "profile", route: "profile/family/new" } });
  }

  const known = isTheirOwn === false && (await findInFamily(KIV, relative));
  if (known) {
    forgetSentDraft(KIV, NEW_RELATIVE, relative);
    keepTyped(KIV, known, relative);
    bookFor(KIV, known);
    return KIV.goToAnchorPage(null, "profile");
  }
  // Nobody is added whose question was only closed.
  if (known !== "") return KIV.changePage("profile", "profile/family/new");

  const fields = { ...withoutHoldersContacts(holder, relative), parentid: KIV.getLoggedUserId() };
  const record = KIV.request("user:entity:new");
  await makeChange(KIV, newRelative, {
    ...relativeInLedger(KIV, relative),
    async send(outcome, before) {
      if (before) return { result: "OK", return: before.id };
      const answer = await (record.save(fields, true, { outcome }) || undefined)?.catch(() => undefined);
      if (answer) return answer;
      const errors = record.validationError as Record<string, string> | undefined;
      return { result: "ERROR", msg: errors ? KIV.TM.validationErrorToString(errors) : t("Something Went Wrong") };
    },
    onKnown({ state, answer, now }) {
      const id = now?.id ?? (answer && newPersonId(answer));
      if (state !== "made") return;
      forgetSentDraft(KIV, NEW_RELATIVE, relative);
      if (id) KIV.updateLoggedUserDataParents(id, fields);
    },
    show({ state, answer, now }, alert) {
      if (state !== "made") {
        KIV.changePage("profile", "profile/family/new", { alert });
        return;
      }
      const id = now?.id ?? (answer && newPersonId(answer));
      if (id) bookFor(KIV, id);
      KIV.goToAnchorPage(alert, "profile");
    },
  });
}
