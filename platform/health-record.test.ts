/*
 * Tests health records and shared documents over HTTP against a running platform with a fixed
 * clock. One platform serves all tests and is reset before each, so no test depends on what
 * another has changed. Most tests sign in, enter the code that opens the record, and then read
 * episodes, documents or files. A file needs an extra step: a token is requested first and then
 * passed in the download query. Waiting is simulated by moving the platform's clock forward.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { demoVerificationCode } from "./demo/people.ts";
import { type Platform, startPlatform } from "./start-platform.ts";
import { createTestClient, FRIDAY_MORNING, getResults, type ResponseBody } from "./testing.ts";

let platform: Platform;
/**
 * Takes a function because platform is still unset when this line runs. The client can read it
 * once beforeAll has assigned it.
 */
const { rest, signIn } = createTestClient(() => platform);

type Document = { downloadid: string; url: string; is_downloadable: number; downloads: string; demanded: string };
type Episode = { episodeid: string; description: { activityTitle: string }; downloads: Document[] };

beforeAll(async () => {
  // Port 0 lets the operating system pick a free port. The fixed time makes the dates expected
  // below, such as 06/02/2026, come out the same on any day.
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
});
beforeEach(() => platform.control({ reset: true }));
afterAll(() => platform.close());

/** Signs in and enters the code that opens health records. */
const signInToHealthRecord = async (user: string) => {
  const sessionid = await signIn(user);
  // Knows just two people: names that begin with "patient" map to 1001 and all others to 1012. A
  // test with a third person has to extend this, or the code would be entered for the wrong user.
  const userid = user.startsWith("patient") ? "1001" : "1012";
  await rest("POST", `users/${userid}/_dossier_otp_verification`, sessionid, { dossier_otp: demoVerificationCode });
  return sessionid;
};
const signInAsAnna = () => signInToHealthRecord("patient@demo.example");
const fetchEpisodes = async (sessionid: string, query = "") =>
  getResults<Episode>(await rest("GET", `episodes?${query}`, sessionid));
const fetchDocument = async (sessionid: string, id: string) =>
  (await rest("GET", `downloads/${id}`, sessionid)).return as Document;
/**
 * Without a range no header is sent at all, so the server sees an ordinary request for the whole
 * file.
 */
const fetchFile = (query: string, range = "") =>
  fetch(`${platform.url}/token.php?service=download&${query}`, { headers: range ? { range } : {} });
const createFileQuery = async (sessionid: string, entity_id: string) => {
  const response = await rest("POST", "token", sessionid, { entity: "Download", entity_id, reason: 11, force: 1 });
  // If the token is refused, the query contains the text "undefined" instead of raising an error
  // here. The refusal then shows in the status of the download, which the first test relies on.
  return `fn=document&dbName=demo&mobile=0&token=${(response.return as { token: string } | undefined)?.token}`;
};

