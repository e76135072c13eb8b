/*
 * Checks what the form requests do with the platform's answers, using a fake KIV whose `ajax` is
 * scripted for each case. The first table compares the returned response and the alert shown to
 * the user. The second records which HTTP methods were used to send the form values.
 */
import { expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { extendPhrases } from "../translations/translator.ts";
import { postFormThatSendsEmail, sendFormUnchecked } from "./form-request.ts";

// A rejection with a body still counts as a response and raises no alert. Only a rejection without
// a body leaves open whether the email was sent, and leads to the warning.
test.each([
  ["sent", async () => ({ result: "OK", msg: "Sent" }), { result: "OK", msg: "Sent" }, undefined],
  ["refused", () => Promise.reject({ result: "ERROR", msg: "No" }), { result: "ERROR", msg: "No" }, undefined],
  ["possibly sent", () => Promise.reject(), undefined, { type: "warning", msg: "It may have been sent" }],
])("an email request is reported as %s", async (_name, ajax, expected, expectedAlert) => {
  extendPhrases({ "Kiv Message Unknown": "It may have been sent" });
  const alert = vi.fn();
  // Passes every response through unchanged, so that the test sees what the request itself
  // returned.
  const KIV = fakeKiv({ ajax, checkAjaxResponse: (response: unknown) => response });
  KIV.commands.setHandler("KIV:alert", alert);
  expect(await postFormThatSendsEmail(KIV, "share_downloads", {})).toEqual(expected);
  expect(alert.mock.calls).toEqual(expectedAlert ? [[expectedAlert]] : []);
});

/**
 * Resolves, like a response with a successful HTTP status, whereas `fail` rejects. The difference
 * matters: a result of "ERROR" without an exception counts as a refusal only if the request has
 * resolved.
 */
const refuse = (msg: string) => async () => ({ result: "ERROR", msg });
const fail = (body?: object) => () => Promise.reject(body);
const notImplemented = { result: "EXCEPTION", exception: "HTTP_METHOD_NOT_IMPLEMENTED" };

// The first function answers the POST request with the values, the second the empty form. "Wrong
// password" and then "No result" are different reasons, so the body was read and no GET request
// follows. "No result" twice means that the values were not read, so they are sent again in the
// URL.
test.each<[string, () => Promise<object>, () => Promise<object>, string[]]>([
  ["reads the body", refuse("Wrong password"), refuse("No result"), ["POST"]],
  ["reads only the URL", refuse("No result"), refuse("No result"), ["POST", "GET"]],
  ["offers no POST", async () => notImplemented, async () => notImplemented, ["POST", "GET"]],
  ["offers no POST, with the HTTP status 501", fail(notImplemented), fail(notImplemented), ["POST", "GET"]],
  ["is broken", fail({ result: "ERROR", msg: "Error 500" }), fail({ result: "ERROR", msg: "Error 500" }), ["POST"]],
  [
    "reports an exception",
    async () => ({ exception: "A", msg: "" }),
    async () => ({ exception: "A", msg: "" }),
    ["POST"],
  ],
  ["cannot be reached any more", refuse(""), fail(), ["POST"]],
  ["does not respond", fail(), fail(), ["POST"]],
])("a platform that %s gets form values in the URL only if it has not read the body", async (...testCase) => {
  const [_, respond, respondToEmptyForm, expectedMethods] = testCase;
  const methods: string[] = [];
  const ajax = ({ ajax: { options, data } }: { ajax: { options: { method: string }; data: object } }) => {
    // Answers the empty form without recording it, so `methods` lists only the requests that
    // carried the password.
    if (!("password" in data)) return respondToEmptyForm();
    methods.push(options.method);
    return options.method === "GET" ? Promise.resolve({ result: "OK" }) : respond();
  };
  await sendFormUnchecked(fakeKiv({ ajax }), "execute_downloads", { password: "quercia" });
  expect(methods).toEqual(expectedMethods);
});
