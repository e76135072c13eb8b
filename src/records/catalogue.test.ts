/*
 * Runs the catalogue's list classes and the request for a doctor's reviews against a fake KIV,
 * with a mock in place of the network call. The list tests get a new list from `KIV.request` and
 * feed it raw entries, so ids, parsing and getters are checked together. Tests steer the fake
 * through `settings` and `isPortal`, which it reads at each call and which are reset before each
 * test.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { registerCatalogueRecords } from "./catalogue-requests.ts";

let settings: Record<string, unknown>;
let isPortal: boolean;
const ajax = vi.fn();
const KIV = fakeKiv({
  ajax,
  // As this is constant, `isPortal` alone decides whether the list keeps doctors that patients may
  // not choose.
  isAdminLoggedIn: () => true,
  log: vi.fn(),
  config: {
    getInstanceConfig: (name: string) => settings[name],
    isPortalInstance: () => isPortal,
    getKivImageBaseUrl: () => "/img",
  },
});
registerCatalogueRecords(KIV);

beforeEach(() => {
  settings = {};
  isPortal = false;
});

const createListResponse = (results: object[]) => ({ result: "OK", return: { results } }) as never;

describe("doctors", () => {
  const parseDoctors = (...results: object[]) => {
    const list = KIV.request("resource:entities:new");
    list.set(createListResponse(results), { parse: true });
    return list.map(({ id }) => id);
  };

  it("are hidden if patients may not choose them, but not from a portal's staff", () => {
    // A missing flag and "0" both count as empty, so outside a portal only doctor 2 is filtered
    // out.
    const all = [{ resourceid: 1 }, { resourceid: 2, isAuxiliary: "1" }, { resourceid: 3, isAuxiliary: "0" }];
    expect(parseDoctors(...all)).toEqual([1, 3]);
    isPortal = true;
    expect(parseDoctors(...all)).toEqual([1, 2, 3]);
  });

  it("are all listed, even if the `machid` of one doctor is the `resourceid` of another", () => {
    // The ids become 2, 9 and 3. If the list also matched by `resourceid`, the second doctor would
    // be taken for the first, whose id is 2.
    expect(parseDoctors({ machid: 2, resourceid: 1 }, { resourceid: 2, machid: 9 }, { resourceid: 3 })).toEqual([
      2, 9, 3,
    ]);
  });
});

it.each([
  [1, "Public,Private", ["Public", "Private"]],
  [1, ["Public"], ["Public"]],
  [1, "", []],
  [0, "Public,Private", []],
])(
  "with the setting insurancesGroupedByTags = %s, converts an insurance's tags %o to %o",
  (insurancesGroupedByTags, tags, groups) => {
    // Parsing reads this setting, so it has to be in place before `list.set`.
    settings = { insurancesGroupedByTags };
    const list = KIV.request("insurance:entities:new");
    list.set(createListResponse([{ insuranceid: 4, tags }]), { parse: true });
    expect(list.get(4)?.get("tags")).toEqual(groups);
  },
);

describe("locations", () => {
  const createAreaList = (fields: object) => {
    const list = KIV.request("area:entities:new");
    // The slash in the id shows that the link encodes it as one path segment, "5%2F6".
    list.add({ areaid: "5/6", ...fields });
    return list;
  };

  it("have a link as their map label, with escaped texts", () => {
    const [point] = createAreaList({
      areaTitle: "<i>Centre</i>",
      address: "1 Main St",
      latitude: "41.4",
    }).getCoordinates();
    // Lets the DOM undo the escaping. Unescaped, the title's own tags would become elements and
    // its text would be just "Centre".
    const page = document.createElement("div");
    page.innerHTML = point?.title ?? "";
    expect(point?.latitude).toBe("41.4");
    expect(page.querySelector("a")?.getAttribute("href")).toBe("#find_location/area/5%2F6");
    expect(page.querySelector("b")?.textContent).toBe("<i>Centre</i>");
    expect(page.textContent).toContain("1 Main St");
  });

  it("are named after their web title, and have a default image", () => {
    const [areaWithoutName, areaWithWebTitle] = [
      createAreaList({ areaTitle: "" }).at(0),
      createAreaList({ areaTitle: "A", webTitle: "Web" }).at(0),
    ];
    expect([areaWithoutName?.getFormattedAreaTitle(), areaWithWebTitle?.getFormattedAreaTitle()]).toEqual(["", "Web"]);
    expect(areaWithoutName?.getRightAreaImg()).toBe("/img/default-img-location.jpg");
  });
});

it("fetches a doctor's reviews with the newest rating", async () => {
  const review = { login_fname: "Maria", reviews_response_submitted_date: "01/02/2026" };
  // In the second entry, the second answer has no rating, so the first answer supplies "80", and
  // its null text becomes empty. The third entry has no answers and yields only name and date.
  ajax.mockResolvedValue({
    result: "OK",
    return: [
      { review, second_answer: { text: "Good", avg_choices: 90 }, first_answer: { text: "Old", avg_choices: 10 } },
      { review, second_answer: { text: "Unrated" }, first_answer: { text: null, avg_choices: "80" } },
      { review },
    ],
  });
  const commonFields = { name: "MARIA", date: "01/02/2026" };
  expect(await KIV.request("resource:review", 5, 2)).toEqual([
    { ...commonFields, text: "Good", avg_rating: 90 },
    { ...commonFields, text: "", avg_rating: "80" },
    commonFields,
  ]);
  // `beforeEach` does not clear `ajax`, so `calls[0]` is the first call in the whole file.
  expect(ajax.mock.calls[0]?.[0]).toMatchObject({
    fetch_fn: "search_reviews_data",
    ajax: { data: { resourceid: 5, limit: 10, page: 2 } },
  });
});
