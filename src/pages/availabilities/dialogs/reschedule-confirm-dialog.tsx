import {
  getMonthsArray,
  getWeekDaysArrayFromSunday,
  humanDateLongFormat,
  humanDateToDateObj,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiChip, UiIcon, type UiIconName, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isHiddenArea, isHiddenResource } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  clearRescheduleDialog,
  confirmUpdate,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { useMobileForm } from "../list/mobile-form.ts";
import { Question } from "./question.tsx";

function longDate(KIV: Kiv, text: string | null | undefined): string {
  const date = humanDateToDateObj(KIV, text ?? "");
  return humanDateLongFormat(
    KIV,
    getWeekDaysArrayFromSunday(KIV)[date.getDay()] ?? "",
    date.getDate(),
    getMonthsArray(KIV)[date.getMonth()] ?? "",
    date.getFullYear(),
  );
}

type Moved = Pick<AvailabilitiesState["rescheduling"], "prevReservation" | "nextReservation">;

function rescheduleMessage(KIV: Kiv, { prevReservation: from, nextReservation: to }: Moved): string {
  if (empty(from) || empty(to)) return "";
  const dates = [from, to].map(({ start_date }) => longDate(KIV, start_date));
  return t("Reschedule Confirm Change", [from.startTime, to.startTime, ...dates]);
}

interface Detail {
  icon: UiIconName;
  text: string;
  /** Says that it is not what the appointment had so far. */
  change?: string;
}

/** With whom and where it will be: the only free times that week may be another doctor's, or in another town. */
function newDetails(KIV: Kiv, { prevReservation: from, nextReservation: to }: Moved): Detail[] {
  const differs = (name: "resourceid" | "areaid") => String(from[name] ?? "") !== String(to[name] ?? "");
  const doctor: Detail = {
    icon: "UserDoctorLight",
    text: to.resourceName ?? "",
    change: differs("resourceid") ? t("Kiv Reschedule Other Doctor") : undefined,
  };
  const place: Detail = {
    icon: "LocationDotSolid",
    text: [to.areaTitle, to.city].filter(Boolean).join(", "),
    change: differs("areaid") ? t("Kiv Reschedule Other Place") : undefined,
  };
  return [...(isHiddenResource(KIV, to) ? [] : [doctor]), ...(isHiddenArea(KIV, to) ? [] : [place])].filter(
    ({ text }) => text !== "",
  );
}

export function RescheduleConfirmDialog() {
  const KIV = useKiv();
  const rescheduling = useAvailabilities((state) => state.rescheduling);
  const confirm = useStoreAction(confirmUpdate);
  const close = useStoreAction(clearRescheduleDialog);
  const isMobile = useMobileForm();
  if (!rescheduling.confirmDialog) return null;
  const { loading } = rescheduling;
  return (
    <Question
      label={t("Kiv Reschedule Button")}
      fullScreen={isMobile}
      status={loading && <SvgSpinner size="small" />}
      answers={[
        { text: t("Callbacks Reason No"), onClick: () => !loading && close() },
        { text: t("Yes"), onClick: () => !loading && void confirm(), isPrimary: true },
      ]}
    >
      {rescheduleMessage(KIV, rescheduling)}
      <ul className="qv-slot-question__details">
        {newDetails(KIV, rescheduling).map(({ icon, text, change }) => (
          <li key={icon}>
            <UiIcon name={icon} size="medium" />
            <span>{text}</span>
            {change && <UiChip color="warning_light" data={{ label: change, color: "warning" }} />}
          </li>
        ))}
      </ul>
    </Question>
  );
}
