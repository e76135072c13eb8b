import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { callingApp, returnToAppFromDocumentPayment } from "../return-addresses.ts";
import { closeForOpener, closePage, danger, type EndsOf, isPaid, success, warning } from "./ends.ts";

/** No other attempt can mend these. */
const FINAL_REFUSALS = ["E_VELQUIN_DOWNLOAD_EXPIRED", "E_VELQUIN_DOWNLOAD_ERROR", "E_VELQUIN_DOWNLOAD_NOT_PRESENT"];

export const documentEnds: EndsOf = (KIV, entity, id, userid) => {
  const { RES_VERIFIED_PAYMENT, RES_AUTHORIZED } = KIV.constants;
  const user = pathSegment(userid);
  const episodeid = entity.episodeid ?? null;

  const toDocument = (alert: AlertOptions | null) => {
    if (callingApp(KIV, "document")) {
      const msg = alert?.msg ?? t("Transaction Ok Title");
      returnToAppFromDocumentPayment(KIV, "success", "success", msg, null, id, userid);
    } else if (!closeForOpener(KIV)) {
      closePage(KIV);
      KIV.changePage("dossier", `user/${user}/documents/${pathSegment(id)}`, { alert });
    }
  };
  /** Without its episode a document still has a page of its own. */
  const toEpisode = (alert: AlertOptions | null) => {
    if (callingApp(KIV, "document")) {
      const type = alert?.type === "danger" ? "danger" : "warning";
      returnToAppFromDocumentPayment(KIV, "error", type, alert?.msg ?? "", episodeid, null, userid);
    } else {
      closePage(KIV);
      const place = empty(episodeid) ? `documents/${pathSegment(id)}` : `episodes/${pathSegment(episodeid)}`;
      KIV.changePage("dossier", `dossier/user/${user}/${place}`, { alert });
    }
  };

  return {
    turnsAway() {
      if (isPaid(entity)) toDocument(success(t("Request Already Paid")));
      return isPaid(entity);
    },
    paid: (msg) => toDocument(success(msg ?? t("Transaction Ok Title"))),
    reported(end) {
      if (end === "success") toDocument(success(t("Transaction Ok Title")));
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
    endsWait: ({ is_downloadable, payment_status }) =>
      !empty(is_downloadable) &&
      [RES_VERIFIED_PAYMENT, RES_AUTHORIZED].some((state) => state === wholeNumber(payment_status)),
    waited: (now) => (now ? toDocument(null) : toEpisode(null)),
  };
};
