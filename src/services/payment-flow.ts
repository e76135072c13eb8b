import type { constants } from "../core/constants.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { awaitOutcome } from "../core/page/outcome.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { t } from "../phrases/translator.ts";
import { accentColor } from "../utilities/accent-color.ts";
import { isAppScheme } from "../utilities/app-scheme.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { forgetUnderWay, paymentKey, rememberUnderWay } from "./payments-under-way.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Colour without "#". */
    kiv_buttonBckgnd: string;
  }
}

/** What can be paid from another page; a payment request has a route of its own. */
type Kind = typeof constants.PAYMENT_RESERVATION | typeof constants.PAYMENT_DOCUMENT;

interface Document {
  id_episode?: Id | null;
}

/** A query value in which the signs of a route stay readable. */
const routeValue = (route: string) => encodeURIComponent(route).replaceAll("%2F", "/").replaceAll("%40", "@");

/** The clinic's web page for a payment, which signs in by the token and returns to the app by its scheme. */
function webPaymentAddress(KIV: Kiv, token: string, route: string, kind: Kind): string {
  const dbName = encodeURIComponent(KIV.getDbName());
  const schemaUrl = window.KIV_globals?.customerConfig?.schemaUrl;
  const query = [
    `token=${encodeURIComponent(token)}`,
    `dbName=${dbName}`,
    `token_dbName=${dbName}`,
    `auth_mode=${KIV.constants.AUTH_MODE_FROM_PAYMENT}`,
    "forcePage=payment",
    `forceRoute=${routeValue(route)}`,
    `schemaUrl=${isAppScheme(schemaUrl) ? encodeURIComponent(schemaUrl) : ""}`,
    ...(kind === KIV.constants.PAYMENT_DOCUMENT ? ["pay_document=1"] : []),
  ];
  const scheme = KIV.config.isLocalHost() ? "http" : "https";
  return `${scheme}://${KIV.config.get("hostname")}/kiv/index.php?${query.join("&")}`;
}

async function requestToken(KIV: Kiv, kind: Kind, id: Id): Promise<string> {
  const { constants } = KIV;
  const [entity, reason] =
    kind === constants.PAYMENT_DOCUMENT
      ? [constants.GET_TOKEN_ENTITY_DOWNLOAD, constants.TOKEN_REASON_PAYMENT_DOWNLOAD]
      : [constants.GET_TOKEN_ENTITY_RESERVATION, constants.TOKEN_REASON_PAYMENT_RESERVATION];
  return (await TokenService(KIV, entity, id, reason, true)).token;
}

/** In the phone app the clinic's web page takes the payment, in a browser over the app. */
async function payInBrowserView(
  KIV: Kiv,
  kind: Kind,
  id: Id,
  route: string,
  leaveWith: (alert: AlertOptions | null) => void,
): Promise<void> {
  const { browserView, dialogs } = KIV.bridge;
  const linkBefore = KIV.queryStringSchemaUrl;
  const outcome = awaitOutcome(KIV, { about: "" });
  let takeBack = () => {};
  KIV.TM.blockLoading();
  try {
    const token = await requestToken(KIV, kind, id);
    const isAvailable = await browserView.isAvailable();
    // Whoever has gone on in the meantime does something else now.
    if (!outcome.isHere()) return KIV.TM.unblockLoading();
    if (!isAvailable) {
      KIV.TM.unblockLoading();
      await dialogs.alert({ message: t("KIV App Device not supported for payment"), button: t("Ok") });
      leaveWith(null);
      return;
    }
    // The patient may be back before the clinic has heard of the payment.
    const key = paymentKey(kind, id);
    const begun = rememberUnderWay(KIV, key, "app");
    takeBack = () => forgetUnderWay(KIV, key, ({ at }) => at === begun);
    await browserView.open(webPaymentAddress(KIV, token, route, kind), {
      barColor: accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")),
      onClosed() {
        KIV.localStorage.unset("paymentAnchor");
        // The page's own link back to the app has shown the outcome already, and closed the browser.
        const link = KIV.queryStringSchemaUrl;
        const hasReturned = link !== linkBefore && link.auth_mode === KIV.constants.AUTH_MODE_FROM_PAYMENT;
        if (!hasReturned) leaveWith(null);
      },
    });
    KIV.TM.unblockLoading();
  } catch (failure) {
    KIV.log(failure);
    // Nobody can have paid on a page that did not open.
    takeBack();
    const alert = { type: "danger", msg: t("Something Went Wrong") } as const;
    KIV.TM.unblockLoading();
    if (outcome.isHere()) leaveWith(alert);
    else outcome.tell(alert);
  }
}

/**
 * The way into the payment of an appointment or a document from any page. `route` is the payment page's own, such as
 * "pay/12/userid/7". Afterwards the appointment, or the document's episode, shows how things stand.
 */
export function startPaymentFlow(
  KIV: Kiv,
  id: Id,
  userid: Id | null | undefined,
  kind: Kind,
  route: string,
  alert: AlertOptions | null = null,
  external = false,
  { id_episode }: Document = {},
): void {
  if (!isMobileApp()) {
    KIV.changePage("payment", route, { alert, external });
    return;
  }
  payInBrowserView(KIV, kind, id, route, (outcome) => {
    if (kind === KIV.constants.PAYMENT_RESERVATION) {
      KIV.goToPrintReservation(id, empty(userid) ? undefined : (userid ?? undefined), outcome, true);
      return;
    }
    const episode = `dossier/user/${pathSegment(userid)}/episodes/${pathSegment(id_episode)}`;
    KIV.changePage("dossier", episode, { alert: outcome, force: true });
  });
}
