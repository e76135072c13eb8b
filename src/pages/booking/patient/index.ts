import "./patient.css";

export { AskedForRelative, BookForSection } from "./book-for.tsx";
export { BOOKED_PATIENT, BookedPatient, OperatorPatientSection } from "./booked-patient.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./notices.tsx";
