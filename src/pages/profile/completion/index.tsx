import { useEffect } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft } from "../../../core/memory/drafts.ts";
import { bookingWaits } from "../../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { withHoldersContacts } from "../../../records/holder-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { findUser } from "../../../records/user-requests.ts";
import { completProfileFlowToAddReservation } from "../../../services/instance.ts";
import { isOwnId, ownData, relativeData } from "../changes.ts";
import { REGISTRATION } from "../duplicates/index.ts";
import { ProfileForm, type Submission } from "../form/index.tsx";
import type { FormHandle } from "../form/types.ts";
import { completionDraft, hasSameName } from "../relatives/namesakes.ts";
import { saveChanges } from "../saving.ts";
import type { Screen } from "../screen.ts";

/** Left by the booking that was interrupted for want of these data. */
const INTERRUPTED_BOOKING = "complete_profile_flow_params_to_add_reservation";

/** What was to be sent goes with the session; the way back to the chosen time outlasts a new sign-in. */
const isBooking = (KIV: Kiv): boolean => KIV.localStorage.has(INTERRUPTED_BOOKING) || bookingWaits(KIV);

/** Back to the booking as it stood, or to wherever the person was. */
function goBack(KIV: Kiv, alert?: AlertOptions): void {
  const booking = KIV.localStorage.get(INTERRUPTED_BOOKING);
  if (booking?.page_route) KIV.changePage(booking.page_route.page, booking.page_route.route, { alert });
  else if (bookingWaits(KIV)) KIV.goToAnchorPage(alert);
  else KIV.goToLastPage(alert, "search");
}

/** Whoever wanted to register, and is known to the clinic, has typed it all before. Somebody else's is nobody's here. */
function takeRegistration(KIV: Kiv, record: UserFields, userid: Id): void {
  const typed = readDraft(KIV, REGISTRATION);
  forgetDraft(KIV, REGISTRATION);
  if (!hasSameName(typed as UserFields, record)) return;
  keepDraft(KIV, completionDraft(userid), { ...typed, ...readDraft(KIV, completionDraft(userid)) });
}

interface CompleteProps {
  user: UserFields;
  userid: Id;
  missing: readonly string[];
}

async function save(KIV: Kiv, userid: Id, { values, changes }: Submission, form: FormHandle): Promise<void> {
  KIV.TM.blockLoading();
  await saveChanges(KIV, isOwnId(KIV, userid) ? ownData : relativeData, {
    userid,
    about: t("Fields To Update"),
    // What stood in the record before says nothing of this save.
    data: changes,
    form,
    send: (outcome) => KIV.getLoggedUser().completeProfile(values, userid, outcome),
    goOn(alert) {
      const isPlain = alert.type === "success";
      if (KIV.localStorage.has(INTERRUPTED_BOOKING)) {
        completProfileFlowToAddReservation(KIV, isPlain ? null : alert);
        return;
      }
      const thanks = { type: "success" as const, msg: t("Kiv Update Missing Fields Success Banner") };
      goBack(KIV, isPlain ? thanks : alert);
    },
  });
  KIV.TM.unblockLoading();
}

function Complete({ user, userid, missing }: CompleteProps) {
  const KIV = useKiv();
  const isOwn = isOwnId(KIV, userid);

  useEffect(() => {
    KIV.trigger("showBack", false);
    KIV.trigger("header:show", true);
    return () => void KIV.trigger("header:show");
  }, [KIV]);

  const about = isOwn
    ? t("Update Your Profile To Continue")
    : t("Update Relative Profile To Book", [`${user.fname ?? ""} ${user.lname ?? ""}`]);
  return (
    <ProfileForm
      settings={{ variant: "completion", fieldsToComplete: missing, isAboutRelative: !isOwn }}
      user={user}
      draft={completionDraft(userid)}
      onSubmit={(submission, form) => save(KIV, userid, submission, form)}
      slots={{
        top: (
          <header>
            <h1 className="qv-card__title">{t("Fields To Update")}</h1>
            <p>{about}</p>
          </header>
        ),
      }}
      buttons={
        isBooking(KIV) && (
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

/** Asks for what the clinic demands and the record lacks: the signed-in user's, or a relative's on the way to a booking. */
export const complete: Screen<{ id?: string }> = async (KIV, { id }) => {
  const ownId = KIV.getLoggedUserId() ?? "";
  const userid = id || ownId;
  const isOwn = String(userid) === String(ownId);
  const record = isOwn ? KIV.getLoggedUserData() : await findUser(KIV, userid);
  if (!record) {
    // An empty record would ask for everything anew and overwrite what is stored.
    return () => goBack(KIV, { type: "danger", msg: t("Something Went Wrong") });
  }
  const reached = isOwn ? record : withHoldersContacts(KIV.getLoggedUserData(), record);
  const missing = KIV.getProfileFieldToUpdate(reached);
  // Filled in by another window in the meantime.
  if (missing.length === 0 && isBooking(KIV)) return () => goBack(KIV);
  if (missing.length === 0) {
    const { page, route } = KIV.getFirstActivePage();
    return () => KIV.changePage(page, route);
  }
  if (isOwn) takeRegistration(KIV, record, userid);
  const user = missing.includes("kivIdnumber") ? { ...record, idnumber: "", idtype: "" } : record;
  return [kitView(KIV, <Complete user={user} userid={userid} missing={missing} />), "never ages"];
};
