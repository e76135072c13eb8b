import { t } from "../phrases/translator.ts";
import { wholeOrZero } from "../utilities/numbers.ts";

export type StarRating = (average: unknown, ratingId: string | number, containerClass?: string) => void;

const STARS = 5;

function row(className: string): HTMLElement {
  const stars = document.createElement("span");
  stars.className = className;
  for (let count = 0; count < STARS; count++) {
    stars.append(Object.assign(document.createElement("span"), { className: "qv-icon-star" }));
  }
  return stars;
}

/** Draws a doctor's average (0 to 100) as stars, part of a star included. */
export const showResourceRating: StarRating = (average, ratingId, containerClass) => {
  document.getElementById(`rating-loader-${ratingId}`)?.classList.add("qv-hide");
  const element = document.getElementById(`doctor-rating-${ratingId}`);
  if (!element) return;
  const percent = Math.min(100, Math.max(0, wholeOrZero(average)));

  const rating = document.createElement("div");
  rating.className = `qv-rating ${containerClass || "text-center"}`;
  rating.setAttribute("role", "img");
  rating.setAttribute("aria-label", t("Stars Out Of Five", [(percent * STARS) / 100]));
  const stars = row("qv-rating__stars");
  const filled = row("qv-rating__filled");
  filled.style.width = `${percent}%`;
  stars.append(filled);
  rating.append(stars);
  if (!(element instanceof HTMLInputElement)) return element.replaceChildren(rating);
  // Some templates mark the place with a hidden field, which can hold nothing itself.
  if (element.nextElementSibling?.matches(".qv-rating")) element.nextElementSibling.remove();
  element.after(rating);
};
