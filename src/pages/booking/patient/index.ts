import "./patient.css";

export { BookForSection, UntrustedRequestPatient } from "./book-for-section.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./booking-form-sections.tsx";
export { ChosenPatientAboveButton, LazyOperatorPatientSection } from "./chosen-patient.tsx";
export { PATIENT_ABOVE_BUTTON_ELEMENT_ID, PatientAboveButton } from "./patient-above-button.tsx";
