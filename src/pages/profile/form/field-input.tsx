import type { ChangeEvent, HTMLAttributes } from "react";
import { getInstanceDateOrder } from "../../../core/formats/date-helpers.ts";
import { inDateOrder } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type DatePart, dateLength, layOutDate } from "../../../kit/date-layout.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { BirthplaceInput } from "./birthplace-input.tsx";
import { ConsentField } from "./consent-field.tsx";
import { FieldFrame } from "./field-frame.tsx";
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

/** As many as a thumb finds faster side by side than in a list. */
const FEW = 3;

const partsOf = (KIV: Kiv, { dateParts }: FormField) => dateParts ?? (getInstanceDateOrder(KIV) as DatePart[]);

/** Browsers fill a birthday in as 1990-12-31, whatever the page asks for. */
function filledDate(KIV: Kiv, typed: string): string | undefined {
  const [, Y, m, d] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(typed) ?? [];
  return Y && m && d ? inDateOrder(KIV, { d, m, Y }, "/") : undefined;
}

/** What the field makes of an edit; undefined refuses it. */
function accept(KIV: Kiv, field: FormField, before: string, { target }: ChangeEvent<HTMLInputElement>) {
  const typed = target.value;
  switch (field.kind) {
    case "tel": {
      // Numbers are copied and filled in with all kinds of separators.
      const number = typed.replace(/[\s().\-/]/g, "");
      return /^[\d+]*$/.test(number) ? number : undefined;
    }
    case "birthday":
    case "date": {
      const filled = filledDate(KIV, typed);
      if (filled) return filled;
      // Laid out only while the text grows at its end, or no separator could be deleted.
      const grows = typed.length > before.length && target.selectionStart === typed.length;
      return grows ? layOutDate(typed, partsOf(KIV, field)) : typed.replace(/[^\d/]/g, "");
    }
    default:
      return field.digitsOnly && /\D/.test(typed) ? undefined : typed;
  }
}

function Line({ field, value, error, onChange }: FieldInputProps) {
  const KIV = useKiv();
  const text = String(value);
  const isDate = field.kind === "birthday" || field.kind === "date";
  const change = (event: ChangeEvent<HTMLInputElement>) => {
    const next = accept(KIV, field, text, event);
    if (next !== undefined) onChange(next);
  };
  return (
    <FieldFrame {...field} error={error}>
      {({ describedBy, ...attributes }) => (
        <input
          {...attributes}
          className={field.kind === "document" ? "qv-input qv-uppercase" : "qv-input"}
          type={inputTypes[field.kind] ?? "text"}
          inputMode={field.digitsOnly ? "numeric" : keyboards[field.kind]}
          autoComplete={field.autoComplete ?? "off"}
          autoCapitalize={field.kind === "email" ? "none" : undefined}
          placeholder={field.placeholder}
          // A filled-in date comes longer than a typed one; the layout cuts it.
          maxLength={isDate ? Math.max(dateLength(partsOf(KIV, field)), 10) : field.maxLength}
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

const Radios = ({ field, value, error, onChange }: FieldInputProps) => (
  <FieldFrame {...field} error={error} isGroup>
    {({ id, name }) => (
      <div className="qv-profile__radios">
        {field.options?.map((option) => (
          <label key={option.value} className="qv-profile__radio">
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
    case "choice":
      return (field.options?.length ?? 0) <= FEW && field.name !== "idtype" ? (
        <Radios {...props} />
      ) : (
        <List {...props} />
      );
    default:
      return <Line {...props} />;
  }
}
