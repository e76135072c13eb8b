import { useEffect, useState } from "react";
import { UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { advertising } from "../../../shell/advertising.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type BookingStep, useAvailabilities } from "../../../visit/store/index.ts";

const PERIOD = 10_000;

/** What the wait is for; a page that is only being prepared needs no words. */
const reasons: Partial<Record<BookingStep, string>> = {
  sending: "Kiv Booking Sending",
  crowded: "Kiv Booking Sending",
  unknown: "Kiv Booking Looking Up",
  booked: "Kiv Booking Next Page",
};

/** Takes the place of the page while the platform works; the clinic may use the time to tell something. */
export function SummaryLoadingAdvertising() {
  const KIV = useKiv();
  const [entries] = useState(() => advertising(KIV).getAdvertisers());
  const [shown, setShown] = useState(0);
  useEffect(() => {
    if (entries.length < 2) return;
    const timer = setTimeout(() => setShown((shown + 1) % entries.length), PERIOD);
    return () => clearTimeout(timer);
  }, [entries, shown]);

  const step = useAvailabilities((state) => state.bookingStep);
  const hasFiles = useAvailabilities((state) => state.uploadDocument.documents.data.length > 0);
  const reason = step === "booked" && hasFiles ? "Kiv Booking Files Sending" : reasons[step];
  const { title, text, image, link } = entries[shown] ?? {};
  return (
    <div className="qv-summary-loading">
      {!empty(title) && <h2>{title}</h2>}
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      {!empty(text) && <UiText size="medium" dangerouslySetInnerHTML={text} />}
      {!empty(image) && <img src={image} alt="" />}
      {!empty(link) && (
        <a href={externalLinkProtocolValidator(KIV, link) ?? undefined} target="_blank" rel="noopener">
          {link}
        </a>
      )}
      <SvgSpinner size="medium" />
      <p role="status">{reason && t(reason)}</p>
    </div>
  );
}
