/*
 * Connects the choice of family member to the store of the booking page. BookForSection reads the
 * people, the chosen id and the prescription state, hands them to FamilyPatientChoice and sends a
 * choice back through selectPatient, so it keeps no state of its own. An app event about the
 * family refreshes the list and can undo the choice. UntrustedRequestPatient reads the same people
 * and id but offers no way to change them.
 */
import { UiNotice, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import {
  getBookableUsers,
  setBookableUsers,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getSearchedPrescription, isOtherPatientsPrescription } from "../rules.ts";
import { openProfileFromBooking } from "../saved-booking.ts";
import { ChosenPatientText, FamilyPatientChoice } from "./family-patient-choice.tsx";
import { KeptValuesNotice } from "./kept-values-notice.tsx";
import { hasBookingFormValues, selectPatient } from "./select-patient.ts";

/** Lets a patient choose for which family member to book. */
export function BookForSection() {
  const KIV = useKiv();
  const bookableUsers = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  // The stored flag alone is not enough: the form must still hold values now, so the flag has no
  // effect once they are gone.
  const hadValuesBefore = useAvailabilities(
    (state) => state.bookingData.hadValuesBefore && hasBookingFormValues(state),
  );
  const isOtherPrescription = useAvailabilities((state) => isOtherPatientsPrescription(KIV, state));
  const dispatch = useAvailabilitiesDispatch();
  const selectUser = useStoreAction(selectPatient);
  useAppEvent("data:changed", (data) => {
    if (data !== "family") return;
    // The event names only what changed, so the list is read afresh. The local copy serves both
    // the store and the check below, since bookableUsers still holds the list of the last render.
    const familyMembers = getBookableUsers(KIV);
    dispatch(setBookableUsers(familyMembers));
    // Clears the chosen family member if that person was removed on another device. The user then has to choose again.
    if (!empty(userid) && !familyMembers.some(({ id }) => String(id) === String(userid))) selectUser(null);
  });
  const hasPrescription = useAvailabilities(
    ({ selectedAvailabilities: slots }) => !empty(getSearchedPrescription(KIV, slots).prescription_code),
  );
  const openProfile = useStoreAction(openProfileFromBooking);
  // Ids are compared as strings, so 7 matches "7". The result is undefined if the prescription's
  // patient is unknown or not in the list.
  const prescriptionPatient = useAvailabilities(({ usersList, bookingData: { prescribedPatientId } }) =>
    usersList.find(({ id }) => String(id) === String(prescribedPatientId)),
  );
  // Until somebody is chosen, the hint asks for a choice, with a special text after a search with
  // a prescription. Afterwards it names the prescription's patient or stays undefined.
  const hint = empty(userid)
    ? t(hasPrescription ? "Kiv Book For Prescribed" : "User is required.")
    : prescriptionPatient && t("Kiv Prescription Patient", [prescriptionPatient.name]);
  const handleChoose = (id: string) => {
    // Closes an alert about the previously chosen patient.
    KIV.execute("KIV:clearAlert");
    selectUser(id);
  };
  return (
    <>
      <FamilyPatientChoice
        title={t("Kiv Book For")}
        people={bookableUsers}
        chosenUserid={userid}
        hint={hint}
        onChoose={handleChoose}
        onAdd={() => openProfile("profile/family/new")}
      />
      <div className="qv-patient-notices">
        {isOtherPrescription && !prescriptionPatient && (
          <UiNotice type="warning" customClass="qv-patient-notice">
            {t("Kiv Prescription Other Patient")}
          </UiNotice>
        )}
        <KeptValuesNotice
          person={bookableUsers.find(({ id }) => String(id) === String(userid))}
          hadValuesBefore={hadValuesBefore}
        />
      </div>
    </>
  );
}

/**
 * Names the family member for whom the user requests an appointment. The user cannot change the patient on this page.
 */
export function UntrustedRequestPatient() {
  // No hint is passed, so at most the title and the name appear.
  const bookableUsers = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  return <ChosenPatientText title={t("Kiv Book For")} people={bookableUsers} chosenUserid={userid} />;
}
