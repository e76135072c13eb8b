// @vitest-environment node
import { readdirSync, readFileSync } from "node:fs";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { inItalian } from "./demo/italian.ts";
import { demoPassword as password } from "./demo/people.ts";
import { appointments } from "./resources/appointments-store.ts";
import { type Platform, startPlatform } from "./server.ts";
import { type Answer, clientOf, friday, recordOf, results } from "./testing.ts";

let platform: Platform;

beforeEach(async () => {
  // What the app should not have sent is also printed, for people who work on it.
  vi.spyOn(console, "error").mockImplementation(() => {});
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
});

afterEach(() => platform.close());

const { call, rest, login, signIn } = clientOf(() => platform);

const startWith = async (cookie: string) => {
  const response = await fetch(`${platform.url}/json.php?fn=start_new_kiv&isMobile=0`, { headers: { cookie } });
  return ((await response.json()) as Answer).return;
};

it("says everything in Italian to whoever asks in Italian, or asks an Italian clinic first", async () => {
  const folder = new URL("./resources/", import.meta.url);
  const sentences = readdirSync(folder).flatMap((file) => {
    const code = readFileSync(new URL(file, folder), "utf8").replace(/mistake\([^)]*\)/g, "");
    return [...code.matchAll(/"([A-Z][^"\n]* [^"\n]*[.?!])"/g)].map(([, said = ""]) => said);
  });
  expect(sentences.length).toBeGreaterThan(100);
  expect(sentences.filter((said) => inItalian(said) === said)).toEqual([]);

  platform.control({ settings: { defaultLanguage: "it" } });
  const { instance } = (await startWith("")) as { instance: { configs: Record<string, object> } };
  expect(JSON.stringify(instance)).toContain("24 ore");
});

describe("sessions", () => {
  it("are found again by their cookie alone, and by no other sign after signing out", async () => {
    const { answer, cookie } = await login("patient@demo.example");
    const sent = cookie?.split(";")[0] ?? "";
    expect(sent).toBe(`sessionid=${answer.sessionid}`);
    expect(await startWith(sent)).toMatchObject({
      sessionid: answer.sessionid,
      logged_user: { id: "1001", parents: { 1002: "Leo Rinaldi" } },
    });
    expect(await startWith("")).not.toHaveProperty("logged_user");

    const out = await call("GET", `/json.php?fn=logout&sessionid=${answer.sessionid}`);
    expect(out).toMatchObject({ answer: { result: "OK" }, cookie: expect.stringContaining("Max-Age=0") });
    expect(await startWith(sent)).not.toHaveProperty("logged_user");
    expect(await rest("GET", "users/1001", answer.sessionid)).toMatchObject({ exception: "VELQUIN_NOT_LOGGED_IN" });
  });

  it("end by idleness unless extended, and at the absolute limit in any case", async () => {
    platform.control({ sessionLimits: { idle: 600, absolute: 1500 } });
    const session = await signIn("patient@demo.example");
    for (const jump of [500, 500, 400]) {
      platform.control({ advance: jump });
      expect(await rest("GET", "users/1001/sessions", session)).toMatchObject({
        result: "OK",
        return: { idle_duration: 600, idle_expiration: platform.clinic.unix() + 600 },
      });
    }
    platform.control({ advance: 100 });
    expect(await rest("GET", "users/1001", session)).toMatchObject({ exception: "VELQUIN_NOT_LOGGED_IN" });
  });

  it("let staff find whom they expect until the visit ends", async () => {
    const { clinic } = platform;
    const visits = [...appointments(clinic).values()].filter(({ userid }) => userid === "1009");
    for (const visit of visits) Object.assign(visit, { start: clinic.wall() - 360, end: clinic.wall() + 360 });
    const doctor = await signIn("doctor@demo.example");
    const find = async () =>
      results(await rest("GET", "users?textToSearch=serra&profile=0&with_future_reservations=1", doctor)).length;
    expect(await find()).toBe(1);
    platform.control({ advance: 360 });
    expect(await find()).toBe(0);
  });

  it("show people only what they look after", async () => {
    const patient = await signIn("patient@demo.example");
    expect(await rest("GET", "users/1002", patient)).toMatchObject({ return: { fname: "Leo" } });
    expect(await rest("GET", "users/1009", patient)).toMatchObject({ result: "ERROR" });
    expect(await rest("GET", "users?textToSearch=serra", patient)).toMatchObject({ exception: "VELQUIN_LOGIN_FIRST" });
    expect(await rest("GET", "reservations")).toMatchObject({ exception: "VELQUIN_LOGIN_FIRST" });
    const operator = await signIn("operator@demo.example");
    expect(await rest("GET", "users?textToSearch=serra&profile=0", operator)).toMatchObject({
      return: { results: [{ memberid: "1009" }] },
    });
    await rest("PUT", "users/1001", patient, { fname: "Anna", lname: "Rinaldi", custom_0: "Dr. Po" });
    expect(await rest("GET", "users/1001", patient)).toMatchObject({ return: { custom_0: "Dr. Po", is_admin: 0 } });
    expect(await rest("PUT", "users/1001", patient, { is_admin: 1 })).toMatchObject({ result: "EXCEPTION" });
  });
});

