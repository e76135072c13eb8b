import type { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { createRequestContext } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { t } from "../translations/translator.ts";
import { parseAccentColor } from "../utilities/accent-color.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { isAppScheme } from "../utilities/url-checks.ts";
import { buildPaymentKey, deletePendingPayment, savePendingPayment } from "./pending-payments.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The colour of the clinic's buttons, mostly without "#". */
    kiv_buttonBckgnd: string;
  }
}

/** The records that `startPaymentFlow` can pay. The payment page has a separate route for payment requests. */
type PayableKind = typeof constants.PAYMENT_RESERVATION | typeof constants.PAYMENT_DOCUMENT;

interface PayableDocument {
  id_episode?: Id | null;
}

/** Encodes a route for a URL, but keeps "/" and "@" readable. */
const encodeRoute = (route: string) => encodeURIComponent(route).replaceAll("%2F", "/").replaceAll("%40", "@");

/**
 * Returns the URL of the payment page in the web version of this app. That page signs the user in with the token, and
 * returns to the phone app through the phone app's URL scheme.
 */
function getWebPaymentUrl(KIV: Kiv, token: string, route: string, kind: PayableKind): string {
  const dbName = encodeURIComponent(KIV.getDbName());
  const schemaUrl = window.KIV_globals?.customerConfig?.schemaUrl;
  const query = [
    `token=${encodeURIComponent(token)}`,
    `dbName=${dbName}`,
    `token_dbName=${dbName}`,
    `auth_mode=${KIV.constants.AUTH_MODE_FROM_PAYMENT}`,
    "forcePage=payment",
    `forceRoute=${encodeRoute(route)}`,
    `schemaUrl=${isAppScheme(schemaUrl) ? encodeURIComponent(schemaUrl) : ""}`,
    ...(kind === KIV.constants.PAYMENT_DOCUMENT ? ["pay_document=1"] : []),
  ];
  const scheme = KIV.config.isLocalHost() ? "http" : "https";
  return `${scheme}://${KIV.config.get("hostname")}/kiv/index.php?${query.join("&")}`;
}

async function fetchPaymentToken(KIV: Kiv, kind: PayableKind, id: Id): Promise<string> {
  const { constants } = KIV;
  const [entity, reason] =
    kind === constants.PAYMENT_DOCUMENT
      ? [constants.GET_TOKEN_ENTITY_DOWNLOAD, constants.TOKEN_REASON_PAYMENT_DOWNLOAD]
      : [constants.GET_TOKEN_ENTITY_RESERVATION, constants.TOKEN_REASON_PAYMENT_RESERVATION];
  return (await TokenService(KIV, entity, id, reason, true)).token;
}

/**
 * Opens the payment page of the web version in a browser above the phone app. Calls `showResult` if the user closes
 * that browser, or if the page cannot be opened.
 */
async function payInBrowserView(
  KIV: Kiv,
  kind: PayableKind,
  id: Id,
  route: string,
  showResult: (alert: AlertOptions | null) => void,
): Promise<void> {
  const { browserView, dialogs } = KIV.bridge;
  const previousLink = KIV.queryStringSchemaUrl;
  const requestContext = createRequestContext(KIV, { subjectName: "" });
  let deleteAttempt = () => {};
  KIV.TM.blockLoading();
  try {
    const token = await fetchPaymentToken(KIV, kind, id);
    const isAvailable = await browserView.isAvailable();
    // Stops if the user has opened another page meanwhile.
    if (!requestContext.isStillOnPage()) return KIV.TM.unblockLoading();
    if (!isAvailable) {
      KIV.TM.unblockLoading();
      await dialogs.alert({ message: t("KIV App Device not supported for payment"), button: t("Ok") });
      showResult(null);
      return;
    }
    // Saves the payment as pending, because the patient may return before the clinic knows about it.
    const key = buildPaymentKey(kind, id);
    const attemptStart = savePendingPayment(KIV, key, "app");
    deleteAttempt = () => deletePendingPayment(KIV, key, ({ startedAt }) => startedAt === attemptStart);
    await browserView.open(getWebPaymentUrl(KIV, token, route, kind), {
      barColor: parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")),
      onClosed() {
        KIV.localStorage.unset("paymentAnchor");
        // Shows no result if the payment page has returned to the app with a link, because the code that handles the
        // link has already shown it.
        const link = KIV.queryStringSchemaUrl;
        const hasReturned = link !== previousLink && link.auth_mode === KIV.constants.AUTH_MODE_FROM_PAYMENT;
        if (!hasReturned) showResult(null);
      },
    });
    KIV.TM.unblockLoading();
  } catch (failure) {
    KIV.log(failure);
    // Deletes the pending payment. Nothing can have been paid, because the payment page did not open.
    deleteAttempt();
    const alert = { type: "danger", msg: t("Something Went Wrong") } as const;
    KIV.TM.unblockLoading();
    if (requestContext.isStillOnPage()) showResult(alert);
    else requestContext.notify(alert);
  }
}

/**
 * Starts the payment of an appointment or a document. `route` is a route of the payment page, such as
 * "pay/12/userid/7". In the phone app, the appointment or the document's episode opens after the payment and shows the
 * result.
 */
export function startPaymentFlow(
  KIV: Kiv,
  id: Id,
  userid: Id | null | undefined,
  kind: PayableKind,
  route: string,
  alert: AlertOptions | null = null,
  external = false,
  { id_episode }: PayableDocument = {},
): void {
  if (!isMobileApp()) {
    KIV.changePage("payment", route, { alert, external });
    return;
  }
  payInBrowserView(KIV, kind, id, route, (resultAlert) => {
    if (kind === KIV.constants.PAYMENT_RESERVATION) {
      KIV.goToPrintReservation(id, empty(userid) ? undefined : (userid ?? undefined), resultAlert, true);
      return;
    }
    const episode = `dossier/user/${encodePathSegment(userid)}/episodes/${encodePathSegment(id_episode)}`;
    KIV.changePage("dossier", episode, { alert: resultAlert, force: true });
  });
}
