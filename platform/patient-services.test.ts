// @vitest-environment node
import { afterAll, beforeAll, expect, it } from "vitest";
import { resultPassword } from "./demo/results.ts";
import { type Platform, startPlatform } from "./start-platform.ts";
import { createTestClient, FRIDAY_MORNING, getRecord, getResults } from "./testing.ts";

let platform: Platform;

// One platform serves all the tests here, so whatever a test books, writes or does to the clock
// remains for the next. Port 0 lets the system pick a free port, and the fixed time keeps the demo
// dates the same on every run.
beforeAll(async () => {
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
});
afterAll(() => platform.close());

/**
 * The client takes a function because `platform` is still unset at this point; `beforeAll` assigns
 * it later.
 */
const { call, rest, signIn } = createTestClient(() => platform);

/**
 * The session always goes in the address. The other fields join it there for GET and form the body
 * for POST.
 */
const callFunction = async (method: string, name: string, fields: Record<string, string>, sessionid = "") => {
  const data = new URLSearchParams(fields).toString();
  const path = `/json.php?fn=${name}&sessionid=${sessionid}`;
  return (await (method === "GET" ? call(method, `${path}&${data}`) : call(method, path, { data }))).body;
};

it("returns results only with the right code, ID number and password", async () => {
  const resultRequest = { description: "tt-4822", user_idnumber: "RNLNNA84D52L781X" };
  // Each refused request changes a single field of a valid one, so the refusal can only come from
  // that field.
  expect(await callFunction("GET", "request_downloads", { ...resultRequest, user_idnumber: "X" })).toMatchObject({
    result: "ERROR",
  });
  expect(await callFunction("GET", "request_downloads", { ...resultRequest, description: "TT-4830" })).toMatchObject({
    result: "ERROR",
  });
  expect((await callFunction("GET", "request_downloads", resultRequest)).return).toHaveLength(2);
  expect(await callFunction("POST", "execute_downloads", { ...resultRequest, password: "wrong" })).toMatchObject({
    result: "ERROR",
  });
  const { return: tokens } = await callFunction("POST", "execute_downloads", {
    ...resultRequest,
    password: resultPassword,
  });
  // The tokens are keyed by document. The download that follows sends no session: the token alone
  // identifies the file.
  const token = (tokens as Record<string, string>)["9102"];
  const file = await fetch(`${platform.url}/token.php?service=download&fn=document&mobile=0&token=${token}`);
  expect(file.headers.get("content-type")).toBe("application/pdf");
  expect(await file.text()).toMatch(/^%PDF-/);
});

it("replaces an appointment with the offered one, but only once", async () => {
  const session = await signIn("patient@demo.example");
  type Message = { reservationid: string; waiting_reservationid: string };
  const messages = getResults<Message>(await rest("GET", "messages?userid=1001", session));
  expect(messages[0]).toMatchObject({ reservationid: "7003", waiting_reservationid: "" });
  // An offer is a message that names a second appointment, the one to give up. The first message
  // has an empty string there and is passed over.
  const replacementOffer = messages.find((message) => message.waiting_reservationid);
  const replacementData = {
    resid: replacementOffer?.reservationid ?? "",
    replaceable_resid: replacementOffer?.waiting_reservationid ?? "",
  };
  expect(await callFunction("GET", "replace_reservation", replacementData, session)).toMatchObject({
    result: "OK",
    return: replacementData.resid,
  });
  expect(await callFunction("GET", "replace_reservation", replacementData, session)).toMatchObject({ result: "ERROR" });
  const bothResponses = await Promise.all(
    [replacementData.resid, replacementData.replaceable_resid].map((id) =>
      rest("GET", `reservations?resid=${id}`, session),
    ),
  );
  // The offered appointment is now an ordinary one (0), and the one it replaced counts as
  // cancelled (3).
  expect(bothResponses.map(getRecord)).toMatchObject([{ is_pending: 0 }, { is_pending: 3 }]);
});

it("lets a patient write to a doctor after an appointment, and adds the doctor's reply later", async () => {
  const session = await signIn("patient@demo.example");
  const newThread = { resourceid: "301", subject: "Tablets", note: "Before or after dinner?" };
  expect(getResults(await rest("GET", "talkToDoctor/issues", session))).toEqual([]);
  expect(await rest("POST", "talkToDoctor/issues", session, { ...newThread, resourceid: "306" })).toMatchObject({
    result: "ERROR",
  });
  const { return: id } = await rest("POST", "talkToDoctor/issues", session, newThread);
  // The doctor's reply appears only once the clock has moved on, so without this step the thread
  // would not yet have its second note.
  platform.control({ advance: 5 });
  const doctor = await signIn("doctor@demo.example");
  for (const readerSession of [session, doctor]) {
    expect(await rest("GET", `talkToDoctor/issues/${id}`, readerSession)).toMatchObject({
      return: { status: 1, notes: [{ senderid: "1001" }, { senderid: "301" }] },
    });
  }
  // The patient and the doctor of the thread have just read it, so this refusal concerns the
  // reader and not the thread.
  expect(await rest("GET", `talkToDoctor/issues/${id}`, await signIn("bruno.castelli@demo.example"))).toMatchObject({
    result: "ERROR",
  });
  // Closing ends the conversation even for the patient who began it: the next note is refused.
  await rest("PUT", `talkToDoctor/issues/${id}/_close`, session, { resourceid: "301" });
  expect(await rest("PUT", `talkToDoctor/issues/${id}`, session, { note: "Thanks" })).toMatchObject({
    result: "ERROR",
  });
});
