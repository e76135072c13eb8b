import { t } from "../../translations/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiSpinner } from "../display/spinner.tsx";
import { useLazyComponent } from "../use-lazy-component.ts";
import { lazyOptionListBox, OPTION_ROW_HEIGHT_PX, type UiOption } from "./lazy-option-list-box.ts";

interface UiOptionListProps<Option extends UiOption> {
  options: readonly Option[];
  selected?: UiOption;
  onSelect?: (option: Option) => void;
  /** Called by an additional row for choosing a family member. Without this callback, the row is not shown. */
  onClick?: () => void;
  /** Accessible name for screen readers. */
  label?: string;
}

export function UiOptionList<Option extends UiOption>({ onClick, onSelect, ...listProps }: UiOptionListProps<Option>) {
  const ChoiceList = useLazyComponent(lazyOptionListBox, true);
  return (
    <div>
      {ChoiceList ? (
        <ChoiceList {...listProps} onSelect={(option) => onSelect?.(option as Option)} />
      ) : (
        // Reserves the list's height, so that the elements below do not move when the list appears.
        <div style={{ minHeight: `min(${listProps.options.length * OPTION_ROW_HEIGHT_PX}px, 20rem)` }}>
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
