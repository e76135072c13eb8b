import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { towns } from "./users.ts";

const needed = ["fname", "lname", "birthday", "birthplace", "gender"];
const months = "ABCDEHLMPRST";

/** Consonants first, then vowels, filled up to three letters. */
const threeLetters = (name: string) => {
  const letters = name.toUpperCase().replace(/[^A-Z]/g, "");
  return `${letters.replace(/[AEIOU]/g, "")}${letters.replace(/[^AEIOU]/g, "")}XXX`.slice(0, 3);
};

/** The code as a clinic would print it; the last letter, which checks the others, is always the same here. */
export const taxCode: Endpoint[] = [
  rest("GET", "users_cfcalc", "anyone", { accepts: needed.join(" ") }, ({ clinic, data }) => {
    const day = clinic.parseDate(text(data.birthday));
    const missing = needed.filter((name) => !text(data[name]).trim() || (name === "birthday" && day === undefined));
    if (missing.length || day === undefined) throw refusal(missing.join(","), "VELQUIN_CF_FIELDS_MISSING");
    const [town] = Object.entries(towns).find(([, name]) => name === text(data.birthplace).trim()) ?? ["Z100"];
    const date = new Date(day * 1000);
    const dayCode = String(date.getUTCDate() + (data.gender === "F" ? 40 : 0)).padStart(2, "0");
    const year = String(date.getUTCFullYear()).slice(2);
    const names = threeLetters(text(data.lname)) + threeLetters(text(data.fname));
    return ok(`${names}${year}${months[date.getUTCMonth()]}${dayCode}${town}X`);
  }),
];
