/*
 * Shows options as a single-choice list with a round mark on the selected row, and wraps long
 * lists in a virtualizer. The caller owns the selection: a click only reports the option, and the
 * mark moves when a new `selected` comes in.
 */
import { ListBox, ListBoxItem, ListLayout, Virtualizer } from "react-aria-components";
import { t } from "../../phrases/translator.ts";
import { CheckMark } from "./checkbox.tsx";
import { LONG_LIST, ROW_HEIGHT, type UiOption } from "./choices.ts";
import "./choice-list.css";

export interface ChoiceListProps<Option extends UiOption> {
  options: readonly Option[];
  selected?: Pick<UiOption, "value">;
  onSelect?: (option: Option) => void;
  label?: string;
}

// The list reports a choice also when the chosen row is clicked again: callers close their dialog on it.
const reportEveryChoice = { allowDuplicateSelectionEvents: true };

export function ChoiceList<Option extends UiOption>({ options, selected, onSelect, label }: ChoiceListProps<Option>) {
  const long = options.length > LONG_LIST;
  // The row's index is its key, so options with equal labels, or with the values 1 and "1", stay
  // separate rows. The strict comparison likewise marks only the value of the same type.
  const rows = options.map((option, id) => ({ id, option, checked: option.value === selected?.value }));
  const list = (
    <ListBox
      {...reportEveryChoice}
      className={long ? "ui-choices ui-choices--long" : "ui-choices"}
      aria-label={label ?? t("Select")}
      items={rows}
      selectionMode="single"
      disallowEmptySelection
      selectedKeys={rows.filter((row) => row.checked).map((row) => row.id)}
      onSelectionChange={(keys) => {
        // Turns the reported key back into an index of `options`, which works because `rows` keeps
        // the same order.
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
  if (!long) return list;
  return (
    <Virtualizer layout={ListLayout} layoutOptions={{ estimatedRowHeight: ROW_HEIGHT }}>
      {list}
    </Virtualizer>
  );
}
