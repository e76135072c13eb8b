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

/**
 * Returns an `Intl.DisplayNames`, which converts language codes to names. It is cached, because creating it is slow and
 * every row of a list needs it.
 */
const getLanguageNameFormatter = memoize((lang: string) => new Intl.DisplayNames([lang], { type: "language" }));

export function UiDoctorLanguages({ codes = [] }: { codes?: readonly string[] | null }) {
  const KIV = useKiv();
  const languageCodes = (codes ?? []).filter(isLanguageCode);
  if (!KIV.config.isSettingOn("showResourceLangs") || languageCodes.length === 0) return null;
  const nameFormatter = getLanguageNameFormatter(document.documentElement.lang || "en");
  const flagsUrl = `${KIV.config.getKivImageBaseUrl()}/countries-flags`;
  return (
    <div className="ui-doctor-languages">
      <span>{t("Kiv Doctor Spoken Languages")}</span>
      {languageCodes.map((code) => (
        // If there is no flag image for a language, the browser shows the language's name from `alt`.
        <img
          key={code}
          src={`${flagsUrl}/${code}.svg`}
          alt={nameFormatter.of(code)}
          title={nameFormatter.of(code)}
          height={14}
        />
      ))}
    </div>
  );
}
