/*
 * Builds slots with `createSlot` and passes them through the week table, the day list for staff
 * and the list header. The week table is checked for its rows, their order and the times in each
 * day, also with devices in other time zones. The day list is checked for its groups and their
 * order. A further test limits the processor time of both, and the last ones check which values
 * are shown for the whole list.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import type { Availability } from "../slot.ts";
import { createSlot, fakeKivWithSlotList } from "../testing.ts";
import { groupSolutionsByDate } from "./day-list.ts";
import { buildAvailabilitiesHeader } from "./list-header.ts";
import type { WeekRow } from "./row-types.ts";
import { groupAvailabilitiesByMergerKey } from "./week-table.ts";

/**
 * Gives one text for each day with its times separated by spaces, and an empty text for a day
 * without slots.
 */
const formatTimes = ({ days }: WeekRow) =>
  Object.values(days).map(({ slots }) => slots.map(({ startTime }) => startTime).join(" "));

const originalTimeZone = process.env.TZ;
afterEach(() => {
  process.env.TZ = originalTimeZone;
});

describe("the week table", () => {
  // Each row gives the merger type, the field that names a table row, its expected values and the
  // times of the first day. Doctors 3, 7 and 12 are sorted by number, whereas keys such as `12_2`
  // are not whole numbers and keep the order of the slots. Doctor 7 has a slot only on the second
  // day, hence the empty text.
  it.each([
    ["doctor", "B", "resourceid", ["3", "7", "12"], ["09:00 10:00", "", "09:00"]],
    [
      "doctor at each location",
      "BD",
      "resourceid_areaid",
      ["12_2", "3_2", "3_1", "7_1"],
      ["09:00", "10:00", "09:00", ""],
    ],
    ["location", "D", "areaid", ["1", "2"], ["09:00", "09:00 10:00"]],
  ] as const)(
    "has a row for each %s if the clinic's merger type is %s",
    (_, mergerType, key, expectedKeys, expectedFirstDays) => {
      const { KIV } = fakeKivWithSlotList();
      const rows = groupAvailabilitiesByMergerKey(
        KIV,
        [
          createSlot("2026-03-02 09:00", { resourceid: "12", areaid: "2" }),
          createSlot("2026-03-02 10:00", { resourceid: "3", areaid: "2" }),
          createSlot("2026-03-02 09:00", { resourceid: "3", areaid: "1" }),
          createSlot("2026-03-03 09:00", { resourceid: "7", areaid: "1" }),
          // This slot belongs to the next page, because it is a week later.
          createSlot("2026-03-09 09:00", { resourceid: "20", areaid: "4" }),
        ],
        { mergerType },
      );
      expect(rows.map((row) => row[key])).toEqual(expectedKeys);
      expect(rows.map((row) => formatTimes(row)[0])).toEqual(expectedFirstDays);
    },
  );

  it("has a row for each location even if the platform merges insurances", () => {
    const { KIV } = fakeKivWithSlotList({ availabilitiesMergerType: "C" });
    const slots = [createSlot("2026-03-02 09:20", { areaid: "2" }), createSlot("2026-03-03 09:00", { areaid: "1" })];
    const rows = groupAvailabilitiesByMergerKey(KIV, slots);
    // Location 2 stays first as in the list of slots, so these rows are not sorted by location
    // number.
    expect(rows.map((row) => [row.areaid, formatTimes(row).join("")])).toEqual([
      ["2", "09:20"],
      ["1", "09:00"],
    ]);
  });

  it("separates am and pm from the time, removes queries from image URLs, and can sort rows by date", () => {
    const { KIV } = fakeKivWithSlotList({
      timeFormat: "12",
      dateFormat: "us",
      areasConfigurations: { demo: { 9: { showOnlyFirstAvailability: 1 } } },
    });
    const rows = groupAvailabilitiesByMergerKey(
      KIV,
      [
        createSlot("2026-03-03 09:30", {
          start_date: "03/03/2026",
          startTime: "09:30am",
          endTime: "10:00",
          resource_face_img_link: "https://clinic.test/a.jpg?size=3",
        }),
        createSlot("2026-03-02 09:00", { start_date: "03/02/2026", resourceid: "8", areaid: "9" }),
        createSlot("2026-03-02 08:00", { start_date: "03/02/2026", resourceid: "8", areaid: "9" }),
      ],
      { sortByDate: true },
    );
    // Doctor 8 comes first because of the earlier date, although doctor 7 has the lower number and
    // is first in the list.
    expect(rows.map((row) => row.resourceid)).toEqual(["8", "7"]);
    // Location 9 shows only one slot. It is the earliest one, 08:00, even though 09:00 comes
    // before it in the list.
    expect(rows[0]?.days.day1.slots.map(({ startTime }) => startTime)).toEqual(["08:00"]);
    expect(rows[1]?.resource_face_img_link).toBe("https://clinic.test/a.jpg");
    // The table begins on 2 March, the date of the earliest slot, so 3 March is `day2`.
    expect(rows[1]?.days.day2).toMatchObject({
      dateFull: "Tuesday, March 3, 2026",
      slots: [{ startTime: "09:30", startTimeFormat: "am", endTime: "10:00" }],
    });
  });

  it("offers a random one of the slots that start at the same time", () => {
    const { KIV } = fakeKivWithSlotList();
    const slots = ["1", "2", "3"].map((areaid) => createSlot("2026-03-02 09:00", { areaid }));
    const offeredSlotIds = new Set<unknown>();
    // The numbers lie in different thirds of the range from 0 to 1, so each is expected to pick a
    // different one of the three slots.
    for (const randomNumber of [0.1, 0.4, 0.9]) {
      vi.spyOn(Math, "random").mockReturnValue(randomNumber);
      const [row] = groupAvailabilitiesByMergerKey(KIV, slots, { mergerType: "B" });
      expect(row?.days.day1.slots).toHaveLength(1);
      offeredSlotIds.add(row?.days.day1.slots[0]?.id);
    }
    expect(offeredSlotIds.size).toBe(3);
  });

  it.each(["Europe/Rome", "Pacific/Auckland", "America/Los_Angeles"])(
    "keeps days and times when the clocks change, with a device in %s",
    (timeZone) => {
      process.env.TZ = timeZone;
      // Confirms that the time zone has taken effect. The offset is UTC minus local time in
      // minutes, so it is negative east of Greenwich, and 480 is the value for Los Angeles.
      expect(new Date(0).getTimezoneOffset()).toBe({ "Europe/Rome": -60, "Pacific/Auckland": -720 }[timeZone] ?? 480);
      const { KIV } = fakeKivWithSlotList();
      // The clocks change on 29 March and 25 October in Europe, and on 5 April in New Zealand.
      for (const [firstDate, expectedDayNames] of [
        ["2026-03-27", "Fri Sat Sun Mon Tue Wed Thu"],
        ["2026-04-03", "Fri Sat Sun Mon Tue Wed Thu"],
        ["2026-10-24", "Sat Sun Mon Tue Wed Thu Fri"],
      ] as const) {
        // The dates are counted in UTC, where each day has 24 hours, so they do not depend on the
        // device's time zone.
        const start = Date.parse(`${firstDate}T00:00Z`);
        const dates = [0, 1, 2, 3, 4, 5, 6].map((day) => new Date(start + day * 86_400_000).toISOString().slice(0, 10));
        // 02:30 does not exist in Rome on 29 March, and occurs twice when the clocks go back.
        // 23:45 would slip into the next day if an hour were added.
        const slots = dates.flatMap((date) => [createSlot(`${date} 02:30`), createSlot(`${date} 23:45`)]);
        const [row] = groupAvailabilitiesByMergerKey(KIV, slots);
        expect(row && formatTimes(row)).toEqual(dates.map(() => "02:30 23:45"));
        const dayNames = Object.values(row?.days ?? {}).map(({ dayUi }) => dayUi.name);
        expect(dayNames.join(" ")).toBe(expectedDayNames);
      }
    },
  );
});

