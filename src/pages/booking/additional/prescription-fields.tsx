import { UiFormField, UiSelectField, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  type BookingField,
  type BookingFieldName,
  setPrescriptionCode,
  setPrescriptionDoctor,
  setPrescriptionPriority,
  setPrescriptionSummary,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../visit/store/index.ts";
import { errorOf } from "../summary/field-texts.tsx";
import { TextRowField } from "./text-row-field.tsx";

interface FieldProps {
  field: BookingField;
  onChange: (value: string) => void;
}

const CODE_LENGTH = 16;

function PrescriptionCodeField({ field, onChange }: FieldProps) {
  return (
    <div id={field.id}>
      <UiFormField title={t("Prescription Code")} isRequired={field.required}>
        <UiTextInput
          type="code"
          placeholder={t("Prescription Code Placeholder")}
          charsLimit={CODE_LENGTH}
          value={String(field.data ?? "")}
          onChange={onChange}
          error={errorOf(field)}
        />
      </UiFormField>
    </div>
  );
}

function PrescriptionDoctorField({ field, onChange }: FieldProps) {
  return (
    <div id={field.id}>
      <UiFormField title={t("Prescription Doctor")} isRequired={field.required}>
        <UiTextInput
          placeholder={t("Prescription Doctor Placeholder")}
          value={String(field.data ?? "")}
          onChange={onChange}
          error={errorOf(field)}
        />
      </UiFormField>
    </div>
  );
}

/** As they are printed on the prescriptions of the public health service, in every language. */
const priorities = [
  { value: "U", label: "U - Urgente" },
  { value: "B", label: "B - Breve" },
  { value: "D", label: "D - Differibile" },
  { value: "P", label: "P - Programmabile" },
];

function PrescriptionPriorityField({ field, onChange }: FieldProps) {
  return (
    <div id={field.id} className={`qv-js-open-dialog-priority-list-${field.id}`}>
      <UiFormField title={t("Prescription Priority")} isRequired={field.required}>
        <UiSelectField
          title={t("Prescription Priority")}
          options={[{ value: "", label: t("No Prescription Priority") }, ...priorities]}
          value={String(field.data ?? "")}
          showFilter={false}
          onSelect={({ value }) => onChange(value)}
          error={errorOf(field)}
        />
      </UiFormField>
    </div>
  );
}

function PrescriptionDiagnosisField({ field, onChange }: FieldProps) {
  return (
    <TextRowField
      field={field}
      title={t("Prescription Diagnosis")}
      prompt={t("KIV Summary Insert Text")}
      dialogTitle={t("Prescription Diagnosis")}
      openerClass={`qv-js-open-dialog-prescription-${field.id}`}
      onChange={onChange}
    />
  );
}

export const prescriptionComponents = {
  prescription_code: PrescriptionCodeField,
  prescription_doctor: PrescriptionDoctorField,
  prescription_priority: PrescriptionPriorityField,
  prescription_summary: PrescriptionDiagnosisField,
} satisfies Partial<Record<BookingFieldName, unknown>>;

export const prescriptionFieldNames = Object.keys(prescriptionComponents) as (keyof typeof prescriptionComponents)[];

const setters = {
  prescription_code: setPrescriptionCode,
  prescription_doctor: setPrescriptionDoctor,
  prescription_priority: setPrescriptionPriority,
  prescription_summary: setPrescriptionSummary,
};

export function PrescriptionFields() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const bookingData = useAvailabilities((state) => state.bookingData);
  if (KIV.isAdminLoggedIn()) return null;
  return prescriptionFieldNames.map((name) => {
    const Field = prescriptionComponents[name];
    const field = bookingData[name];
    return field && <Field key={name} field={field} onChange={(value) => dispatch(setters[name](value))} />;
  });
}
