import { type KeyboardEvent, type TouchEvent, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView, UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useHiddenBottomBar } from "../../../shell/components/index.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import "./carousel.css";

export const carouselType = (KIV: Kiv): number => wholeNumber(KIV.config.getInstanceConfig("typeOfCarousel"));

export function carouselImages(KIV: Kiv, firstTime: boolean): string[] {
  const setting = firstTime ? "firstTimeUserCarouselImages" : "firstAccessLatestVersionCarouselImages";
  return (KIV.config.getInstanceConfig(setting) ?? []).filter(Boolean);
}

/** Finger movement, in pixels, that means going on. */
const SWIPE = 50;

const motion = (): ScrollBehavior =>
  window.matchMedia?.("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth";

/** Pictures that fill the screen before the first look at the home page. */
function Carousel({ images }: { images: string[] }) {
  const KIV = useKiv();
  const slides = useRef<HTMLUListElement>(null);
  const touched = useRef<{ x: number; wasLast: boolean }>(undefined);
  const [current, setCurrent] = useState(0);
  const isLast = current === images.length - 1;
  const hasButton = carouselType(KIV) === KIV.constants.IMAGES_AND_BUTTONS_CAROUSEL;
  const leave = () => KIV.trigger("home");

  useHiddenBottomBar();

  const goTo = (slide: number) => {
    const list = slides.current;
    const place = Math.max(0, Math.min(slide, images.length - 1));
    list?.scrollTo({ left: place * list.clientWidth, behavior: motion() });
  };
  const follow = () => {
    const { scrollLeft = 0, clientWidth = 1 } = slides.current ?? {};
    setCurrent(Math.round(scrollLeft / (clientWidth || 1)));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    if (step > 0 && isLast && !hasButton) leave();
    else goTo(current + step);
  };
  const onTouchStart = ({ touches }: TouchEvent) => {
    touched.current = { x: touches[0]?.clientX ?? 0, wasLast: isLast };
  };
  const onTouchEnd = ({ changedTouches }: TouchEvent) => {
    const start = touched.current;
    const moved = (start?.x ?? 0) - (changedTouches[0]?.clientX ?? 0);
    if (start?.wasLast && moved > SWIPE && !hasButton) leave();
  };

  // Outside the page, whose place ends at the bars above and below.
  return createPortal(
    <section className="qv-slider-app" aria-label={t("KIV Carousel Label")}>
      <ul
        ref={slides}
        className="qv-slider-app__slides"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move what scrolls
        tabIndex={0}
        aria-label={t("KIV Carousel Pictures")}
        onScroll={follow}
        onKeyDown={onKeyDown}
        onTouchStart={onTouchStart}
        onTouchEnd={onTouchEnd}
        onClick={() => isLast && !hasButton && leave()}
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
            className={position === current ? "active" : undefined}
            aria-label={t("KIV Carousel Picture", [position + 1, images.length])}
            aria-current={position === current}
            onClick={() => goTo(position)}
          />
        ))}
      </div>
      {/* Where a swipe is the way on, the button is for those who have no finger on the screen. */}
      <div className={hasButton ? "qv-slider-app__skip" : "qv-slider-app__skip qv-slider-app__skip--aside"}>
        <UiButton size="small" onClick={leave}>
          {t("KIV Carousel Skip")}
        </UiButton>
      </div>
    </section>,
    document.body,
  );
}

export const carouselView = (KIV: Kiv, images: string[]) => kitView(KIV, <Carousel images={images} />);
