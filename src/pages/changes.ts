import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type ChangeKindLoaders, resumePendingChanges } from "../core/page/change-tracker.ts";
import { loadPageTranslations } from "../translations/translator.ts";

/**
 * Maps names to functions that import the kind of change with that name. With `page`, its translations are loaded too.
 */
const createKindLoaders = <Name extends string>(
  importKinds: () => Promise<Record<Name, ChangeKind<never>>>,
  names: Name[],
  page?: string,
): ChangeKindLoaders =>
  Object.fromEntries(
    names.map((name) => [
      name,
      async () => {
        const [code] = await Promise.all([importKinds(), page && loadPageTranslations(page)]);
        return code[name];
      },
    ]),
  );

/** All kinds of changes by name. After a reload, the app finds the kind of an interrupted change here. */
export const changeKinds: ChangeKindLoaders = {
  ...createKindLoaders(
    () => import("../records/appointment-changes.ts"),
    [
      "cancellationChange",
      "confirmationChange",
      "replacementChange",
      "offerRefusalChange",
      "attendanceChange",
      "clinicRequestChange",
    ],
  ),
  ...createKindLoaders(() => import("../scheduling/reschedule-change.ts"), ["rescheduleChange"]),
  ...createKindLoaders(() => import("./booking/index.ts"), ["sentBookingChange"]),
  ...createKindLoaders(() => import("../core/device/checkin-request.ts"), ["checkinChange"]),
  ...createKindLoaders(
    () => import("../kit/clinic/document-changes.ts"),
    ["newDocumentChange", "removedDocumentChange"],
  ),
  ...createKindLoaders(
    () => import("./agenda/summary/note-changes.ts"),
    ["newNoteChange", "editedNoteChange", "removedNoteChange"],
    "agenda",
  ),
  ...createKindLoaders(
    () => import("./profile/relatives/family-changes.ts"),
    ["newFamilyMemberChange", "removedFamilyMemberChange"],
    "profile",
  ),
  ...createKindLoaders(() => import("./profile/admin/new-patient-change.ts"), ["newPatientChange"], "profile"),
  ...createKindLoaders(
    () => import("./profile/registration/registration-changes.ts"),
    ["newAccountChange", "oneTimeUserChange"],
    "profile",
  ),
  ...createKindLoaders(
    () => import("./profile/profile-changes.ts"),
    [
      "ownDataChange",
      "familyMemberChange",
      "patientChange",
      "newPasswordChange",
      "expiredPasswordChange",
      "invitationChange",
      "privacyPolicyChange",
    ],
    "profile",
  ),
  ...createKindLoaders(
    () => import("./profile/advanced-options/removal-request.ts"),
    ["removalRequestChange"],
    "profile",
  ),
  ...createKindLoaders(() => import("./notifications/swap-appointments.ts"), ["swapChange"], "notifications"),
  ...createKindLoaders(
    () => import("./talk_doctor/changes.ts"),
    ["newQuestionChange", "newMessageChange", "closedIssueChange"],
    "talk_doctor",
  ),
  ...createKindLoaders(() => import("./contactus/changes.ts"), ["supportMessageChange"], "contactus"),
  ...createKindLoaders(
    () => import("../records/payment-cards.ts"),
    ["newPaymentCardChange", "removedPaymentCardChange"],
    "payment",
  ),
  ...createKindLoaders(() => import("./payment/changes.ts"), ["paymentChange"], "payment"),
  ...createKindLoaders(
    () => import("./booking/policies/card-changes.ts"),
    ["newCardChange", "cardPhotosChange", "removedCardChange"],
  ),
  ...createKindLoaders(() => import("./find_doctor/doctor/favourite-change.ts"), ["favouriteChange"]),
};

export const resumeInterruptedChanges = (KIV: Kiv): Promise<void> => resumePendingChanges(KIV, changeKinds);
