import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/way-back.ts";
import {
  forgetBehindCode,
  isDossierAccessValid,
  isManagedRecord,
  keepBehindCode,
  leadToOwnRecord,
  openBehindCode,
} from "../../health-record/access.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import { history } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";

/** What a page asks of whoever opens it. */
export type Door =
  /** Leads to where the person can go on. */
  | "start"
  | "record"
  /** For as long as something is missing. */
  | "access"
  | "forcedCode"
  /** Says that the record is closed, for as long as it is. */
  | "closed"
  | "open";

/** Answers false, as a guard does that leads elsewhere. */
export function lead(show: () => void): false {
  history.leadOn(show);
  return false;
}

/** To where the page was opened from, or to the one above it for whoever has followed a link. */
export function goBack(KIV: Kiv, showAbove: () => void): void {
  if (!goBackToList(KIV)) lead(showAbove);
}

export function openRecord(KIV: Kiv, userid: Id | null): void {
  if (!openBehindCode(KIV, userid)) lead(() => KIV.trigger("new-dossier:show", userid));
}

/** Asks for what opens the record, and then shows the page that the person is on now. */
export function askForAccess(KIV: Kiv, userid: Id | null): false {
  keepBehindCode(KIV, userid);
  return lead(() => KIV.trigger("new-dossier:auth", userid, true));
}

/** Whether the page may open; leads to the right one if not. */
export function dossierGuard(KIV: Kiv, door: Door, userid: Id | null | undefined): boolean {
  if (door === "open") return true;
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "dossier", route: KIV.getCurrentRoute() } });
    return false;
  }
  const user = healthRecordUser(KIV);
  const own = KIV.getLoggedUserId();
  if (!user.isUserCertified() && !KIV.config.isExternalUserAllowed(KIV, "dossier", "activation")) {
    return door === "closed" || lead(() => KIV.trigger("new-dossier:disabled", own));
  }
  if (door === "access" && empty(userid)) return true;
  const id = door === "start" ? user.firstRecord() : userid;
  // An id that somebody has guessed, or a relative who has left the family
  if (!isManagedRecord(KIV, id)) {
    leadToOwnRecord(KIV, id, () => lead(() => KIV.trigger("new-dossier:show", own)));
    return false;
  }
  if (!user._isDossierActive(id)) return door === "closed" || lead(() => KIV.trigger("new-dossier:disabled", id));
  if (door === "closed") return lead(() => KIV.trigger("new-dossier:show", id));
  if (door === "forcedCode") return true;

  const isOpen = isDossierAccessValid(KIV, id);
  if (door === "record") {
    return isOpen || askForAccess(KIV, id ?? null);
  }
  if (isOpen) return lead(() => KIV.trigger("new-dossier:show", id));
  if (door === "access") return true;
  // Who comes by the menu wants the record, not what they once wanted of it.
  forgetBehindCode(KIV);
  return lead(() => KIV.trigger("new-dossier:auth", id, true));
}
