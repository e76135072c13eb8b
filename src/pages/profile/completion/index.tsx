import { useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { returnsToSlots } from "../../../core/navigation/return-route.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { Id } from "../../../core/platform-data.ts";
import { deleteDraft, loadDraft, saveDraft } from "../../../core/storage/drafts.ts";
import { createKitView, useKiv } from "../../../kit/index.ts";
import { addAccountHolderContacts } from "../../../records/account-holder-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { fetchUserWithAlerts } from "../../../records/user-requests.ts";
import { completProfileFlowToAddReservation } from "../../../services/instance.ts";
import { t } from "../../../translations/translator.ts";
import { REGISTRATION_DRAFT_NAME } from "../duplicates/index.ts";
import { ProfileForm, type Submission } from "../form/index.tsx";
import type { FormHandle } from "../form/types.ts";
import type { CreateScreen } from "../open-screen.ts";
import { familyMemberDataChange, isSignedInUser, ownDataChange } from "../profile-changes.ts";
import { getCompletionDraftName, hasSameName } from "../relatives/known-person.ts";
import { saveUserChanges } from "../save-profile.ts";

/** Storage key of a booking that was interrupted because data are missing. */
const INTERRUPTED_BOOKING_KEY = "complete_profile_flow_params_to_add_reservation";

/**
 * Whether the user came from a booking. Checks the saved booking and the return route, because the saved booking is
 * deleted with the session, while the return route survives a new sign-in.
 */
const isBookingInterrupted = (KIV: Kiv): boolean =>
  KIV.localStorage.has(INTERRUPTED_BOOKING_KEY) || returnsToSlots(KIV);

/** Returns to the interrupted booking, or to the previous page. */
function goBack(KIV: Kiv, alert?: AlertOptions): void {
  const booking = KIV.localStorage.get(INTERRUPTED_BOOKING_KEY);
  if (booking?.page_route) KIV.changePage(booking.page_route.page, booking.page_route.route, { alert });
  else if (returnsToSlots(KIV)) KIV.goToAnchorPage(alert);
  else KIV.goToLastPage(alert, "search");
}

/**
 * Moves the values that the user has typed in the registration to the draft of this form. Deletes them if they belong
 * to another person.
 */
function moveRegistrationDraft(KIV: Kiv, record: UserFields, userid: Id): void {
  const registrationDraft = loadDraft(KIV, REGISTRATION_DRAFT_NAME);
  deleteDraft(KIV, REGISTRATION_DRAFT_NAME);
  if (!hasSameName(registrationDraft as UserFields, record)) return;
  saveDraft(KIV, getCompletionDraftName(userid), {
    ...registrationDraft,
    ...loadDraft(KIV, getCompletionDraftName(userid)),
  });
}

interface CompletionFormProps {
  user: UserFields;
  userid: Id;
  missing: readonly string[];
}

async function save(KIV: Kiv, userid: Id, { values, changes }: Submission, form: FormHandle): Promise<void> {
  KIV.TM.blockLoading();
  await saveUserChanges(KIV, isSignedInUser(KIV, userid) ? ownDataChange : familyMemberDataChange, {
    userid,
    subjectName: t("Fields To Update"),
    // The change tracker only compares the changed fields, because unchanged ones would not show whether this save has
    // succeeded.
    data: changes,
    form,
    send: (requestContext) => KIV.getLoggedUser().completeProfile(values, userid, requestContext),
    openNextPage(alert) {
      const isPlainSuccess = alert.type === "success";
      if (KIV.localStorage.has(INTERRUPTED_BOOKING_KEY)) {
        completProfileFlowToAddReservation(KIV, isPlainSuccess ? null : alert);
        return;
      }
      const savedAlert = { type: "success" as const, msg: t("Kiv Update Missing Fields Success Banner") };
      goBack(KIV, isPlainSuccess ? savedAlert : alert);
    },
  });
  KIV.TM.unblockLoading();
}

function CompletionForm({ user, userid, missing }: CompletionFormProps) {
  const KIV = useKiv();
  const isOwnProfile = isSignedInUser(KIV, userid);

  useEffect(() => {
    KIV.trigger("showBack", false);
    KIV.trigger("header:show", true);
    return () => void KIV.trigger("header:show");
  }, [KIV]);

  const explanation = isOwnProfile
    ? t("Update Your Profile To Continue")
    : t("Update Relative Profile To Book", [`${user.fname ?? ""} ${user.lname ?? ""}`]);
  return (
    <ProfileForm
      settings={{ variant: "completion", fieldsToComplete: missing, isAboutFamilyMember: !isOwnProfile }}
      user={user}
      draft={getCompletionDraftName(userid)}
      onSubmit={(submission, form) => save(KIV, userid, submission, form)}
      slots={{
        top: (
          <header>
            <h1 className="qv-card__title">{t("Fields To Update")}</h1>
            <p>{explanation}</p>
          </header>
        ),
      }}
      buttons={
        isBookingInterrupted(KIV) && (
          <button
            type="button"
            className="qv-button qv-button--secondary js-goBackToSummary"
            onClick={() => goBack(KIV)}
          >
            {t("Back")}
          </button>
        )
      }
    />
  );
}

/** Asks for required data that are missing in the profile of the user, or of a family member for whom they book. */
export const complete: CreateScreen<{ id?: string }> = async (KIV, { id }) => {
  const ownUserid = KIV.getLoggedUserId() ?? "";
  const userid = id || ownUserid;
  const isOwnProfile = String(userid) === String(ownUserid);
  const record = isOwnProfile ? KIV.getLoggedUserData() : await fetchUserWithAlerts(KIV, userid);
  if (!record) {
    // Shows an error instead of an empty form, which would overwrite the saved data.
    return () => goBack(KIV, { type: "danger", msg: t("Something Went Wrong") });
  }
  const recordWithContacts = isOwnProfile ? record : addAccountHolderContacts(KIV.getLoggedUserData(), record);
  const missingFields = KIV.getProfileFieldToUpdate(recordWithContacts);
  // Leaves this page if no data are missing, for example because the user has completed the profile in another window.
  if (missingFields.length === 0 && isBookingInterrupted(KIV)) return () => goBack(KIV);
  if (missingFields.length === 0) {
    const { page, route } = KIV.getFirstActivePage();
    return () => KIV.changePage(page, route);
  }
  if (isOwnProfile) moveRegistrationDraft(KIV, record, userid);
  const user = missingFields.includes("kivIdnumber") ? { ...record, idnumber: "", idtype: "" } : record;
  return [createKitView(KIV, <CompletionForm user={user} userid={userid} missing={missingFields} />), "never ages"];
};
