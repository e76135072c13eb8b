/*
 * Checks what the sharing functions and the app events hand over to Dropbox and to the platform's
 * request functions. Both are replaced by mocks, so the tests compare call arguments and nothing
 * is sent.
 */
import { afterEach, expect, it, vi } from "vitest";
import { sendAppEvent, sendAppEvents } from "../core/requests/app-events.ts";
import { fakeKiv } from "../core/testing.ts";
import { share } from "./sharing.ts";

// The Dropbox object is looked up on `window` at each call, so a leftover would change the result
// of later tests.
afterEach(() => {
  Reflect.deleteProperty(window, "Dropbox");
});

it("saves files to Dropbox if its script is loaded", () => {
  const files = [{ url: "https://c.example/1", filename: "report.pdf" }];
  const KIV = fakeKiv();
  const alert = vi.fn();
  KIV.commands.setHandler("KIV:alert", alert);
  expect(share.buildDropBoxSaveFunction(KIV, files)).toBeNull();

  // Reports success at once, so that the alert can be checked without waiting.
  const save = vi.fn(({ success }: { success: () => void }) => success());
  Object.assign(window, { Dropbox: { isBrowserSupported: () => true, save } });
  expect(share.buildDropBoxSaveFunction(KIV, [])).toBeNull();
  expect(save).not.toHaveBeenCalled();
  share.buildDropBoxSaveFunction(KIV, files);
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ files }));
  expect(alert).toHaveBeenCalledWith(expect.objectContaining({ type: "success" }));
});

it("sends app events without a loading mask or error alerts", async () => {
  const ajaxRest = vi.fn().mockRejectedValue("offline");
  const KIV = fakeKiv({ ajaxRest });
  sendAppEvents(KIV, { eventType: 6, memberid: "" });
  expect(ajaxRest).toHaveBeenCalledWith({
    searchPath: "appevents",
    ajax: { options: { method: "POST" }, data: { eventType: 6, memberid: "" } },
    background: true,
  });
  // Unlike `sendAppEvents`, whose failed request above does not reach the caller, this call passes
  // the failure on.
  await expect(sendAppEvent(KIV, { eventType: 10 })).rejects.toBe("offline");
  expect(ajaxRest.mock.calls[1]?.[0].ajax.data).toEqual({ eventType: 10, extra_info: "null" });
});

it("sends the link to a result in the request's body, not in its URL", () => {
  const ajax = vi.fn();
  const data = { address: "a@b.example", downloadFileUrl: "https://c.example/token.php?token=T" };
  share.sendEmail(fakeKiv({ ajax }), data);
  expect(ajax).toHaveBeenCalledWith({ fetch_fn: "share_downloads", ajax: { options: { method: "POST" }, data } });
});
