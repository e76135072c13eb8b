import type { Kiv } from "../core/kiv.ts";
import { isSameVisitor } from "../core/memory/same-visitor.ts";
import { forgetWayBack, setWayBack, wayBack } from "../core/navigation/way-back.ts";
import { getTimestamp } from "../utilities/clock.ts";

/** The route to which a sign-in has led on, of a link that somebody else had followed. */
let ledTo: string | undefined;

/** Whoever signs in next may be a third person, who has followed no link and reads nothing of it. */
export function hasFollowedLink(route: string | undefined): boolean {
  const isLedOn = route !== undefined && route === ledTo;
  ledTo = undefined;
  return !isLedOn;
}

/**
 * A link may be for another account, whose person comes to its `route` by signing in after a sign-out. To be called where
 * somebody is told so; it holds until they leave that page. Whoever signs in much later has followed no link.
 */
export function keepForOtherAccount(KIV: Kiv, route = KIV.getCurrentRoute() ?? ""): void {
  const [page = ""] = route.split("/");
  const lead = () => {
    if (KIV.isLoggedIn()) return;
    const since = getTimestamp();
    setWayBack(KIV, { page, route });
    KIV.vent.once("session:set", () => {
      if (wayBack(KIV).route !== route) return;
      if (isSameVisitor(since)) ledTo = route;
      else forgetWayBack(KIV);
    });
  };
  const keep = () => {
    if (!KIV.isKioskKiv()) KIV.vent.once("session:reset", lead);
  };
  KIV.vent.once("session:ending", keep);
  KIV.once("subapp:stop", () => KIV.vent.off("session:ending", keep));
}
