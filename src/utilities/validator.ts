const LOCAL = "[a-z0-9\\-~!$%^&*_=+}{'?]+";
/** New endings such as "health" come every year. */
const TOP_LEVEL = "[a-z]{2,63}";
const DOMAIN = `[a-z0-9_][a-z0-9_-]*(?:\\.[a-z0-9_-]+)*\\.${TOP_LEVEL}`;
const NUMERIC_ADDRESS = "\\d{1,3}(?:\\.\\d{1,3}){3}";
const EMAIL = new RegExp(`^${LOCAL}(?:\\.${LOCAL})*@(?:${DOMAIN}|${NUMERIC_ADDRESS})(?::\\d{1,5})?$`, "i");
const PHONE_NUMBER = /^\+?[0-9]{5,}$/;

const NUMBER_WITHOUT_COUNTRY = /^(?!00)\d[\d\s()./-]{6,}$/;

function matches(text: string, pattern: RegExp): boolean {
  if (typeof text !== "string") throw new TypeError("The parameter has to be string");
  return pattern.test(text);
}

export const validator = {
  isPhoneNumber: (text: string): boolean => matches(text, PHONE_NUMBER),
  /** Whoever has a number from abroad may have forgotten what it needs. */
  lacksCountryCode: (text: string): boolean => matches(text.trim(), NUMBER_WITHOUT_COUNTRY),
  isEmail: (text: string): boolean => matches(text, EMAIL),
};
