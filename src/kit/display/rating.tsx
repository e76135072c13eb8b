import { t } from "../../translations/translator.ts";
import type { UiIconSize } from "../theme/theme.ts";
import "./rating.css";

const STAR_COUNT = 5;

/** All stars are one SVG path, because long lists show a rating in each row and separate icons would slow them down. */
const star = "l2.7 6.3 6.8.6-5.1 4.5 1.5 6.7-5.9-3.5-5.9 3.5 1.5-6.7-5.1-4.5 6.8-.6z";
const stars = `M12 2.5${Array(STAR_COUNT).fill(star).join("m24 0")}`;

/** Shows an average score as stars, the last one partly filled. */
export function UiRating({ value, size = "standard" }: { value: number; size?: UiIconSize }) {
  const score = Math.min(STAR_COUNT, Math.max(0, Number(value) || 0));
  return (
    <svg
      className="ui-rating"
      viewBox={`0 0 ${24 * STAR_COUNT} 24`}
      style={{ fontSize: `var(--ui-icon-${size})` }}
      role="img"
      aria-label={t("Stars Out Of Five", [score])}
    >
      <path d={stars} />
      <svg className="ui-rating__full" width={24 * score} aria-hidden="true">
        <path d={stars} />
      </svg>
    </svg>
  );
}