it("refuses a sign-in for the reason that stands in the way", async () => {
  const cases: [user: string, secret: string, exception: string | undefined][] = [
    ["patient@demo.example", "wrong", ""],
    ["nobody@demo.example", password, ""],
    ["fabio.greco@demo.example", password, "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS"],
    ["family@demo.example", password, "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR"],
    ["gaia.serra@demo.example", password, "VELQUIN_PASSWORD_EXPIRED"],
    ["RNLNNA84D52L781X", password, undefined],
    ["+39 320 555 1001", password, undefined],
  ];
  for (const [user, secret, exception] of cases) {
    const { answer, cookie } = await login(user, secret);
    expect([user, answer.result, answer.exception]).toEqual([
      user,
      exception === undefined ? "OK" : "ERROR",
      exception,
    ]);
    expect(Boolean(cookie)).toBe(exception === undefined);
  }
});

it("names what the app should not have sent, and keeps it in the log", async () => {
  const cases: [path: string, named: string][] = [
    ["/api/v3/demo/activities?typologyid=10&colour=red", "colour"],
    ["/api/v3/demo/nowhere", "nowhere"],
    ["/api/v3/demo/users/%E0%A4%A", "%E0%A4%A"],
    ["/api/v3/elsewhere/activities", "elsewhere"],
    ["/json.php?fn=search_everything", "search_everything"],
    ["/json.php?fn=start_new_kiv&isMobile=0&sessionid=1", "sessionid"],
  ];
  for (const [path, named] of cases) {
    const { answer } = await call("GET", path);
    expect(answer).toMatchObject({ result: "EXCEPTION", msg: expect.stringContaining(named) });
  }
  expect(platform.log().filter((entry) => entry.mistake)).toHaveLength(cases.length);
});

