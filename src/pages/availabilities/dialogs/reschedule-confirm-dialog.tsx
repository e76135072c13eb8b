import { formatAppointmentTime, formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiChip, UiIcon, type UiIconName, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { patientInQuestion } from "../../../records/reservation-patient.ts";
import { isReservationResourceVisible } from "../../../records/reservation-status.ts";
import { toldApart } from "../../../records/user-fields.ts";
import { isSameStart } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isHiddenResource } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  clearRescheduleDialog,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { confirmUpdate } from "../../../visit/store/send-move.ts";
import { Question } from "./question.tsx";

type Moved = Pick<AvailabilitiesState["rescheduling"], "prevReservation" | "nextReservation">;

function rescheduleMessage(KIV: Kiv, { prevReservation: from, nextReservation: to }: Moved): string {
  if (empty(from) || empty(to)) return "";
  const dates = [from, to].map(({ start_date }) => formatWeekdayDayMonth(KIV, start_date ?? ""));
  return t("Reschedule Confirm Change", [
    formatClockTime(KIV, from.startTime),
    formatClockTime(KIV, to.startTime),
    ...dates,
  ]);
}

/** The answers name what tells the two appointments apart: the day, or else the time, the doctor or the place. */
function answerTexts(KIV: Kiv, { prevReservation: from, nextReservation: to }: Moved): { keep: string; move: string } {
  const day = (text?: string | null) => formatAppointmentTime(KIV, text ?? "");
  const isSameHour = isSameStart({ startTime: from.startTime }, { startTime: to.startTime });
  const time = [from, isSameHour ? from : to].map(({ startTime }) => formatClockTime(KIV, startTime));
  const isDoctorNamed = isReservationResourceVisible(KIV, from) && !isHiddenResource(KIV, to);
  const others = [
    ...(isDoctorNamed ? [[from.name, to.resourceName]] : []),
    ...(empty(to.isHiddenArea) ? [[from.areaTitle, to.areaTitle]] : []),
  ];
  const named = [[day(from.start_date), day(to.start_date)], ...(isSameHour ? others : [])].find(
    ([before, after]) => before && after && before !== after,
  );
  if (!named) return { keep: t("Kiv Reschedule Keep Time", [time[0]]), move: t("Kiv Reschedule Move Time", [time[1]]) };
  return { keep: t("Kiv Reschedule Keep", [named[0]]), move: t("Kiv Reschedule Move", [named[1]]) };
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
  const patient: Detail = { icon: "UserLight", text: toldApart(KIV, patientInQuestion(KIV, from), from.birthday) };
  const reserved: Detail = {
    icon: "CalendarLight",
    text: empty(to.reserved) ? "" : formatClockTime(KIV, to.startTime),
    change: t("Slot Reserved"),
  };
  return [
    patient,
    ...(isHiddenResource(KIV, to) ? [] : [doctor]),
    ...(empty(to.isHiddenArea) ? [place] : []),
    reserved,
  ].filter(({ text }) => text !== "");
}

export function RescheduleConfirmDialog() {
  const KIV = useKiv();
  const rescheduling = useAvailabilities((state) => state.rescheduling);
  const confirm = useStoreAction(confirmUpdate);
  const close = useStoreAction(clearRescheduleDialog);
  if (!rescheduling.confirmDialog) return null;
  const { loading } = rescheduling;
  const { keep, move } = answerTexts(KIV, rescheduling);
  return (
    <Question
      title={t("Kiv Reschedule Button")}
      isWorking={loading}
      answers={[
        { text: keep, onClick: close },
        { text: move, onClick: confirm, isPrimary: true },
      ]}
    >
      {rescheduleMessage(KIV, rescheduling)}
      <ul className="qv-slot-question__details">
        {newDetails(KIV, rescheduling).map(({ icon, text, change }) => (
          <li key={icon}>
            <UiIcon name={icon} size="medium" />
            <div>
              {text} {change && <UiChip color="warning_light" data={{ label: change, color: "warning" }} />}
            </div>
          </li>
        ))}
      </ul>
    </Question>
  );
}
