import { faTriangleExclamation } from "@fortawesome/free-solid-svg-icons";
import { UiButton } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { StateCard } from "./state-card.tsx";

interface FailedCardProps {
  title: string;
  /** Why, in the clinic's words; none where the person has been told already. */
  reason?: string;
  /** Nothing else on the page has a heading. */
  isPage?: boolean;
  onRetry?: () => void;
}

/** Stands where something could not be fetched. It says why by itself: no alert repeats it. */
export const FailedCard = ({ title, reason, isPage, onRetry }: FailedCardProps) => (
  <StateCard icon={faTriangleExclamation} title={title} text={reason} isPage={isPage}>
    {onRetry && <UiButton onClick={onRetry}>{t("Retry")}</UiButton>}
  </StateCard>
);
