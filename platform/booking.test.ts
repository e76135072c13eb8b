// @vitest-environment node
import qs from "qs";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type Platform, startPlatform } from "./server.ts";
import { type Answer, clientOf, friday, recordOf, results } from "./testing.ts";

interface Slot {
  id: string;
  start_date: string;
  startTime: string;
  start_datetime_timestamp: number;
  start_date_timestamp: number;
  end_datetime_timestamp: number;
  resourceid: string;
  areaid: string;
  activityid: string;
  activityPrice: string;
  online_activityPrice: number;
  reserved: number;
  machid: string;
  [field: string]: unknown;
}

let platform: Platform;
const { call, rest, signIn } = clientOf(() => platform);

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
});

afterEach(() => platform.close());

const slotsOf = (answer: Answer): Slot[] =>
  (answer.return as { results: { availabilities: Slot[] } }).results.availabilities;

const search = async (query: string, session = "") => slotsOf(await rest("GET", `availabilities?${query}`, session));

const firstOf = async (query: string, session = ""): Promise<Slot> => {
  const [first] = await search(query, session);
  if (!first) throw new Error(`Nothing is free for ${query}.`);
  return first;
};

const request = (
  { id: _, preparation, description, coupon, discount, payment_required, ...slot }: Slot,
  more = {},
) => ({
  ...slot,
  userid: "1001",
  ...more,
});

const book = (session: string, slot: Slot, more: object = {}) =>
  rest("POST", slot.reserved ? "reserved" : "reservations", session, request(slot, more));

