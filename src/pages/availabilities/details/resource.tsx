/*
 * Shows the doctor's name, rating and languages, and decides here whether each may appear. All
 * three need the doctor to be shown; rating and languages also depend on a setting of the
 * instance. Browser APIs supply the language names, and the flags come from the image folder.
 */
import { memoize } from "underscore";
import { UiRating, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { convertMeasureOrder } from "../../../utilities/numbers.ts";
import { UrlHelpers } from "../../../utilities/url-helpers.ts";

interface ResourceNameLinkProps {
  name?: string;
  cvLink?: string;
  show?: boolean;
}

export function ResourceNameLink({ name, cvLink, show }: ResourceNameLinkProps) {
  if (empty(show)) return null;
  return (
    <div className="qv-slot-name">
      {empty(cvLink) ? (
        name
      ) : (
        <a href={cvLink} target="_blank" rel="noopener noreferrer">
          {name}
        </a>
      )}
    </div>
  );
}

interface ResourceReviewsProps {
  showResource?: boolean;
  resources_avg_review?: number | string;
  resources_privacy_review?: unknown;
}

export function ResourceReviews({
  showResource,
  resources_avg_review,
  resources_privacy_review,
}: ResourceReviewsProps) {
  const KIV = useKiv();
  const needed = [
    KIV.config.getInstanceConfig("showDoctorReviews"),
    resources_privacy_review,
    resources_avg_review,
    showResource,
  ];
  // One empty value is enough to drop the rating, so a doctor without reviews gets no stars
  // instead of zero.
  if (needed.some((each) => empty(each))) return null;
  // The average counts as a percentage: "87.5" is cut to 87 and then converted from a scale of 100
  // to one of 5. Text that is no number becomes 0.
  const percent = Number.parseInt(String(resources_avg_review), 10) || 0;
  return <UiRating value={convertMeasureOrder(percent, 100, 5)} />;
}

/**
 * Must run before the names are looked up, because `Intl.DisplayNames` throws on malformed codes
 * and one bad entry would break the whole row.
 */
const isLanguageCode = (code: string) => /^[a-z]{2}$/i.test(code);

/** Made once: the browser takes its time to find the names, and each row asks for some. */
const languageNames = memoize((lang: string) => new Intl.DisplayNames([lang], { type: "language" }));

interface ResourceLanguagesProps {
  resources_langs?: readonly string[];
  showResource?: boolean;
}

export function ResourceLanguages({ resources_langs = [], showResource }: ResourceLanguagesProps) {
  const KIV = useKiv();
  const codes = resources_langs.filter(isLanguageCode);
  if (empty(KIV.config.getInstanceConfig("showResourceLangs")) || empty(showResource) || codes.length === 0)
    return null;
  // Names appear in the language of the page. The fallback is needed because an empty `lang` is no
  // valid locale and the constructor would throw.
  const names = languageNames(document.documentElement.lang || "en");
  const folder = `${UrlHelpers.getImageBaseUrl(isMobileApp())}/countries-flags`;
  return (
    <div className="qv-slot-languages">
      <span>{t("Kiv Doctor Spoken Languages")}</span>
      {codes.map((code) => (
        // Without a flag its name shows.
        <img key={code} src={`${folder}/${code}.svg`} alt={names.of(code)} title={names.of(code)} height={14} />
      ))}
    </div>
  );
}
