import { type KeyboardEvent, type TouchEvent, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { Kiv } from "../../../core/kiv.ts";
import { createKitView, UiButton, useKiv } from "../../../kit/index.ts";
import { useHideBottomBar } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import "./carousel.css";

export const getCarouselType = (KIV: Kiv): number => toInteger(KIV.config.getInstanceConfig("typeOfCarousel"));

export function getCarouselImages(KIV: Kiv, isFirstRun: boolean): string[] {
  const setting = isFirstRun ? "firstTimeUserCarouselImages" : "firstAccessLatestVersionCarouselImages";
  return (KIV.config.getInstanceConfig(setting) ?? []).filter(Boolean);
}

/** Minimum length of a swipe that opens the home page from the last slide. */
const MIN_SWIPE_PX = 50;

const getScrollBehavior = (): ScrollBehavior =>
  window.matchMedia?.("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth";

/** Full-screen pictures that are shown before the home page, after the first start or an update of the phone app. */
function Carousel({ images }: { images: string[] }) {
  const KIV = useKiv();
  const slides = useRef<HTMLUListElement>(null);
  const touchStart = useRef<{ x: number; wasLast: boolean }>(undefined);
  const [currentSlide, setCurrentSlide] = useState(0);
  const isLast = currentSlide === images.length - 1;
  const hasButton = getCarouselType(KIV) === KIV.constants.IMAGES_AND_BUTTONS_CAROUSEL;
  const openHome = () => KIV.trigger("home");

  useHideBottomBar();

  const goTo = (slide: number) => {
    const list = slides.current;
    const targetSlide = Math.max(0, Math.min(slide, images.length - 1));
    list?.scrollTo({ left: targetSlide * list.clientWidth, behavior: getScrollBehavior() });
  };
  const updateCurrentSlide = () => {
    const { scrollLeft = 0, clientWidth = 1 } = slides.current ?? {};
    setCurrentSlide(Math.round(scrollLeft / (clientWidth || 1)));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    if (step > 0 && isLast && !hasButton) openHome();
    else goTo(currentSlide + step);
  };
  const onTouchStart = ({ touches }: TouchEvent) => {
    touchStart.current = { x: touches[0]?.clientX ?? 0, wasLast: isLast };
  };
  const onTouchEnd = ({ changedTouches }: TouchEvent) => {
    const start = touchStart.current;
    const distance = (start?.x ?? 0) - (changedTouches[0]?.clientX ?? 0);
    if (start?.wasLast && distance > MIN_SWIPE_PX && !hasButton) openHome();
  };

  // Rendered into `document.body`, because the page's own area ends at the bars above and below.
  return createPortal(
    <section className="qv-slider-app" aria-label={t("KIV Carousel Label")}>
      <ul
        ref={slides}
        className="qv-slider-app__slides"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users can only scroll this element if it can be focused
        tabIndex={0}
        aria-label={t("KIV Carousel Pictures")}
        onScroll={updateCurrentSlide}
        onKeyDown={onKeyDown}
        onTouchStart={onTouchStart}
        onTouchEnd={onTouchEnd}
        onClick={() => isLast && !hasButton && openHome()}
      >
        {images.map((image, position) => (
          <li key={image}>
            <img
              className="qv-slider-app-image"
              src={image}
              alt={t("KIV Carousel Picture", [position + 1, images.length])}
            />
          </li>
        ))}
      </ul>
      <div className="qv-slider-app__dots">
        {images.map((image, position) => (
          <button
            key={image}
            type="button"
            className={position === currentSlide ? "active" : undefined}
            aria-label={t("KIV Carousel Picture", [position + 1, images.length])}
            aria-current={position === currentSlide}
            onClick={() => goTo(position)}
          />
        ))}
      </div>
      {/*
       * Button that closes the carousel. If a swipe on the last picture closes the carousel too, touchscreens hide the
       * button until it gets the focus.
       */}
      <div className={hasButton ? "qv-slider-app__skip" : "qv-slider-app__skip qv-slider-app__skip--aside"}>
        <UiButton size="small" onClick={openHome}>
          {t("KIV Carousel Skip")}
        </UiButton>
      </div>
    </section>,
    document.body,
  );
}

export const createCarouselView = (KIV: Kiv, images: string[]) => createKitView(KIV, <Carousel images={images} />);
