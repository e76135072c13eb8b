import type { Kiv } from "../../../core/kiv.ts";
import { TokenService } from "../../../core/requests/token-service.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { openWhenFound } from "../../../services/late-window.ts";
import { encodeFormData } from "../../../utilities/query.ts";

/** Opens the doctor's calendar as a feed that other calendars can follow. */
async function openExportCalendarResource(KIV: Kiv): Promise<void> {
  const { GET_TOKEN_RESERVATIONS_ICS_RESOURCES, GET_TOKEN_RESERVATIONS_ICS_RESOURCES_PATH } = KIV.constants;
  KIV.TM.blockLoading();
  const find = async () => {
    const path = GET_TOKEN_RESERVATIONS_ICS_RESOURCES_PATH;
    const { token } = await TokenService(KIV, path, KIV.getLoggedUserId() ?? "", GET_TOKEN_RESERVATIONS_ICS_RESOURCES);
    const query = encodeFormData({ dbName: KIV.getDbName(), token, is_resource: 1 });
    return `${KIV.config.getAccessPointConfig("token")?.export_calendar}&${query}`;
  };
  try {
    await openWhenFound(KIV, find);
  } catch (failure) {
    // The request layer has told the person already.
    KIV.log(failure);
  }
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
