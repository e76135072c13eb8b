/*
 * Chooses the input for a form field by its kind and renders it. `FieldInput` is the entry point,
 * and the components here are controlled: they show `value` and report changes through `onChange`,
 * without state of their own. Typed text in a single-line field passes through `parseInput` first,
 * while the other inputs defined here report the new value directly. `FieldFrame` adds the label,
 * error and description around text fields, lists and radio buttons.
 */
import type { ChangeEvent, HTMLAttributes } from "react";
import { joinClasses } from "../../../kit/element-props.ts";
import { useKiv } from "../../../kit/index.ts";
import { getDateLength } from "../../../kit/inputs/typed-date.ts";
import { t } from "../../../translations/translator.ts";
import { BirthplaceInput } from "./birthplace-input.tsx";
import { ConsentField } from "./consent-field.tsx";
import { FieldFrame } from "./field-frame.tsx";
import { getFieldDateOrder, parseInput } from "./parse-input.ts";
import type { FieldKind, FormField, FormValue } from "./types.ts";

interface FieldInputProps {
  field: FormField;
  value: FormValue;
  error?: string;
  onChange(value: FormValue): void;
}

/**
 * Other kinds fall back to "text" in `TextField`. This includes dates, which are typed as text and
 * do not use the browser's date picker.
 */
const INPUT_TYPES: Partial<Record<FieldKind, string>> = { email: "email", tel: "tel" };

const INPUT_MODES: Partial<Record<FieldKind, HTMLAttributes<HTMLInputElement>["inputMode"]>> = {
  email: "email",
  tel: "tel",
  birthday: "numeric",
  date: "numeric",
};

/**
 * Only a hint for on-screen keyboards. It does not change text that is pasted or typed on a
 * physical keyboard.
 */
const AUTO_CAPITALIZE: Partial<Record<FieldKind, string>> = { email: "none", document: "characters" };

/** Up to this number of options, radio buttons are faster to use than a list. */
const MAX_RADIO_OPTIONS = 3;

function TextField({ field, value, error, onChange }: FieldInputProps) {
  const KIV = useKiv();
  // An empty field has to arrive as an empty string, because `String(undefined)` would show the
  // word "undefined".
  const text = String(value);
  // Sets no limit for numbers, because the browser would cut a pasted number before its spaces are removed.
  const maxLength = field.digitsOnly ? undefined : field.maxLength;
  const isDate = field.kind === "birthday" || field.kind === "date";
  const handleChange = ({ target }: ChangeEvent<HTMLInputElement>) => {
    // Passes the previous text, the new text and whether the cursor is at the end, so that
    // `parseInput` can treat typing at the end differently from a change in the middle.
    const nextText = parseInput(KIV, field, text, target.value, target.selectionStart === target.value.length);
    // Without a result, the parent is not told and React restores the previous text. The check is
    // for undefined because an empty string must get through when the user clears the field.
    if (nextText !== undefined) onChange(nextText);
  };
  // For a faulty contact, the hint about the problem takes the place of the field's own
  // description.
  return (
    <FieldFrame
      {...field}
      error={error}
      description={field.isFaulty ? t("Kiv Contact Not Working") : field.description}
    >
      {({ describedBy, ...attributes }) => (
        <input
          {...attributes}
          className={field.kind === "document" ? "qv-input qv-uppercase" : "qv-input"}
          type={INPUT_TYPES[field.kind] ?? "text"}
          inputMode={field.digitsOnly ? "numeric" : INPUT_MODES[field.kind]}
          autoComplete={field.autoComplete ?? "off"}
          autoCapitalize={AUTO_CAPITALIZE[field.kind]}
          placeholder={field.placeholder}
          // Allows at least 10 characters, because browsers fill in dates as 1990-12-31. `parseInput` then converts
          // them.
          maxLength={isDate ? Math.max(getDateLength(getFieldDateOrder(KIV, field)), 10) : maxLength}
          disabled={field.isLocked}
          value={text}
          onChange={handleChange}
          aria-describedby={describedBy}
          data-e2eid={field.e2eid}
        />
      )}
    </FieldFrame>
  );
}

/**
 * `describedBy` is taken out of the attributes and set as `aria-describedby`, because it is not an
 * attribute that the element knows. `TextField` and `SelectField` do the same.
 */
