/*
 * Checks the functions that build, parse and clean URLs: query strings, return URLs for external
 * sites, single parameters, path segments, and the addresses of downloads and map images. Most
 * cases compare a whole text, so the order of parameters and the exact escaping count too. Only
 * the download tests need an application object, which `createClinicKiv` builds with the clinic's
 * settings.
 */
import { describe, expect, it } from "vitest";
import { getStaticMapUrl } from "../core/config/maps-script.ts";
import { fakeKiv } from "../core/testing.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import {
  decodeQuery,
  encodePlatformQuery,
  encodeQuery,
  objectToQueryString,
  parseQueryString,
} from "../utilities/query.ts";
import { UrlHelpers } from "../utilities/url-helpers.ts";
import {
  getParameterByName,
  removeParameterFromUrl,
  updateQuerystringUrlParameter,
} from "../utilities/url-parameters.ts";
import { getDownloadDocumentUrl, getDownloadFileUrl } from "./download-urls.ts";
import { createReturnUrl } from "./return-url.ts";

describe("functions for query strings", () => {
  it("parse query strings, also malformed ones", () => {
    // `c=x=y` keeps only the text before the second equals sign, and the incomplete escape in
    // `100%` stays as it is. The expected `__proto__` is a computed key, because a plain
    // `__proto__:` in an object literal would not create a property.
    expect(parseQueryString("a=1&b&c=x=y&d=two+words%21&e=100%&__proto__=x")).toEqual({
      a: "1",
      c: "x",
      d: "two words!",
      e: "100%",
      ["__proto__"]: "x",
    });
    expect(parseQueryString("a=1&b", true)).toEqual({ a: "1", b: undefined });
    expect(parseQueryString("")).toEqual({});
  });

  it("encode nested data in the platform's format", () => {
    const data = { a: "x y&z", b: null, c: undefined, d: [1, 2], e: { f: { g: "ñ" } }, h: [{ i: 1, j: 2 }], k: [] };
    // Null and undefined become empty values, and an empty list disappears. Plain list items share
    // the name `d[]`, while objects in a list get an index, so that `i` and `j` stay together.
    // Decoding makes the expectation readable, but also shows the escaped `&` of "x y&z" as a
    // plain one.
    expect(decodeURIComponent(encodePlatformQuery(data))).toBe(
      "a=x+y&z&b=&c=&d[]=1&d[]=2&e[f][g]=ñ&h[0][i]=1&h[0][j]=2",
    );
    // The platform's format writes a space as a plus sign, and `objectToQueryString` writes it as
    // %20.
    expect(encodePlatformQuery({ "a b": "&" })).toBe("a+b=%26");
    expect(objectToQueryString({ "a b": "c&d" })).toBe("a%20b=c%26d");
  });

  it.each(["", "userid=5&name=O'Neill 100%", "{x}%27"])("encode and decode the text %j in a route", (text) => {
    const encoded = encodeQuery(text);
    // These characters would otherwise mix with the syntax of the route or query that contains the
    // text.
    expect(encoded).not.toMatch(/['&= ]/);
    expect(decodeQuery(encoded)).toBe(text);
    // The browser may already have decoded the route once.
    expect(decodeQuery(decodeURIComponent(encoded))).toBe(text);
  });

  // `decodeURIComponent` throws an error for a lone percent sign, so such a text has to come back
  // as it was.
  it("return a text with an incomplete escape sequence unchanged", () => {
    expect(decodeQuery("userid=5&name=O%")).toBe("userid=5&name=O%");
  });
});

describe("createReturnUrl", () => {
  const page = "https://clinic.example/book";
  // Encoded as a whole, so that its own `?`, `&` and `#` belong to the parameter's value and not
  // to the outer URL.
  const clinicPage = encodeURIComponent(`${page}?p=3&email=ana@demo.example#downloads/AB12`);
  // The nested page keeps `p`, which is on the list of allowed names, but loses its email address
  // and its fragment. A `javascript:` address is not a web URL, so its parameter is dropped, and
  // no question mark remains when the query is empty.
  it.each([
    ["?doLogin=true&username=ana&password=p&oauthSession=s&lang=it&kiosk=7", "?lang=it&kiosk=7"],
    ["?template=province&banner=Closed&permanentAlert=Come", "?template=province&banner=Closed&permanentAlert=Come"],
    ["?result_code=AB12&user_idnumber=RNL&activityid=205&newsletter=ana@demo.example", ""],
    [`?kivIframeReturnPage=${clinicPage}`, `?kivIframeReturnPage=${encodeURIComponent(`${page}?p=3`)}`],
    ["?parent_location=javascript:alert(1)#downloads/AB12", ""],
    ["?payment_end=paid&lang=it", "?payment_end=paid&lang=it"],
  ])("reduces the query %s to '%s'", (query, expectedQuery) => {
    // `payment_end` survives only because it is passed as an extra name.
    expect(createReturnUrl(page + query, ["payment_end"])).toBe(page + expectedQuery);
  });
});

describe("functions for URL parameters", () => {
  // Names match without regard to case, and the new spelling replaces the old one. Both undefined
  // and 0 remove the parameter. `$1` and `$&` have a special meaning in the replacement text of
  // `String.replace`, but must arrive literally.
  it.each([
    ["page?a=1#top", "b", 2, "page?a=1&b=2#top"],
    ["page?a=1#top", "A", 3, "page?A=3#top"],
    ["page?a=1#top", "a", undefined, "page#top"],
    ["page?a=1&b=2", "a", 0, "page?b=2"],
    ["page", "a", "$1", "page?a=$1"],
    ["page?a=1", "a", "$&", "page?a=$&"],
  ])("change %s with %s = %s to %s", (url, key, value, result) => {
    expect(updateQuerystringUrlParameter(url, key, value)).toBe(result);
  });

  it("remove a parameter in any position", () => {
    const urls = ["p?a=1&b=2#x", "p?b=2&a=1#x", "p?b=2&a=1&c=3"];
    expect(urls.map((url) => removeParameterFromUrl(url, "a"))).toEqual(["p?b=2#x", "p?b=2#x", "p?b=2&c=3"]);
  });

  // An empty text means that the parameter is there without a value, and null means that it is
  // missing.
  it.each([
    ["?x=a+b%21", "a b!"],
    ["?x", ""],
    ["?x=&y=1", ""],
    ["?y=1", null],
    ["?x=100%#top", "100%"],
  ])("return the value of x in %s: %j", (url, value) => {
    expect(getParameterByName("x", url)).toBe(value);
  });

  it("add parameters to a URL, and return an invalid URL unchanged", () => {
    expect(UrlHelpers.addUrlParameters("kiv/index.php", { a: 1 })).toBe("kiv/index.php");
    // The existing `a=0` is replaced, not repeated, and empty or null values add nothing.
    expect(UrlHelpers.addUrlParameters("https://a.example/?a=0", { a: "x&y", b: "", c: null })).toBe(
      "https://a.example/?a=x%26y",
    );
  });

  it("encode an id as a single path segment", () => {
    // URL parsers treat `%2E%2E` like `..`, so the dots are escaped twice to remain an ordinary
    // segment.
    expect(["12@clinic", "../users?x=1#y", ".."].map(encodePathSegment)).toEqual([
      "12@clinic",
      "..%2Fusers%3Fx%3D1%23y",
      "%252E%252E",
    ]);
  });
});

describe("functions for URLs of downloads and pictures", () => {
  // `members` comes last, so a test can replace any of the defaults.
  const createClinicKiv = (members: Record<string, unknown> = {}) =>
    fakeKiv({
      config: {
        isMobile: () => true,
        getAccessPointConfig: () => ({
          download_file: "https://c.example/f?x=1",
          download_document: "https://c.example/d?x=1",
        }),
      },
      constants: {
        AUTH_MODE_KEZ111: "from_kez111",
        GET_TOKEN_ENTITY_DOWNLOAD: "Download",
        GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT: 11,
      },
      getDbName: () => "demo",
      isFromKEZ111: () => false,
      ...members,
    });

  it("build the URL of a file with its token, and with the auth mode of the clinic's own booking page", () => {
    const query = { token: "T", mobile: 0 };
    const fileUrl = "https://c.example/f?x=1&dbName=demo&mobile=0&token=T";
    expect(getDownloadFileUrl(createClinicKiv(), query)).toBe(fileUrl);
    // The auth mode is added at the end, and only for this kind of page.
    expect(getDownloadFileUrl(createClinicKiv({ isFromKEZ111: () => true }), query)).toBe(
      `${fileUrl}&auth_mode=from_kez111`,
    );
  });

  it("fetch a token for the URL of a document, and return no URL without a token", async () => {
    const kivWithToken = createClinicKiv({ ajaxRest: async () => ({ result: "OK", return: { token: "T" } }) });
    expect(await getDownloadDocumentUrl(kivWithToken, 7, { mobile: 0 })).toBe(
      "https://c.example/d?x=1&dbName=demo&mobile=0&token=T",
    );
    const kivWithoutToken = createClinicKiv({ ajaxRest: async () => ({ result: "ERROR" }) });
    expect(await getDownloadDocumentUrl(kivWithoutToken, 7)).toBeUndefined();
  });

  it("return no map image without a key or coordinates", () => {
    const location = { key: "k", latitude: 45, longitude: 9, width: 343, height: 250 };
    // If no URL is returned, the empty text makes `new URL` throw, and the test fails.
    expect(new URL(getStaticMapUrl(location) ?? "").searchParams.get("markers")).toBe("45,9");
    expect(getStaticMapUrl({ ...location, key: "" })).toBeUndefined();
    expect(getStaticMapUrl({ ...location, latitude: null })).toBeUndefined();
  });
});
