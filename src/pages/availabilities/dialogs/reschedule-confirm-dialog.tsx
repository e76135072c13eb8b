/*
 * Asks the user to confirm moving an appointment to the chosen slot. The component reads the old
 * and the new appointment from the store's `rescheduling` state, and three helpers turn this pair
 * into the question, the two button texts and the list of details. The helpers change nothing: the
 * answers run store actions, and the dialog is shown for as long as `confirmDialog` is set.
 */
import {
  formatAppointmentDateTime,
  formatClockTime,
  formatWeekdayDayMonth,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiChip, UiIcon, type UiIconName, useKiv } from "../../../kit/index.ts";
import { getPatientNameForStaffAndFamilies } from "../../../records/reservation-patient.ts";
import { isReservationResourceVisible } from "../../../records/reservation-status.ts";
import { addBirthdayToNameForStaff } from "../../../records/user-fields.ts";
import { isHiddenResource } from "../../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  closeRescheduleDialog,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { confirmUpdate } from "../../../scheduling/store/send-reschedule.ts";
import { t } from "../../../translations/translator.ts";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { QuestionDialog } from "./question-dialog.tsx";

type RescheduledSlots = Pick<AvailabilitiesState["rescheduling"], "prevReservation" | "nextReservation">;

function formatRescheduleMessage(
  KIV: Kiv,
  { prevReservation: previousSlot, nextReservation: nextSlot }: RescheduledSlots,
): string {
  // The question compares two appointments, so it stays empty if one of them is missing.
  if (empty(previousSlot) || empty(nextSlot)) return "";
  // The translation gets four values in a fixed order: old time, new time, old day, new day.
  const dates = [previousSlot, nextSlot].map(({ start_date }) => formatWeekdayDayMonth(KIV, start_date ?? ""));
  return t("Reschedule Confirm Change", [
    formatClockTime(KIV, previousSlot.startTime),
    formatClockTime(KIV, nextSlot.startTime),
    ...dates,
  ]);
}

/**
 * Returns the button texts. They name the first difference between the two appointments: the day, or else the time, the
 * doctor or the location.
 */
function getButtonTexts(
  KIV: Kiv,
  { prevReservation: previousSlot, nextReservation: nextSlot }: RescheduledSlots,
): { keep: string; move: string } {
  const formatDay = (text?: string | null) => formatAppointmentDateTime(KIV, text ?? "");
  const isSameHour = isSameStartTime({ startTime: previousSlot.startTime }, { startTime: nextSlot.startTime });
  // If both start at the same time, both texts are formatted from the old slot, so they cannot
  // differ just because the two records write the time differently.
  const times = [previousSlot, isSameHour ? previousSlot : nextSlot].map(({ startTime }) =>
    formatClockTime(KIV, startTime),
  );
  // A doctor's name may appear on a button only if it may be shown for both appointments.
  const isDoctorNamed = isReservationResourceVisible(KIV, previousSlot) && !isHiddenResource(KIV, nextSlot);
  const otherDifferences = [
    ...(isDoctorNamed ? [[previousSlot.name, nextSlot.resourceName]] : []),
    ...(empty(nextSlot.isHiddenArea) ? [[previousSlot.areaTitle, nextSlot.areaTitle]] : []),
  ];
  // The order of the pairs is their priority, and a pair with a missing value is skipped. From
  // Monday 9:00 to Tuesday 10:00, the buttons name the days. With the same day and time but
  // another doctor, they name the doctors.
  const difference = [
    [formatDay(previousSlot.start_date), formatDay(nextSlot.start_date)],
    ...(isSameHour ? otherDifferences : []),
  ].find(([previous, next]) => previous && next && previous !== next);
  // Reached from Monday 9:00 to Monday 10:00: the days are equal, and the doctor and location were
  // left out because the time differs. Also reached if no difference can be named.
  if (!difference)
    return { keep: t("Kiv Reschedule Keep Time", [times[0]]), move: t("Kiv Reschedule Move Time", [times[1]]) };
  return { keep: t("Kiv Reschedule Keep", [difference[0]]), move: t("Kiv Reschedule Move", [difference[1]]) };
}

interface NewSlotDetail {
  icon: UiIconName;
  text: string;
  /** A label behind the text, such as "Other specialist" if the new slot is with another doctor. */
  change?: string;
}

/**
 * Returns the patient, and the doctor and location of the new slot unless they are hidden, because a free slot may be
 * with another doctor or in another town. Also says whether the new slot is reserved.
 */
function getNewSlotDetails(
  KIV: Kiv,
  { prevReservation: previousSlot, nextReservation: nextSlot }: RescheduledSlots,
): NewSlotDetail[] {
  // Compares as text, so the ids 5 and "5" are equal, and null equals undefined. An id that only
  // one of the slots has counts as a change.
  const hasChanged = (name: "resourceid" | "areaid") =>
    String(previousSlot[name] ?? "") !== String(nextSlot[name] ?? "");
  const doctor: NewSlotDetail = {
    icon: "UserDoctorLight",
    text: nextSlot.resourceName ?? "",
    change: hasChanged("resourceid") ? t("Kiv Reschedule Other Doctor") : undefined,
  };
  const place: NewSlotDetail = {
    icon: "LocationDotSolid",
    text: [nextSlot.areaTitle, nextSlot.city].filter(Boolean).join(", "),
    change: hasChanged("areaid") ? t("Kiv Reschedule Other Place") : undefined,
  };
  const patient: NewSlotDetail = {
    icon: "UserLight",
    text: addBirthdayToNameForStaff(KIV, getPatientNameForStaffAndFamilies(KIV, previousSlot), previousSlot.birthday),
  };
  // The row gets a text only if the slot is reserved. Otherwise the filter below removes it
  // together with its label.
  const reservedSlot: NewSlotDetail = {
    icon: "CalendarLight",
    text: empty(nextSlot.reserved) ? "" : formatClockTime(KIV, nextSlot.startTime),
    change: t("Slot Reserved"),
  };
  // Rows without a text are dropped, even if they have a change label. The dialog uses the icon as
  // the React key, so each row needs an icon of its own.
  return [
    patient,
    ...(isHiddenResource(KIV, nextSlot) ? [] : [doctor]),
    ...(empty(nextSlot.isHiddenArea) ? [place] : []),
    reservedSlot,
  ].filter(({ text }) => text !== "");
}

export function RescheduleConfirmDialog() {
  const KIV = useKiv();
  const rescheduling = useAvailabilities((state) => state.rescheduling);
  const confirm = useStoreAction(confirmUpdate);
  const close = useStoreAction(closeRescheduleDialog);
  // Must stay below the hooks, because React needs the same hooks in every render.
  if (!rescheduling.confirmDialog) return null;
  // While this is true, both buttons are disabled, so the user can neither confirm twice nor keep
  // the old appointment halfway through.
  const { loading } = rescheduling;
  const { keep, move } = getButtonTexts(KIV, rescheduling);
  return (
    <QuestionDialog
      title={t("Kiv Reschedule Button")}
      isPrimaryLoading={loading}
      answers={[
        { text: keep, onClick: close },
        { text: move, onClick: confirm, isPrimary: true },
      ]}
    >
      {formatRescheduleMessage(KIV, rescheduling)}
      <ul className="qv-slot-question__details">
        {getNewSlotDetails(KIV, rescheduling).map(({ icon, text, change }) => (
          <li key={icon}>
            <UiIcon name={icon} size="medium" />
            <div>
              {text} {change && <UiChip color="warning_light" data={{ label: change, color: "warning" }} />}
            </div>
          </li>
        ))}
      </ul>
    </QuestionDialog>
  );
}
