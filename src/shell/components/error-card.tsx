import { faTriangleExclamation } from "@fortawesome/free-solid-svg-icons";
import { UiButton } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { EmptyStateCard } from "./empty-state-card.tsx";

interface ErrorCardProps {
  title: string;
  /** Why the content could not be fetched. Leave this out if an alert has already shown the reason. */
  reason?: string;
  /** Makes the title the page's main heading. */
  isPage?: boolean;
  onRetry?: () => void;
}

/** Replaces content that could not be fetched. */
export const ErrorCard = ({ title, reason, isPage, onRetry }: ErrorCardProps) => (
  <EmptyStateCard icon={faTriangleExclamation} title={title} text={reason} isPage={isPage}>
    {onRetry && <UiButton onClick={onRetry}>{t("Retry")}</UiButton>}
  </EmptyStateCard>
);
