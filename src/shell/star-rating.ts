/*
 * Draws a rating as two identical rows of icons, one nested in the other, where the width of the
 * inner row is the rating in percent. It finds its place through element ids that end in the
 * rating's id, and hides the loader even if there is no element for the stars.
 */
import { t } from "../translations/translator.ts";
import { toIntegerOrZero } from "../utilities/numbers.ts";

export type ShowStarRating = (average: unknown, ratingId: string | number, containerClass?: string) => void;

const STAR_COUNT = 5;

function createStarRow(className: string): HTMLElement {
  const stars = document.createElement("span");
  stars.className = className;
  for (let count = 0; count < STAR_COUNT; count++) {
    stars.append(Object.assign(document.createElement("span"), { className: "qv-icon-star" }));
  }
  return stars;
}

/** Shows a doctor's average rating (0 to 100) with five stars, which are filled from the left. */
export const showResourceRating: ShowStarRating = (average, ratingId, containerClass) => {
  document.getElementById(`rating-loader-${ratingId}`)?.classList.add("qv-hide");
  const element = document.getElementById(`doctor-rating-${ratingId}`);
  if (!element) return;
  // Keeps the value between 0 and 100, because it is used both as a CSS width and to calculate the
  // label.
  const percent = Math.min(100, Math.max(0, toIntegerOrZero(average)));

  const rating = document.createElement("div");
  rating.className = `qv-rating ${containerClass || "text-center"}`;
  rating.setAttribute("role", "img");
  // Screen readers get the number of stars instead of the percentage: 70 becomes 70 * 5 / 100 =
  // 3.5.
  rating.setAttribute("aria-label", t("Stars Out Of Five", [(percent * STAR_COUNT) / 100]));
  const stars = createStarRow("qv-rating__stars");
  const filledStars = createStarRow("qv-rating__filled");
  filledStars.style.width = `${percent}%`;
  stars.append(filledStars);
  rating.append(stars);
  // Replaces earlier content, so a second call does not add a second row.
  if (!(element instanceof HTMLInputElement)) return element.replaceChildren(rating);
  // Inserts the stars after the element if it is a hidden input, which cannot contain them.
  if (element.nextElementSibling?.matches(".qv-rating")) element.nextElementSibling.remove();
  element.after(rating);
};
