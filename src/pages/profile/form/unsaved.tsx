import { UiButton, UiNotice } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";

interface UnsavedProps {
  /** What has been typed and not saved; none for somebody who has no record to compare with. */
  labels: readonly string[];
  onDiscard(): void;
}

/** Says that the form holds more than the clinic's record, which nobody could tell by the look. */
export const Unsaved = ({ labels, onDiscard }: UnsavedProps) => (
  <div role="status" data-e2eid="profile-unsaved">
    <UiNotice type="warning">
      <div className="qv-profile__unsaved">
        <span>
          <strong>{t("Kiv Profile Not Saved")}</strong>
          {labels.length > 0 && `: ${labels.join(", ")}`}
        </span>
        <UiButton type="light" size="small" onClick={onDiscard}>
          {t("Kiv Profile Discard")}
        </UiButton>
      </div>
    </UiNotice>
  </div>
);
