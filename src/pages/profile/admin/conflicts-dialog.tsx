import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { hidesContacts } from "../../../records/patient-contacts.ts";
import type { Conflict, ConflictField } from "./conflicts.ts";

interface ConflictsDialogProps {
  /** Open while there are any. */
  conflicts?: readonly Conflict[];
  onClose(): void;
  /** Saves all the same. */
  onForce(): void;
}

function Patient({ user, fields }: Conflict) {
  const showsContacts = !hidesContacts(useKiv());
  const part = (name: ConflictField, separator: string) =>
    user[name] ? (
      <span key={name}>
        {separator}
        {fields.includes(name) ? <strong className="qv-patient-match__same">{user[name]}</strong> : user[name]}
      </span>
    ) : null;
  return (
    <li>
      {part(user.social_name ? "social_name" : "fname", "")}
      {part("lname", " ")}
      {part("lname_2", " ")}
      {showsContacts && part("phone", ", ")}
      {showsContacts && part("email", ", ")}
      {part("idnumber", ", ")}
    </li>
  );
}

export const ConflictsDialog = ({ conflicts = [], onClose, onForce }: ConflictsDialogProps) => (
  <UiDialog open={conflicts.length > 0} title={t("There are duplicates")} onClose={onClose} outClick={false}>
    <p>{t("Kiv Patient Conflicts Explained")}</p>
    <ul className="qv-patient-match">
      {conflicts.map((conflict) => (
        <Patient key={String(conflict.user.id)} {...conflict} />
      ))}
    </ul>
    <UiDialog.Footer>
      <UiButton type="light" onClick={onClose}>
        {t("Clear")}
      </UiButton>
      <UiButton onClick={onForce}>{t("Ignore Duplicates")}</UiButton>
    </UiDialog.Footer>
  </UiDialog>
);
