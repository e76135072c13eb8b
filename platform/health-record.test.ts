import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { demoCode } from "./demo/people.ts";
import { type Platform, startPlatform } from "./server.ts";
import { type Answer, clientOf, friday, results } from "./testing.ts";

let platform: Platform;
const { rest, signIn } = clientOf(() => platform);

type Document = { downloadid: string; url: string; is_downloadable: number; downloads: string; demanded: string };
type Episode = { episodeid: string; description: { activityTitle: string }; downloads: Document[] };

beforeAll(async () => {
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
});
beforeEach(() => platform.control({ reset: true }));
afterAll(() => platform.close());

/** Signed in, with the code that opens health records. */
const openRecord = async (user: string) => {
  const sessionid = await signIn(user);
  const me = user.startsWith("patient") ? "1001" : "1012";
  await rest("POST", `users/${me}/_dossier_otp_verification`, sessionid, { dossier_otp: demoCode });
  return sessionid;
};
const anna = () => openRecord("patient@demo.example");
const episodes = async (sessionid: string, query = "") =>
  results<Episode>(await rest("GET", `episodes?${query}`, sessionid));
const document = async (sessionid: string, id: string) =>
  (await rest("GET", `downloads/${id}`, sessionid)).return as Document;
const file = (address: string, range = "") =>
  fetch(`${platform.url}/token.php?service=download&${address}`, { headers: range ? { range } : {} });
const contentOf = async (sessionid: string, entity_id: string) => {
  const answer = await rest("POST", "token", sessionid, { entity: "Download", entity_id, reason: 11, force: 1 });
  return `fn=document&dbName=demo&mobile=0&token=${(answer.return as { token: string } | undefined)?.token}`;
};

describe("a health record", () => {
  it("opens to the family, after a code", async () => {
    const sessionid = await signIn("patient@demo.example");
    expect(await rest("GET", "episodes?userid=1001", sessionid)).toMatchObject({
      exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED",
    });
    const open = await anna();
    const own = await episodes(open, "userid=1001");
    const ofService = own.filter(({ description }) => description.activityTitle === "Cholesterol test");
    expect(ofService.flatMap(({ downloads }) => downloads)).toMatchObject([{ downloadid: "9201", is_downloadable: 1 }]);
    expect(await episodes(open, "userid=1003")).toEqual([]);
    expect((await rest("GET", "episodes?userid=1012", open)).result).toBe("ERROR");
    const jacopo = await openRecord("jacopo.villa@demo.example");
    const idsOf = ({ downloads }: (typeof own)[number]) => Object.values(downloads ?? {}).map((one) => one.downloadid);
    const hers = own.flatMap(idsOf);
    for (const his of (await episodes(jacopo)).flatMap(idsOf)) expect(hers).not.toContain(his);
    expect((await rest("GET", "downloads/9201?userid=1012", jacopo)).result).toBe("ERROR");
    expect((await file(await contentOf(jacopo, "9201"))).status).toBe(403);
  });

  it("has what the clinic's staff have added to a visit, for as long as it stands there", async () => {
    const [open, desk] = [await anna(), await signIn("operator@demo.example")];
    const sent = { filename: "scan.pdf", content: `data:application/pdf;base64,${btoa("%PDF-1.4")}`, type: "3" };
    const added = (await rest("POST", "reservations/7001/downloads", desk, sent)).return as Document;
    expect(await (await file(await contentOf(open, added.downloadid))).text()).toBe("%PDF-1.4");
    const isThere = async () => JSON.stringify(await episodes(open)).includes("scan.pdf");
    expect(await isThere()).toBe(true);
    await rest("DELETE", `reservations/7001/downloads/${added.downloadid}`, desk);
    expect(await isThere()).toBe(false);
  });

  it("is activated with a datum and a printed result, and closes after five wrong tries", async () => {
    const sessionid = await signIn("patient@demo.example");
    const prove = (data: object) => rest("POST", "users/1001/_dossier_strong_auth", sessionid, data);
    const right = { user_idnumber: "rnlnna84d52l781x", episode_legacyid: "9201" };
    expect((await prove(right)).result).toBe("OK");
    for (let attempt = 0; attempt < 5; attempt++) {
      expect((await prove({ ...right, episode_legacyid: "9231" })).exception).toBe("");
    }
    expect((await prove(right)).exception).toBe("VELQUIN_USER_TEMPORARY_BLOCKED");
  });

  it("gives files whole or in parts, in the browser or to save", async () => {
    const address = await contentOf(await anna(), "9203");
    const whole = await file(address);
    expect(whole.headers.get("content-disposition")).toMatch(/^attachment/);
    const bytes = Buffer.from(await whole.arrayBuffer()).toString("latin1");
    expect(bytes.match(/\/Type \/Page /g)).toHaveLength(300);
    const part = await file(`${address}&readonly=1`, "bytes=0-4");
    expect([part.status, part.headers.get("content-disposition")?.slice(0, 6), await part.text()]).toEqual([
      206,
      "inline",
      "%PDF-",
    ]);
  });

  it("fetches content in twenty seconds, and asks the clinic for a document once", async () => {
    const sessionid = await anna();
    for (const id of ["9206", "9207"])
      await rest("POST", `downloads/${id}/_retrieve`, sessionid, { episodeid: "8303" });
    expect((await document(sessionid, "9206")).url).toBeFalsy();
    platform.control({ advance: 20 });
    expect((await document(sessionid, "9206")).url).toBeTruthy();
    expect((await document(sessionid, "9207")).url).toBeFalsy();
    expect((await rest("POST", "episodes/8304/downloads/9209/_request?userid=1001", sessionid, "")).result).toBe("OK");
    expect((await document(sessionid, "9209")).demanded).toMatch(/^06\/02\/2026 /);
  });

  it("brings new documents when it is synchronised", async () => {
    platform.control({ people: { "1001": { dossier_syncd: null } } });
    const sessionid = await anna();
    const before = await episodes(sessionid, "forceSync=1");
    const syncTime = async () =>
      ((await rest("GET", "users/1001", sessionid)).return as { dossier_syncd: number }).dossier_syncd;
    expect(await syncTime()).toBeNull();
    platform.control({ advance: 15 });
    expect(await syncTime()).toBeGreaterThan(0);
    expect(await episodes(sessionid)).toHaveLength(before.length + 1);
  });
});

