/*
 * Makes the prescriptions page reachable in two ways: by its routes, with or without an encoded
 * query, and by the event "prescription:show". Both end in show, which reads the person from the
 * query and renders the page in the main region.
 */
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { createKitView } from "../../kit/index.ts";
import { decodeQuery, parseQueryString } from "../../utilities/query.ts";
import { renderPrescriptionsPage } from "./prescriptions-page.tsx";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "prescription:show": [];
  }
}

/** Registers the page that searches the services of a prescription. */
export function register(KIV: Kiv): void {
  const name = "PrescriptionsApp";
  KIV.registerSubApp({ name, page: "prescriptions" });
  // Without a query the person has no fields. The event handler calls this itself after
  // navigating.
  const show = (query?: string | null) => {
    const person = parseQueryString(decodeQuery(query ?? ""));
    KIV.executeAction(name, () =>
      KIV.mainRegion.show(createKitView(KIV, renderPrescriptionsPage(person)), "by its parts"),
    );
  };
  KIV.addInitializer(() =>
    addRoutes({ prescriptions: () => show(), "prescriptions/query/:encoded_querystring": (query) => show(query) }),
  );
  KIV.on("prescription:show", () => {
    KIV.navigate("prescriptions");
    show();
  });
}
