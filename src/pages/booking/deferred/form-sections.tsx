/*
 * Connects the sections of the request form to the page's store. The sections read their set of
 * fields through useFieldSet and dispatch a change under the field's key, so they keep no values
 * of their own. Sections without fields show nothing or pass empty input on, which lets the page
 * render them all without checking the clinic's settings.
 */
import { t } from "../../../translations/translator.ts";
import { prescriptionFieldComponents, prescriptionFieldNames } from "../additional/prescription-fields.tsx";
import { CustomFields } from "../custom-fields/custom-fields-section.tsx";
import { ContactsSection } from "../patient/contacts-section.tsx";
import {
  type FieldSet,
  type RequestFields,
  setCommunicationFieldsValue,
  setCustomFieldsValue,
  setPrescriptionPolicyFieldsValue,
  useDeferredRequestDispatch,
  useDeferredRequestState,
} from "./store.ts";

/**
 * The fallback stands outside the selector: while no fields are loaded, the selector returns the
 * same undefined, not a new object that would look like a change of state.
 */
const useFieldSet = (fieldSetName: keyof RequestFields) =>
  useDeferredRequestState((state) => state.requestFields.data?.[fieldSetName]) ?? {};

export function DeferredContactSection() {
  const dispatch = useDeferredRequestDispatch();
  const fields = useFieldSet("communicationFields");
  const createChangeHandler = (key: string) => (value: string) => dispatch(setCommunicationFieldsValue({ key, value }));
  return (
    <ContactsSection
      email={fields.communication_email}
      phone={fields.communication_phone}
      onEmailChange={createChangeHandler("communication_email")}
      onPhoneChange={createChangeHandler("communication_phone")}
    />
  );
}

export function DeferredAdditionalInfoTitle() {
  const activity = useDeferredRequestState((state) => state.global.summaryInfo?.activity);
  // Both hooks run before the early return, as React needs the same order of hooks in each render.
  // Contact fields do not count, so a form with nothing but contacts has no such heading.
  const fields = [...Object.keys(useFieldSet("customFields")), ...Object.keys(useFieldSet("prescriptionPolicyFields"))];
  if (fields.length === 0) return null;
  return (
    <h2 className="qv-summary__heading">
      {t("Additional Info")} <span className="qv-summary__about">{activity}</span>
    </h2>
  );
}

export function DeferredCustomFieldsSection() {
  const dispatch = useDeferredRequestDispatch();
  const request = useDeferredRequestState((state) => state.global.deferredObject);
  const userid = useDeferredRequestState((state) => state.userSelect.selectedUser?.id);
  const handleChange = (key: string, value: unknown) => dispatch(setCustomFieldsValue({ key, value }));
  return (
    <CustomFields
      clinicLocation={request}
      fields={useFieldSet("customFields")}
      userid={userid}
      onChange={handleChange}
    />
  );
}

export function DeferredPrescriptionSection() {
  const dispatch = useDeferredRequestDispatch();
  const fields = useFieldSet("prescriptionPolicyFields");
  // The order on the page comes from prescriptionFieldNames, not from the set; names that the
  // clinic does not ask for are skipped.
  return prescriptionFieldNames.map((key) => {
    const Field = prescriptionFieldComponents[key];
    const field = fields[key];
    if (!field) return null;
    const handleChange = (value: string) => dispatch(setPrescriptionPolicyFieldsValue({ key, value }));
    return <Field key={key} field={field} onChange={handleChange} />;
  });
}

export function DeferredRequiredNote() {
  // While data is null this yields false, so the note stays hidden.
  const isAnyRequired = useDeferredRequestState(({ requestFields: { data } }) =>
    Object.values(data ?? {}).some((fieldSet: FieldSet) => Object.values(fieldSet).some(({ required }) => required)),
  );
  return isAnyRequired ? <p className="qv-required-note">{`* ${t("KIV Summary Required Fields")}`}</p> : null;
}
