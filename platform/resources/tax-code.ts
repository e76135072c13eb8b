/*
 * Builds a tax code from the names, birthday, gender and birthplace, after checking that all five
 * fields are filled in. Nothing is stored.
 */
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { birthplacesByTownCode } from "./users.ts";

const taxCodeFields = ["fname", "lname", "birthday", "birthplace", "gender"];
const months = "ABCDEHLMPRST";

/** Returns three letters for a name: first its consonants, then its vowels, then X. */
const createNameCode = (name: string) => {
  const letters = name.toUpperCase().replace(/[^A-Z]/g, "");
  // "Rossi" gives RSS, OI and XXX, cut to RSS; "Fo" gives F, O and XXX, cut to FOX.
  return `${letters.replace(/[AEIOU]/g, "")}${letters.replace(/[^AEIOU]/g, "")}XXX`.slice(0, 3);
};

/** Endpoint that calculates an Italian tax code. The check letter at the end is always X. */
export const taxCodeEndpoints: Endpoint[] = [
  rest("GET", "users_cfcalc", "anyone", { accepts: taxCodeFields.join(" ") }, ({ clinic, data }) => {
    const day = clinic.parseDate(toText(data.birthday));
    // A birthday that cannot be parsed counts as missing; the refusal lists the names of all such
    // fields.
    const missing = taxCodeFields.filter(
      (name) => !toText(data[name]).trim() || (name === "birthday" && day === undefined),
    );
    if (missing.length || day === undefined) throw refusal(missing.join(","), "VELQUIN_CF_FIELDS_MISSING");
    // A place that is not in the table gets the code Z100.
    const [townCode] = Object.entries(birthplacesByTownCode).find(
      ([, name]) => name === toText(data.birthplace).trim(),
    ) ?? ["Z100"];
    const date = new Date(day * 1000);
    // Adds 40 to the day for women: the 5th becomes 45, and otherwise 05.
    const dayCode = String(date.getUTCDate() + (data.gender === "F" ? 40 : 0)).padStart(2, "0");
    const year = String(date.getUTCFullYear()).slice(2);
    const nameCodes = createNameCode(toText(data.lname)) + createNameCode(toText(data.fname));
    return ok(`${nameCodes}${year}${months[date.getUTCMonth()]}${dayCode}${townCode}X`);
  }),
];
