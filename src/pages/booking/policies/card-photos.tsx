/*
 * Shows the photos that the caller passes in, or else fetches the stored ones by card id when the
 * caller asks for that. The hook settles first which photos to show and whether they are still
 * loading, and the slider then picks a spinner, the photos, a button for the camera or nothing.
 * Mobile devices get a scrollable strip with dots, other devices get the photos without the strip.
 */
import { type UIEvent, useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { UiButton, UiIcon, UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { getPolicyFrontImage, getPolicyRearImage } from "./requests.ts";

interface CardPhotoSliderProps {
  /** The front, then the back. */
  photos: readonly string[];
  /**
   * Marks the mobile photo box as invalid. The desktop button does not show it.
   */
  error: boolean;
  /**
   * Allows fetching by policyId, which happens only while photos is empty and policyId is not
   * null.
   */
  fetchRequired: boolean;
  policyId: Id | null;
  /** Opens the camera. Undefined if photos can no longer be taken. */
  onClick?: () => void;
}

async function fetchPhotos(KIV: Kiv, id: Id): Promise<string[]> {
  const front = await getPolicyFrontImage(KIV, id);
  const rear = await getPolicyRearImage(KIV, id);
  // A side without a body adds no entry, so the result holds zero, one or two images and no gaps.
  return [front, rear].flatMap((response) => response.return?.body || []);
}

function useFetchedCardPhotos({ photos, fetchRequired, policyId }: CardPhotoSliderProps) {
  const KIV = useKiv();
  const [storedPhotos, setStoredPhotos] = useState<string[]>();
  const shouldFetch = photos.length === 0 && fetchRequired && policyId !== null;
  useEffect(() => {
    if (!shouldFetch) return;
    // The cleanup clears this flag, so an answer that arrives after unmounting or after a change
    // of card does not set the state.
    let isCurrent = true;
    // A failed request becomes an empty list. Without that, storedPhotos would stay undefined and
    // the spinner would never end.
    fetchPhotos(KIV, policyId)
      .catch((): string[] => [])
      .then((images) => isCurrent && setStoredPhotos(images));
    return () => {
      isCurrent = false;
    };
  }, [KIV, shouldFetch, policyId]);
  // Undefined means that no answer has arrived yet, while an empty list means that there is
  // nothing to show.
  return { shown: shouldFetch ? (storedPhotos ?? []) : photos, isLoading: shouldFetch && !storedPhotos };
}

/** Shows the photos of an insurance card, or a button that takes them. */
export function CardPhotoSlider(props: CardPhotoSliderProps) {
  const isMobile = useKiv().config.isMobile();
  const { shown, isLoading } = useFetchedCardPhotos(props);
  const { onClick, error } = props;
  if (isLoading) return <LoadingPhotos isMobile={isMobile} />;
  if (shown.length > 0) return isMobile ? <PhotoStrip photos={shown} /> : <Photos photos={shown} />;
  if (!onClick) return null;
  if (!isMobile) {
    return (
      <div>
        <UiButton icon="CameraSolid" onClick={onClick}>
          {t("KIV Take Card Photos")}
        </UiButton>
      </div>
    );
  }
  return (
    <button type="button" className={`qv-card-photo-box${error ? " qv-card-photo-box--error" : ""}`} onClick={onClick}>
      <UiIcon name="CameraSolid" size="xl" />
      {t("KIV Take Card Photos")}
    </button>
  );
}

const LoadingPhotos = ({ isMobile }: { isMobile: boolean }) => (
  <div className="qv-card-photos">
    {(isMobile ? ["front"] : ["front", "rear"]).map((side) => (
      <div key={side} className="qv-card-photo-box">
        <UiSpinner />
        {!isMobile && <UiText>{t("KIV Images Loading")}</UiText>}
      </div>
    ))}
  </div>
);

const Photos = ({ photos }: { photos: readonly string[] }) => (
  <div className="qv-card-photos">
    {photos.map((photo, index) => (
      <img key={photo} src={photo} alt={t(index === 0 ? "Kiv Policy Photo Front" : "Kiv Policy Photo Rear")} />
    ))}
  </div>
);

const PHOTO_GAP_PX = 20;

function PhotoStrip({ photos }: { photos: readonly string[] }) {
  const [activeIndex, setActiveIndex] = useState(0);
  // One step is the strip's width plus the gap. With a width of 300, a scrollLeft of 320 gives 320
  // / 320 = 1, the second dot, and 150 gives 0.47, which rounds to the first.
  const updateActiveIndex = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent<HTMLElement>) =>
    setActiveIndex(Math.round(scrollLeft / (clientWidth + PHOTO_GAP_PX)));
  return (
    <div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users can only scroll this element if it can be focused */}
      <section className="qv-card-strip" tabIndex={0} aria-label={t("Kiv Policy Photos")} onScroll={updateActiveIndex}>
        <Photos photos={photos} />
      </section>
      <div className="qv-card-strip__dots" aria-hidden="true">
        {photos.map((photo, index) => (
          <span key={photo} className={index === activeIndex ? "is-active" : undefined} />
        ))}
      </div>
    </div>
  );
}