describe("a shared document", () => {
  const validate = (id: string, passcode = "") =>
    rest("POST", "downloads/9201/shares/_validate", "", { download_sharingid: id, passcode });

  it("opens to a stranger only after its passcode, and closes after three wrong ones", async () => {
    const address = "fn=file&token=demo-share-7002";
    expect((await file(address)).status).toBe(403);
    expect((await validate("7002", "4821")).return).toMatchObject({ downloadid: "9201", is_downloadable: 1 });
    expect((await file(address)).headers.get("content-type")).toBe("application/pdf");
    platform.control({ reset: true });
    const codes = [];
    for (const passcode of ["1", "2", "3", "4821"]) codes.push((await validate("7002", passcode)).exception);
    expect(codes).toEqual(["", "", "VELQUIN_DOWNLOAD_SHARING_EXPIRED", "VELQUIN_DOWNLOAD_SHARING_EXPIRED"]);
  });

  it("is made for an address or as a link, until the end of a day to come", async () => {
    const sessionid = await anna();
    const make = (data: object): Promise<Answer> =>
      rest("POST", "downloads/9201/shares?userid=1001", sessionid, {
        id: "9201",
        onetime: 0,
        passcode: "",
        expiration: "",
        ...data,
      });
    expect((await make({ return_link: 1, passcode: "1234" })).download_sharing_link).toMatch(
      /#dossier\/sharedDocuments\/9201\/dsp\/\d+$/,
    );
    expect((await make({ email: "x@y.example", expiration: "05/02/2026" })).result).toBe("ERROR");
    expect((await make({ email: "x@y.example", passcode: "12345" })).result).toBe("ERROR");
    expect((await make({ email: "x@y.example", expiration: "06/02/2026" })).result).toBe("OK");
    const list = results<{ email: string; expiration_timestamp: number }>(
      await rest("GET", "downloads/9201/shares?userid=1001", sessionid),
    );
    expect(list.at(-1)).toMatchObject({
      email: "x@y.example",
      expiration_timestamp: Date.parse("2026-02-06T23:00:00Z") / 1000 - 1,
    });
  });
});
