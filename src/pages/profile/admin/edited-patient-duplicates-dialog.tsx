/*
 * Warns that the data of an edited patient also belong to other patients, and lets the user return
 * or save regardless. Every patient found is written as one line, with the shared values
 * emphasized. Opening and closing are up to the caller, who passes the list and empties it again.
 */
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { shouldHidePatientContacts } from "../../../records/patient-contacts.ts";
import { t } from "../../../translations/translator.ts";
import type { ComparedField, PatientWithSameData } from "./patients-with-same-data.ts";

interface EditedPatientDuplicatesDialogProps {
  /** Existing patients with the same data. The dialog is open while this list is not empty. */
  patients?: readonly PatientWithSameData[];
  onClose(): void;
  /**
   * Only reports the decision; saving is left to the caller.
   */
  onSaveAnyway(): void;
}

function PatientWithSameDataItem({ user, equalFields }: PatientWithSameData) {
  // The setting applies to phone and email alone. The names and the idnumber are shown regardless.
  const showsContacts = !shouldHidePatientContacts(useKiv());
  // The separator belongs to the field it precedes and disappears with it: without a phone number,
  // the email follows the name after a single comma.
  const renderField = (name: ComparedField, separator: string) =>
    user[name] ? (
      <span key={name}>
        {separator}
        {equalFields.includes(name) ? <strong className="qv-patient-match__same">{user[name]}</strong> : user[name]}
      </span>
    ) : null;
  // A social name replaces `fname`, so the line never shows both.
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

export const EditedPatientDuplicatesDialog = ({
  patients = [],
  onClose,
  onSaveAnyway,
}: EditedPatientDuplicatesDialogProps) => (
  <UiDialog open={patients.length > 0} title={t("There are duplicates")} onClose={onClose} outClick={false}>
    <p>{t("Kiv Patient Conflicts Explained")}</p>
    <ul className="qv-patient-match">
      {patients.map((conflict) => (
        <PatientWithSameDataItem key={String(conflict.user.id)} {...conflict} />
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
