/*
 * Checks how records and lists turn platform responses into fields, ids and order, using a small
 * record whose id field is `areaid`. List responses go into `set` with `parse: true`, so Backbone
 * passes them through `parse` without a request. Selection relies on events that Backbone passes
 * from a record up to its list.
 */
import { describe, expect, it, vi } from "vitest";
import { BaseCollection, BaseModel } from "./base-records.ts";

interface AreaFields {
  id: number;
  areaid: number;
  areaTitle: string;
  start?: number;
}
class Area extends BaseModel<AreaFields> {
  override getIdFieldName() {
    return "areaid";
  }
}
class Areas extends BaseCollection<Area> {
  override get model() {
    return Area;
  }
  override get orderStrategies() {
    // `when` is no field of an area, so sorting by it works only through this strategy.
    return { when: (area: Area) => area.get("start") };
  }
}

const createAreas = (...records: object[]) => {
  const list = new Areas();
  list.set({ result: "OK", return: { results: records } } as never, { parse: true });
  return list;
};

describe("a record", () => {
  it("keeps `id` equal to its own id field", () => {
    const area = new Area({ areaid: 12, areaTitle: "A" }, { parse: true });
    expect(area.id).toBe(12);
    expect(area.set("areaid", 13).id).toBe(13);
    expect(area.toJSON()).toEqual({ id: 13, areaid: 13, areaTitle: "A" });
  });

  it("takes its fields from the response, and keeps them after a refusal", () => {
    const area = new Area({ areaid: 12 });
    area.set(area.parse({ result: "OK", return: { areaTitle: "A" } }));
    // A refusal parses to an empty object, so `set` changes nothing and title B never arrives.
    area.set(area.parse({ result: "ERROR", return: { areaTitle: "B" } }));
    expect(area.toJSON()).toEqual({ id: 12, areaid: 12, areaTitle: "A" });
  });

  it("returns its data as a copy", () => {
    const record = new BaseModel({ nested: { list: [1] } });
    (record.toJSON().nested as { list: number[] }).list.push(2);
    expect(record.get("nested")).toEqual({ list: [1] });
  });
});

describe("a list", () => {
  it.each([
    ["contains the records of an object with `results`", { results: [{ areaid: 1 }, { areaid: 2 }] }, [1, 2]],
    ["contains the records of a bare list", [{ areaid: 1 }, { areaid: 2 }], [1, 2]],
    ["is empty if the response contains null", null, []],
    ["is empty if the response contains an empty object", {}, []],
  ])("%s", (_, value, ids) => {
    const list = new Areas();
    list.set({ result: "OK", return: value } as never, { parse: true });
    expect(list.pluck("id")).toEqual(ids);
    // Refills the same list: a refusal counts as no records even if it carries a value, so two
    // areas drop to none.
    list.set({ result: "ERROR", return: value } as never, { parse: true });
    expect(list.length).toBe(0);
  });

  it.each(["ERROR", "EXCEPTION"])("is empty after a response with the result %s and no value", (result) => {
    const list = createAreas({ areaid: 1 });
    const specializeParse = vi.spyOn(list, "specializeParse");
    list.set({ result, msg: "No" } as never, { parse: true });
    expect(list.length).toBe(0);
    expect(specializeParse).toHaveBeenCalledWith([]);
  });

  it("updates known records instead of adding them again", () => {
    const list = createAreas({ areaid: 1, areaTitle: "A" });
    const previousArea = list.at(0);
    list.set({ result: "OK", return: [{ areaid: 1, areaTitle: "B" }, { areaid: 2 }] } as never, { parse: true });
    // The raw data have no `id`, so `modelId` reads `areaid` 1 instead, and Backbone merges title
    // B into the existing object.
    expect(list.get(1)).toBe(previousArea);
    expect(list.pluck("areaTitle")).toEqual(["B", undefined]);
  });

  it("orders by a field or a named strategy", () => {
    const list = createAreas(
      { areaid: 1, areaTitle: "B", start: 3 },
      { areaid: 2, areaTitle: "A" },
      { areaid: 3, start: 9 },
    );
    // Area 3 has no title, so its place is left out of the check.
    expect(list.orderBy("areaTitle").pluck("id").slice(0, 2)).toEqual([2, 1]);
    // Area 2 has no start and comes first, then 9 before 3.
    expect(list.orderBy("when", "DESC").pluck("id")).toEqual([2, 3, 1]);
  });

  it("has at most one selected record", () => {
    const list = createAreas({ areaid: 1 }, { areaid: 2 });
    const onSelected = vi.fn();
    list.on("selected", onSelected);
    list.get(1)?.select();
    // The list stores area 2 before it deselects area 1, so the `deselected` event of area 1 does
    // not clear the new selection.
    list.get(2)?.toggleSelected();
    expect(list.map(({ selected }) => selected)).toEqual([false, true]);
    list.get(2)?.deselect();
    expect(list.selected).toBeUndefined();
    expect(onSelected).toHaveBeenCalledTimes(2);
  });
});
