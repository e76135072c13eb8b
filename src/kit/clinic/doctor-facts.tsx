/*
 * Shows facts about a doctor: a star rating and flags for the spoken languages. Each part has its
 * own setting and renders nothing if that is off or there is no usable data.
 */
import { memoize } from "underscore";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { convertMeasureOrder } from "../../utilities/numbers.ts";
import { UiRating } from "../display/rating.tsx";
import { useKiv } from "../kiv-context.ts";
import "./doctor-facts.css";

interface UiDoctorRatingProps {
  /** Percentage. */
  average?: number | string;
  /** Whether the doctor agrees. */
  isPublic?: unknown;
}

export function UiDoctorRating({ average, isPublic }: UiDoctorRatingProps) {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn("showDoctorReviews") || empty(isPublic) || empty(average)) return null;
  // Drops decimals, so "87.9" becomes 87. Text that does not start with a number gives NaN, which
  // turns into 0.
  const percent = Number.parseInt(String(average), 10) || 0;
  return <UiRating value={convertMeasureOrder(percent, 100, 5)} />;
}

/**
 * Accepts exactly two letters in either case: "de" passes, "deu" and "de-AT" do not. The codes
 * become part of an image path, and `Intl.DisplayNames` throws on malformed ones, so they must be
 * filtered first.
 */
const isLanguageCode = (code: string) => /^[a-z]{2}$/i.test(code);

/** Made once: the browser takes its time to find the names, and each row asks for some. */
const languageNames = memoize((lang: string) => new Intl.DisplayNames([lang], { type: "language" }));

export function UiDoctorLanguages({ codes = [] }: { codes?: readonly string[] | null }) {
  const KIV = useKiv();
  // The default value covers only undefined, so null needs the fallback here.
  const known = (codes ?? []).filter(isLanguageCode);
  if (!KIV.config.isSettingOn("showResourceLangs") || known.length === 0) return null;
  // Names appear in the page's language. The fallback is needed because an empty language tag
  // would make `Intl.DisplayNames` throw.
  const names = languageNames(document.documentElement.lang || "en");
  const folder = `${KIV.config.getKivImageBaseUrl()}/countries-flags`;
  return (
    <div className="ui-doctor-languages">
      <span>{t("Kiv Doctor Spoken Languages")}</span>
      {known.map((code) => (
        // Without a flag its name shows.
        <img key={code} src={`${folder}/${code}.svg`} alt={names.of(code)} title={names.of(code)} height={14} />
      ))}
    </div>
  );
}
