/*
 * Shows the patients whose data conflict with the data being saved, and lets the user go back or
 * save anyway. Each patient becomes one line of text in which the conflicting values stand out.
 * The dialog keeps no state: the caller opens it by passing conflicts and closes it by clearing
 * them.
 */
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { shouldHidePatientContacts } from "../../../records/patient-contacts.ts";
import { t } from "../../../translations/translator.ts";
import type { Conflict, ConflictField } from "./conflicts.ts";

interface ConflictsDialogProps {
  /** The dialog is open while there are conflicts. */
  conflicts?: readonly Conflict[];
  onClose(): void;
  /** Saves the data despite the conflicts. */
  onSaveAnyway(): void;
}

function ConflictingPatient({ user, fields }: Conflict) {
  // Where contacts are hidden, phone and email are left out even if they are the fields that
  // conflict.
  const showsContacts = !shouldHidePatientContacts(useKiv());
  // An empty value renders nothing, not even its separator, so the line has no stray commas.
  const renderField = (name: ConflictField, separator: string) =>
    user[name] ? (
      <span key={name}>
        {separator}
        {fields.includes(name) ? <strong className="qv-patient-match__same">{user[name]}</strong> : user[name]}
      </span>
    ) : null;
  return (
    <li>
      {renderField(user.social_name ? "social_name" : "fname", "")}
      {renderField("lname", " ")}
      {renderField("lname_2", " ")}
      {showsContacts && renderField("phone", ", ")}
      {showsContacts && renderField("email", ", ")}
      {renderField("idnumber", ", ")}
    </li>
  );
}

/**
 * An omitted `conflicts` counts as an empty list, which keeps the dialog closed.
 */
export const ConflictsDialog = ({ conflicts = [], onClose, onSaveAnyway }: ConflictsDialogProps) => (
  <UiDialog open={conflicts.length > 0} title={t("There are duplicates")} onClose={onClose} outClick={false}>
    <p>{t("Kiv Patient Conflicts Explained")}</p>
    <ul className="qv-patient-match">
      {conflicts.map((conflict) => (
        <ConflictingPatient key={String(conflict.user.id)} {...conflict} />
      ))}
    </ul>
    <UiDialog.Footer>
      <UiButton type="light" onClick={onClose}>
        {t("Clear")}
      </UiButton>
      <UiButton onClick={onSaveAnyway}>{t("Ignore Duplicates")}</UiButton>
    </UiDialog.Footer>
  </UiDialog>
);