describe("the day list for staff", () => {
  it("separates doctors with similar ids, and sorts them by time or score", () => {
    const { KIV } = fakeKivWithSlotList();
    const slots = [
      createSlot("2026-03-03 08:00", { resourceid: "5", areaid: "1" }),
      createSlot("2026-03-02 10:00", { resourceid: "1", areaid: "23", resource_score: 5, resourceName: "Bo" }),
      createSlot("2026-03-02 10:00", { resourceid: "12", areaid: "3", resource_score: 9, resourceName: "Cy" }),
      createSlot("2026-03-02 10:00", { resourceid: "13", areaid: "3", resource_score: 5, resourceName: "Al" }),
      createSlot("2026-03-02 09:00", { resourceid: "4", areaid: "3" }),
    ];
    const getDoctorIds = (byScore: boolean) =>
      groupSolutionsByDate(KIV, slots, byScore).map(({ datas }) => datas.map(([firstSlot]) => firstSlot?.resourceid));
    // Doctor 4 starts earliest. The others all start at 10:00 and keep their key order: doctor 1
    // at location 23 and doctor 12 at location 3 both have the key 123, and doctor 13 has 133.
    expect(getDoctorIds(false)).toEqual([["4", "1", "12", "13"], ["5"]]);
    // The score 9 comes first, then Al before Bo with 5 each. Doctors 4 and 5 have no score, which
    // leaves the second day empty.
    expect(getDoctorIds(true)).toEqual([["12", "13", "1"], []]);
    expect(groupSolutionsByDate(KIV, slots)[0]).toMatchObject({
      date: "Monday 02 March 2026",
      start_date: "02/03/2026",
    });
  });
});