describe("booking", () => {
  const slot = {
    userid: "1002",
    activityid: "301",
    resourceid: "303",
    areaid: "1",
    start_date: "10/02/2026",
    startTime: "09:00",
  };

  it("puts the appointment into the list and takes its time away from others, until it is cancelled", async () => {
    const patient = await signIn("patient@demo.example");
    const other = await signIn("jacopo.villa@demo.example");
    // Form encoding with nested records is what the app sends.
    const form = Object.entries(slot).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
    const booked = await rest("POST", "reservations", patient, [...form, "surcharges[0][label]=a"].join("&"));
    const resid = String(booked.return);
    expect(booked).toMatchObject({
      result: "OK",
      resid,
      additional_return: { reservations: { [resid]: { activityTitle: "Dermatology visit", is_cancellable: 1 } } },
    });
    const listed = await rest("GET", "reservations?userid=1002&futureRes=true&is_pending[]=0&pager_limit=0", patient);
    expect(results<{ resid: string }>(listed).map((one) => one.resid)).toContain(resid);

    const taken = { ...slot, userid: "1012" };
    expect(await rest("POST", "reservations", other, taken)).toMatchObject({
      result: "ERROR",
      exception: "VELQUIN_RESERVATION_CONFLICT",
    });
    expect(await rest("DELETE", `reservations/${resid}?reason=1`, other)).toMatchObject({ result: "ERROR" });
    expect(await rest("DELETE", `reservations/${resid}?reason=1`, patient)).toMatchObject({ result: "OK" });
    expect(recordOf(await rest("GET", `reservations/${resid}`, patient))).toMatchObject({ is_pending: 3 });
    expect(await rest("POST", "reservations", other, taken)).toMatchObject({ result: "OK" });
  });

  it("holds a time for one person, asks the compulsory questions and books several or none", async () => {
    const patient = await signIn("patient@demo.example");
    const other = await signIn("jacopo.villa@demo.example");
    expect(await rest("POST", "availabilities/_lock", patient, slot)).toMatchObject({ result: "OK" });
    expect(await rest("POST", "availabilities/_lock", other, slot)).toMatchObject({ result: "ERROR" });
    platform.control({ advance: 601 });
    expect(await rest("POST", "availabilities/_lock", other, slot)).toMatchObject({ result: "OK" });

    const asking = { ...slot, userid: "1001", activityid: "101", resourceid: "306", start_date: "09/02/2026" };
    expect(await rest("POST", "reservations", patient, asking)).toMatchObject({
      exception: "VELQUIN_VALIDATION_ERROR",
      return: { custom_0: expect.any(String) },
    });
    const answered = { ...asking, custom_0: "No" };
    const impossible = { ...answered, startTime: "23:00" };
    expect(await rest("POST", "reservations", patient, { availabilities: [answered, impossible] })).toMatchObject({
      result: "ERROR",
    });
    const second = { ...answered, startTime: "09:30", client_availabilityid: "b" };
    expect(
      await rest("POST", "reservations", patient, {
        availabilities: [{ ...answered, client_availabilityid: "a" }, second],
      }),
    ).toMatchObject({ result: "OK", client_return: { a: expect.any(String), b: expect.any(String) } });
  });

  it("moves an appointment to another time and frees the old one", async () => {
    const patient = await signIn("patient@demo.example");
    const resid = String((await rest("POST", "reservations", patient, slot)).return);
    const moved = await rest("PUT", `reservations/${resid}`, patient, { ...slot, startTime: "10:00" });
    expect(moved).toMatchObject({ additional_return: { reservations: { [resid]: { startTime: "10:00" } } } });
    expect(await rest("POST", "reservations", patient, { ...slot, userid: "1001" })).toMatchObject({ result: "OK" });
  });
});

describe("the demo patient's appointments", () => {
  interface Listed {
    resid: string;
    activityTitle: string;
    is_pending: number;
    payment_status: number | null;
    deferred_cancel_enabled?: number | string | null;
    bundle_setid?: string | null;
    checkin_code: string;
  }
  const list = async (session: string, query: string): Promise<Listed[]> =>
    results(await rest("GET", `reservations?userid=1001&${query}`, session));

  it("come in every state, whenever the clinic is opened", async () => {
    for (const moment of [friday, "2026-03-29T00:30:00Z", "2026-10-24T22:30:00Z"]) {
      platform.control({ reset: true, clock: moment });
      const all = await list(await signIn("patient@demo.example"), "pastRes=true&futureRes=true");
      expect([...new Set(all.map((one) => one.is_pending))].sort()).toEqual([0, 1, 2, 3, 4, 5, 6]);
      expect([...new Set(all.map((one) => one.payment_status))].sort()).toEqual([0, 1, 2, 3, 4, 5, null]);
    }
  });

  it("can be cancelled by the rules", async () => {
    const session = await signIn("patient@demo.example");
    const future = await list(session, "futureRes=true");
    const find = (wanted: (one: Listed) => boolean) => future.find(wanted)?.resid ?? "";
    const cases: [resid: string, query: string, expected: object][] = [
      [
        find((one) => one.activityTitle === "General check-up"),
        "",
        { result: "ERROR", msg: expect.stringMatching("24") },
      ],
      [find((one) => Number(one.deferred_cancel_enabled ?? 0) > 0), "", { result: "ERROR" }],
      [find((one) => one.payment_status === 2), "", { result: "OK" }],
      [find((one) => Boolean(one.bundle_setid)), "bundle_setid=S1", { result: "OK", return: [{}, {}] }],
    ];
    for (const [resid, query, expected] of cases) {
      expect(await rest("DELETE", `reservations/${resid}?${query}`, session)).toMatchObject(expected);
    }
    const paid = await rest("GET", `reservations/${cases[2]?.[0]}`, session);
    expect(recordOf(paid)).toMatchObject({ is_pending: 3, payment_status: 3 });
  });

  it("can be checked in when they are near", async () => {
    const session = await signIn("patient@demo.example");
    const [near, ...others] = await list(session, "checkinable=1");
    expect(others).toEqual([]);
    const data = { resid: near?.resid, checkin_code: near?.checkin_code };
    expect(await rest("POST", "checkin", session, { ...data, checkin_code: "0" })).toMatchObject({ result: "ERROR" });
    expect(await rest("POST", "checkin", session, data)).toMatchObject({ result: "OK", checkin_info: {} });
    expect(await list(session, "checkinable=1")).toEqual([]);
  });
});

