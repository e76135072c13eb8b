/*
 * Asks what to do when a new patient resembles existing ones. The selected action determines which
 * matches can be chosen, and the selected match is derived from that list on each render, so the
 * two cannot disagree. "Proceed" hands the action and the match's id to the caller, and is
 * disabled while the action needs a match and none is available. The caller mounts the dialog to
 * open it and unmounts it to close it.
 */
import { useId, useState } from "react";
import { UiButton, UiDialog } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ListedMatch } from "../duplicates/index.ts";

/** Take a listed patient, add the new one all the same, or add them as a listed patient's relative. */
export type DuplicateAction = "use" | "ignore" | "relative";

interface DuplicatesDialogProps {
  matches: readonly ListedMatch[];
  /** In the order in which they are offered; the first is chosen at the start. */
  actions: readonly DuplicateAction[];
  onClose(): void;
  /**
   * `id` is an empty string for "ignore", which selects nobody.
   */
  onProceed(action: DuplicateAction, id: string): void;
}

/**
 * Functions rather than strings, so that each text is translated when it is rendered and not when
 * the module loads.
 */
const labels: Record<DuplicateAction, () => string> = {
  use: () => t("Select one duplicate"),
  ignore: () => t("Ignore Duplicates"),
  relative: () => t("Save As Relative"),
};

/**
 * Returns the matches that can be chosen for an action: none for "ignore", only possible parents
 * for "relative", and all for "use".
 */
const offered = (matches: readonly ListedMatch[], action: DuplicateAction): readonly ListedMatch[] => {
  if (action === "ignore") return [];
  return action === "relative" ? matches.filter(({ parent }) => parent) : matches;
};

export function DuplicatesDialog({ matches, actions, onClose, onProceed }: DuplicatesDialogProps) {
  const [action, setAction] = useState<DuplicateAction>(actions[0] ?? "ignore");
  // Keeps the last clicked id even when the action changes. If "8" was clicked under "use" but is
  // no parent, "relative" falls back to the first parent; going back to "use" selects "8" again.
  // The empty start value leads to the first listed match.
  const [chosen, setChosen] = useState("");
  const id = useId();
  // Shared by the plain list and the fieldset. They never appear together, because `listed` is
  // empty for "ignore", so the id stays unique.
  const whoId = `${id}who`;
  const listed = offered(matches, action);
  // Nobody hidden may be chosen.
  const selected = listed.find((match) => match.id === chosen) ?? listed[0];
  // For example, "relative" with no possible parent leaves `selected` undefined: the alert appears
  // and "Proceed" is disabled.
  const isImpossible = action !== "ignore" && !selected;
  return (
    <UiDialog
      open
      title={t("There are duplicates")}
      describedBy={whoId}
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
          {actions.map((one) => (
            <option key={one} value={one}>
              {labels[one]()}
            </option>
          ))}
        </select>
      </div>
      {/* Whoever saves all the same has to know who is there already. */}
      {action === "ignore" && (
        <ul id={whoId} className="qv-patient-match">
          {matches.map(({ id, description }) => (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: formatting only
            <li key={id} dangerouslySetInnerHTML={{ __html: description }} />
          ))}
        </ul>
      )}
      {listed.length > 0 && (
        <fieldset id={whoId} className="qv-patient-match">
          <legend className="qv-visually-hidden">{labels[action]()}</legend>
          {listed.map((match) => (
            <label key={match.id} className="qv-profile__radio">
              <input
                type="radio"
                name="duplicates"
                value={match.id}
                checked={match === selected}
                onChange={() => setChosen(match.id)}
              />
              {/* biome-ignore lint/security/noDangerouslySetInnerHtml: formatting only */}
              <span dangerouslySetInnerHTML={{ __html: match.description }} />
            </label>
          ))}
        </fieldset>
      )}
      {isImpossible && <p role="alert">{t("Kiv No Possible Parent")}</p>}
      <UiDialog.Footer>
        <UiButton type="light" onClick={onClose}>
          {t("Clear")}
        </UiButton>
        <UiButton
          disabled={isImpossible}
          describedBy={action === "ignore" ? whoId : undefined}
          onClick={() => onProceed(action, selected?.id ?? "")}
        >
          {t("Proceed")}
        </UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
