export const DOCUMENT_OPENABLE_TYPE = "DOCUMENT_OPENABLE_TYPE";
export const DOCUMENT_EXPIRED_TYPE = "DOCUMENT_EXPIRED_TYPE";
export const DOCUMENT_NOT_DOWNLOADABLE_TYPE = "DOCUMENT_NOT_DOWNLOADABLE_TYPE";

/** Values of `biometrics_active` in the access data. */
export const BIOMETRICS_INACTIVE = 0;
export const BIOMETRICS_ACTIVE = 1;
export const BIOMETRICS_DECLINED = 2;
/**
 * The biometric prompt on this page has failed. This value is only in the store of the page, never in browser storage.
 */
export const BIOMETRICS_NOT_PASSED = 3;

/**
 * Length of the passcodes that the newer pages create. The older pages create passcodes with `PASSCODE_MIN_LENGTH`
 * digits.
 */
export const PASSCODE_LENGTH = 6;
export const PASSCODE_MIN_LENGTH = 4;
