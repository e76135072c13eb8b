/*
 * Renders the choice of the person to book for and keeps it in step with the store. Data comes in
 * through selectors, and a choice goes out through selectPatient, which swaps the personal
 * answers, requests a reload and updates the route. The changed store then determines the chosen
 * person, the hint and the notices. AskedForRelative passes on the same person without any
 * handler.
 */
import { UiNotice, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  getBookableUsers,
  setPeople,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { leaveForProfile } from "../kept-booking.ts";
import { isPrescriptionOfOther, searchedPrescription } from "../rules.ts";
import { AnswersNotice } from "./answers-notice.tsx";
import { hasAnswers, selectPatient } from "./choose-patient.ts";
import { OnlyRelative, PersonChoice } from "./person-choice.tsx";

/** For whom a patient books. */
export function BookForSection() {
  const KIV = useKiv();
  const people = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  // changePerson sets the flag at the moment of a switch, while hasAnswers checks the present
  // form, including uploaded documents. Both must hold.
  const isAnsweredBefore = useAvailabilities((state) => state.bookingData.isAnsweredBefore && hasAnswers(state));
  const isOthersPrescription = useAvailabilities((state) => isPrescriptionOfOther(KIV, state));
  const dispatch = useAvailabilitiesDispatch();
  // useStoreAction supplies KIV, so callers pass just the id. Null means that nobody is chosen;
  // for a patient, the card number and survey answers are then put aside under the previous id.
  const select = useStoreAction(selectPatient);
  useAppEvent("data:changed", (data) => {
    if (data !== "family") return;
    const family = getBookableUsers(KIV);
    dispatch(setPeople(family));
    // Removed on another device: nobody is booked for in their place unasked.
    if (!empty(userid) && !family.some(({ id }) => String(id) === String(userid))) select(null);
  });
  const isPrescribed = useAvailabilities(
    ({ selectedAvailabilities: slots }) => !empty(searchedPrescription(KIV, slots).prescription_code),
  );
  const leave = useStoreAction(leaveForProfile);
  const prescribed = useAvailabilities(({ usersList, bookingData: { prescribedid } }) =>
    usersList.find(({ id }) => String(id) === String(prescribedid)),
  );
  // With a person chosen, the hint is undefined unless the prescription's patient is in the list.
  // For somebody else's prescription, the warning below then takes its place.
  const hint = empty(userid)
    ? t(isPrescribed ? "Kiv Book For Prescribed" : "User is required.")
    : prescribed && t("Kiv Prescription Patient", [prescribed.name]);
  const choose = (id: string) => {
    // Why somebody else could not be booked for does not hold for this person.
    KIV.execute("KIV:clearAlert");
    // Choosing the same person again keeps the answers: selectPatient treats 7 and "7" as equal
    // and skips the swap, but still dispatches the reload.
    select(id);
  };
  return (
    <>
      <PersonChoice
        title={t("Kiv Book For")}
        people={people}
        chosen={userid}
        hint={hint}
        onChoose={choose}
        onAdd={() => leave("profile/family/new")}
      />
      <div className="qv-patient-notices">
        {isOthersPrescription && !prescribed && (
          <UiNotice type="warning" customClass="qv-patient-notice">
            {t("Kiv Prescription Other Patient")}
          </UiNotice>
        )}
        <AnswersNotice
          person={people.find(({ id }) => String(id) === String(userid))}
          isAnsweredBefore={isAnsweredBefore}
        />
      </div>
    </>
  );
}

/** Whoever may only ask for a time has no choice here. */
export function AskedForRelative() {
  const people = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  return <OnlyRelative title={t("Kiv Book For")} people={people} chosen={userid} />;
}