describe("the slot search", () => {
  it("lists a week from the first free day on, each time once, in order and always under the same id", async () => {
    const slots = await search("activityid=301&typologyid=&resourceid=&areaid=&start_date=&mergerType=B&distance=30");
    const starts = slots.map((slot) => slot.start_datetime_timestamp);
    expect(starts).toEqual([...starts].sort((a, b) => a - b));
    expect(starts[0]).toBeGreaterThan(platform.clinic.wall());
    expect((starts.at(-1) ?? 0) - (slots[0]?.start_date_timestamp ?? 0)).toBeLessThan(7 * 86_400);
    expect(new Set(slots.map((slot) => slot.id)).size).toBe(slots.length);
    expect(slots.every((slot) => /^[\w-]+$/.test(slot.id))).toBe(true);
    expect(await search("activityid=301&areaid=1")).toEqual(slots.filter((slot) => slot.areaid === "1"));

    const later = await search("activityid=301&start_date=10/03/2026&minTime=600&maxTime=660");
    expect(later[0]?.start_date).toBe("10/03/2026");
    expect([...new Set(later.map((slot) => slot.startTime))].sort()).toEqual(["10:00", "10:20", "10:40", "11:00"]);
    expect(await search("activityid=301&start_date=10/03/2028")).toEqual([]);
  });

  it("leaves out what is booked, and for others what is held by a session that lasts", async () => {
    const [patient, other] = [await signIn("patient@demo.example"), await signIn("jacopo.villa@demo.example")];
    const slot = await firstOf("activityid=301");
    const ids = async (session: string) => (await search("activityid=301", session)).map((one) => one.id);
    // The app sends the slot as a form.
    expect(await rest("POST", "availabilities/_lock", patient, qs.stringify(slot))).toMatchObject({ result: "OK" });
    expect([(await ids(patient)).includes(slot.id), (await ids(other)).includes(slot.id)]).toEqual([true, false]);
    const ended = await signIn("patient@demo.example");
    const later = (await search("activityid=301", other))[0];
    await rest("POST", "availabilities/_lock", ended, qs.stringify(later ?? {}));
    expect(await ids(other)).not.toContain(later?.id);
    await call("GET", `/json.php?fn=logout&sessionid=${ended}`);
    expect(await ids(other)).toContain(later?.id);
    expect(await rest("POST", "reservations", patient, qs.stringify(request(slot)))).toMatchObject({ result: "OK" });
    expect(await ids(patient)).not.toContain(slot.id);
  });

  it("shows kept times to the front desk only, who book them by their own way", async () => {
    const operator = await signIn("operator@demo.example");
    const patient = await signIn("patient@demo.example");
    const query = "activityid=201&resourceid=302&return_reserved=1";
    expect((await search(query, patient)).some((slot) => slot.reserved)).toBe(false);
    const kept = (await search(query, operator)).find((slot) => slot.reserved);
    if (!kept) throw new Error("No time is kept.");
    expect(await book(patient, kept, { custom_0: "No" })).toMatchObject({ exception: "VELQUIN_RESERVATION_CONFLICT" });
    const booked = await book(operator, kept);
    expect(booked).toMatchObject({
      additional_return: { reservations: { [String(booked.resid)]: { reserved: 1, owner_name: "Anna Rinaldi" } } },
    });
  });

  it("tells what else may help when nothing fits", async () => {
    const forced = "activityid=801&areaid=2&prefiltered_area=1";
    expect(await rest("GET", `availabilities?${forced}`)).toMatchObject({ fallbacked: 1 });
    expect(await search(`${forced}&bypass_availabilities_fallback=true`)).toEqual([]);
    expect(await rest("GET", "availabilities?activityid=303")).toMatchObject({
      return: { results: { availabilities: [] } },
      additional_data: { kivBookability: 2 },
    });
    const publicPayer = await rest("GET", "availabilities?activityid=201&insuranceid=6");
    expect(publicPayer.additional_data).toMatchObject({ insurance_comparison_insuranceid: "1" });
    expect(slotsOf(publicPayer)[0]).toMatchObject({ insurance_isHiddenResource: 1, insurance_isHiddenPrice: 1 });
    expect((await firstOf("activityid=201")).start_date_timestamp).toBeLessThan(
      slotsOf(publicPayer)[0]?.start_date_timestamp ?? 0,
    );
  });

  it("combines several services into one visit, each after the other, and goes on where it stopped", async () => {
    const activities = [{ activityid: "101" }, { activityid: "201", resourceids: ["309"] }];
    const ask = async (nextResults?: unknown) => {
      const answer = await rest("POST", "availabilities?areaid=1&mergerType=B", "", { activities, nextResults });
      return answer.return as { solutions: { solutionid: string; availabilities: Slot[] }[]; nextResults: unknown };
    };
    const first = await ask();
    expect(first.solutions.length).toBeGreaterThan(0);
    for (const { availabilities } of first.solutions) {
      const [before, after] = availabilities;
      expect([before?.activityid, after?.activityid, after?.resourceid]).toEqual(["101", "201", "309"]);
      expect(after?.start_datetime_timestamp).toBeGreaterThanOrEqual(before?.end_datetime_timestamp ?? 0);
      expect(after?.start_date).toBe(before?.start_date);
    }
    const second = await ask(first.nextResults);
    const ids = [...first.solutions, ...second.solutions].map((one) => one.solutionid);
    expect(new Set(ids).size).toBe(ids.length);
    expect(second.solutions.length).toBeGreaterThan(0);
  });

  it("fills a week with as many times as a measurement wants, and each can be booked", async () => {
    platform.control({ slotLoad: 2000 });
    const slots = await search("activityid=301");
    expect(new Set(slots.map((slot) => `${slot.resourceid} ${slot.start_datetime_timestamp}`)).size).toBe(2000);
    const last = slots.at(-1);
    expect(last && (await book(await signIn("patient@demo.example"), last))).toMatchObject({ result: "OK" });
    platform.control({ slotLoad: 0 });
    expect((await search("activityid=301")).length).toBeLessThan(200);
  });
});

