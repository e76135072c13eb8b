import { expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { extendPhrases } from "../phrases/translator.ts";
import { postMail } from "./form-request.ts";

test.each([
  ["sent", async () => ({ result: "OK", msg: "Sent" }), { result: "OK", msg: "Sent" }, undefined],
  ["refused", () => Promise.reject({ result: "ERROR", msg: "No" }), { result: "ERROR", msg: "No" }, undefined],
  ["possibly sent", () => Promise.reject(), undefined, { type: "warning", msg: "It may have been sent" }],
])("what is mailed is told to be %s", async (_name, ajax, expected, told) => {
  extendPhrases({ "Kiv Message Unknown": "It may have been sent" });
  const alert = vi.fn();
  const KIV = fakeKiv({ ajax, checkAjaxResponse: (answer: unknown) => answer });
  KIV.commands.setHandler("KIV:alert", alert);
  expect(await postMail(KIV, "share_downloads", {})).toEqual(expected);
  expect(alert.mock.calls).toEqual(told ? [[told]] : []);
});
