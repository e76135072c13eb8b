/*
 * Connects payment to the app: registers the sub-app, maps addresses to openers, and turns the
 * "payment:" events into navigation. The openers run behind a shared sign-in check and lead to
 * either the payment page or a request's result. The event handlers build the same addresses that
 * the route table matches, so both have to change together. Leaving the sub-app ends any opening
 * that is still loading.
 */
import { log } from "../../core/environment.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes } from "../../framework/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { markPaymentPageAsLeft, openPaymentPage } from "./open-payment-page.ts";
import type { PaymentKind } from "./payment-types.ts";
import { type PaymentRequestResult, payRequestDone } from "./request-result/payment-request-result.ts";

export type { CardToStore, PaymentProviderSettings } from "./payment-types.ts";
export type { ProviderModule } from "./provider-contract.ts";
export { loadProvider } from "./providers/index.ts";

/**
 * Adds the events to the app's event map by declaration merging, so that the compiler checks the
 * arguments of handlers and callers. For "payment:payRequest", the presence of `outcome` decides
 * between the payment page and the result page.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "payment:pay": [id: Id, userid?: Id | null];
    "payment:document": [id: Id, userid: Id];
    "payment:payRequest": [id: Id, userid: Id, outcome?: PaymentRequestResult | null, alert?: AlertOptions | null];
  }
}

type RouteParam = string | null;

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({
    name: "PaymentApp",
    page: "payment",
    title: "Kiv Payment Title",
    onStart: () => log(KIV, "starting PaymentApp"),
    onStop: () => {
      // A record that is still loading would otherwise open its payment page after the user has
      // gone elsewhere.
      markPaymentPageAsLeft();
      KIV.localStorage.unset("providerPayment");
      // Removes the loading mask and its message if the user leaves the page while they are shown, for example with the
      // browser's back button.
      if (!KIV.TM.isHidden("#loading-region")) {
        KIV.TM.unblockLoading();
        KIV.execute("KIV:clearAlert");
      }
      log(KIV, "stopping PaymentApp");
    },
  });

  // Passes the requested route to the sign-in page as the anchor, because the route is no longer
  // the current one after the page change.
  const guard = () => {
    if (KIV.isLoggedIn()) return true;
    KIV.changePage("login", null, { anchor: { page: "payment", route: KIV.getCurrentRoute() } });
    return false;
  };
  const runIfSignedIn = (action: () => unknown) => KIV.executeAction(app.name, action, [], guard);
  const createPaymentOpener = (kind: PaymentKind) => (id?: RouteParam, userid?: RouteParam) =>
    runIfSignedIn(() => openPaymentPage(KIV, kind, id ?? "", userid));
  const createResultOpener = (response: PaymentRequestResult) => (id?: RouteParam, userid?: RouteParam) =>
    runIfSignedIn(() => {
      // Stops a payment page that is still loading, so that its late response cannot replace the
      // result.
      markPaymentPageAsLeft();
      payRequestDone(KIV, id ?? "", userid ?? "", response);
    });
  const openReservationPayment = createPaymentOpener("reservation");

  KIV.addInitializer(() =>
    addRoutes({
      "payment/pay/:id": openReservationPayment,
      "payment/pay/:id/userid/:userid": openReservationPayment,
      "payment/document/:id/userid/:userid": createPaymentOpener("document"),
      "payment/request/:id/userid/:userid": createPaymentOpener("request"),
      "payment/request/:id/userid/:userid/success": createResultOpener("success"),
      "payment/request/:id/userid/:userid/failed": createResultOpener("failed"),
    }),
  );

  // Encodes each part separately, so that a slash inside an id cannot add a segment and miss the
  // route patterns.
  const createRoute = (...parts: unknown[]) => ["payment", ...parts.map(encodePathSegment)].join("/");
  KIV.on("payment:pay", (id, userid) => {
    KIV.navigate(createRoute("pay", id, ...(empty(userid) ? [] : ["userid", userid])), {});
    // Calls the opener directly, so that the page is also built again if its address is already
    // open, as after "reloadView".
    openReservationPayment(String(id), empty(userid) ? null : String(userid));
  });
  KIV.on("payment:document", (id, userid) => KIV.forceNavigate(createRoute("document", id, "userid", userid)));
  KIV.on("payment:payRequest", (id, userid, result = null, alert = null) => {
    // Removes the message that was shown while the payment was being sent.
    KIV.execute("KIV:clearAlert");
    // Has to follow the clearing above, which would remove this alert too.
    if (alert && !empty(alert)) KIV.execute("KIV:alert", alert);
    // For id 7, userid 3 and "failed", this is "payment/request/7/userid/3/failed". Without a
    // result the last part is missing, which is the address of the payment page.
    const route = createRoute("request", id, "userid", userid, ...(result ? [result] : []));
    // Replaces the payment page in the history. Otherwise the back button would open the payment page, which would
    // redirect the user to the result again.
    if (result && route !== KIV.getCurrentRoute()) KIV.navigate(route, { trigger: true, replace: true });
    else KIV.forceNavigate(route);
  });
}
