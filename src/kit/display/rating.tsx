import { t } from "../../phrases/translator.ts";
import type { UiColor, UiIconSize } from "../theme/theme.ts";
import { UiIcon } from "./icon.tsx";
import "./rating.css";

const STARS = [1, 2, 3, 4, 5];

/** An average score as stars; the last full star is cut where the score ends. */
export function UiRating({ value, size = "standard" }: { value: number; size?: UiIconSize }) {
  const score = Math.min(STARS.length, Math.max(0, Number(value) || 0));
  return (
    <span className="ui-rating" role="img" aria-label={t("Stars Out Of Five", [score])}>
      <Stars color="gainsboro" size={size} />
      <span className="ui-rating__full" style={{ width: `${(score / STARS.length) * 100}%` }}>
        <Stars color="caribbean_green" size={size} />
      </span>
    </span>
  );
}

const Stars = ({ color, size }: { color: UiColor; size: UiIconSize }) => (
  <span className="ui-rating__stars">
    {STARS.map((star) => (
      <UiIcon key={star} name="StarSolid" color={color} size={size} />
    ))}
  </span>
);
