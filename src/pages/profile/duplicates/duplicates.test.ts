import { expect, it, vi } from "vitest";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { View } from "../../../screen/index.ts";
import { listedMatches, passDuplicateCheck, readMatch } from "./index.ts";

const answered = { fname: "Anna", email: "anna@clinic.example", password: "Secret1" };
const data = { ...answered, city: "" };

/** A clinic that answers the check; `press` is the button that the visitor chooses in a dialog. */
function clinic(answer: object, { families = true, press = "", idnumber = "" } = {}) {
  const [alert, changePage, remember, showErrors] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const dialogs: string[] = [];
  const KIV = fakeKiv({
    ajaxRest: async () => answer,
    getDbName: () => "demo",
    getLoggedUserId: () => undefined,
    changePage,
    config: { allowFamilies: () => families, isSettingOn: () => true },
    localStorage: { get: () => undefined, set: remember },
  });
  let dialog: View | undefined;
  KIV.commands.setHandlers({
    "KIV:alert": alert,
    "KIV:dialog:show": (view) => {
      dialog = (view as View).render();
      dialogs.push(dialog.el.querySelector(".modal-body")?.textContent?.trim() ?? "");
      const button = dialog.el.querySelector<HTMLElement>(`[data-action="${press}"]`);
      if (button) button.click();
      else dialog.destroy();
    },
    "KIV:dialog:destroy": () => dialog?.destroy(),
  });
  const refused: string[] = [];
  const form = { showErrors, markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  const outcome = awaitOutcome(KIV, { about: "" });
  const sent = idnumber ? { ...data, idnumber } : data;
  const pass = () => passDuplicateCheck(KIV, sent, form, (reason) => refused.push(reason), outcome);
  return { pass, alert, changePage, remember, showErrors, dialogs, refused };
}

const toProfile = { anchor: { page: "profile" } };
const ok = (text: string, msg?: string) => ({ result: "OK", return: text, msg });

it.each([
  ["nobody like the visitor", "", data],
  ["a patient without an account, whose record keeps what was not answered", "s###17|", { ...answered, userid: "17" }],
])("lets the registration go on after %s", async (_, text, expected) => {
  expect(await clinic(ok(text)).pass()).toEqual(expected);
});

it.each([
  ["s###17|You are known", "ok", ["login", "login/forgot", toProfile]],
  ["s###17|You are known", "ko", undefined],
  [
    "c###anna@clinic.example|Add a relative",
    "recover",
    ["login", "login/forgot/username/anna%40clinic.example", toProfile],
  ],
  ["c###anna@clinic.example|Add a relative", "add", ["login", null, { anchor: { page: "search" } }]],
  [
    "c###anna@clinic.example|FORGOT_PASSWORD",
    "recover",
    ["login", "login/forgot/username/anna%40clinic.example", toProfile],
  ],
  ["c###anna@clinic.example|Add a relative", "", undefined],
])("%s, answered with '%s'", async (text, press, target) => {
  const page = clinic(ok(text), { press });
  expect(await page.pass()).toBeUndefined();
  expect(page.changePage.mock.calls).toEqual(target ? [target] : []);
  expect(page.refused).toEqual(["User duplicate"]);
});

it("keeps the person for the sign-in, without the password", async () => {
  const page = clinic(ok("c###anna@clinic.example|Add a relative"), { press: "add" });
  await page.pass();
  const holdersName = "anna@clinic.example";
  expect(page.remember.mock.calls).toEqual([
    ["familyToAdd", { fname: "Anna", email: holdersName, city: "", keptAt: expect.any(Number), holdersName }],
  ]);
});

it("leads whoever has another name by now to the sign-in, with the document that the clinic knows", async () => {
  const page = clinic(ok("q###"), { press: "signIn", idnumber: "SRTVRE91B54L781T" });
  await page.pass();
  expect(page.remember.mock.calls).toEqual([["forgotPasswordOptions", { phone: "SRTVRE91B54L781T" }]]);
  expect(page.changePage.mock.calls).toEqual([["login", null, { anchor: { page: "search" } }]]);
});

it("offers no relative where the clinic knows none", async () => {
  const page = clinic(ok("c###anna@clinic.example|Add a relative"), { families: false });
  await page.pass();
  expect(page.dialogs).toEqual(["anna@clinic.exampleAddress already exist"]);
});

it.each([
  ["anna@clinic.example", "email"],
  ["+393205551001", "phone"],
])("leads back to the field with %s, which another account has", async (contact, field) => {
  const page = clinic(ok(`c###${contact}|Add a relative`), { press: "change" });
  await page.pass();
  expect(page.showErrors.mock.calls).toEqual([[{ [field]: "Kiv Contact Of Another Account" }]]);
});

it.each([
  ["sp###17|Known as a relative", "Known as a relative"],
  ["q###", "User Signup Unique Matching"],
  ["w###", "From the platform"],
  ["no separator", "From the platform"],
])("never leaves the visitor without a word: %s", async (text, msg) => {
  const page = clinic(ok(text, "From the platform"));
  expect(await page.pass()).toBeUndefined();
  expect(page.alert).toHaveBeenCalledWith({ type: "danger", msg });
});

it("marks refused fields, or says what is wrong when none is named", async () => {
  const exception = "VELQUIN_VALIDATION_ERROR";
  const marked = clinic({ result: "ERROR", exception, msg: "Look", return: { fname: "Missing" } });
  await marked.pass();
  expect(marked.showErrors).toHaveBeenCalledWith({ fname: "Missing" }, "Look");
  expect(marked.refused).toEqual(["Invalid fields: fname"]);
  const unnamed = clinic({ result: "ERROR" });
  await unnamed.pass();
  expect(unnamed.alert).toHaveBeenCalledWith(expect.objectContaining({ type: "danger", msg: "Something Went Wrong" }));
});

it("lists patients with formatting only", () => {
  const match = readMatch('w###7@@@<b class="addparentenabled" onclick="x()">Anna</b><img src=x>||8@@@Leo');
  expect(match && listedMatches(match)).toEqual([
    { id: "7", description: "<b>Anna</b>", parent: true },
    { id: "8", description: "Leo", parent: false },
  ]);
  expect(listedMatches({ code: "c", details: [] })).toBeUndefined();
});
