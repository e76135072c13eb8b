import { UiButton, UiNotice } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";

interface UnsavedChangesNoticeProps {
  /** Labels of the changed fields. Empty for a new person. */
  labels: readonly string[];
  onDiscard(): void;
}

/** Warns that the form contains restored changes that are not saved yet. */
export const UnsavedChangesNotice = ({ labels, onDiscard }: UnsavedChangesNoticeProps) => (
  <div role="status" data-e2eid="profile-unsaved">
    <UiNotice type="warning">
      <div className="qv-profile__unsaved">
        <span>
          <strong>{t("Kiv Profile Not Saved")}</strong>
          {labels.length > 0 && <span>{`: ${labels.join(", ")}`}</span>}
        </span>
        <UiButton type="light" size="small" onClick={onDiscard}>
          {t("Kiv Profile Discard")}
        </UiButton>
      </div>
    </UiNotice>
  </div>
);
