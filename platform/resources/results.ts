import { codedResults, onlineUntil, resultPassword } from "../demo/results.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Call, type Endpoint, fn } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { pdfPage } from "../pages/pdf.ts";
import { issueToken, tokenReason } from "./tokens-store.ts";

const findFields = "description user_idnumber member_name member_code";

const same = (typed: unknown, known: string) => text(typed).trim().toUpperCase() === known;

const findResult = ({ data }: Call) => {
  const result = codedResults.find(
    ({ code, idnumber }) => same(data.description, code) && same(data.user_idnumber, idnumber),
  );
  if (!result) throw refusal("We found no result for this code and ID number. Please check both.");
  if (result.state === "inPreparation") throw refusal("Your result is not ready yet. Please try again tomorrow.");
  if (result.state === "expired") {
    throw refusal("This result can no longer be fetched online. Please ask the clinic for a copy.");
  }
  return result;
};

/** A file that a result's token opens. */
export const resultFile = (downloadid: string) => {
  const file = codedResults.flatMap(({ files }) => files).find((one) => one.downloadid === downloadid);
  return (
    file && {
      filename: file.filename,
      content: `data:application/pdf;base64,${pdfPage(file.description, file.lines).toString("base64")}`,
    }
  );
};

/** Results for people who have nothing but the code on their slip of paper. */
export const results: Endpoint[] = [
  fn("GET", "request_downloads", "anyone", { accepts: findFields }, (call) =>
    ok(
      findResult(call).files.map(({ downloadid, description, filename }) => ({
        downloadid,
        description,
        filename,
        online_expiration: onlineUntil(call.clinic),
        category_description: "Test result",
        url: `http://${call.clinic.host}/kiv/index.php#downloads`,
      })),
      { msg: "We have sent a password to the mobile number that ends in 01." },
    ),
  ),

  fn("GET POST", "execute_downloads", "anyone", { accepts: `${findFields} password` }, (call) => {
    const { files } = findResult(call);
    if (text(call.data.password).trim() !== resultPassword) {
      throw refusal("This password is not right. Please type the one from our latest message.");
    }
    const tokens = files.map(({ downloadid }) => {
      const fields = { entity: "Download", entity_id: downloadid, reason: tokenReason.documentContent, userid: "" };
      return [downloadid, issueToken(call.clinic, fields).token];
    });
    return ok(Object.fromEntries(tokens), { msg: "Your results are ready to open." });
  }),

  fn(
    "GET POST",
    "share_downloads",
    "anyone",
    { accepts: "address body downloadFileUrl downloadFileName" },
    ({ data }) => {
      if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text(data.address))) throw refusal("Please check the email address.");
      return ok(undefined, { msg: "The email is on its way." });
    },
  ),
];
