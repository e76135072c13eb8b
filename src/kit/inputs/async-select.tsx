/*
 * A select built on React Aria that can ask its caller for options when it gets the focus and adds
 * a search field when the list is long. Options flow in through properties, and the component
 * keeps the last non-empty list, so the rows stay while the caller loads again. A choice travels
 * back as a key, is looked up in the visible options, and is then stored and reported as the whole
 * option. One list element serves both the short and the searchable menu.
 */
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
import { t } from "../../translations/translator.ts";
import { UiSpinner } from "../display/spinner.tsx";
import type { UiOption } from "./lazy-option-list-box.ts";
import { FieldContext, useSyncedState } from "./use-field.tsx";
import "./input.css";
import "./field-rows.css";
import "./async-select.css";

interface UiAsyncSelectProps<Option extends UiOption> {
  /** Components that replace the default ones. */
  components?: { Option?: ComponentType<{ option: Option; isSelected: boolean }> };
  /**
   * Inline styles for the closed control, the popover and each row.
   */
  styles?: { control?: CSSProperties; menu?: CSSProperties; option?: CSSProperties };
  defaultValue?: Option | null;
  onChange?: (option: Option) => void;
  options?: readonly Option[];
  /** Called on each focus while there are no options, so that the caller can load them. */
  loadOptions?: () => void;
  isDisabled?: boolean;
  placeholder?: string;
  /** Accessible name, if the select is not inside a form field. */
  label?: string;
}

/**
 * The search field appears above this number: 10 options show a plain list, 11 show the search.
 */
const MAX_OPTIONS_WITHOUT_SEARCH = 10;
/**
 * An estimate from which the virtualizer works out the scroll height before rows are measured;
 * 5000 options give about 220,000 px.
 */
const ROW_HEIGHT_PX = 44;
const MAX_MENU_HEIGHT_PX = 320;

/**
 * One shared empty array as the default, so a select without options sees the same reference on
 * each render.
 */
const none: readonly never[] = [];

export function UiAsyncSelect<Option extends UiOption>(props: UiAsyncSelectProps<Option>) {
  const { options = none, loadOptions, isDisabled, placeholder = t("Select"), label, styles, components } = props;
  const [selectedOption, setSelectedOption] = useSyncedState(props.defaultValue ?? undefined);
  // Set on the first focus without options and never set back; loading ends when options arrive.
  const [isRequested, setIsRequested] = useState(false);
  // Last non-empty list. It is updated during the render, which React repeats at once, and the
  // comparison by reference stops it after one repetition.
  const [previousOptions, setPreviousOptions] = useState(options);
  const { labelId } = useContext(FieldContext);
  // Base sensitivity ignores case and accents, so "citta" finds "Città".
  const { contains } = useFilter({ sensitivity: "base" });
  // Keeps the previous options while the caller loads new ones, so that the selected option does not disappear.
  if (options.length && options !== previousOptions) setPreviousOptions(options);
  const visibleOptions = options.length ? options : previousOptions;
  const loading = isRequested && !visibleOptions.length;

  const loadOnFocus = () => {
    // Once there are options, later focuses do not call the loader again.
    if (visibleOptions.length) return;
    setIsRequested(true);
    loadOptions?.();
  };
  // The key is the option's value, because the rows use it as their id. Values must therefore be
  // unique, or the first match wins. A key without a match is ignored, so onChange never gets
  // undefined.
  const selectOption = (key: unknown) => {
    const option = visibleOptions.find(({ value }) => value === key);
    if (!option) return;
    setSelectedOption(option);
    props.onChange?.(option);
  };

  const Content = components?.Option;
  const list = (
    <ListBox
      className="ui-async-select__options"
      items={visibleOptions.map((option) => ({ id: option.value, option }))}
      renderEmptyState={() => <LoadingOrNoOptions loading={loading} />}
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
  // An explicit label wins over the form field's label, and the placeholder names the select if
  // both are missing. An empty collection must be allowed, or the menu could not open to show the
  // loading state. The value falls back to null, which keeps the select controlled, and "??"
  // preserves an option value of 0.
  return (
    <Select
      className="ui-async-select"
      aria-label={label ?? (labelId ? undefined : placeholder)}
      aria-labelledby={label ? undefined : labelId}
      isDisabled={isDisabled}
      allowsEmptyCollection
      value={selectedOption?.value ?? null}
      onChange={selectOption}
    >
      <Button className="ui-async-select__control qv-choice" style={styles?.control} onFocus={loadOnFocus}>
        <SelectValue className="ui-async-select__value">
          <span className={selectedOption ? undefined : "ui-async-select__placeholder"}>
            {selectedOption?.label ?? placeholder}
          </span>
        </SelectValue>
      </Button>
      <Popover className="ui-async-select__menu" style={styles?.menu} maxHeight={MAX_MENU_HEIGHT_PX}>
        {visibleOptions.length > MAX_OPTIONS_WITHOUT_SEARCH ? (
          // With many options, a search field gets the keyboard input and moves through the list. A short list handles
          // the keys itself.
          <Autocomplete filter={contains}>
            <SearchField className="ui-async-select__search" aria-label={t("Search")} autoFocus>
              <Input placeholder={t("Search")} role="combobox" aria-expanded aria-haspopup="listbox" />
            </SearchField>
            <Virtualizer layout={ListLayout} layoutOptions={{ estimatedRowHeight: ROW_HEIGHT_PX }}>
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

/**
 * Also appears when the search matches nothing. Options exist in that case, so loading is false
 * and the text is "No Results".
 */
const LoadingOrNoOptions = ({ loading }: { loading: boolean }) => (
  <div className="ui-async-select__none">
    {loading && <UiSpinner />}
    <span>{t(loading ? "Loading" : "No Results")}</span>
  </div>
);
