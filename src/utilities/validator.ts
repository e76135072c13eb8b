const EMAIL_LOCAL_PART_PATTERN = "[a-z0-9\\-~!$%^&*_=+}{'?]+";
/** Accepts every top-level domain, because new ones such as "health" are added every year. */
const TOP_LEVEL_DOMAIN_PATTERN = "[a-z]{2,63}";
const DOMAIN_PATTERN = `[a-z0-9_][a-z0-9_-]*(?:\\.[a-z0-9_-]+)*\\.${TOP_LEVEL_DOMAIN_PATTERN}`;
const IP_ADDRESS_PATTERN = "\\d{1,3}(?:\\.\\d{1,3}){3}";
const EMAIL_PATTERN = new RegExp(
  `^${EMAIL_LOCAL_PART_PATTERN}(?:\\.${EMAIL_LOCAL_PART_PATTERN})*@(?:${DOMAIN_PATTERN}|${IP_ADDRESS_PATTERN})(?::\\d{1,5})?$`,
  "i",
);
const PHONE_NUMBER_PATTERN = /^\+?[0-9]{5,}$/;

const NUMBER_WITHOUT_COUNTRY_CODE_PATTERN = /^(?!00)\d[\d\s()./-]{6,}$/;

function matchesPattern(text: string, pattern: RegExp): boolean {
  if (typeof text !== "string") throw new TypeError("The parameter has to be string");
  return pattern.test(text);
}

export const validator = {
  isPhoneNumber: (text: string): boolean => matchesPattern(text, PHONE_NUMBER_PATTERN),
  /** Whether the text is a phone number without a country code. Users with a foreign number often forget the code. */
  lacksCountryCode: (text: string): boolean => matchesPattern(text.trim(), NUMBER_WITHOUT_COUNTRY_CODE_PATTERN),
  isEmail: (text: string): boolean => matchesPattern(text, EMAIL_PATTERN),
};
