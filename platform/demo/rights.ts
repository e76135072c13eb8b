/** The platform's names of staff rights. The sign-in response contains them as fields. */
export const staffRightNames = [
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

/**
 * Typed as plain strings, so the compiler does not compare these names with staffRightNames. A
 * name spelt differently here would match nothing, and its right would stay at 1.
 */
const deniedOperatorRights = new Set<string>([
  "is_operator_use_same_compulsory_rules",
  "is_operator_use_localization_research",
  "is_operator_use_show_only_first_doc_availability",
  "is_advanded_resource_use_related_resource_actions",
  "is_operator_allowed_to_manage_only_assigned_resources",
  "is_operator_allowed_to_manage_only_assigned_patients",
]);

/**
 * Walks through staffRightNames, not through the denied set, so the result has every known name as
 * a key. Six of the 21 names get 0 and the rest get 1. A name added to the list is therefore
 * granted until it is also added to the denied set.
 */
export const operatorRights: Record<string, 0 | 1> = Object.fromEntries(
  staffRightNames.map((name) => [name, deniedOperatorRights.has(name) ? 0 : 1]),
);
