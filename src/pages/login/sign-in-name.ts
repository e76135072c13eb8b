/** A document's number may begin with zeros, too, but is shorter than a telephone number with its country. */
const WITH_COUNTRY = /^00(?=[1-9]\d{9})(?=\d+$)/;

/** A name to sign in with, as it was typed. Accounts have their telephone numbers with a "+". */
export function signInName(typed: string): string {
  const digits = typed.replace(/\W/g, "");
  return WITH_COUNTRY.test(digits) ? digits.replace(WITH_COUNTRY, "+") : typed.trim();
}
