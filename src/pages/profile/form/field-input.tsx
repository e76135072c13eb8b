import type { ChangeEvent, HTMLAttributes } from "react";
import { classes } from "../../../kit/elements.ts";
import { useKiv } from "../../../kit/index.ts";
import { dateLength } from "../../../kit/inputs/date-layout.ts";
import { t } from "../../../phrases/translator.ts";
import { BirthplaceInput } from "./birthplace-input.tsx";
import { ConsentField } from "./consent-field.tsx";
import { FieldFrame } from "./field-frame.tsx";
import { partsOf, readTyped } from "./typed.ts";
import type { FieldKind, FormField, FormValue } from "./types.ts";

interface FieldInputProps {
  field: FormField;
  value: FormValue;
  error?: string;
  onChange(value: FormValue): void;
}

const inputTypes: Partial<Record<FieldKind, string>> = { email: "email", tel: "tel" };

const keyboards: Partial<Record<FieldKind, HTMLAttributes<HTMLInputElement>["inputMode"]>> = {
  email: "email",
  tel: "tel",
  birthday: "numeric",
  date: "numeric",
};

const capitals: Partial<Record<FieldKind, string>> = { email: "none", document: "characters" };

/** As many as a thumb finds faster side by side than in a list. */
const FEW = 3;

function Line({ field, value, error, onChange }: FieldInputProps) {
  const KIV = useKiv();
  const text = String(value);
  // The browser would cut a number before its groups are joined.
  const maxLength = field.digitsOnly ? undefined : field.maxLength;
  const isDate = field.kind === "birthday" || field.kind === "date";
  const change = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const next = readTyped(KIV, field, text, target.value, target.selectionStart === target.value.length);
    if (next !== undefined) onChange(next);
  };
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
          type={inputTypes[field.kind] ?? "text"}
          inputMode={field.digitsOnly ? "numeric" : keyboards[field.kind]}
          autoComplete={field.autoComplete ?? "off"}
          autoCapitalize={capitals[field.kind]}
          placeholder={field.placeholder}
          // A filled-in date comes longer than a typed one; the layout cuts it.
          maxLength={isDate ? Math.max(dateLength(partsOf(KIV, field)), 10) : maxLength}
          disabled={field.isLocked}
          value={text}
          onChange={change}
          aria-describedby={describedBy}
          data-e2eid={field.e2eid}
        />
      )}
    </FieldFrame>
  );
}

const LongText = ({ field, value, error, onChange }: FieldInputProps) => (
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

/** A stored answer that the clinic no longer offers stays until another one is chosen. */
const isOffered = ({ options = [] }: FormField, value: FormValue) =>
  value === "" || options.some((option) => option.value === value);

const Radios = ({ field, value, error, onChange }: FieldInputProps) => (
  <FieldFrame {...field} error={error} isGroup>
    {({ id, name }) => (
      <div className="qv-profile__radios">
        {field.options?.map((option) => (
          <label
            key={option.value}
            className={classes(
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

const List = ({ field, value, error, onChange }: FieldInputProps) => (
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
        {!isOffered(field, value) && <option value={String(value)}>{value}</option>}
        {field.options?.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    )}
  </FieldFrame>
);

const Switch = ({ field, value, onChange }: FieldInputProps) => (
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
      return <Switch {...props} />;
    case "longText":
      return <LongText {...props} />;
    case "birthplace":
      return <BirthplaceInput {...props} />;
    case "choice": {
      const isShort = (field.options?.length ?? 0) <= FEW && field.name !== "idtype";
      return isShort && isOffered(field, props.value) ? <Radios {...props} /> : <List {...props} />;
    }
    default:
      return <Line {...props} />;
  }
}