describe("a health record", () => {
  it("opens only for the patient and relatives, after they have entered a code", async () => {
    const sessionid = await signIn("patient@demo.example");
    // Signing in is not enough: this session has not entered the code yet.
    expect(await rest("GET", "episodes?userid=1001", sessionid)).toMatchObject({
      exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED",
    });
    const annaSession = await signInAsAnna();
    const annaEpisodes = await fetchEpisodes(annaSession, "userid=1001");
    const serviceEpisodes = annaEpisodes.filter(({ description }) => description.activityTitle === "Cholesterol test");
    // Matching against an array also compares its length, so there must be exactly one document.
    expect(serviceEpisodes.flatMap(({ downloads }) => downloads)).toMatchObject([
      { downloadid: "9201", is_downloadable: 1 },
    ]);
    // A relative's record can be opened even when it is empty, whereas an unrelated person's
    // record is an error.
    expect(await fetchEpisodes(annaSession, "userid=1003")).toEqual([]);
    expect((await rest("GET", "episodes?userid=1012", annaSession)).result).toBe("ERROR");
    const jacopoSession = await signInToHealthRecord("jacopo.villa@demo.example");
    // Accepts downloads as an array, as an object with keys, or as nothing at all.
    const getDocumentIds = ({ downloads }: (typeof annaEpisodes)[number]) =>
      Object.values(downloads ?? {}).map((listedDocument) => listedDocument.downloadid);
    const annaIds = annaEpisodes.flatMap(getDocumentIds);
    for (const jacopoId of (await fetchEpisodes(jacopoSession)).flatMap(getDocumentIds))
      expect(annaIds).not.toContain(jacopoId);
    // Naming his own user id does not help, because the document belongs to another patient.
    expect((await rest("GET", "downloads/9201?userid=1012", jacopoSession)).result).toBe("ERROR");
    expect((await fetchFile(await createFileQuery(jacopoSession, "9201"))).status).toBe(403);
  });

  it("contains a document that staff have added to an appointment until they delete it", async () => {
    const [annaSession, operatorSession] = [await signInAsAnna(), await signIn("operator@demo.example")];
    const uploadedFile = {
      filename: "scan.pdf",
      content: `data:application/pdf;base64,${btoa("%PDF-1.4")}`,
      type: "3",
    };
    await rest("POST", "reservations/7001/downloads", operatorSession, uploadedFile);
    const { results } = (await rest("GET", "reservations/7001/downloads", operatorSession)).return as {
      results: Document[];
    };
    const downloadid = results[0]?.downloadid ?? "";
    // The upload was sent as base64, so getting the plain text back shows that it was decoded. An
    // empty id, used when nothing was listed, would fail here.
    expect(await (await fetchFile(await createFileQuery(annaSession, downloadid))).text()).toBe("%PDF-1.4");
    // Searches the whole answer as text, so the name is found at any depth.
    const isDocumentListed = async () => JSON.stringify(await fetchEpisodes(annaSession)).includes("scan.pdf");
    expect(await isDocumentListed()).toBe(true);
    await rest("DELETE", `reservations/7001/downloads/${downloadid}`, operatorSession);
    expect(await isDocumentListed()).toBe(false);
  });

  it("is activated with an ID number and a result number, unless there were five wrong attempts", async () => {
    const sessionid = await signIn("patient@demo.example");
    const activate = (data: object) => rest("POST", "users/1001/_dossier_strong_auth", sessionid, data);
    // The ID number is in lower case here and in capitals in results.ts, so this also shows that
    // case does not matter.
    const correctData = { user_idnumber: "rnlnna84d52l781x", episode_legacyid: "9201" };
    expect((await activate(correctData)).result).toBe("OK");
    for (let attempt = 0; attempt < 5; attempt++) {
      // Even the fifth wrong attempt reports no exception. The block shows on the next call, which
      // is refused although its data is correct.
      expect((await activate({ ...correctData, episode_legacyid: "9231" })).exception).toBe("");
    }
    expect((await activate(correctData)).exception).toBe("VELQUIN_USER_TEMPORARY_BLOCKED");
  });

  it("sends files completely or in byte ranges, to display or to download", async () => {
    const fileQuery = await createFileQuery(await signInAsAnna(), "9203");
    const wholeFile = await fetchFile(fileQuery);
    expect(wholeFile.headers.get("content-disposition")).toMatch(/^attachment/);
    // Latin-1 maps each byte to one character, so binary content survives the conversion. The
    // space after "Page" in the pattern below keeps "/Pages" out of the count.
    const bytes = Buffer.from(await wholeFile.arrayBuffer()).toString("latin1");
    expect(bytes.match(/\/Type \/Page /g)).toHaveLength(300);
    // Both ends of a byte range are included, so 0-4 yields the five characters "%PDF-". With
    // readonly the file is displayed instead of saved.
    const partialFile = await fetchFile(`${fileQuery}&readonly=1`, "bytes=0-4");
    expect([
      partialFile.status,
      partialFile.headers.get("content-disposition")?.slice(0, 6),
      await partialFile.text(),
    ]).toEqual([206, "inline", "%PDF-"]);
  });

  it("provides a retrieved document after twenty seconds, and saves when a document was requested from the clinic", async () => {
    const sessionid = await signInAsAnna();
    for (const id of ["9206", "9207"])
      await rest("POST", `downloads/${id}/_retrieve`, sessionid, { episodeid: "8303" });
    expect((await fetchDocument(sessionid, "9206")).url).toBeFalsy();
    platform.control({ advance: 20 });
    expect((await fetchDocument(sessionid, "9206")).url).toBeTruthy();
    // The same wait is not enough for 9207, which was retrieved at the same moment.
    expect((await fetchDocument(sessionid, "9207")).url).toBeFalsy();
    expect((await rest("POST", "episodes/8304/downloads/9209/_request?userid=1001", sessionid, "")).result).toBe("OK");
    expect((await fetchDocument(sessionid, "9209")).demanded).toMatch(/^06\/02\/2026 /);
  });

  it("contains new documents after a synchronisation", async () => {
    // Clears the sync time before signing in, so that a later value can only come from the
    // synchronisation started below.
    platform.control({ people: { "1001": { dossier_syncd: null } } });
    const sessionid = await signInAsAnna();
    const previousEpisodes = await fetchEpisodes(sessionid, "forceSync=1");
    const fetchSyncTime = async () =>
      ((await rest("GET", "users/1001", sessionid)).return as { dossier_syncd: number }).dossier_syncd;
    expect(await fetchSyncTime()).toBeNull();
    platform.control({ advance: 15 });
    expect(await fetchSyncTime()).toBeGreaterThan(0);
    // The new episode was not in the answer that started the synchronisation. It appears once the
    // time has passed.
    expect(await fetchEpisodes(sessionid)).toHaveLength(previousEpisodes.length + 1);
  });
});

