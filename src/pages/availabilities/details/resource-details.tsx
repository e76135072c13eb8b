/*
 * Shows the doctor's name, rating and languages, each of which vanishes if `showResource` is
 * empty. The kit components receive the raw review values and language codes and do the rest.
 */
import { UiDoctorLanguages, UiDoctorRating } from "../../../kit/index.ts";
import { empty } from "../../../utilities/emptiness.ts";

interface ResourceNameLinkProps {
  name?: string;
  cvLink?: string;
  show?: boolean;
  /** True if the name is the heading of the slots below it. */
  isHeading?: boolean;
}

export function ResourceNameLink({ name, cvLink, show, isHeading }: ResourceNameLinkProps) {
  if (empty(show)) return null;
  // A name above its slots becomes a heading, so screen reader users can jump from doctor to
  // doctor; elsewhere it is a plain block. Without a CV link the name is plain text in either
  // case.
  const Tag = isHeading ? "h2" : "div";
  return (
    <Tag className="qv-slot-name">
      {empty(cvLink) ? (
        name
      ) : (
        <a href={cvLink} target="_blank" rel="noopener noreferrer">
          {name}
        </a>
      )}
    </Tag>
  );
}

interface ResourceReviewsProps {
  showResource?: boolean;
  resources_avg_review?: number | string;
  resources_privacy_review?: unknown;
}

export const ResourceReviews = ({
  showResource,
  resources_avg_review,
  resources_privacy_review,
}: ResourceReviewsProps) =>
  !empty(showResource) && <UiDoctorRating average={resources_avg_review} isPublic={resources_privacy_review} />;

interface ResourceLanguagesProps {
  resources_langs?: readonly string[];
  showResource?: boolean;
}

export const ResourceLanguages = ({ resources_langs, showResource }: ResourceLanguagesProps) =>
  !empty(showResource) && <UiDoctorLanguages codes={resources_langs} />;
