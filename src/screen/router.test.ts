/*
 * Checks the router against the real Backbone history and the address of the test window: which
 * pattern wins, how parameters are decoded, how often a route runs and what happens to unknown
 * ones. The tests share that address and history, so the hash is emptied before each test, and
 * `stop` drops the routes and the handler for unknown routes afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { addRoutes, encodeAddress, history } from "./router.ts";

const root = "/kiv/index.php";

beforeEach(() => {
  window.location.hash = "";
});
afterEach(() => history.stop());

test("the first matching pattern of a table wins and its parameters arrive decoded", () => {
  const list = vi.fn();
  const detail = vi.fn();
  addRoutes({ "visits(/user/:userid)/print/:id": detail, "visits(/*rest)": list });
  expect(history.start(root)).toBe(false);

  history.navigate("visits/print/caff%C3%A8", { trigger: true });
  history.navigate("visits/print/100%", { trigger: true });
  // `%ff` looks like a percent code but is not valid UTF-8. `navigate` turns it into `%25ff`,
  // which decodes to the original text.
  history.navigate("visits/print/%ff", { trigger: true });
  expect(detail.mock.calls).toEqual([
    [null, "caffè"],
    [null, "100%"],
    [null, "%ff"],
  ]);
  expect(list).not.toHaveBeenCalled();
});

test("a route with blanks runs once, although the browser writes it differently into the address", async () => {
  const show = vi.fn();
  addRoutes({ "doctors/:name": show });
  history.start(root);
  history.navigate("doctors/Ana Ruíz", { trigger: true });
  // Gives the browser time to fire its event for the changed address, which would reveal a second
  // run.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(show.mock.calls).toEqual([["Ana Ruíz"]]);

  history.navigate("doctors/%7BAna%7D Ruíz", { replace: true, trigger: false });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(show).toHaveBeenCalledOnce();
});

test("unknown routes are told, except the one at the start", () => {
  const unknown = vi.fn();
  window.location.hash = "nowhere";
  history.onUnknownRoute(unknown);
  expect(history.start(root)).toBe(false);
  expect(unknown).not.toHaveBeenCalled();
  history.navigate("elsewhere/5", { trigger: true });
  expect(unknown.mock.calls).toEqual([["elsewhere/5"]]);
});

test("an address is encoded once, whatever of it was encoded before", () => {
  expect(encodeAddress("https://a.example/?q=%C3%A8&r=a b&s=50%")).toBe("https://a.example/?q=%C3%A8&r=a%20b&s=50%25");
  // Here `%25` is itself the code of a percent sign; reducing the text to `%41` would turn it into
  // "A".
  expect(encodeAddress("https://a.example/?q=%2541")).toBe("https://a.example/?q=%2541");
});
