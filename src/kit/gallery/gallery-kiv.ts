import type { ResponseEnvelope } from "../../core/envelope.ts";
import { fakeKiv } from "../../core/testing.ts";
import type { UserFields } from "../../records/user-fields.ts";

const patients: UserFields[] = Array.from({ length: 5000 }, (_, at) => ({
  memberid: String(at + 1),
  fname: at % 2 ? "Anna" : "Hannes",
  lname: `Bianchi ${at + 1}`,
  birthday: `0${(at % 9) + 1}/05/1980`,
}));

function search(text: string): ResponseEnvelope {
  if (text.startsWith("err")) return { result: "ERROR", msg: "Please type more letters." };
  const searched = text.toLowerCase();
  const results = patients.filter((one) => `${one.fname} ${one.lname}`.toLowerCase().includes(searched));
  return { result: "OK", return: { results } };
}

/** A clinic that knows 5,000 patients and nothing else. */
export const galleryKiv = fakeKiv({
  querystring: {},
  constants: { EXTERNAL_USER: 0 },
  config: { getInstanceConfig: () => undefined, getKivImageBaseUrl: () => "assets/img" },
  ajaxRest: ({ querystring }: { querystring: { textToSearch: string } }) =>
    new Promise((resolve) => setTimeout(() => resolve(search(querystring.textToSearch)), 300)),
});
