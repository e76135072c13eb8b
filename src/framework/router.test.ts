/*
 * Tests matching, decoding and encoding against the one shared router and the real URL hash. Each
 * test adds its routes before starting the router, and the hooks reset the hash and the handlers
 * so that tests do not affect each other.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { addRoutes, appRouter, encodeUrl } from "./router.ts";

const root = "/kiv/index.php";

beforeEach(() => {
  window.location.hash = "";
});
afterEach(() => appRouter.stop());

test("uses the first matching pattern of a table, and decodes its parameters", () => {
  const showList = vi.fn();
  const showDetail = vi.fn();
  // Both patterns match "visits/print/5", so the detail route wins only by standing first.
  addRoutes({ "visits(/user/:userid)/print/:id": showDetail, "visits(/*rest)": showList });
  expect(appRouter.start(root)).toBe(false);

  appRouter.navigate("visits/print/caff%C3%A8", { trigger: true });
  appRouter.navigate("visits/print/100%", { trigger: true });
  // These bytes are not valid UTF-8, so `navigate` escapes them to "%25ff", which decodes back to
  // "%ff".
  appRouter.navigate("visits/print/%ff", { trigger: true });
  expect(showDetail.mock.calls).toEqual([
    [null, "caffè"],
    [null, "100%"],
    [null, "%ff"],
  ]);
  expect(showList).not.toHaveBeenCalled();
});

test("runs a route with spaces once, although the browser encodes them in the URL", async () => {
  const show = vi.fn();
  addRoutes({ "doctors/:name": show });
  appRouter.start(root);
  appRouter.navigate("doctors/Ana Ruíz", { trigger: true });
  // The browser fires "hashchange" later, so a second run would go unnoticed without this wait.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(show.mock.calls).toEqual([["Ana Ruíz"]]);

  appRouter.navigate("doctors/%7BAna%7D Ruíz", { replace: true, trigger: false });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(show).toHaveBeenCalledOnce();
});

test("reports unknown routes, except at the start", () => {
  const onUnknownRoute = vi.fn();
  window.location.hash = "nowhere";
  appRouter.onUnknownRoute(onUnknownRoute);
  expect(appRouter.start(root)).toBe(false);
  expect(onUnknownRoute).not.toHaveBeenCalled();
  appRouter.navigate("elsewhere/5", { trigger: true });
  expect(onUnknownRoute.mock.calls).toEqual([["elsewhere/5"]]);
});

test("does not encode the encoded parts of a URL again", () => {
  expect(encodeUrl("https://a.example/?q=%C3%A8&r=a b&s=50%")).toBe("https://a.example/?q=%C3%A8&r=a%20b&s=50%25");
  // Decoding "%2541" gives the text "%41"; shortening it to "%41" would give "A".
  expect(encodeUrl("https://a.example/?q=%2541")).toBe("https://a.example/?q=%2541");
});
