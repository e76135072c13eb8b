import { UiNotice } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { BookableUser } from "../../../visit/store/index.ts";

interface AnswersNoticeProps {
  person: BookableUser | null | undefined;
  /** Whether there were answers already when the person was changed. */
  isAnsweredBefore: boolean | undefined;
}

/** Many choose the person last: what they have written stays, and may be about somebody else. */
export const AnswersNotice = ({ person, isAnsweredBefore }: AnswersNoticeProps) =>
  person && isAnsweredBefore ? (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {t("Kiv Answers Stay", [person.name])}
    </UiNotice>
  ) : null;
