/** Entries of a list that stand for something else than a record of the catalogue. */
export const CRITERION_NO_SELECTION = "CRITERION_NO_SELECTION";
export const CRITERION_SUBDATA_NO_SELECTION = "CRITERION_SUBDATA_NO_SELECTION";
export const CRITERION_LOCALIZATION_AREA = "CRITERION_LOCALIZATION_AREA";
export const CRITERION_ADDRESS_AREA = "CRITERION_ADDRESS_AREA";
export const CRITERION_PRESELECTED_INSURANCE = "CRITERION_PRESELECTED_INSURANCE";
export const CRITERION_PRESELECTED_RESOURCE = "CRITERION_PRESELECTED_RESOURCE";

/** Field that the search adds to a doctor's record: the title of the place of the last visit, where that doctor is not. */
export const ELSEWHERE_THAN = "elsewhereThan";

export const SINGLE_CRITERION = "SINGLE_CRITERION";
export const DOUBLE_CRITERION = "DOUBLE_CRITERION";
/** Kind and name of the one box that searches two criteria. */
export const COMBINED_CRITERION = "COMBINED_CRITERION";

export const MANUAL_CART = "MANUAL_CART";
export const BUNDLE_CART = "BUNDLE_CART";

/** What the platform says of the way to an appointment; any other number, a text or nothing means: book a free time. */
export const BOOKABILITY_NOT_BOOKABLE = 0;
export const BOOKABILITY_DEFERRED_EMAIL = 2;
export const BOOKABILITY_DEFERRED_LINK = 3;
export const BOOKABILITY_DEFERRED_EMAIL_OTHER = 4;

/** Pixels of a list on a wide screen. */
export const CRITERION_LIST_HEIGHT = 450;
