/*
 * Lets patients fetch test results with a code and an ID number instead of an account. The first
 * request lists the files, and the second repeats the code and ID number, adds the password and
 * gets a token for each file. No state is kept between the two, so both run the same lookup. The
 * PDF itself is created on demand from the stored lines of text.
 */
import { getResultExpiryDate, resultPassword, resultsWithAccessCode } from "../demo/results.ts";
import { type Endpoint, type EndpointCall, fn, formEndpoints } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { createSinglePagePdf } from "../pages/pdf.ts";
import { isSameText } from "./person-matching.ts";
import { issueToken, tokenReasons } from "./tokens-store.ts";

const testResultRequestFields = "description user_idnumber member_name member_code";

/**
 * Finds the result for both steps. Code and ID number must match the same entry, and a result that
 * is in preparation or expired is refused with its own message.
 */
const requireResult = ({ data }: EndpointCall) => {
  const result = resultsWithAccessCode.find(
    ({ code, idnumber }) => isSameText(data.description, code) && isSameText(data.user_idnumber, idnumber),
  );
  if (!result) throw refusal("We found no result for this code and ID number. Please check both.");
  if (result.state === "inPreparation") throw refusal("Your result is not ready yet. Please try again tomorrow.");
  if (result.state === "expired") {
    throw refusal("This result can no longer be fetched online. Please ask the clinic for a copy.");
  }
  return result;
};

/** Creates the PDF file of a result. Returns undefined if no result has a file with this id. */
export const createResultFile = (downloadid: string) => {
  // The ids are searched across the files of all results, so they must be unique among them.
  const file = resultsWithAccessCode
    .flatMap(({ files }) => files)
    .find((resultFile) => resultFile.downloadid === downloadid);
  return (
    file && {
      filename: file.filename,
      content: `data:application/pdf;base64,${createSinglePagePdf(file.description, file.lines).toString("base64")}`,
    }
  );
};

/**
 * Endpoints with which patients open their test results without an account. They enter the code from a printed slip and
 * their ID number.
 */
export const resultEndpoints: Endpoint[] = [
  fn("GET", "request_downloads", "anyone", { accepts: testResultRequestFields }, (call) =>
    ok(
      requireResult(call).files.map(({ downloadid, description, filename }) => ({
        downloadid,
        description,
        filename,
        online_expiration: getResultExpiryDate(call.clinic),
        category_description: "Test result",
        url: `http://${call.clinic.host}/kiv/index.php#downloads`,
      })),
      { msg: "We have sent a password to the mobile number that ends in 01." },
    ),
  ),

  ...formEndpoints("execute_downloads", `${testResultRequestFields} password`, (call) => {
    // Checks the code and ID number again before the password, so the password alone opens
    // nothing.
    const { files } = requireResult(call);
    if (toText(call.data.password).trim() !== resultPassword) {
      throw refusal("This password is not right. Please type the one from our latest message.");
    }
    // Builds pairs that become an object with the file id as key and its token as value.
    const tokens = files.map(({ downloadid }) => {
      const fields = { entity: "Download", entity_id: downloadid, reason: tokenReasons.documentContent, userid: "" };
      return [downloadid, issueToken(call.clinic, fields).token];
    });
    return ok(Object.fromEntries(tokens), { msg: "Your results are ready to open." });
  }),

  ...formEndpoints("share_downloads", "address body downloadFileUrl downloadFileName", ({ data }) => {
    if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(toText(data.address))) throw refusal("Please check the email address.");
    return ok(undefined, { msg: "The email is on its way." });
  }),
];
