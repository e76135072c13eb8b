/*
 * Decides where the user goes after each outcome of a document payment. Successful outcomes lead
 * to the document, the others to its episode, and both paths first remove the payment page from
 * the history and then choose between the phone app, the opener and a page of this site. The
 * handlers work on the record that was loaded with the payment page, except those for waiting,
 * which receive the current one.
 */
import { isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { isPageAllowedForLink } from "../../../core/session/link-session.ts";
import { isPaymentReceived, isPaymentStarted } from "../../../records/reservation-status.ts";
import { buildPaymentKey } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { findPhoneAppScheme, returnToAppFromDocumentPayment } from "../return-urls.ts";
import {
  addPatientNameToAlert,
  type CreateResultHandlers,
  createDangerAlert,
  createSuccessAlert,
  createWarningAlert,
  deletePendingPaymentAndGetPaidText,
  removePaymentPageFromHistory,
  returnToOpener,
  returnToOpenerOrShowResult,
} from "./result-handlers.ts";

/** Codes of errors after which another attempt cannot succeed. */
const FINAL_REFUSAL_CODES = [
  "E_VELQUIN_DOWNLOAD_EXPIRED",
  "E_VELQUIN_DOWNLOAD_ERROR",
  "E_VELQUIN_DOWNLOAD_NOT_PRESENT",
];

export const createDocumentResultHandlers: CreateResultHandlers = (KIV, entity, id, userid) => {
  const user = encodePathSegment(userid);
  const key = buildPaymentKey("document", id);
  // An undefined episode becomes null, the value that the return to the app receives if there is
  // no episode.
  const episodeid = entity.episodeid ?? null;

  /**
   * Opens a page of the health record. Staff see the patient's appointments instead, because they cannot open the
   * health record.
   */
  const openRoute = (route: string, alert: AlertOptions | null) =>
    KIV.isAdminLoggedIn()
      ? KIV.goToMyReservations(userid ?? undefined, addPatientNameToAlert(KIV, entity, alert))
      : KIV.changePage("dossier", route, { alert });

  // Without an alert, the app still receives the general success text, while the page in the
  // browser opens with no message.
  const showDocument = (alert: AlertOptions | null) => {
    const showInApp = () => openRoute(`user/${user}/documents/${encodePathSegment(id)}`, alert);
    const msg = alert?.msg ?? t("Transaction Ok Title");
    removePaymentPageFromHistory(KIV);
    if (!findPhoneAppScheme(KIV, "document")) returnToOpenerOrShowResult(KIV, showInApp);
    else
      returnToOpener(
        KIV,
        () => returnToAppFromDocumentPayment(KIV, "success", "success", msg, null, id, userid),
        showInApp,
      );
  };
  /** Opens the document's episode, or the document itself if it has no episode. */
  const showEpisode = (alert: AlertOptions | null) => {
    // An episode 12 gives "episodes/12". Without an episode, the route ends with the document's
    // own id.
    const routeEnd = empty(episodeid)
      ? `documents/${encodePathSegment(id)}`
      : `episodes/${encodePathSegment(episodeid)}`;
    // Opens the payment page again if the user came through a payment link, because such a link does not give access to
    // the health record.
    const showInApp = () =>
      isPageAllowedForLink(KIV, "dossier")
        ? openRoute(`dossier/user/${user}/${routeEnd}`, alert)
        : KIV.changePage("payment", `payment/document/${encodePathSegment(id)}/userid/${user}`, { alert });
    // The app is told "danger" or "warning" here. A missing alert therefore arrives as a warning
    // with an empty text.
    const type = alert?.type === "danger" ? "danger" : "warning";
    const msg = alert?.msg ?? "";
    removePaymentPageFromHistory(KIV);
    if (!findPhoneAppScheme(KIV, "document")) showInApp();
    else
      returnToOpener(
        KIV,
        () => returnToAppFromDocumentPayment(KIV, "error", type, msg, episodeid, null, userid),
        showInApp,
      );
  };

  return {
    redirectIfNotPayable() {
      // A payment that has only been started also counts, so that the user cannot pay a second
      // time while the first payment is being confirmed.
      const isNothingToPay = isPaymentStarted(entity) || isZeroOrMissingPrice(entity.price);
      if (isNothingToPay)
        showDocument(
          createSuccessAlert(
            isPaymentStarted(entity)
              ? deletePendingPaymentAndGetPaidText(KIV, key, entity, t("Request Already Paid"))
              : t("Kiv Payment Nothing Due"),
          ),
        );
      // True tells the caller that another page has been opened. False means that the document can
      // be paid.
      return isNothingToPay;
    },
    onPaid: (msg) => showDocument(createSuccessAlert(msg ?? t("Transaction Ok Title"))),
    onProviderResult(result) {
      // The provider's success is reported as being confirmed, because the platform's record has
      // not been checked at this point. Any result other than "success" or "close" is treated as a
      // failure.
      if (result === "success") showDocument(createSuccessAlert(t("Kiv Payment Being Confirmed")));
      else if (result === "close") showEpisode(createWarningAlert(t("Kiv Document Cancelled Payment")));
      else showEpisode(createDangerAlert(t("Transaction Ko Title")));
      return true;
    },
    // Returns false if no page was opened, which leaves the error to the caller. A missing code
    // becomes an empty text, which is not in the list, so it is handled like an unknown error. If
    // the phone app has opened the page, every refusal returns to the app.
    onRefused({ exception = "", msg = "" }) {
      if (FINAL_REFUSAL_CODES.includes(exception)) showEpisode(createWarningAlert(msg));
      else if (findPhoneAppScheme(KIV, "document")) showEpisode(createDangerAlert(msg));
      else return false;
      return true;
    },
    isCancelled: () => false,
    onCancelled: () => {},
    // A received payment is not enough: the wait goes on until the document can also be
    // downloaded, because `onWaitFinished` opens it.
    shouldStopWaiting: (currentRecord) => !empty(currentRecord.is_downloadable) && isPaymentReceived(currentRecord),
    // Without a record, the outcome is unknown, so the episode opens instead of the document, with
    // no message.
    onWaitFinished: (currentRecord) => (currentRecord ? showDocument(null) : showEpisode(null)),
  };
};
