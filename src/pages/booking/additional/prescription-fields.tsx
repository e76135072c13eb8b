/*
 * Renders the prescription inputs that the booking form contains. One table maps each field name
 * to its component and another to its store action; `PrescriptionFields` walks through the names
 * and connects the two. The inputs keep no copy of the value: they show `field.data`, and each
 * change goes to the store and comes back as a new `field`.
 */
import { UiFormField, UiSelectField, UiTextInput, useKiv } from "../../../kit/index.ts";
import {
  type BookingField,
  type BookingFormFieldName,
  setPrescriptionCode,
  setPrescriptionDoctor,
  setPrescriptionPriority,
  setPrescriptionSummary,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { getErrorText } from "../summary/field-texts.tsx";
import { TextDialogField } from "./text-dialog-field.tsx";

/**
 * The shared props let `PrescriptionFields` render any of the components in the same way, whatever
 * input they use inside.
 */
interface PrescriptionFieldProps {
  field: BookingField;
  onChange: (value: string) => void;
}

const PRESCRIPTION_CODE_LENGTH = 16;

/**
 * A missing value becomes an empty text, since `String(undefined)` would put the word "undefined"
 * into the input. The wrapper carries `field.id`, so the field can be found in the page.
 */
function PrescriptionCodeField({ field, onChange }: PrescriptionFieldProps) {
  return (
    <div id={field.id}>
      <UiFormField title={t("Prescription Code")} isRequired={field.required}>
        <UiTextInput
          type="code"
          placeholder={t("Prescription Code Placeholder")}
          charsLimit={PRESCRIPTION_CODE_LENGTH}
          value={String(field.data ?? "")}
          onChange={onChange}
          error={getErrorText(field)}
        />
      </UiFormField>
    </div>
  );
}

function PrescriptionDoctorField({ field, onChange }: PrescriptionFieldProps) {
  return (
    <div id={field.id}>
      <UiFormField title={t("Prescription Doctor")} isRequired={field.required}>
        <UiTextInput
          placeholder={t("Prescription Doctor Placeholder")}
          value={String(field.data ?? "")}
          onChange={onChange}
          error={getErrorText(field)}
        />
      </UiFormField>
    </div>
  );
}

/** Priorities as printed on the prescriptions of the public health service. They are never translated. */
const PRIORITY_OPTIONS = [
  { value: "U", label: "U - Urgente" },
  { value: "B", label: "B - Breve" },
  { value: "D", label: "D - Differibile" },
  { value: "P", label: "P - Programmabile" },
];

/**
 * The empty option comes first and lets the user take back a choice. Choosing "B - Breve" passes
 * just "B" to `onChange`; the label is not stored.
 */
function PrescriptionPriorityField({ field, onChange }: PrescriptionFieldProps) {
  return (
    <div id={field.id} className={`qv-js-open-dialog-priority-list-${field.id}`}>
      <UiFormField title={t("Prescription Priority")} isRequired={field.required}>
        <UiSelectField
          title={t("Prescription Priority")}
          options={[{ value: "", label: t("No Prescription Priority") }, ...PRIORITY_OPTIONS]}
          value={String(field.data ?? "")}
          showFilter={false}
          onSelect={({ value }) => onChange(value)}
          error={getErrorText(field)}
        />
      </UiFormField>
    </div>
  );
}

/**
 * Needs no wrapper with `field.id`, because `TextDialogField` sets this id on its own outer
 * element.
 */
function PrescriptionDiagnosisField({ field, onChange }: PrescriptionFieldProps) {
  return (
    <TextDialogField
      field={field}
      title={t("Prescription Diagnosis")}
      emptyText={t("KIV Summary Insert Text")}
      dialogTitle={t("Prescription Diagnosis")}
      rowClass={`qv-js-open-dialog-prescription-${field.id}`}
      onChange={onChange}
    />
  );
}

/**
 * The order of the keys is the order on the page. `satisfies` checks them against the form's field
 * names but keeps the exact keys, from which the type of `prescriptionFieldNames` is derived.
 */
export const prescriptionFieldComponents = {
  prescription_code: PrescriptionCodeField,
  prescription_doctor: PrescriptionDoctorField,
  prescription_priority: PrescriptionPriorityField,
  prescription_summary: PrescriptionDiagnosisField,
} satisfies Partial<Record<BookingFormFieldName, unknown>>;

/**
 * The cast is needed because `Object.keys` is typed as `string[]`, which could not index the two
 * tables.
 */
export const prescriptionFieldNames = Object.keys(
  prescriptionFieldComponents,
) as (keyof typeof prescriptionFieldComponents)[];

/**
 * Needs the same keys as `prescriptionFieldComponents`: a name without an action here would leave
 * its input with nothing to dispatch.
 */
const SET_FIELD_ACTIONS = {
  prescription_code: setPrescriptionCode,
  prescription_doctor: setPrescriptionDoctor,
  prescription_priority: setPrescriptionPriority,
  prescription_summary: setPrescriptionSummary,
};

export function PrescriptionFields() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const bookingData = useAvailabilities((state) => state.bookingData);
  // Logged-in staff get no prescription inputs, even if the form contains such fields.
  if (KIV.isAdminLoggedIn()) return null;
  return prescriptionFieldNames.map((name) => {
    const Field = prescriptionFieldComponents[name];
    const field = bookingData[name];
    // A name without a field in the form renders nothing. For `prescription_doctor`, typing calls
    // `setPrescriptionDoctor` with the new text and dispatches the result.
    return field && <Field key={name} field={field} onChange={(value) => dispatch(SET_FIELD_ACTIONS[name](value))} />;
  });
}
