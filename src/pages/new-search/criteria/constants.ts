/**
 * Ids of the special items in a list, such as "no selection", "near me" and the suggestion of the patient's last
 * doctor.
 */
export const CRITERION_NO_SELECTION = "CRITERION_NO_SELECTION";
export const CRITERION_SUBDATA_NO_SELECTION = "CRITERION_SUBDATA_NO_SELECTION";
export const CRITERION_LOCALIZATION_AREA = "CRITERION_LOCALIZATION_AREA";
export const CRITERION_ADDRESS_AREA = "CRITERION_ADDRESS_AREA";
export const CRITERION_PRESELECTED_INSURANCE = "CRITERION_PRESELECTED_INSURANCE";
export const CRITERION_PRESELECTED_RESOURCE = "CRITERION_PRESELECTED_RESOURCE";

/**
 * The app adds this field to the records of doctors who don't work at the location of the patient's last appointment.
 * Its value is the title of that location.
 */
export const WORKS_ELSEWHERE_FIELD = "elsewhereThan";

export const SINGLE_CRITERION = "SINGLE_CRITERION";
export const DOUBLE_CRITERION = "DOUBLE_CRITERION";
/** Type and name of the criterion that searches two criteria in one field. */
export const COMBINED_CRITERION = "COMBINED_CRITERION";

export const MANUAL_CART = "MANUAL_CART";
export const BUNDLE_CART = "BUNDLE_CART";

/**
 * The platform's codes for how a service can be booked. Insurances and doctors have these codes too. With any other
 * value, the patient books a free slot.
 */
export const BOOKABILITY_NOT_BOOKABLE = 0;
export const BOOKABILITY_DEFERRED_EMAIL = 2;
export const BOOKABILITY_DEFERRED_LINK = 3;
export const BOOKABILITY_DEFERRED_EMAIL_OTHER = 4;

/** The height in pixels that a list assumes until the browser has measured it. */
export const CRITERION_LIST_HEIGHT = 450;