describe("a shared document", () => {
  // The empty session id makes this the request of a visitor who has not signed in.
  const validate = (id: string, passcode = "") =>
    rest("POST", "downloads/9201/shares/_validate", "", { download_sharingid: id, passcode });

  it("opens for a visitor only with its passcode, and expires after three wrong passcodes", async () => {
    const shareQuery = "fn=file&token=demo-share-7002";
    expect((await fetchFile(shareQuery)).status).toBe(403);
    expect((await validate("7002", "4821")).return).toMatchObject({ downloadid: "9201", is_downloadable: 1 });
    expect((await fetchFile(shareQuery)).headers.get("content-type")).toBe("application/pdf");
    // Undoes the successful passcode above, so that the count of wrong ones starts afresh.
    platform.control({ reset: true });
    const exceptions = [];
    // Attempts run one after another because their order matters: the third wrong one ends the
    // share, and the correct passcode then comes too late.
    for (const passcode of ["1", "2", "3", "4821"]) exceptions.push((await validate("7002", passcode)).exception);
    expect(exceptions).toEqual(["", "", "VELQUIN_DOWNLOAD_SHARING_EXPIRED", "VELQUIN_DOWNLOAD_SHARING_EXPIRED"]);
  });

  it("is shared by email or as a link, until the end of the chosen day", async () => {
    const sessionid = await signInAsAnna();
    const share = (data: object): Promise<ResponseBody> =>
      rest("POST", "downloads/9201/shares?userid=1001", sessionid, {
        id: "9201",
        onetime: 0,
        passcode: "",
        expiration: "",
        ...data,
      });
    expect((await share({ return_link: 1, passcode: "1234" })).download_sharing_link).toMatch(
      /#dossier\/sharedDocuments\/9201\/dsp\/\d+$/,
    );
    // The day before the platform's date is refused, while the current day is still accepted
    // below.
    expect((await share({ email: "x@y.example", expiration: "05/02/2026" })).result).toBe("ERROR");
    expect((await share({ email: "x@y.example", passcode: "12345" })).result).toBe("ERROR");
    expect((await share({ email: "x@y.example", expiration: "06/02/2026" })).result).toBe("OK");
    const shares = getResults<{ email: string; expiration_timestamp: number }>(
      await rest("GET", "downloads/9201/shares?userid=1001", sessionid),
    );
    expect(shares.at(-1)).toMatchObject({
      email: "x@y.example",
      expiration_timestamp: Date.parse("2026-02-06T23:00:00Z") / 1000 - 1,
    });
  });
});