it("groups thousands of slots quickly", () => {
  const { KIV } = fakeKivWithSlotList();
  // Each doctor gets 336 slots: 7 days with 48 quarter hours from 08:00 to 19:45. Position 343,
  // for example, is doctor 1 on day 2 at 08:15. In all there are 60 doctors, the last with fewer
  // slots.
  const slots = Array.from({ length: 20_000 }, (_, position) => {
    const [day, quarterHour] = [2 + (position % 7), Math.floor(position / 7) % 48];
    const time = `${String(8 + Math.floor(quarterHour / 4)).padStart(2, "0")}:${String((quarterHour % 4) * 15).padStart(2, "0")}`;
    return createSlot(`2026-03-0${day} ${time}`, { resourceid: String(Math.floor(position / 336)) });
  });
  // Measures processor time, because other tests run at the same time.
  const measureFastestRun = (groupSlots: () => unknown) =>
    Math.min(
      ...Array.from({ length: 10 }, () => {
        const start = process.cpuUsage();
        groupSlots();
        const { user, system } = process.cpuUsage(start);
        return (user + system) / 1000;
      }),
    );
  const [weekTableMs, dayListMs] = [
    measureFastestRun(() => groupAvailabilitiesByMergerKey(KIV, slots)),
    measureFastestRun(() => groupSolutionsByDate(KIV, slots)),
  ];
  // The usual time is far below this limit. Code that searches the whole list for each slot would exceed it.
  expect(weekTableMs).toBeLessThan(50);
  expect(dayListMs).toBeLessThan(50);
});

it("shows a price or an insurance only if all slots have it", () => {
  const { KIV } = fakeKivWithSlotList();
  // "35.00" and 35 count as the same price, and the row shows it as the first slot writes it.
  const [first, same, other] = [
    { activityPrice: "35.00", insuranceid: "1", insurance_title: "Private" },
    { activityPrice: 35, insuranceid: "1", insurance_title: "Private" },
    { activityPrice: 20, insuranceid: "2", insurance_title: "Public" },
  ].map((fields, index) => createSlot(`2026-03-02 1${index}:00`, fields)) as [Availability, Availability, Availability];
  for (const [slots, expectedPrice, expectedInsurance] of [
    [[first, same], "35.00", "Private"],
    [[first, same, other], undefined, undefined],
  ] as const) {
    const [row] = groupAvailabilitiesByMergerKey(KIV, slots);
    expect([row?.activityPrice, row?.insurance_title]).toEqual([expectedPrice, expectedInsurance]);
    expect(buildAvailabilitiesHeader(KIV, slots).insurance_title).toBe(expectedInsurance);
  }
});

it("takes the header from the first slot", () => {
  const slot = createSlot("2026-03-02 09:00", {
    insuranceid: "4",
    insurance_title: "Own",
    activityTitle: "Visit",
    activityPrice: "20.50",
  });
  // Without slots the header is an empty object, so callers can still read its fields.
  expect(buildAvailabilitiesHeader(fakeKivWithSlotList().KIV, [])).toEqual({});
  // A no-break space keeps the currency symbol and the price on the same line.
  expect(buildAvailabilitiesHeader(fakeKivWithSlotList({ currencySymbol: "€" }).KIV, [slot])).toMatchObject({
    insuranceid: "4",
    activityPrice: "€\u00a020.50",
  });
});
