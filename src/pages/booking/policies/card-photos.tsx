import { type UIEvent, useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiIcon, UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { getPolicyFrontImage, getPolicyRearImage } from "./requests.ts";

interface CardPhotoSliderProps {
  /** Front, then rear. */
  photos: readonly string[];
  error: boolean;
  /** Whether the platform has them. */
  fetchRequired: boolean;
  policyId: Id | null;
  /** Opens the camera; missing where photos are no longer taken. */
  onClick?: () => void;
}

async function fetchPhotos(KIV: Kiv, id: Id): Promise<string[]> {
  const front = await getPolicyFrontImage(KIV, id);
  const rear = await getPolicyRearImage(KIV, id);
  return [front, rear].flatMap((answer) => answer.return?.body || []);
}

function useStoredPhotos({ photos, fetchRequired, policyId }: CardPhotoSliderProps) {
  const KIV = useKiv();
  const [stored, setStored] = useState<string[]>();
  const isWanted = photos.length === 0 && fetchRequired && policyId !== null;
  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    fetchPhotos(KIV, policyId)
      .catch((): string[] => [])
      .then((images) => isCurrent && setStored(images));
    return () => {
      isCurrent = false;
    };
  }, [KIV, isWanted, policyId]);
  return { shown: isWanted ? (stored ?? []) : photos, isLoading: isWanted && !stored };
}

/** The photos of a card, or the way to take them. */
export function CardPhotoSlider(props: CardPhotoSliderProps) {
  const isMobile = useKiv().config.isMobile();
  const { shown, isLoading } = useStoredPhotos(props);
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
    {photos.map((photo, at) => (
      <img key={photo} src={photo} alt={t(at === 0 ? "Kiv Policy Photo Front" : "Kiv Policy Photo Rear")} />
    ))}
  </div>
);

const GAP = 20;

function PhotoStrip({ photos }: { photos: readonly string[] }) {
  const [active, setActive] = useState(0);
  const follow = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent<HTMLElement>) =>
    setActive(Math.round(scrollLeft / (clientWidth + GAP)));
  return (
    <div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <section className="qv-card-strip" tabIndex={0} aria-label={t("Kiv Policy Photos")} onScroll={follow}>
        <Photos photos={photos} />
      </section>
      <div className="qv-card-strip__dots" aria-hidden="true">
        {photos.map((photo, at) => (
          <span key={photo} className={at === active ? "is-active" : undefined} />
        ))}
      </div>
    </div>
  );
}
