import { expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { extendPhrases } from "../translations/translator.ts";
import { postFormThatSendsEmail, sendFormUnchecked } from "./form-request.ts";

test.each([
  ["sent", async () => ({ result: "OK", msg: "Sent" }), { result: "OK", msg: "Sent" }, undefined],
  ["refused", () => Promise.reject({ result: "ERROR", msg: "No" }), { result: "ERROR", msg: "No" }, undefined],
  ["possibly sent", () => Promise.reject(), undefined, { type: "warning", msg: "It may have been sent" }],
])("an email request is reported as %s", async (_name, ajax, expected, expectedAlert) => {
  extendPhrases({ "Kiv Message Unknown": "It may have been sent" });
  const alert = vi.fn();
  const KIV = fakeKiv({ ajax, checkAjaxResponse: (response: unknown) => response });
  KIV.commands.setHandler("KIV:alert", alert);
  expect(await postFormThatSendsEmail(KIV, "share_downloads", {})).toEqual(expected);
  expect(alert.mock.calls).toEqual(expectedAlert ? [[expectedAlert]] : []);
});

test.each([
  ["that reads the body", { msg: "Wrong password" }, { msg: "No result" }, ["POST"]],
  ["that reads only the URL", { msg: "No result" }, { msg: "No result" }, ["POST", "GET"]],
])(
  "a platform %s gets form values in the URL only if it has not read the body",
  async (_, refusal, emptyFormRefusal, expectedMethods) => {
    const methods: unknown[] = [];
    const ajax = async ({ ajax: { options, data } }: { ajax: { options: { method: string }; data: object } }) => {
      if (!("password" in data)) return { result: "ERROR", ...emptyFormRefusal };
      methods.push(options.method);
      return options.method === "GET" ? { result: "OK" } : { result: "ERROR", ...refusal };
    };
    await sendFormUnchecked(fakeKiv({ ajax }), "execute_downloads", { password: "quercia" });
    expect(methods).toEqual(expectedMethods);
  },
);
