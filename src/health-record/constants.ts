/** Constants of the older and the newer pages of the health record. */

/** Whether a document can be opened. */
export const DOCUMENT_OPENABLE_TYPE = "DOCUMENT_OPENABLE_TYPE";
export const DOCUMENT_EXPIRED_TYPE = "DOCUMENT_EXPIRED_TYPE";
export const DOCUMENT_NOT_DOWNLOADABLE_TYPE = "DOCUMENT_NOT_DOWNLOADABLE_TYPE";

/** Values of `biometrics_active` in the access data. */
export const BIOMETRICS_INACTIVE = 0;
export const BIOMETRICS_ACTIVE = 1;
export const BIOMETRICS_DECLINED = 2;
/** The device has not recognised the user on this page. This value is never stored. */
export const BIOMETRICS_NOT_PASSED = 3;

/** Length of new passcodes in the newer pages, and the minimum length of older ones. */
export const PASSCODE_LENGTH = 6;
export const PASSCODE_MIN_LENGTH = 4;
