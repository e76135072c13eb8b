import { UiNotice } from "../../../kit/index.ts";
import type { BookableUser } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

interface KeptValuesNoticeProps {
  person: BookableUser | null | undefined;
  /** Whether the form had values already when the patient was changed. */
  hadValuesBefore: boolean | undefined;
}

/** Warns that the typed values are kept after a change of the patient, because they may be about somebody else. */
export const KeptValuesNotice = ({ person, hadValuesBefore }: KeptValuesNoticeProps) =>
  person && hadValuesBefore ? (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Answers Stay", [person.name])}
    </UiNotice>
  ) : null;
