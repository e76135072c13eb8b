/*
 * Simulates a patient search on generated data, so that components can be shown without a server.
 */
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { fakeKiv } from "../../core/testing.ts";
import type { UserFields } from "../../records/user-fields.ts";

/**
 * The first patient is Hannes Bianchi 1 with id "1", born 01/05/1980. The remainder of 9 plus 1
 * stays between 1 and 9, so the leading zero always gives two digits.
 */
const patients: UserFields[] = Array.from({ length: 5000 }, (_, index) => ({
  memberid: String(index + 1),
  fname: index % 2 ? "Anna" : "Hannes",
  lname: `Bianchi ${index + 1}`,
  birthday: `0${(index % 9) + 1}/05/1980`,
}));

function search(text: string): ResponseEnvelope {
  // This check is case-sensitive: "err" gives the error answer, "Err" a normal search.
  if (text.startsWith("err")) return { result: "ERROR", msg: "Please type more letters." };
  const searchText = text.toLowerCase();
  const results = patients.filter((patient) => `${patient.fname} ${patient.lname}`.toLowerCase().includes(searchText));
  return { result: "OK", return: { results } };
}

/** The application object of a simulated clinic with 5,000 patients. */
export const galleryKiv = fakeKiv({
  querystring: {},
  constants: { EXTERNAL_USER: 0 },
  config: { getInstanceConfig: () => undefined, getKivImageBaseUrl: () => "assets/img" },
  // The answer comes after 300 ms, so loading states are visible. An error result also resolves
  // the promise.
  ajaxRest: ({ querystring }: { querystring: { textToSearch: string } }) =>
    new Promise((resolve) => setTimeout(() => resolve(search(querystring.textToSearch)), 300)),
});
