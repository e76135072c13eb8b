/*
 * Connects the waiting-times page to the app: two routes and two events all end in the same `show`
 * action. A route handler just draws the page, while an event handler navigates first and draws
 * afterwards. That order matters, because `showWaitingTimes` drops its response unless the current
 * page is `first_availability`.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes } from "../../framework/index.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { showWaitingTimes } from "./waiting-times.ts";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "first_availability:show": [];
    "first_availability:showByTypology": [typologyid: Id];
  }
}

/** Registers the page with the waiting time for each service. */
export function register(KIV: Kiv): void {
  const name = "FirstAvailabilityApp";
  KIV.registerSubApp({
    name,
    page: "first_availability",
  });
  const show = (typologyid?: Id | null) => KIV.executeAction(name, () => showWaitingTimes(KIV, typologyid));
  KIV.addInitializer(() =>
    addRoutes({ first_availability: () => show(), "first_availability/typologyid/:id": (id) => show(id) }),
  );
  KIV.on("first_availability:show", () => {
    KIV.navigate("first_availability", {});
    show();
  });
  KIV.on("first_availability:showByTypology", (typologyid) => {
    // Only the address gets the encoded id; the request below works with the id as it came.
    KIV.navigate(`first_availability/typologyid/${encodePathSegment(typologyid)}`, {});
    show(typologyid);
  });
}
