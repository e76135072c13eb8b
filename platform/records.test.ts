import Backbone from "backbone";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { accessorMembers } from "../src/core/accessors.ts";
import { ConfigModel } from "../src/core/config/config.ts";
import type { Kiv } from "../src/core/kiv.ts";
import { answerCheckMembers } from "../src/core/requests/answer-check.ts";
import { requestMembers } from "../src/core/requests/requests.ts";
import { createTransport } from "../src/core/requests/transport.ts";
import { fakeKiv } from "../src/core/testing.ts";
import { registerRecords } from "../src/records/index.ts";
import { ReservationFilter, type ReservationQuery } from "../src/records/reservation-filter.ts";
import { replaceReservationById } from "../src/records/reservation-requests.ts";
import { demoPassword } from "./demo/people.ts";
import { type Platform, startPlatform } from "./server.ts";
import { friday } from "./testing.ts";

let platform: Platform;
let KIV: Kiv;

beforeAll(async () => {
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
  window.KIV_globals = { dbName: "demo", hostname: platform.url.replace("http://", "") };
  KIV = fakeKiv({
    environment: "production",
    querystring: {},
    isKioskKiv: () => false,
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
  });
  KIV.config = new ConfigModel(KIV, { lang: "en" });
  Object.assign(KIV, accessorMembers(KIV), answerCheckMembers(KIV), requestMembers(KIV));
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
  registerRecords(KIV);
  const loggedUser = KIV.request("user:entity:new");
  Object.assign(KIV, { state: { networkReachability: true, loggedUser } });
  const answer = await KIV.ajaxRest<object>({
    fetch_fn: "login",
    ajax: { options: { method: "POST" }, data: { user: "patient@demo.example", password: demoPassword } },
  });
  loggedUser.set({ ...answer.return, sessionid: answer.sessionid });
});

afterAll(() => platform.close());

const upcoming = () => {
  const query: ReservationQuery = { futureRes: true };
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  const { pastRes: _, ...filters } = filter.load(query).getFiltersToSearch();
  return KIV.request("reservation:entities", filters);
};

it("lists, books, replaces and cancels appointments", async () => {
  const before = (await upcoming()).length;
  expect(before).toBeGreaterThan(0);
  const slot = { userid: KIV.getLoggedUserId(), activityid: "301", resourceid: "303", areaid: "1" };
  const booking = KIV.request("reservation:entity:new");
  const booked = await booking.save({ ...slot, start_date: "10/02/2026", startTime: "09:00" });
  expect(booked).toMatchObject({ result: "OK" });
  expect(booking.getReservationStatusInfo().status_text).toBe("Confirmed");
  expect(await upcoming()).toHaveLength(before + 1);

  const other = KIV.request("reservation:entity:new");
  await other.save({ ...slot, start_date: "10/02/2026", startTime: "10:00" });
  expect(await replaceReservationById(KIV, other.id ?? "", booking.id ?? "")).toMatchObject({ result: "OK" });
  const active = (await upcoming()).filterActiveReservations();
  expect([active.get(other.id ?? "")?.get("startTime"), active.get(booking.id ?? "")]).toEqual(["10:00", undefined]);

  expect(await other.cancel()).toMatchObject({ result: "OK" });
  const kept = await KIV.request("reservation:entity", other.id ?? "", KIV.getLoggedUserId());
  expect([other.isCancelled(), kept.isCancelled()]).toEqual([true, true]);
  expect(await other.cancel()).toMatchObject({ result: "ERROR" });
});

it("lists the catalogue", async () => {
  const lists = await Promise.all([
    KIV.request("activity:entities", { typologyid: "" }),
    KIV.request("typology:entities"),
    KIV.request("resource:entities"),
    KIV.request("insurance:entities"),
    KIV.request("area:entities"),
    KIV.request("province:entities"),
  ]);
  expect(lists.filter((list) => list.length === 0 || list.at(0)?.id === undefined)).toEqual([]);
  expect((await KIV.request("resource:review", lists[2].at(0)?.id ?? "", 1)).length).toBeGreaterThan(0);
});
