/*
 * Shows a button that opens the calendar feed under an address with a fresh token. The click
 * handler blocks the page, hands `openUrlWhenReady` a function that builds the address, and lifts
 * the block after success or failure.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { TokenService } from "../../../core/requests/token-service.ts";
import { useKiv } from "../../../kit/index.ts";
import { openUrlWhenReady } from "../../../services/open-url-when-ready.ts";
import { t } from "../../../translations/translator.ts";
import { encodePlatformQuery } from "../../../utilities/query.ts";

/** Opens the doctor's calendar as a feed for other calendar apps. */
async function openExportCalendarResource(KIV: Kiv): Promise<void> {
  const { GET_TOKEN_RESERVATIONS_ICS_RESOURCES, GET_TOKEN_RESERVATIONS_ICS_RESOURCES_PATH } = KIV.constants;
  KIV.TM.blockLoading();
  // Defined as a function, so the token is requested when `openUrlWhenReady` calls it and not
  // before.
  const fetchFeedUrl = async () => {
    const path = GET_TOKEN_RESERVATIONS_ICS_RESOURCES_PATH;
    const { token } = await TokenService(KIV, path, KIV.getLoggedUserId() ?? "", GET_TOKEN_RESERVATIONS_ICS_RESOURCES);
    const query = encodePlatformQuery({ dbName: KIV.getDbName(), token, is_resource: 1 });
    // The query is appended with `&`, so the configured address has to bring its own `?`.
    return `${KIV.config.getAccessPointConfig("token")?.export_calendar}&${query}`;
  };
  try {
    await openUrlWhenReady(KIV, fetchFeedUrl);
  } catch (error) {
    KIV.log(error);
    // After an error without a reason, the user has already seen an alert.
    if (error) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
  }
  // Reached after an error as well, because the `catch` does not rethrow. Otherwise the page would
  // stay blocked.
  KIV.TM.unblockLoading();
}

export function CalendarFeed() {
  const KIV = useKiv();
  return (
    <div className="qv-info qv-profile__card">
      <p>{t("Calendar Feed")}</p>
      <button
        type="button"
        className="qv-button js-export-calendar-resource"
        onClick={() => openExportCalendarResource(KIV)}
      >
        GCal / iCal / Outlook feed
      </button>
    </div>
  );
}
