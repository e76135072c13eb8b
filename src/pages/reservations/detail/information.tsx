import { noteMarkup } from "../../../kit/clinic/note-markup.ts";
import { UiDivider, UiTitleText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { informationTexts } from "./texts.ts";

export function InformationBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const texts = informationTexts(KIV, reservation);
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
