/*
 * Renders the clinic's texts about the appointment and the note from the booking. The preparation
 * text has two possible places: near the top while the appointment is upcoming, otherwise among
 * the other texts further down. Both places use the same helper and the same isUpcoming test,
 * which keeps the text from appearing twice.
 */
import { createNoteHtml } from "../../../kit/clinic/create-note-html.ts";
import { UiDivider, UiTitleText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getBeforeAppointmentInformation, getPreparationTitleAndText } from "./appointment-detail-texts.ts";
import { isUpcoming } from "./appointment-options.tsx";

/** Shows how to prepare for an upcoming appointment (such as fasting), near the top of the page. */
export function PreparationBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const preparation = getPreparationTitleAndText(KIV, reservation);
  return isUpcoming(KIV, reservation) && !empty(preparation.text) && <UiTitleText {...preparation} />;
}

export function BeforeAppointmentInformation({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  // For a past or cancelled appointment this is false, which equals no title, so the filter keeps
  // the preparation text in this list.
  const titleAbove = isUpcoming(KIV, reservation) && getPreparationTitleAndText(KIV, reservation).title;
  const texts = getBeforeAppointmentInformation(KIV, reservation).filter(({ title }) => title !== titleAbove);
  if (texts.length === 0) return null;
  return (
    <>
      <UiDivider />
      {texts.map((text) => (
        <UiTitleText key={text.title} {...text} />
      ))}
    </>
  );
}

export function BookingNote({ reservation: { summary } }: { reservation: ReservationFields }) {
  // Returns before the divider, so that no empty section with a heading remains.
  if (!summary || empty(summary)) return null;
  return (
    <>
      <UiDivider />
      <UiTitleText title={t("Notes")} text={createNoteHtml(summary)} />
    </>
  );
}
