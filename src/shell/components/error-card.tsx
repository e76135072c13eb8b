import { faTriangleExclamation } from "@fortawesome/free-solid-svg-icons";
import { UiButton } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { StatusCard } from "./status-card.tsx";

interface ErrorCardProps {
  title: string;
  /** The clinic's reason. Leave it out if an alert has already shown it. */
  reason?: string;
  /** Makes the title the page's main heading. */
  isPage?: boolean;
  onRetry?: () => void;
}

/** Shown instead of content that could not be fetched. No alert is needed in addition. */
export const ErrorCard = ({ title, reason, isPage, onRetry }: ErrorCardProps) => (
  <StatusCard icon={faTriangleExclamation} title={title} text={reason} isPage={isPage}>
    {onRetry && <UiButton onClick={onRetry}>{t("Retry")}</UiButton>}
  </StatusCard>
);
