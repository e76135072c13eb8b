import { faTriangleExclamation } from "@fortawesome/free-solid-svg-icons";
import { UiButton } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { StatusCard } from "./status-card.tsx";

interface ErrorCardProps {
  title: string;
  /** Why the content could not be fetched. Leave this out if an alert has already shown the reason. */
  reason?: string;
  /** Makes the title the page's main heading. */
  isPage?: boolean;
  onRetry?: () => void;
}

/** A card instead of content that could not be fetched. Show no alert in addition. */
export const ErrorCard = ({ title, reason, isPage, onRetry }: ErrorCardProps) => (
  <StatusCard icon={faTriangleExclamation} title={title} text={reason} isPage={isPage}>
    {onRetry && <UiButton onClick={onRetry}>{t("Retry")}</UiButton>}
  </StatusCard>
);
