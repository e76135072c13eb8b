import { memoize } from "underscore";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { convertMeasureOrder } from "../../utilities/numbers.ts";
import { UiRating } from "../display/rating.tsx";
import { useKiv } from "../kiv-context.ts";
import "./doctor-rating-and-languages.css";

interface UiDoctorRatingProps {
  /** Average rating in percent. */
  average?: number | string;
  /** Whether the doctor allows the clinic to show the rating. */
  isPublic?: unknown;
}

export function UiDoctorRating({ average, isPublic }: UiDoctorRatingProps) {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn("showDoctorReviews") || empty(isPublic) || empty(average)) return null;
  const percent = Number.parseInt(String(average), 10) || 0;
  return <UiRating value={convertMeasureOrder(percent, 100, 5)} />;
}

const isLanguageCode = (code: string) => /^[a-z]{2}$/i.test(code);

/** Returns a cached `Intl.DisplayNames`, because creating one is slow and every row of a list needs it. */
const getLanguageDisplayNames = memoize((lang: string) => new Intl.DisplayNames([lang], { type: "language" }));

export function UiDoctorLanguages({ codes = [] }: { codes?: readonly string[] | null }) {
  const KIV = useKiv();
  const languageCodes = (codes ?? []).filter(isLanguageCode);
  if (!KIV.config.isSettingOn("showResourceLangs") || languageCodes.length === 0) return null;
  const names = getLanguageDisplayNames(document.documentElement.lang || "en");
  const flagsUrl = `${KIV.config.getKivImageBaseUrl()}/countries-flags`;
  return (
    <div className="ui-doctor-languages">
      <span>{t("Kiv Doctor Spoken Languages")}</span>
      {languageCodes.map((code) => (
        // If there is no flag image for a language, the browser shows the language's name from `alt`.
        <img key={code} src={`${flagsUrl}/${code}.svg`} alt={names.of(code)} title={names.of(code)} height={14} />
      ))}
    </div>
  );
}
