/*
 * Makes it possible to continue an interrupted change when only its name is known. Each loader
 * imports its module when it is called, so creating the map loads no page code.
 * `checkChangesAfterReload` passes the map to the tracker, which picks the loaders it needs. A new
 * kind must be listed here under the same name that it carries itself, or a pending change of that
 * kind cannot be matched to its code.
 */
import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type ChangeKindLoaders, resumePendingChanges } from "../core/page/change-tracker.ts";
import { loadPageTranslations } from "../translations/translator.ts";

/**
 * Creates a function for each name, which imports the change kind with that name. With `page`, the page's translations
 * are loaded too.
 */
const createChangeKindLoaders = <Name extends string>(
  importKinds: () => Promise<Record<Name, ChangeKind<never>>>,
  names: Name[],
  page?: string,
): ChangeKindLoaders =>
  Object.fromEntries(
    names.map((name) => [
      name,
      async () => {
        // Imports the code and the translations at the same time, and waits for both, so a kind is
        // not used before its page's texts are there. Without a page, the second entry is just
        // undefined, which `Promise.all` accepts. If either import fails, the loader fails too.
        const [code] = await Promise.all([importKinds(), page && loadPageTranslations(page)]);
        // Names from the same module share one import, and each loader picks its own export. For
        // example, `swapChange` imports the notifications module, loads the "notifications" texts
        // and returns `code.swapChange`. The type of `importKinds` requires that the module
        // exports a kind for each listed name.
        return code[name];
      },
    ]),
  );

/**
 * Functions that import the kinds of changes, by name. After a reload, the app finds the kind of an interrupted change
 * here.
 */
export const changeKindLoaders: ChangeKindLoaders = {
  ...createChangeKindLoaders(
    () => import("../records/appointment-changes.ts"),
    [
      "cancellationChange",
      "confirmationChange",
      "offerAcceptanceChange",
      "offerRefusalChange",
      "attendanceChange",
      "requestToClinicChange",
    ],
  ),
  ...createChangeKindLoaders(() => import("../scheduling/reschedule-change.ts"), ["rescheduleChange"]),
  ...createChangeKindLoaders(() => import("./booking/index.ts"), ["sentBookingChange"]),
  ...createChangeKindLoaders(() => import("../core/device/checkin-request.ts"), ["checkinChange"]),
  ...createChangeKindLoaders(
    () => import("../kit/clinic/document-changes.ts"),
    ["newDocumentChange", "removedDocumentChange"],
  ),
  ...createChangeKindLoaders(
    () => import("./agenda/summary/note-changes.ts"),
    ["newNoteChange", "editedNoteChange", "removedNoteChange"],
    "agenda",
  ),
  ...createChangeKindLoaders(
    () => import("./profile/relatives/family-changes.ts"),
    ["newFamilyMemberChange", "removedFamilyMemberChange"],
    "profile",
  ),
  ...createChangeKindLoaders(() => import("./profile/admin/new-patient-change.ts"), ["newPatientChange"], "profile"),
  ...createChangeKindLoaders(
    () => import("./profile/registration/registration-changes.ts"),
    ["newAccountChange", "oneTimeUserChange"],
    "profile",
  ),
  ...createChangeKindLoaders(
    () => import("./profile/profile-changes.ts"),
    [
      "ownDataChange",
      "familyMemberDataChange",
      "patientDataChange",
      "newPasswordChange",
      "expiredPasswordChange",
      "invitationChange",
      "privacyPolicyChange",
    ],
    "profile",
  ),
  ...createChangeKindLoaders(
    () => import("./profile/advanced-options/removal-request.ts"),
    ["removalRequestChange"],
    "profile",
  ),
  ...createChangeKindLoaders(() => import("./notifications/swap-appointments.ts"), ["swapChange"], "notifications"),
  ...createChangeKindLoaders(
    () => import("./talk_doctor/changes.ts"),
    ["newQuestionChange", "newMessageChange", "closedIssueChange"],
    "talk_doctor",
  ),
  ...createChangeKindLoaders(() => import("./contactus/changes.ts"), ["supportMessageChange"], "contactus"),
  ...createChangeKindLoaders(
    () => import("../records/payment-cards.ts"),
    ["newPaymentCardChange", "removedPaymentCardChange"],
    "payment",
  ),
  ...createChangeKindLoaders(() => import("./payment/changes.ts"), ["paymentChange"], "payment"),
  ...createChangeKindLoaders(
    () => import("./booking/policies/card-changes.ts"),
    ["newCardChange", "cardPhotosChange", "removedCardChange"],
  ),
  ...createChangeKindLoaders(() => import("./find_doctor/doctor/favourite-change.ts"), ["favouriteChange"]),
};

/**
 * Binds the tracker to the complete map, so a caller needs only the KIV. The promise is the
 * tracker's own, so its failures reach the caller.
 */
export const checkChangesAfterReload = (KIV: Kiv): Promise<void> => resumePendingChanges(KIV, changeKindLoaders);
