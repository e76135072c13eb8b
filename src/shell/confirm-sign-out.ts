import type { Kiv } from "../core/kiv.ts";
import { hasPendingChange } from "../core/page/pending-change-storage.ts";
import { isUnverified } from "../core/session/pending-verification.ts";
import {
  type FreeTextInfo,
  getOwnUnsavedTextInfos,
  isDraftExpired,
  type UnsavedFormInfo,
} from "../core/storage/drafts.ts";
import type { DeferredRequest } from "../services/deferred-requests.ts";
import { t } from "../translations/translator.ts";
import { escapeHtml } from "../utilities/text.ts";
import { showChoiceDialog } from "./choice-dialog.ts";

/** Something that a sign-out would delete, and the route on which the user can complete it. */
export type UnfinishedWork = FreeTextInfo | UnsavedFormInfo | BookingOrRequestDraft;

export interface BookingOrRequestDraft {
  kind: "booking" | "request";
  route: string;
  /** Identifies the booking as a pending change, after it was sent. */
  subject?: string;
  /** Patient, service and time. */
  subjectName?: string;
  request?: DeferredRequest;
  /** Id of the phone call in which staff have begun the booking or request. */
  phoneCallId?: string | undefined;
}

/** Returns the forms that the user has filled in partly and not saved. */
const getUnsavedForms = ({ localStorage }: Kiv): UnsavedFormInfo[] =>
  Object.values(localStorage.get("drafts") ?? {}).flatMap((draft) =>
    draft.formRoute && !isDraftExpired(draft, localStorage.owner) && Object.values(draft.values).some(Boolean)
      ? { kind: "form", route: draft.formRoute }
      : [],
  );

/**
 * Returns the latest booking and the latest request of each phone call that are neither sent nor empty. Staff may have
 * typed the others for a wrong patient or an earlier choice of the caller.
 */
function getBookingAndRequestDrafts(KIV: Kiv): UnfinishedWork[] {
  const drafts = Object.values(KIV.localStorage.get("unsentForms") ?? {}).flatMap(({ work, phoneCallId }) =>
    work && !hasPendingChange(KIV, work.subject) ? { ...work, phoneCallId } : [],
  );
  return Object.values(Object.fromEntries(drafts.map((draft) => [`${draft.kind} ${draft.phoneCallId}`, draft])));
}

/**
 * Finds all texts, forms, bookings and requests that a sign-out would delete. The open booking form saves its values
 * first.
 */
export function findUnfinishedWork(KIV: Kiv): UnfinishedWork[] {
  // Finds nothing for unverified users, who must not see the account's data. Also finds nothing at a kiosk, so that the
  // user is signed out without a question. An unanswered question would keep the session open for the next person.
  if (isUnverified(KIV) || KIV.isKioskKiv()) return [];
  KIV.vent.trigger("signout:asked");
  const work = [...getOwnUnsavedTextInfos(KIV), ...getUnsavedForms(KIV), ...getBookingAndRequestDrafts(KIV)];
  const route = KIV.getCurrentRoute() ?? "";
  // Lists the current page last, because the user already sees it and may have forgotten the others.
  return [...work.filter((item) => item.route !== route), ...work.filter((item) => item.route === route)];
}

const isFreeText = ({ kind }: UnfinishedWork) => ["note", "answer", "message"].includes(kind);

/**
 * Lists what a sign-out would delete, and asks whether to sign out. Resolves with true if the user confirms or nothing
 * would be lost. The other button opens the first item of the list.
 */
export async function confirmSignOut(KIV: Kiv): Promise<boolean> {
  const unfinishedItems = findUnfinishedWork(KIV);
  const texts: Record<UnfinishedWork["kind"], [what: string, open: string]> = {
    note: [t("Note Unsaved"), t("Note Open")],
    answer: [t("Answer Unsent"), t("Answer Open")],
    message: [t("Message Unsent"), t("Message Open")],
    form: [t("Form Unsaved"), t("Form Open")],
    booking: [t("Booking Unfinished"), t("Booking Open")],
    request: [t("Request Unsent"), t("Request Open")],
  };
  const [first] = unfinishedItems;
  if (!first) return true;
  const getText = (item: UnfinishedWork) => {
    const subjectName = KIV.isAdminLoggedIn() && "subjectName" in item && item.subjectName;
    return `<strong>${texts[item.kind][0]}</strong>${subjectName ? `<br>${escapeHtml(subjectName)}` : ""}`;
  };
  const unfinishedTexts = [...new Set(unfinishedItems.map(getText))];
  const isOneText = unfinishedTexts.length === 1 && isFreeText(first);
  const lossWarning = t(isOneText ? "Note Lost" : "Work Lost");
  // Closes the question if the session ends before the user answers. The user then has to sign in first, and loses
  // nothing.
  const close = () => KIV.execute("KIV:dialog:destroy");
  KIV.vent.on("session:reset", close);
  const answer = await showChoiceDialog(KIV, [...unfinishedTexts, lossWarning].join("<br>"), [
    { action: "lose", label: t("Log Out") },
    { action: "open", label: texts[first.kind][1] },
  ]);
  KIV.vent.off("session:reset", close);
  if (answer === "open") openUnfinishedWork(KIV, first);
  return answer === "lose";
}

function openUnfinishedWork(KIV: Kiv, work: UnfinishedWork): void {
  const { kind, route } = work;
  const isNote = kind === "note";
  const { phoneCallId, request } = work as Partial<BookingOrRequestDraft>;
  // Switches back to the phone call in which staff have begun the draft, because the other values of the booking are
  // stored with that call.
  const switchPhoneCall = phoneCallId ? KIV.prepareBooking?.({ phoneCallId }) : undefined;
  const restoreRequest = () => {
    switchPhoneCall?.();
    KIV.localStorage.set("deferredObject", request);
  };
  const beforeOpen = request ? restoreRequest : switchPhoneCall;
  // Tells the page to open the dialog with the unsaved note.
  if (isNote) KIV.localStorage.memory.set("noteToOpen", route);
  KIV.changePage(route.split("/")[0] ?? "", route, { force: isNote, beforeOpen });
}
