import type { Id } from "../../core/envelope.ts";
import { log } from "../../core/environment.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { addRoutes } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { leavePaymentPage, openPayment } from "./controller.ts";
import type { PaymentKind } from "./model.ts";
import { payRequestDone, type RequestResponse } from "./outcome/request-outcome.ts";

export type { ProviderModule } from "./contract.ts";
export type { CardModel, PaymentData } from "./model.ts";
export { loadProvider } from "./providers/index.ts";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "payment:pay": [id: Id, userid?: Id | null];
    "payment:document": [id: Id, userid: Id];
    "payment:payRequest": [id: Id, userid: Id, outcome?: RequestResponse | null, alert?: AlertOptions | null];
  }
}

type Param = string | null;

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({
    name: "PaymentApp",
    page: "payment",
    title: "Kiv Payment Title",
    onStart: () => log(KIV, "starting PaymentApp"),
    onStop: () => {
      leavePaymentPage();
      KIV.localStorage.unset("paymentLeft");
      // The browser's own way back takes nothing away that covers the page, nor what is said about the wait.
      if (!KIV.TM.isHidden("#loading-region")) {
        KIV.TM.unblockLoading();
        KIV.execute("KIV:clearAlert");
      }
      log(KIV, "stopping PaymentApp");
    },
  });

  const guard = () => {
    if (KIV.isLoggedIn()) return true;
    KIV.changePage("login", null, { anchor: { page: "payment", route: KIV.getCurrentRoute() } });
    return false;
  };
  const run = (action: () => unknown) => KIV.executeAction(app.name, action, [], guard);
  const open = (kind: PaymentKind) => (id?: Param, userid?: Param) =>
    run(() => openPayment(KIV, kind, id ?? "", userid));
  const done = (response: RequestResponse) => (id?: Param, userid?: Param) =>
    run(() => {
      leavePaymentPage();
      payRequestDone(KIV, id ?? "", userid ?? "", response);
    });
  const pay = open("reservation");

  KIV.addInitializer(() =>
    addRoutes({
      "payment/pay/:id": pay,
      "payment/pay/:id/userid/:userid": pay,
      "payment/document/:id/userid/:userid": open("document"),
      "payment/request/:id/userid/:userid": open("request"),
      "payment/request/:id/userid/:userid/success": done("success"),
      "payment/request/:id/userid/:userid/failed": done("failed"),
    }),
  );

  const address = (...parts: unknown[]) => ["payment", ...parts.map(pathSegment)].join("/");
  KIV.on("payment:pay", (id, userid) => {
    KIV.navigate(address("pay", id, ...(empty(userid) ? [] : ["userid", userid])), {});
    pay(String(id), empty(userid) ? null : String(userid));
  });
  KIV.on("payment:document", (id, userid) => KIV.forceNavigate(address("document", id, "userid", userid)));
  KIV.on("payment:payRequest", (id, userid, outcome = null, alert = null) => {
    // What was said about the wait is over.
    KIV.execute("KIV:clearAlert");
    if (alert && !empty(alert)) KIV.execute("KIV:alert", alert);
    const route = address("request", id, "userid", userid, ...(outcome ? [outcome] : []));
    // An outcome takes the place of the page that has led to it, which would only lead there again.
    if (outcome && route !== KIV.getCurrentRoute()) KIV.navigate(route, { trigger: true, replace: true });
    else KIV.forceNavigate(route);
  });
}
