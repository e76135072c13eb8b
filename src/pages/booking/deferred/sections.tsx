/*
 * Draws the parts of the deferred request form from the field sets in the store. Each section
 * reads its set through `useFields`, turns the stored fields into booking fields by key, and
 * dispatches typed values back under the same key. Until the fields have loaded, the sets count as
 * empty, so the title, the questions, the prescription and the note render nothing.
 */
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { prescriptionComponents, prescriptionFieldNames } from "../additional/prescription-fields.tsx";
import { componentsByKind } from "../custom-fields/fields.tsx";
import { ContactsSection } from "../patient/contacts.tsx";
import { asBookingField, type FieldSet, type RequestFields } from "./fields.ts";
import {
  setCommunicationFieldsValue,
  setCustomFieldsValue,
  setPrescriptionPolicyFieldsValue,
  useDeferred,
  useDeferredDispatch,
} from "./store.ts";

/**
 * The fallback stands outside the selector, which thus returns the stored set or undefined, not a
 * new object on each call.
 */
const useFields = (set: keyof RequestFields) => useDeferred((state) => state.requestFields.data?.[set]) ?? {};

export function DeferredContactSection() {
  const dispatch = useDeferredDispatch();
  const fields = useFields("communicationFields");
  // Gives undefined for a contact field that is not in the set.
  const fieldOf = (key: string) => fields[key] && asBookingField(key, fields[key]);
  const set = (key: string) => (value: string) => dispatch(setCommunicationFieldsValue({ key, value }));
  return (
    <ContactsSection
      email={fieldOf("communication_email")}
      phone={fieldOf("communication_phone")}
      onEmail={set("communication_email")}
      onPhone={set("communication_phone")}
    />
  );
}

export function DeferredAdditionalInfoTitle() {
  const activity = useDeferred((state) => state.global.summaryInfo?.activity);
  // Both hooks run on every render, before the early return. No custom fields and one prescription
  // field give a length of 1, so the title appears.
  const fields = [...Object.keys(useFields("customFields")), ...Object.keys(useFields("prescriptionPolicyFields"))];
  if (fields.length === 0) return null;
  return (
    <h2 className="qv-summary__heading">
      {t("Additional Info")} <span className="qv-summary__about">{activity}</span>
    </h2>
  );
}

export function DeferredCustomFieldsSection() {
  const dispatch = useDeferredDispatch();
  const userid = useDeferred((state) => state.userSelect.selectedUser?.id);
  return Object.entries(useFields("customFields")).map(([key, field]) => {
    const Field = componentsByKind[wholeNumber(field.type)];
    // Skips a field whose type has no component or which carries no definition.
    if (!Field || !field.definition) return null;
    return (
      <div key={key} id={key}>
        <Field
          definition={field.definition}
          field={asBookingField(key, field)}
          userid={userid}
          onChange={(value) => dispatch(setCustomFieldsValue({ key, value }))}
        />
      </div>
    );
  });
}

export function DeferredPrescriptionSection() {
  const dispatch = useDeferredDispatch();
  const fields = useFields("prescriptionPolicyFields");
  // The order comes from the list of names, not from the stored set.
  return prescriptionFieldNames.map((key) => {
    const Field = prescriptionComponents[key];
    const field = fields[key];
    if (!field) return null;
    const change = (value: string) => dispatch(setPrescriptionPolicyFieldsValue({ key, value }));
    return <Field key={key} field={asBookingField(key, field)} onChange={change} />;
  });
}

export function DeferredRequiredNote() {
  // Selects a plain boolean, which stays the same while someone types; one required field in one
  // set is enough.
  const isAnyRequired = useDeferred(({ requestFields: { data } }) =>
    Object.values(data ?? {}).some((set: FieldSet) => Object.values(set).some(({ required }) => required)),
  );
  return isAnyRequired ? <p className="qv-required-note">{`* ${t("KIV Summary Required Fields")}`}</p> : null;
}