it("knows the clinic's own ids only where they belong", async () => {
  const session = await signIn("operator@demo.example");
  const { reserved_legacyid: known, ...reserved } = recordOf(await rest("GET", "reservations/7018", session));
  const namesake = `reservations/${known}`;
  expect(reserved).toMatchObject({ memberid: "1003", reserved: 1 });
  expect(await rest("DELETE", "reservations/7018", session)).toMatchObject({ result: "ERROR" });
  expect(await rest("DELETE", "reserved/7018", session)).toMatchObject({ result: "ERROR" });
  expect(await rest("DELETE", `reserved/${known}`, session)).toMatchObject({ result: "OK" });
  expect(recordOf(await rest("GET", namesake, session))).toMatchObject({ memberid: "1001", is_pending: 0 });

  const asked = async (query: string) =>
    results<{ memberid: string }>(await rest("GET", `users/_legacy_n_upsert?${query}`, session));
  expect(await asked("legacyid=1001")).toMatchObject([{ memberid: "1017" }]);
  expect(await asked("legacyid=001")).toEqual([]);
});

it("lists the relatives' appointments too, unless told not to", async () => {
  const session = await signIn("patient@demo.example");
  const patients = async (query: string) => {
    const found = results<{ memberid: string }>(await rest("GET", `reservations?userid=1001${query}`, session));
    return [...new Set(found.map(({ memberid }) => memberid))].sort();
  };
  expect(await patients("")).toEqual(["1001", "1002", "1003"]);
  expect(await patients("&exclude_relatives=1")).toEqual(["1001"]);
});

it("filters the catalogue by what was chosen and hides staff services from patients", async () => {
  const titles = async (query: string, session = "") =>
    results<{ activityTitle: string }>(await rest("GET", `activities?${query}`, session)).map(
      (one) => one.activityTitle,
    );
  expect(await titles("typologyid=20&resourceid=&areaid[]=")).toContain("Electrocardiogram");
  expect(await titles("province=padova&typologyid=70")).not.toEqual([]);
  expect(await titles("insuranceid=3&typologyid=70")).toEqual([]);
  expect(await titles("typologyid=10")).not.toContain("Staff medical check");
  expect(await titles("typologyid=10", await signIn("operator@demo.example"))).toContain("Staff medical check");
  expect(await titles("activityid=202&include_activity_web_titles=1")).toEqual(["Electrocardiogram", "ECG"]);
});

it("recovers a password by code, with a second datum where the name is shared", async () => {
  const username = "family@demo.example";
  const back = { return_success: { page: "login", route: "" }, return_error: { page: "login", route: "" } };
  expect(await rest("PUT", "users/_forgot", "", { username, ...back })).toMatchObject({
    exception: "VELQUIN_FORGOT_PASSWORD_MISSING_DATA",
  });
  const who = { username, lname: "gallo" };
  expect(await rest("PUT", "users/_forgot", "", { ...who, ...back })).toMatchObject({ result: "OK", email: 1 });
  expect(await rest("PUT", "users/_forgot_otp_validation", "", { ...who, otp: "1" })).toMatchObject({
    exception: "VELQUIN_FORGOT_PASSWORD_FAILED",
    return: { left_attempts: 2 },
  });
  const recovered = await rest("PUT", "users/_forgot_otp_validation", "", { ...who, otp: "123456" });
  expect(recovered).toMatchObject({ result: "OK", return: { id: "1015", pwd_expired: 1 } });
  const change = (secret: string) => rest("PUT", "users/1015/_password", recovered.sessionid, { password: secret });
  expect(await change("short")).toMatchObject({ return: { min_length: true, upper: true, numeric: true } });
  expect(await change("Linden-tree-3")).toMatchObject({ result: "OK" });
  expect((await login("GLLMRT75P69G224F", "Linden-tree-3")).answer.result).toBe("OK");
});

