import { noteMarkup } from "../../../kit/clinic/note-markup.ts";
import { UiDivider, UiTitleText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isComing } from "./appointment-options.tsx";
import { informationTexts, preparationText } from "./texts.ts";

/** Whoever has to come fasting reads it beside the time, as long as it is to come. */
export function Preparation({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const preparation = preparationText(KIV, reservation);
  return isComing(KIV, reservation) && !empty(preparation.text) && <UiTitleText {...preparation} />;
}

export function InformationBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const above = isComing(KIV, reservation) && preparationText(KIV, reservation).title;
  const texts = informationTexts(KIV, reservation).filter(({ title }) => title !== above);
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
