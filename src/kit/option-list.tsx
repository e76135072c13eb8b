import { t } from "../phrases/translator.ts";
import { UiActionRow } from "./action-row.tsx";
import { ChoiceList, type UiOption } from "./choice-list.tsx";

interface UiOptionListProps<Option extends UiOption> {
  options: readonly Option[];
  selected?: UiOption;
  onSelect?: (option: Option) => void;
  /** Adds a row for choosing a member of the family. */
  onClick?: () => void;
  /** Names the list for screen readers. */
  label?: string;
}

export const UiOptionList = <Option extends UiOption>({ onClick, ...list }: UiOptionListProps<Option>) => (
  <div>
    <ChoiceList {...list} />
    {onClick && (
      <UiActionRow icon="PlusSolid" onClick={onClick}>
        {t("Family Select User")}
      </UiActionRow>
    )}
  </div>
);
