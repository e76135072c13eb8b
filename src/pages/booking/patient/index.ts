import "./patient.css";

export { BookForSection, UntrustedRequestPatient } from "./book-for-section.tsx";
export { BookedPatient, OperatorPatientSection } from "./booked-patient.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./booking-notices.tsx";
export { BOOKED_PATIENT_ELEMENT_ID, PatientAboveButton } from "./patient-above-button.tsx";
