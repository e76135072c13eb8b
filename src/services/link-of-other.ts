import type { Kiv } from "../core/kiv.ts";
import { setWayBack } from "../core/navigation/way-back.ts";

/**
 * A link may be for another account, whose person comes to its `route` by signing in after a sign-out. To be called where
 * somebody is told so; it holds until they leave that page.
 */
export function keepForOtherAccount(KIV: Kiv, route = KIV.getCurrentRoute() ?? ""): void {
  const [page = ""] = route.split("/");
  const keep = () => {
    if (KIV.isKioskKiv()) return;
    KIV.vent.once("session:reset", () => KIV.isLoggedIn() || setWayBack(KIV, { page, route }));
  };
  KIV.vent.once("session:ending", keep);
  KIV.once("subapp:stop", () => KIV.vent.off("session:ending", keep));
}
