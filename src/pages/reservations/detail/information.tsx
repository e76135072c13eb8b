import { UiDivider, UiTitleText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { noteMarkup } from "./note.ts";
import { preparation, resourceNotice, serviceDescription } from "./texts.ts";

export function InformationBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const texts = [
    { title: t("Kiv Appointment Service Info"), text: serviceDescription(KIV, reservation) },
    { title: t("Kiv Appointment Service Requirements"), text: preparation(KIV, reservation) },
    { title: t("Kiv Resource Announcement"), text: resourceNotice(KIV, reservation) },
    {
      title: t("Kiv Insurance Instructions Reservation"),
      text: reservation.insurance_instructions_for_appointment ?? "",
    },
  ].filter(({ text }) => !empty(text));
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

/** The note of the booking. */
export function Notes({ reservation: { summary } }: { reservation: ReservationFields }) {
  if (!summary || empty(summary)) return null;
  return (
    <>
      <UiDivider />
      <UiTitleText title={t("Notes")} text={noteMarkup(summary)} />
    </>
  );
}