const LongTextField = ({ field, value, error, onChange }: FieldInputProps) => (
  <FieldFrame {...field} error={error} isWide>
    {({ describedBy, ...attributes }) => (
      <textarea
        {...attributes}
        className="qv-input"
        rows={3}
        placeholder={field.placeholder}
        disabled={field.isLocked}
        value={String(value)}
        onChange={(event) => onChange(event.target.value)}
        aria-describedby={describedBy}
        data-e2eid={field.e2eid}
      />
    )}
  </FieldFrame>
);

/** Whether the clinic still offers the saved value. An old value remains until the user chooses another one. */
const isKnownOption = ({ options = [] }: FormField, value: FormValue) =>
  value === "" || options.some((option) => option.value === value);

/**
 * `isGroup` makes the frame a fieldset, which carries the description for the whole group. Only
 * the first radio button gets the frame's id, because an id must be unique on the page. The shared
 * `name` lets the browser treat the buttons as one group.
 */
const RadioField = ({ field, value, error, onChange }: FieldInputProps) => (
  <FieldFrame {...field} error={error} isGroup>
    {({ id, name }) => (
      <div className="qv-profile__radios">
        {field.options?.map((option) => (
          <label
            key={option.value}
            className={joinClasses(
              "qv-profile__radio",
              value === option.value && "qv-profile__radio--chosen",
              field.isLocked && "qv-profile__radio--locked",
            )}
          >
            <input
              type="radio"
              id={option === field.options?.[0] ? id : undefined}
              name={name}
              value={option.value}
              checked={value === option.value}
              disabled={field.isLocked}
              onChange={() => onChange(option.value)}
              data-e2eid={field.e2eid && `${field.e2eid}-option-${option.label}`}
            />
            {option.label}
          </label>
        ))}
      </div>
    )}
  </FieldFrame>
);

/**
 * The empty option is missing only if the field is required and has a value, so a required choice
 * can be changed but not cleared. A saved value that is no longer offered gets an option of its
 * own, because a select can only show a value that it has an option for.
 */
const SelectField = ({ field, value, error, onChange }: FieldInputProps) => (
  <FieldFrame {...field} error={error}>
    {({ describedBy, ...attributes }) => (
      <select
        {...attributes}
        className="qv-input"
        autoComplete={field.autoComplete ?? "off"}
        disabled={field.isLocked}
        value={String(value)}
        onChange={(event) => onChange(event.target.value)}
        aria-describedby={describedBy}
        data-e2eid={field.e2eid}
      >
        {(!value || !field.isRequired) && <option value="">{t("KIV Summary Select")}</option>}
        {!isKnownOption(field, value) && <option value={String(value)}>{value}</option>}
        {field.options?.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    )}
  </FieldFrame>
);

/**
 * The label encloses the input, so the two need no id to be connected. There is no frame, and
 * therefore no required mark or error text.
 */
const SwitchField = ({ field, value, onChange }: FieldInputProps) => (
  <label className="qv-checkbox" data-config-validator={field.name}>
    <input
      type="checkbox"
      name={field.name}
      checked={value === true}
      disabled={field.isLocked}
      onChange={(event) => onChange(event.target.checked)}
    />
    {field.label}
  </label>
);

export function FieldInput(props: FieldInputProps) {
  const { field } = props;
  switch (field.kind) {
    case "consent":
      return <ConsentField {...props} />;
    case "switch":
      return <SwitchField {...props} />;
    case "longText":
      return <LongTextField {...props} />;
    case "birthplace":
      return <BirthplaceInput {...props} />;
    case "choice": {
      // Three options still give radio buttons, and four give a list. The field `idtype` is a list
      // however few options it has.
      const hasFewOptions = (field.options?.length ?? 0) <= MAX_RADIO_OPTIONS && field.name !== "idtype";
      // Radio buttons could not show a saved value that is not among the options. With the options
      // "A" and "B" and a saved "C", the field is a list until the user chooses "A" or "B", and
      // then changes to radio buttons.
      return hasFewOptions && isKnownOption(field, props.value) ? (
        <RadioField {...props} />
      ) : (
        <SelectField {...props} />
      );
    }
    // Handles the kinds that are typed on one line, such as email, telephone, dates and plain
    // text.
    default:
      return <TextField {...props} />;
  }
}
