/*
 * Shows options as a single-choice list with a round check mark on the chosen one. Each option
 * becomes a row whose id is its index, and a click is translated back from that id to the option
 * for `onSelect`. The caller owns the selection and passes it in `selected`.
 */
import { ListBox, ListBoxItem, ListLayout, Virtualizer } from "react-aria-components";
import { t } from "../../translations/translator.ts";
import { CheckMark } from "./checkbox.tsx";
import { MAX_FULLY_RENDERED_OPTIONS, OPTION_ROW_HEIGHT_PX, type UiOption } from "./lazy-option-list-box.ts";
import "./choice-list.css";

export interface OptionListBoxProps<Option extends UiOption> {
  options: readonly Option[];
  selected?: Pick<UiOption, "value">;
  onSelect?: (option: Option) => void;
  label?: string;
}

// Calls `onSelect` even if the selected option is clicked again, because callers then close their dialog.
const REPEATED_SELECTION_PROPS = { allowDuplicateSelectionEvents: true };

export function OptionListBox<Option extends UiOption>({
  options,
  selected,
  onSelect,
  label,
}: OptionListBoxProps<Option>) {
  // 100 options are still rendered in full; from 101 on, the virtualizer and the style for long
  // lists apply together.
  const isLong = options.length > MAX_FULLY_RENDERED_OPTIONS;
  // Only the value is compared, so `selected` may be a different object. Ids from the index stay
  // distinct even if two options share a value.
  const rows = options.map((option, id) => ({ id, option, checked: option.value === selected?.value }));
  const list = (
    <ListBox
      {...REPEATED_SELECTION_PROPS}
      className={isLong ? "ui-choices ui-choices--long" : "ui-choices"}
      aria-label={label ?? t("Select")}
      items={rows}
      selectionMode="single"
      disallowEmptySelection
      selectedKeys={rows.filter((row) => row.checked).map((row) => row.id)}
      onSelectionChange={(keys) => {
        // An empty key set leads to `options[NaN]`, which is undefined, so nothing is reported.
        const option = options[Number([...keys][0])];
        if (option) onSelect?.(option);
      }}
    >
      {({ id, option, checked }) => (
        <ListBoxItem id={id} className="ui-choice" textValue={option.label}>
          <CheckMark checked={checked} type="round" />
          <span className="ui-choice__label">{option.label}</span>
        </ListBoxItem>
      )}
    </ListBox>
  );
  if (!isLong) return list;
  return (
    <Virtualizer layout={ListLayout} layoutOptions={{ estimatedRowHeight: OPTION_ROW_HEIGHT_PX }}>
      {list}
    </Virtualizer>
  );
}
