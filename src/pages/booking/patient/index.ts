import "./patient.css";

export { AskedForRelative, BookForSection } from "./book-for.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./notices.tsx";
export { BOOKED_PATIENT, BookedPatient, OperatorPatientSection } from "./operator-patient.tsx";
