import "./patient.css";

export { BookForSection, RequestedFamilyMember } from "./book-for-section.tsx";
export { BookedPatient, OperatorPatientSection } from "./booked-patient.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./booking-notices.tsx";
export { BOOKED_PATIENT_ELEMENT_ID, PatientAboveButton } from "./patient-above-button.tsx";
