/** Names that both front ends of the health record speak in. Their values serve only to tell them apart. */

/** What can be done with a document of an episode. */
export const DOCUMENT_OPENABLE_TYPE = "DOCUMENT_OPENABLE_TYPE";
export const DOCUMENT_EXPIRED_TYPE = "DOCUMENT_EXPIRED_TYPE";
export const DOCUMENT_NOT_DOWNLOADABLE_TYPE = "DOCUMENT_NOT_DOWNLOADABLE_TYPE";

/** Values of `biometrics_active` in the access record. */
export const BIOMETRICS_INACTIVE = 0;
export const BIOMETRICS_ACTIVE = 1;
export const BIOMETRICS_DECLINED = 2;
/** Only while a page is open: the device has not recognised the person. */
export const BIOMETRICS_NOT_PASSED = 3;

/** Digits of a new passcode of the newer front end, and the fewest that a recipient may have been given. */
export const PASSCODE_LENGTH = 6;
export const PASSCODE_MIN_LENGTH = 4;
