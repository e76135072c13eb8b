import { t } from "../../phrases/translator.ts";
import type { UiIconSize } from "../theme/theme.ts";
import "./rating.css";

const STARS = 5;

/** A list shows a rating in each row: all its stars are one line, where icons would be most of what is drawn. */
const star = "l2.7 6.3 6.8.6-5.1 4.5 1.5 6.7-5.9-3.5-5.9 3.5 1.5-6.7-5.1-4.5 6.8-.6z";
const stars = `M12 2.5${Array(STARS).fill(star).join("m24 0")}`;

/** An average score as stars; the last full star is cut where the score ends. */
export function UiRating({ value, size = "standard" }: { value: number; size?: UiIconSize }) {
  const score = Math.min(STARS, Math.max(0, Number(value) || 0));
  return (
    <svg
      className="ui-rating"
      viewBox={`0 0 ${24 * STARS} 24`}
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
