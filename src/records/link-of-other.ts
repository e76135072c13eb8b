import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { isOnTheWay, setWayBack } from "../core/navigation/way-back.ts";
import { User } from "./user.ts";

/** Whoever is signed in, and the relatives whom they look after. */
export const isOfFamily = (KIV: Kiv, userid: Id | null | undefined): boolean =>
  Object.hasOwn(User.getReservationUsersByPatient(KIV), String(userid));

/**
 * For where somebody is told that a link may be for another account: who signs out there, and signs in as the one that
 * its `route` names, is led to it. Anybody else has perhaps followed none.
 */
export function keepForItsPerson(KIV: Kiv, route = KIV.getCurrentRoute() ?? ""): void {
  const [page = ""] = route.split("/");
  const [, userid] = /\/user(?:id)?\/([^/]+)/.exec(route) ?? [];
  // Their own page would only refuse them once more.
  if (isOfFamily(KIV, userid)) return;
  const lead = () => {
    if (isOfFamily(KIV, userid) && !isOnTheWay(KIV)) setWayBack(KIV, { page, route });
  };
  const keep = () => void KIV.vent.once("session:set", lead);
  KIV.vent.once("session:ending", keep);
  KIV.once("subapp:stop", () => KIV.vent.off("session:ending", keep));
}
