import {
  getMonthsArray,
  getWeekDaysArrayFromSunday,
  humanDateLongFormat,
  humanDateToDateObj,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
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

export function rescheduleMessage(KIV: Kiv, { prevReservation: from, nextReservation: to }: Moved): string {
  if (empty(from) || empty(to)) return "";
  const dates = [from, to].map(({ start_date }) => longDate(KIV, start_date));
  return t("Reschedule Confirm Change", [from.startTime, to.startTime, ...dates]);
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
    </Question>
  );
}