it("refuses a booking for the reason that stands in the way", async () => {
  const session = await signIn("patient@demo.example");
  platform.control({ settings: { addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 } } });
  const phone = { communication_phone: "+39 320 555 1001" };
  const lastOfDay = async (query: string) => {
    const slots = await search(query);
    return slots.filter((slot) => slot.start_date === slots[0]?.start_date).at(-1) as Slot;
  };
  const cases: [slot: Slot, more: object, expected: object][] = [
    [await firstOf("activityid=301"), {}, { return: { communication_phone: expect.any(String) } }],
    [
      await firstOf("activityid=101"),
      { ...phone, communication_email: "anna", custom_0: "1", summary: "x".repeat(1001) },
      {
        exception: "VELQUIN_VALIDATION_ERROR",
        return: {
          communication_email: "Please check this contact.",
          custom_0: expect.any(String),
          summary: expect.stringContaining("1000"),
        },
      },
    ],
    [
      await firstOf("activityid=801"),
      { ...phone, custom_2: "0" },
      { return: { custom_2: "Please answer this question." } },
    ],
    [
      await firstOf("activityid=301&insuranceid=5"),
      { ...phone, insurance_card_number: "1234567" },
      { return: { insurance_card_number: "The number has 8 digits." } },
    ],
    [
      await firstOf("activityid=301&insuranceid=7"),
      { ...phone, insurance_card_number: "AU-1188" },
      { return: { insurance_card_number: expect.stringContaining("expired") } },
    ],
    [
      await firstOf("activityid=301"),
      { ...phone, couponid: "2" },
      { exception: "VELQUIN_VALIDATION_ERROR", return: {} },
    ],
    [await firstOf("activityid=503"), { ...phone, userid: "1003" }, { exception: "VELQUIN_AGE_LIMIT_VIOLATION" }],
    [await firstOf("activityid=205"), phone, { exception: "", msg: expect.stringContaining("card") }],
    [await lastOfDay("activityid=702&resourceid=308"), phone, { exception: "MEMBER_RESERVATION_CONFLICT_ERROR" }],
    [await lastOfDay("activityid=504&resourceid=310"), phone, { exception: "PROVIDER_RESERVATION_CONFLICT_ERROR" }],
    [await lastOfDay("activityid=102&resourceid=309"), phone, { exception: "VELQUIN_RESERVATION_RED_SEMAPHORE" }],
  ];
  for (const [slot, more, expected] of cases) {
    expect(await book(session, slot, more)).toMatchObject({ result: "ERROR", ...expected });
  }
  const gone = await lastOfDay("activityid=102&resourceid=309");
  expect(gone.id).not.toBe(cases.at(-1)?.[0].id);

  const crowded = "availabilities?activityid=107";
  expect(await rest("GET", crowded)).toMatchObject({ exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED" });
  expect(await rest("GET", crowded)).toMatchObject({ result: "OK" });

  const outcomes: unknown[] = [];
  for (let time = 0; time < 4; time++) {
    outcomes.push((await book(session, await firstOf("activityid=404"), phone)).exception);
  }
  expect(outcomes).toEqual([undefined, undefined, undefined, "VELQUIN_MAX_RES_BOOKED_ONLINE"]);
});

it("lets whoever is below the clinic's trust book only what is paid online", async () => {
  platform.control({ settings: { trustabilityMinThreshold: 50 } });
  const session = await signIn("hugo.bianchi@demo.example");
  const [paid, other] = [await firstOf("activityid=104", session), await firstOf("activityid=102", session)];
  expect(await book(session, other, { userid: "1010" })).toMatchObject({ result: "ERROR" });
  expect(await book(session, paid, { userid: "1010" })).toMatchObject({ result: "OK" });
});

it("takes an answer in the words in which an Italian has read it", async () => {
  const session = await signIn("patient@demo.example");
  const slot = await firstOf("activityid=201");
  expect(await book(session, slot, { custom_0: "Ja" })).toMatchObject({ return: { custom_0: expect.any(String) } });
  expect(await book(session, slot, { custom_0: "Sì" })).toMatchObject({ result: "OK" });
});

it("spares operators the patients' compulsory questions unless they are bound by them", async () => {
  const operator = await signIn("operator@demo.example");
  const slot = await firstOf("activityid=101");
  platform.control({ people: { "201": { is_operator_use_same_compulsory_rules: 1 } } });
  expect(await book(operator, slot)).toMatchObject({ return: { custom_0: expect.any(String) } });
  platform.control({ people: { "201": { is_operator_use_same_compulsory_rules: 0 } } });
  expect(await book(operator, slot)).toMatchObject({ result: "OK" });
});

it("keeps the price of slot, coupon and appointment the same to the cent", async () => {
  const session = await signIn("patient@demo.example");
  const slot = await firstOf("activityid=302&insuranceid=2");
  // 33.00, photographs 4.50 and five percent for the second reading.
  expect(slot).toMatchObject({ activityPrice: "33.00", online_activityPrice: 39.15 });
  const validate = (code: string) =>
    rest("POST", "coupons/_validate", session, {
      code,
      start_date: slot.start_date_timestamp,
      startTime: 540,
      endTime: 570,
      resourceid: slot.resourceid,
      activityid: slot.activityid,
      userid: "1001",
      activity_price: slot.activityPrice,
    });
  expect(await validate("HEART15")).toMatchObject({ result: "ERROR" });
  const coupon = await validate("once5");
  expect(coupon.return).toMatchObject({ discounted_type: 1, discounted_amount: 5, online_activityPrice: 34.15 });
  const booked = await book(session, { ...slot, ...(coupon.return as object) }, { payment_status: 0 });
  expect(booked).toMatchObject({
    additional_return: {
      reservations: { [String(booked.resid)]: { online_activityPrice: "34.15", payment_status: 0, is_pending: 0 } },
    },
  });
  expect(await validate("once5")).toMatchObject({ result: "ERROR" });
});

it("moves an appointment found by its id alone", async () => {
  const session = await signIn("patient@demo.example");
  const { resid } = await book(session, await firstOf("activityid=403"));
  const target = (await search(`reservationid=${resid}&userid=1001`, session)).at(-1);
  expect(target?.activityid).toBe("403");
  expect(await rest("PUT", `reservations/${resid}`, session, target && request(target))).toMatchObject({
    additional_return: { reservations: { [String(resid)]: { startTime: target?.startTime, is_pending: 0 } } },
  });
  expect(await rest("GET", `availabilities?reservationid=${resid}`)).toMatchObject({ result: "ERROR" });
});

it("offers a time that becomes free to whoever waits for it", async () => {
  const [patient, other] = [await signIn("patient@demo.example"), await signIn("jacopo.villa@demo.example")];
  const [early, ...later] = await search("activityid=202&resourceid=302&start_date=09/02/2026");
  if (!early || !later[3]) throw new Error("Too few free times.");
  const taken = await book(other, early, { userid: "1012" });
  const { resid } = await book(patient, later[3], { waiting_list: later[3].machid });
  await rest("DELETE", `reservations/${taken.resid}`, other);
  const all = results<Slot>(await rest("GET", "reservations?userid=1001&futureRes=true", patient));
  const offered = all.find((one) => one.replaceable_resid === resid);
  expect(offered).toMatchObject({ startTime: early.startTime, replace_reservation_text: expect.any(String) });
  const replace = { replaceable_resid: resid };
  expect(await rest("PUT", `reservations/${offered?.resid}/_replace`, patient, replace)).toMatchObject({
    result: "OK",
  });
  expect(recordOf(await rest("GET", `reservations/${resid}`, patient))).toMatchObject({ is_pending: 3 });
});

it("keeps insurance cards with their photos, each once", async () => {
  const session = await signIn("patient@demo.example");
  const picture = "data:image/png;base64,iVBORw0KGgo=";
  const card = { userid: "1002", insuranceid: "7", holder: "Leo Rinaldi", number: "AU-7", expiration: "31/12/2027" };
  const add = (more: object) => rest("POST", "users_policy_subscriptions", session, { ...card, ...more });
  const photos = { front_img_content: picture, rear_img_content: picture };
  expect(await add({})).toMatchObject({ result: "ERROR" });
  const { return: id } = await add(photos);
  expect(await add(photos)).toMatchObject({ exception: "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE" });
  const list = async () => results(await rest("GET", "users_policy_subscriptions?userid=1002", session));
  expect(await list()).toMatchObject([{ policy_subscriptionid: id, is_expired: 0, expiration: "31/12/2027" }]);
  const path = `users_policy_subscriptions/${id}`;
  expect(await rest("GET", `${path}/_img_rear`, session)).toMatchObject({ return: { body: picture } });
  expect(await rest("DELETE", path, await signIn("jacopo.villa@demo.example"))).toMatchObject({ result: "ERROR" });
  await rest("DELETE", path, session);
  expect(await list()).toEqual([]);
});

it("as a portal lists each clinic's own numbers, and takes no others for its times", async () => {
  platform.control({ settings: { isPortal: 1 } });
  const session = await signIn("patient@demo.example");
  for (const [areaid, clinic] of [
    ["1", "clinic_verona"],
    ["3", "clinic_padova"],
  ] as const) {
    const slot = await firstOf(`activityid=301&insuranceid=2&areaid=${areaid}`);
    expect(slot).toMatchObject({ portal_activityid: "301", portal_insuranceid: "2", member_name: clinic });
    const mixedUp = await book(session, slot, { activityid: slot.portal_activityid });
    expect(mixedUp.exception).toBe("VELQUIN_RESERVATION_CONFLICT");
    expect((await rest("POST", "availabilities/_lock", session, slot)).result).toBe("OK");
    const { resid } = await book(session, slot);
    expect(resid).toMatch(new RegExp(`^\\d+@${clinic}$`));
    const visit = recordOf(await rest("GET", `reservations/${resid}`, session));
    expect(visit).toMatchObject({ activityid: "301", insuranceid: slot.insuranceid, portal_insuranceid: "2" });
  }
});
