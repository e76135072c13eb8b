// @vitest-environment node
import { afterAll, beforeAll, expect, it } from "vitest";
import { resultPassword } from "./demo/results.ts";
import { type Platform, startPlatform } from "./server.ts";
import { clientOf, friday, recordOf, results } from "./testing.ts";

let platform: Platform;

beforeAll(async () => {
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
});
afterAll(() => platform.close());

const { call, rest, signIn } = clientOf(() => platform);

const fn = async (method: string, name: string, fields: Record<string, string>, sessionid = "") => {
  const data = new URLSearchParams(fields).toString();
  const path = `/json.php?fn=${name}&sessionid=${sessionid}`;
  return (await (method === "GET" ? call(method, `${path}&${data}`) : call(method, path, { data }))).answer;
};

it("hands results to whoever has the code, the ID number and the password", async () => {
  const slip = { description: "tt-4822", user_idnumber: "RNLNNA84D52L781X" };
  expect(await fn("GET", "request_downloads", { ...slip, user_idnumber: "X" })).toMatchObject({ result: "ERROR" });
  expect(await fn("GET", "request_downloads", { ...slip, description: "TT-4830" })).toMatchObject({ result: "ERROR" });
  expect((await fn("GET", "request_downloads", slip)).return).toHaveLength(2);
  expect(await fn("POST", "execute_downloads", { ...slip, password: "wrong" })).toMatchObject({ result: "ERROR" });
  const { return: tokens } = await fn("POST", "execute_downloads", { ...slip, password: resultPassword });
  const token = (tokens as Record<string, string>)["9102"];
  const file = await fetch(`${platform.url}/token.php?service=download&fn=document&mobile=0&token=${token}`);
  expect(file.headers.get("content-type")).toBe("application/pdf");
  expect(await file.text()).toMatch(/^%PDF-/);
});

it("gives the old appointment back only for a time that is still kept", async () => {
  const session = await signIn("patient@demo.example");
  type Message = { reservationid: string; waiting_reservationid: string };
  const messages = results<Message>(await rest("GET", "messages?userid=1001", session));
  expect(messages[0]).toMatchObject({ reservationid: "7003", waiting_reservationid: "" });
  const offer = messages.find((one) => one.waiting_reservationid);
  const swap = { resid: offer?.reservationid ?? "", replaceable_resid: offer?.waiting_reservationid ?? "" };
  expect(await fn("GET", "replace_reservation", swap, session)).toMatchObject({ result: "OK", return: swap.resid });
  expect(await fn("GET", "replace_reservation", swap, session)).toMatchObject({ result: "ERROR" });
  const both = await Promise.all(
    [swap.resid, swap.replaceable_resid].map((id) => rest("GET", `reservations/${id}`, session)),
  );
  expect(both.map(recordOf)).toMatchObject([{ is_pending: 0 }, { is_pending: 3 }]);
});

it("lets a patient write to a doctor after a visit, who answers a little later", async () => {
  const session = await signIn("patient@demo.example");
  const thread = { resourceid: "301", subject: "Tablets", note: "Before or after dinner?" };
  expect(results(await rest("GET", "talkToDoctor/issues", session))).toEqual([]);
  expect(await rest("POST", "talkToDoctor/issues", session, { ...thread, resourceid: "306" })).toMatchObject({
    result: "ERROR",
  });
  const { return: id } = await rest("POST", "talkToDoctor/issues", session, thread);
  platform.control({ advance: 5 });
  const doctor = await signIn("doctor@demo.example");
  for (const reader of [session, doctor]) {
    expect(await rest("GET", `talkToDoctor/issues/${id}`, reader)).toMatchObject({
      return: { status: 1, notes: [{ senderid: "1001" }, { senderid: "301" }] },
    });
  }
  expect(await rest("GET", `talkToDoctor/issues/${id}`, await signIn("bruno.castelli@demo.example"))).toMatchObject({
    result: "ERROR",
  });
  await rest("PUT", `talkToDoctor/issues/${id}/_close`, session, { resourceid: "301" });
  expect(await rest("PUT", `talkToDoctor/issues/${id}`, session, { note: "Thanks" })).toMatchObject({
    result: "ERROR",
  });
});
