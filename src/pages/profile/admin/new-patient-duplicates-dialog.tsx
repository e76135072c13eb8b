/*
 * Lets staff decide what happens to a new patient who resembles existing ones, and reports the
 * decision to the caller without saving anything itself. The selected action determines which
 * patients can be chosen, and the selected patient is derived from that list in every render. With
 * "ignore", the patients are only listed for reading and the reported id is empty.
 */
import { useId, useState } from "react";
import { UiButton, UiDialog } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { SimilarPatient } from "../duplicates/index.ts";

/** Uses an existing patient, adds the new one anyway, or adds the new one as a family member of an existing patient. */
export type DuplicateAction = "use" | "ignore" | "relative";

interface NewPatientDuplicatesDialogProps {
  matches: readonly SimilarPatient[];
  /** The actions in the order of the list. The first one is selected initially. */
  actions: readonly DuplicateAction[];
  onClose(): void;
  onProceed(action: DuplicateAction, id: string): void;
}

/**
 * Holds functions instead of texts, so that the translation happens when a label is rendered and
 * not when the module is loaded.
 */
const ACTION_LABELS: Record<DuplicateAction, () => string> = {
  use: () => t("Select one duplicate"),
  ignore: () => t("Ignore Duplicates"),
  relative: () => t("Save As Relative"),
};

const getSelectablePatients = (
  matches: readonly SimilarPatient[],
  action: DuplicateAction,
): readonly SimilarPatient[] => {
  if (action === "ignore") return [];
  // A new patient can only become the relative of somebody with canBeParent. If nobody qualifies,
  // the list is empty and staff cannot proceed with this action.
  return action === "relative" ? matches.filter(({ canBeParent }) => canBeParent) : matches;
};

export function NewPatientDuplicatesDialog({ matches, actions, onClose, onProceed }: NewPatientDuplicatesDialogProps) {
  // The initial action is read only when the dialog is mounted, so a later change of the list does
  // not alter the selection.
  const [action, setAction] = useState<DuplicateAction>(actions[0] ?? "ignore");
  // Survives a change of the action. Suppose A and B are similar and only A can be a parent: if
  // staff choose B under "use" and switch to "relative", A is selected, and after switching back
  // it is B again.
  const [chosenId, setChosenId] = useState("");
  const id = useId();
  // Shared by the plain list and the group of radio buttons, which never appear together: the
  // plain list needs "ignore", and for that action there are no selectable patients.
  const matchesId = `${id}who`;
  const selectableMatches = getSelectablePatients(matches, action);
  // Ignores a selected patient whom the current action does not list.
  const selected = selectableMatches.find((match) => match.id === chosenId) ?? selectableMatches[0];
  // Becomes true for "relative" if none of the patients can be a parent, which shows the alert and
  // disables the button. It stays false for "ignore", which needs no patient.
  const isMatchMissing = action !== "ignore" && !selected;
  return (
    <UiDialog
      open
      title={t("There are duplicates")}
      describedBy={matchesId}
      onClose={onClose}
      outClick={false}
      maxHeight="32rem"
    >
      <div>
        <label className="qv-label" htmlFor={`${id}action`}>
          {t("Choose Action")}
        </label>
        <select
          id={`${id}action`}
          className="qv-input"
          value={action}
          onChange={(event) => setAction(event.target.value as DuplicateAction)}
        >
          {actions.map((offeredAction) => (
            <option key={offeredAction} value={offeredAction}>
              {ACTION_LABELS[offeredAction]()}
            </option>
          ))}
        </select>
      </div>
      {/* Lists the existing patients, so that staff know about them before they save anyway. */}
      {action === "ignore" && (
        <ul id={matchesId} className="qv-patient-match">
          {matches.map(({ id, description }) => (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
            <li key={id} dangerouslySetInnerHTML={{ __html: description }} />
          ))}
        </ul>
      )}
      {selectableMatches.length > 0 && (
        <fieldset id={matchesId} className="qv-patient-match">
          <legend className="qv-visually-hidden">{ACTION_LABELS[action]()}</legend>
          {selectableMatches.map((match) => (
            <label key={match.id} className="qv-profile__radio">
              <input
                type="radio"
                name="duplicates"
                value={match.id}
                checked={match === selected}
                onChange={() => setChosenId(match.id)}
              />
              {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
              <span dangerouslySetInnerHTML={{ __html: match.description }} />
            </label>
          ))}
        </fieldset>
      )}
      {isMatchMissing && <p role="alert">{t("Kiv No Possible Parent")}</p>}
      <UiDialog.Footer>
        <UiButton type="light" onClick={onClose}>
          {t("Clear")}
        </UiButton>
        <UiButton
          disabled={isMatchMissing}
          describedBy={action === "ignore" ? matchesId : undefined}
          onClick={() => onProceed(action, selected?.id ?? "")}
        >
          {t("Proceed")}
        </UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
