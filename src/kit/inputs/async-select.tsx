import { type ComponentType, type CSSProperties, useContext, useState } from "react";
import {
  Autocomplete,
  Button,
  Input,
  ListBox,
  ListBoxItem,
  ListLayout,
  Popover,
  SearchField,
  Select,
  SelectValue,
  useFilter,
  Virtualizer,
} from "react-aria-components";
import { t } from "../../phrases/translator.ts";
import { UiSpinner } from "../display/spinner.tsx";
import type { UiOption } from "./choices.ts";
import { FieldContext, useFollowedValue } from "./field.tsx";
import "./input.css";
import "./field-rows.css";
import "./async-select.css";

interface UiAsyncSelectProps<Option extends UiOption> {
  /** Parts that take the place of the control's own. */
  components?: { Option?: ComponentType<{ option: Option; isSelected: boolean }> };
  styles?: { control?: CSSProperties; menu?: CSSProperties; option?: CSSProperties };
  defaultValue?: Option | null;
  onChange?: (option: Option) => void;
  options?: readonly Option[];
  /** Asked for the options on each focus until there are some. */
  loadOptions?: () => void;
  isDisabled?: boolean;
  placeholder?: string;
  /** Names the control where no form field stands around it. */
  label?: string;
}

/** Shorter lists are seen at a glance. */
const SEARCHED_FROM = 10;
const ROW_HEIGHT = 44;
const MENU_HEIGHT = 320;

const none: readonly never[] = [];

export function UiAsyncSelect<Option extends UiOption>(props: UiAsyncSelectProps<Option>) {
  const { options = none, loadOptions, isDisabled, placeholder = t("Select"), label, styles, components } = props;
  const [chosen, setChosen] = useFollowedValue(props.defaultValue ?? undefined);
  const [asked, setAsked] = useState(false);
  const [kept, keep] = useState(options);
  const { labelId } = useContext(FieldContext);
  const { contains } = useFilter({ sensitivity: "base" });
  // An emptied list keeps what was there, so that the choice does not vanish while a page loads again.
  if (options.length && options !== kept) keep(options);
  const shown = options.length ? options : kept;
  const loading = asked && !shown.length;

  const focus = () => {
    if (shown.length) return;
    setAsked(true);
    loadOptions?.();
  };
  const choose = (key: unknown) => {
    const option = shown.find(({ value }) => value === key);
    if (!option) return;
    setChosen(option);
    props.onChange?.(option);
  };

  const Content = components?.Option;
  const list = (
    <ListBox
      className="ui-async-select__options"
      items={shown.map((option) => ({ id: option.value, option }))}
      renderEmptyState={() => <NoOptions loading={loading} />}
    >
      {({ option }) => (
        <ListBoxItem
          id={option.value}
          className="ui-async-select__option"
          style={styles?.option}
          textValue={option.label}
        >
          {({ isSelected }) => (Content ? <Content option={option} isSelected={isSelected} /> : option.label)}
        </ListBoxItem>
      )}
    </ListBox>
  );
  return (
    <Select
      className="ui-async-select"
      aria-label={label ?? (labelId ? undefined : placeholder)}
      aria-labelledby={label ? undefined : labelId}
      isDisabled={isDisabled}
      allowsEmptyCollection
      value={chosen?.value ?? null}
      onChange={choose}
    >
      <Button className="ui-async-select__control qv-choice" style={styles?.control} onFocus={focus}>
        <SelectValue className="ui-async-select__value">
          {chosen?.label ?? <span className="ui-async-select__placeholder">{placeholder}</span>}
        </SelectValue>
      </Button>
      <Popover className="ui-async-select__menu" style={styles?.menu} maxHeight={MENU_HEIGHT}>
        {shown.length > SEARCHED_FROM ? (
          // The keys go to the search field, which moves through the list; without the field the list takes them itself.
          <Autocomplete filter={contains}>
            <SearchField className="ui-async-select__search" aria-label={t("Search")} autoFocus>
              <Input placeholder={t("Search")} role="combobox" aria-expanded aria-haspopup="listbox" />
            </SearchField>
            <Virtualizer layout={ListLayout} layoutOptions={{ estimatedRowHeight: ROW_HEIGHT }}>
              {list}
            </Virtualizer>
          </Autocomplete>
        ) : (
          list
        )}
      </Popover>
    </Select>
  );
}

const NoOptions = ({ loading }: { loading: boolean }) => (
  <div className="ui-async-select__none">
    {loading && <UiSpinner />}
    {t(loading ? "Loading" : "No Results")}
  </div>
);
