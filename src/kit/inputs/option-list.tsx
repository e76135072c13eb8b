import { t } from "../../phrases/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiSpinner } from "../display/spinner.tsx";
import { useLatePart } from "../use-late-part.ts";
import { choiceList, ROW_HEIGHT, type UiOption } from "./choices.ts";

interface UiOptionListProps<Option extends UiOption> {
  options: readonly Option[];
  selected?: UiOption;
  onSelect?: (option: Option) => void;
  /** Adds a row for choosing a member of the family. */
  onClick?: () => void;
  /** Names the list for screen readers. */
  label?: string;
}

export function UiOptionList<Option extends UiOption>({ onClick, onSelect, ...list }: UiOptionListProps<Option>) {
  const ChoiceList = useLatePart(choiceList, true);
  return (
    <div>
      {ChoiceList ? (
        <ChoiceList {...list} onSelect={(option) => onSelect?.(option as Option)} />
      ) : (
        // What stands below must not move away from under a finger.
        <div style={{ minHeight: `min(${list.options.length * ROW_HEIGHT}px, 20rem)` }}>
          <UiSpinner />
        </div>
      )}
      {onClick && (
        <UiActionRow icon="PlusSolid" onClick={onClick}>
          {t("Family Select User")}
        </UiActionRow>
      )}
    </div>
  );
}