it("tells whoever asks again for a password that it is on its way, where the clinic sends no codes", async () => {
  await call("POST", "/_control", { data: { settings: { externalUserForgotPasswordOTP: null } } });
  const ask = () => rest("PUT", "users/_forgot", "", { username: "patient@demo.example" });
  expect(await ask()).toMatchObject({ result: "OK", is_new_otp_flow: 0, waiting: 0, attemptNum: 1 });
  expect(await ask()).toMatchObject({ result: "OK", is_new_otp_flow: 0, waiting: 1, attemptNum: 1 });
  // Nor does anybody lead the password of an account in use elsewhere.
  const elsewhere = { pwd_address: "patient@demo.example", new_address: "somebody@demo.example" };
  expect(await rest("PUT", "users/_forgot", "", elsewhere)).toMatchObject({ result: "ERROR" });
});

describe("the control address", () => {
  const order = async (data: object) => (await call("POST", "/_control", { data })).answer;

  it("switches settings, makes chosen calls fail and starts anew", async () => {
    await order({ settings: { loginFirst: 1, price: null }, start: { template: "province" } });
    expect(await startWith("")).toMatchObject({ template: "province", instance: { configs: { loginFirst: 1 } } });
    await order({
      fail: [
        { match: "GET areas", status: 503 },
        { match: "areas", answer: { result: "ERROR", msg: "No." } },
        { match: "areas", answer: "<html>" },
        { match: "areas", drop: true },
      ],
    });
    const areas = () => fetch(`${platform.url}/api/v3/demo/areas`);
    expect((await areas()).status).toBe(503);
    expect(await (await areas()).json()).toEqual({ result: "ERROR", msg: "No." });
    expect(await (await areas()).text()).toBe("<html>");
    await expect(areas()).rejects.toThrow();
    expect(await (await areas()).json()).toMatchObject({ result: "OK" });

    await order({ fail: [{ match: "areas", times: 0 }] });
    expect((await areas()).status).toBe(500);
    await order({ fail: [] });
    expect((await areas()).status).toBe(200);

    const session = await signIn("patient@demo.example");
    await order({ reset: true });
    expect(await startWith(`sessionid=${session}`)).toMatchObject({
      instance: { configs: { loginFirst: 0, price: 1 } },
    });
    expect(platform.log()).toHaveLength(1);
  });

  it("gives the clinic another way to search and more services", async () => {
    await order({ searchBy: "area", services: 2000 });
    expect(await startWith("")).toMatchObject({ instance: { configs: { kivConfigurationTemplate: "area" } } });
    const list = async () => (await (await fetch(`${platform.url}/api/v3/demo/activities`)).json()).return.results;
    const many = await list();
    expect(many.length).toBeGreaterThan(1900);
    expect(new Set(many.map((one: { activityid: string }) => one.activityid)).size).toBe(many.length);
    await order({ services: 0 });
    expect((await list()).length).toBeLessThan(100);
    expect(await order({ searchBy: "price" })).toMatchObject({ result: "ERROR" });
  });

  it("takes no orders from a website that is open on the same computer", async () => {
    const from = (origin: string) =>
      fetch(`${platform.url}/_control`, { method: "POST", headers: { origin }, body: '{"settings":{"loginFirst":1}}' });
    for (const origin of ["https://example.org", "null"]) expect((await from(origin)).status).toBe(403);
    expect(platform.clinic.settings.loginFirst).toBe(0);
    expect((await from(platform.url)).status).toBe(200);
  });

  it("refuses an order that it does not know, and never logs a password", async () => {
    expect(await order({ setings: {} })).toMatchObject({ result: "ERROR", msg: expect.stringContaining("setings") });
    await login("patient@demo.example");
    await rest("PUT", "users/1001/_renewpassword", "", { old_password: password, password: "Linden-tree-3" });
    const log = await (await fetch(`${platform.url}/_control/log`)).text();
    expect(log).toContain("fn=login");
    expect(log).not.toMatch(/demo-clinic|Linden/);
  });
});
