import { empty } from "../../utilities/emptiness.ts";
import type { Kiv, UserFields } from "../kiv.ts";

/** The rights of a back-office user. The platform sends them next to the user, but they belong to the user's record. */
export const STAFF_RIGHT_FIELDS = [
  "is_operator_allowed_view_resource_agenda",
  "is_operator_allowed_view_statistics",
  "is_operator_use_same_compulsory_rules",
  "is_operator_use_localization_research",
  "is_operator_use_show_only_first_doc_availability",
  "is_advanded_resource_use_related_resource_actions",
  "is_operator_allowed_to_cancel_reservations",
  "is_operator_allowed_to_reschedule_reservations",
  "is_operator_kiv_allowed_voip_calls",
  "is_operator_allowed_to_manager_dossier_and_privacy",
  "is_operator_allowed_to_upload_documents_while_booking",
  "is_operator_allowed_to_specify_comunication_contancts_on_booking",
  "is_operator_allowed_to_change_own_contact_information",
  "is_operator_allowed_to_manage_only_assigned_resources",
  "is_operator_allowed_to_manage_only_assigned_patients",
  "is_allowed_to_access_my_reservations_page",
  "is_allowed_to_see_reserved_slots",
  "is_allowed_to_create_patient",
  "is_allowed_to_update_patient",
  "is_allowed_to_access_sensitive_data",
  "is_allowed_to_see_hidden_entities",
] as const;

export type StaffRight = (typeof STAFF_RIGHT_FIELDS)[number];

/** Whether the user may see the clinic's appointments. Doctors always may, because the agenda is their start page. */
export const canOpenAgenda = (KIV: Kiv): boolean =>
  KIV.isAdminLoggedIn() &&
  (KIV.isResourceLoggedIn() || !empty(KIV.getLoggedUserDataField("is_allowed_to_access_my_reservations_page")));

/**
 * Whether this is a back-office user without any rights. Only the response to a sign-in always contains the rights, not
 * the response to the start.
 */
export const areStaffRightsUnknown = (user?: Partial<UserFields> | null): boolean =>
  !empty(user?.is_admin) && STAFF_RIGHT_FIELDS.every((name) => user?.[name] === undefined);

/**
 * Whether the user must fill in the required fields. Staff may leave them empty unless the clinic demands otherwise.
 */
export const areRequiredFieldsEnforced = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() || !empty(KIV.getLoggedUserDataField("is_operator_use_same_compulsory_rules"));
