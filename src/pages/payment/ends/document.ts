import { isFree } from "../../../core/formats/money.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { isOpenByLink } from "../../../core/session/link-session.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaymentKnown, isPaymentTaken } from "../../../records/reservation-status.ts";
import { paymentKey } from "../../../services/payments-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { callingApp, returnToAppFromDocumentPayment } from "../return-addresses.ts";
import { closePage, danger, type EndsOf, handBack, named, paidText, showToOpener, success, warning } from "./ends.ts";

/** No other attempt can mend these. */
const FINAL_REFUSALS = ["E_VELQUIN_DOWNLOAD_EXPIRED", "E_VELQUIN_DOWNLOAD_ERROR", "E_VELQUIN_DOWNLOAD_NOT_PRESENT"];

export const documentEnds: EndsOf = (KIV, entity, id, userid) => {
  const user = pathSegment(userid);
  const key = paymentKey("document", id);
  const episodeid = entity.episodeid ?? null;

  /** Staff have no health record to go to, and would be led on from there without a word. */
  const open = (route: string, alert: AlertOptions | null) =>
    KIV.isAdminLoggedIn()
      ? KIV.goToMyReservations(userid ?? undefined, named(KIV, entity, alert))
      : KIV.changePage("dossier", route, { alert });

  const toDocument = (alert: AlertOptions | null) => {
    const showHere = () => open(`user/${user}/documents/${pathSegment(id)}`, alert);
    const msg = alert?.msg ?? t("Transaction Ok Title");
    closePage(KIV);
    if (!callingApp(KIV, "document")) showToOpener(KIV, showHere);
    else
      handBack(KIV, () => returnToAppFromDocumentPayment(KIV, "success", "success", msg, null, id, userid), showHere);
  };
  /** Without its episode a document still has a page of its own. */
  const toEpisode = (alert: AlertOptions | null) => {
    const place = empty(episodeid) ? `documents/${pathSegment(id)}` : `episodes/${pathSegment(episodeid)}`;
    // By a link for the payment the health record stays closed, and another try must not.
    const showHere = () =>
      isOpenByLink(KIV, "dossier")
        ? open(`dossier/user/${user}/${place}`, alert)
        : KIV.changePage("payment", `payment/document/${pathSegment(id)}/userid/${user}`, { alert });
    const type = alert?.type === "danger" ? "danger" : "warning";
    const msg = alert?.msg ?? "";
    closePage(KIV);
    if (!callingApp(KIV, "document")) showHere();
    else
      handBack(KIV, () => returnToAppFromDocumentPayment(KIV, "error", type, msg, episodeid, null, userid), showHere);
  };

  return {
    turnsAway() {
      const isNothingDue = isPaymentKnown(entity) || isFree(entity.price);
      if (isNothingDue)
        toDocument(
          success(
            isPaymentKnown(entity)
              ? paidText(KIV, key, entity, t("Request Already Paid"))
              : t("Kiv Payment Nothing Due"),
          ),
        );
      return isNothingDue;
    },
    paid: (msg) => toDocument(success(msg ?? t("Transaction Ok Title"))),
    reported(end) {
      if (end === "success") toDocument(success(t("Kiv Payment Being Confirmed")));
      else if (end === "close") toEpisode(warning(t("Kiv Document Cancelled Payment")));
      else toEpisode(danger(t("Transaction Ko Title")));
      return true;
    },
    refused({ exception = "", msg = "" }) {
      if (FINAL_REFUSALS.includes(exception)) toEpisode(warning(msg));
      else if (callingApp(KIV, "document")) toEpisode(danger(msg));
      else return false;
      return true;
    },
    isCalledOff: () => false,
    calledOff: () => {},
    endsWait: (now) => !empty(now.is_downloadable) && isPaymentTaken(now),
    waited: (now) => (now ? toDocument(null) : toEpisode(null)),
  };
};
