/*
 * Fills the waiting time with one advert at a time, a spinner and a line that says what is going
 * on. The adverts are read once and rotate by a timer, while the reason follows the booking step
 * in the store.
 */
import { useEffect, useState } from "react";
import { UiText, useKiv } from "../../../kit/index.ts";
import { type BookingStep, useAvailabilities } from "../../../scheduling/store/index.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { createAdvertisingFunctions } from "../../../shell/advertising.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

const ADVERT_DURATION_MS = 10_000;

/** Translation keys of the reason for the wait. Other steps have no text. */
const LOADING_REASON_KEYS: Partial<Record<BookingStep, string>> = {
  sending: "Kiv Booking Sending",
  crowded: "Kiv Booking Sending",
  unknown: "Kiv Booking Looking Up",
  booked: "Kiv Booking Next Page",
};

/** Replaces the page while the platform works. Shows the clinic's adverts meanwhile. */
export function SummaryLoadingAdvertising() {
  const KIV = useKiv();
  // The initialiser runs on mount and not on later renders, so the list keeps its identity and a
  // render does not restart the timer below.
  const [adverts] = useState(() => createAdvertisingFunctions(KIV).getAdvertisers());
  const [shownIndex, setShownIndex] = useState(0);
  useEffect(() => {
    if (adverts.length < 2) return;
    // One timeout per advert: the new index runs the effect again, which starts the next. With
    // three adverts, index 2 leads to (2 + 1) % 3 = 0.
    const timer = setTimeout(() => setShownIndex((shownIndex + 1) % adverts.length), ADVERT_DURATION_MS);
    return () => clearTimeout(timer);
  }, [adverts, shownIndex]);

  const step = useAvailabilities((state) => state.bookingStep);
  const hasFiles = useAvailabilities((state) => state.uploadDocument.documents.data.length > 0);
  const reasonKey = step === "booked" && hasFiles ? "Kiv Booking Files Sending" : LOADING_REASON_KEYS[step];
  // An empty list gives undefined here, and the default object then leaves just the spinner and
  // the reason.
  const { title, text, image, link } = adverts[shownIndex] ?? {};
  return (
    <div className="qv-summary-loading">
      {!empty(title) && <h2>{title}</h2>}
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      {!empty(text) && <UiText size="medium" isClinicText dangerouslySetInnerHTML={text} />}
      {!empty(image) && <img src={image} alt="" />}
      {!empty(link) && (
        <a href={externalLinkProtocolValidator(KIV, link) ?? undefined} target="_blank" rel="noopener">
          {link}
        </a>
      )}
      <SvgSpinner size="medium" />
      <p role="status">{reasonKey && t(reasonKey)}</p>
    </div>
  );
}
