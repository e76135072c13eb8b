/*
 * Checks the rules that decide whether a document can be opened, downloaded or paid for and
 * whether it counts as new, then the grouping of episodes, the parsing of tags, and the links to
 * documents. Tests that depend on the clinic or the date share one fake `KIV` and a clock that
 * stands still at noon on 10 February 2026. The test of open modes builds its own clinics instead,
 * because it has to switch between kiosk and normal use.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
import {
  type DossierDocumentFields,
  getDocumentAvailability,
  getDocumentOpenMode,
  getDocumentPaymentStatus,
  isNewDossierDocument,
} from "./document.ts";
import { DocumentLinks } from "./document-links.ts";
import { isShareActive } from "./document-shares.ts";
import { groupEpisodesByYear, parseTag, splitTags } from "./episode.ts";

/**
 * `KIV` reads this at each call, so a test can change the device after `KIV` was created.
 */
let isMobile = false;
const KIV = fakeKiv({
  constants,
  getDbName: () => "clinic",
  config: {
    getInstanceConfig: () => undefined,
    isMobile: () => isMobile,
    getAccessPointConfig: () => ({ download_document: "https://c.example/t?fn=document" }),
  },
});

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 1, 10, 12) }));

// "0", null and false count as not expired, while a real expiry wins even over `is_downloadable:
// 1`. In the third row both permissions are missing: parsing them gives NaN, which is not 0, so
// the document stays openable. Only a 0 in both locks it.
it.each<[Partial<DossierDocumentFields>, string]>([
  [{ is_downloadable: 1 }, "OPENABLE"],
  [{ expired: "0", is_downloadable: 0, ondemand: 1 }, "OPENABLE"],
  [{ expired: null }, "OPENABLE"],
  [{ expired: false, is_downloadable: 0, ondemand: 0 }, "NOT_DOWNLOADABLE"],
  [{ expired: 1, is_downloadable: 1 }, "EXPIRED"],
  [{ expired: true }, "EXPIRED"],
])("a document with the fields %o is %s", (fields, availability) => {
  expect(getDocumentAvailability({ downloadid: 1, ...fields })).toBe(`DOCUMENT_${availability}_TYPE`);
});

// The clinic's setting matters just for the JPEG and the TIFF, as the other types have fixed
// buttons. A kiosk keeps only what the app can show itself, so a TIFF loses both buttons there.
it.each([
  ["pdf", { open: true, download: false }, { open: true, download: false }],
  ["image/jpeg", { open: true, download: true }, { open: true, download: false }],
  ["tiff", { open: true, download: true }, { open: false, download: false }],
  ["dcm", { open: true, download: false }, { open: false, download: false }],
  ["docx", { open: false, download: true }, { open: false, download: false }],
])("a file of the type %s allows %o, and at a kiosk %o", (type, openMode, openModeAtKiosk) => {
  const getOpenMode = (kiosk: string | false) => {
    const clinic = { config: { getInstanceConfig: () => 1 }, isKioskKiv: () => kiosk };
    return getDocumentOpenMode(fakeKiv(clinic), type);
  };
  expect([getOpenMode(false), getOpenMode("7")]).toEqual([openMode, openModeAtKiosk]);
});

it("does not offer a document for payment twice", () => {
  const unpaidInvoice = { downloadid: 1, payment_required: 1, price: "9.50" };
  const statuses = [null, 0, 1, "2", 3, 5].map((payment_status) =>
    getDocumentPaymentStatus({ ...unpaidInvoice, payment_status }),
  );
  // Status 3 is a refund. `is_downloadable` is missing here, so the document counts as no longer
  // available and can be paid for again.
  expect(statuses).toEqual(["due", "due", "submitted", "paid", "due", "paid"]);
  expect(getDocumentPaymentStatus({ ...unpaidInvoice, price: "" })).toBe("none");
});

it("marks documents as new for a week, unless they were downloaded", () => {
  const isNew = (fields: Partial<DossierDocumentFields>) =>
    isNewDossierDocument(KIV, { downloadid: 1, downloads: "0", created: "04/02/2026", ...fields });
  // Dates are day first. Counted from midnight, 4 February is 6.5 days before the fixed clock and
  // 3 February 7.5 days, so the limit of a week lies between them.
  expect(
    [
      {},
      { created: "03/02/2026" },
      { created: "" },
      { downloads: "1" },
      { expired: "0" as const },
      { expired: 1 as const },
    ].map(isNew),
  ).toEqual([true, false, false, false, true, false]);
});

it("groups episodes by year, the newest first, and those without a date last", () => {
  const createEpisode = (episodeid: string, start?: string) => ({ episodeid, start });
  const list = [
    createEpisode("a", "01/03/2021"),
    createEpisode("b"),
    createEpisode("c", "05/01/2023"),
    createEpisode("d", "01/03/2021"),
    createEpisode("e", "02/03/2021"),
  ];
  const groups = groupEpisodesByYear(KIV, list).map(({ year, episodes }) => [
    year,
    episodes.map((episode) => episode.episodeid).join(""),
  ]);
  // "a" and "d" have the same date and keep their order from the list, after the later "e".
  expect(groups).toEqual([
    ["2023", "c"],
    ["2021", "ead"],
    ["", "b"],
  ]);
});

it("parses tags with and without an image", () => {
  expect(splitTags(" Heart, Blood test__/img/a__b.png,,")).toEqual(["Heart", "Blood test__/img/a__b.png"]);
  expect(splitTags(null)).toEqual([]);
  // Only the first "__" separates label and image, so the one inside the file name has to survive.
  expect(parseTag("Blood test__/img/a__b.png")).toEqual({ label: "Blood test", image: "/img/a__b.png" });
});

it("a shared link is inactive after it has expired, and a one-time link also after it was opened", () => {
  // Shares expire at a time in seconds, not milliseconds.
  const now = Date.now() / 1000;
  const shares = [
    {},
    { onetime: 1, last_access: null },
    { onetime: 1, last_access: now },
    { expiration_timestamp: now + 9 },
    { expiration_timestamp: now - 9 },
    { onetime: 1, expiration_timestamp: now - 9 },
  ] as const;
  expect(shares.map(isShareActive)).toEqual([true, true, false, true, false, false]);
});

it("builds a document's URL, in which the caller can override default parameters, and rejects an expired token", async () => {
  const getQuery = (record: Record<string, unknown>) =>
    DocumentLinks.getDocumentDownloadUrl(KIV, record).split("fn=document&")[1];
  expect(getQuery({ readonly: 1, token: "a/b" })).toBe("dbName=clinic&mobile=0&readonly=1&token=a%2Fb");
  isMobile = true;
  // On a phone, `mobile=0` can only come from the caller. An undefined token stays in the query as
  // an empty parameter.
  expect(getQuery({ token: undefined, mobile: 0, action_performed: "dropbox" })).toBe(
    "dbName=clinic&mobile=0&token=&action_performed=dropbox",
  );
  const now = Math.floor(Date.now() / 1000);
  await expect(DocumentLinks.checkTokenNotExpired(now - 1)).rejects.toBeUndefined();
  // A token is still valid in the very second it expires, and a missing or unreadable time does
  // not block it. A rejection here would fail the test.
  for (const validExpiration of [now, String(now), undefined, "", "word"])
    await DocumentLinks.checkTokenNotExpired(validExpiration);
});
