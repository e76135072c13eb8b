/*
 * Changes the page the way a redraw does and checks where keepFocus puts the focus. One keeper is
 * started for all tests and holds on to the two region elements, so the tests replace what main
 * holds but not main itself. Focusing a button before each test gives the keeper a place to start
 * from; a change is then noticed by its observer, and the focus moves after a quiet time, which
 * the tests wait out.
 */
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { keepFocus } from "./focus-keeper.ts";

const find = (selector: string) => document.querySelector<HTMLElement>(selector);

document.body.innerHTML = `<div id="main-wrapper-content-region"><a href="#patients"></a><main id="main-region" tabindex="-1"></main></div>`;
const KIV = fakeKiv({});
keepFocus(KIV);

beforeEach(() => {
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const notes = "<section id=notes><h2>Notes</h2><div id=list><button>Note</button></div></section>";
  (find("main") as HTMLElement).innerHTML = `<h1>Visit</h1>${notes}`;
  find("button")?.focus();
});

// Otherwise the end of the test would count as one more change.
afterAll(async () => {
  document.body.replaceChildren();
  await settled();
});

/**
 * Longer than the 150 milliseconds without a change after which the keeper acts.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 250));

// The keeper goes up from the used button to the nearest ancestor still in main and looks for a
// heading there. With the list emptied that is #list, which has none and gets the focus itself;
// with the list gone it is the section, whose h2 is found.
test.each<[string, () => void, string]>([
  ["a list drawn anew", () => find("#list")?.replaceChildren(), "#list"],
  ["a section drawn anew", () => find("#list")?.remove(), "h2"],
  ["a new page", () => find("main")?.replaceChildren(document.createElement("h1")), "h1"],
  [
    "a page from the menu",
    () => {
      find("a")?.focus();
      KIV.trigger("route:action");
      find("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  [
    "a page from a menu that has closed",
    () => {
      find("a")?.focus();
      find("a")?.blur();
      KIV.trigger("route:action");
      find("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  ["a page without a heading", () => find("main")?.replaceChildren("Text"), "main"],
])("the focus goes on after %s", async (_, change, expected) => {
  change();
  await settled();
  expect(document.activeElement).toBe(find(expected));
});

test("the focus goes on from a page that only led on to the one after it", async () => {
  find("main")?.replaceChildren("Confirmed");
  await settled();
  // The focus has stopped at main, which stays connected. This change is followed only because the
  // keeper still counts the focus as lost while main has it.
  find("main")?.replaceChildren(document.createElement("h1"));
  await settled();
  expect(document.activeElement).toBe(find("h1"));
});

test("the next Tab does not lead away from a list that stands where it was left", async () => {
  const at = (top: number) => () => new DOMRect(0, top, 100, 40);
  const list = document.createElement("div");
  list.innerHTML = "<h1>Visits</h1><ul><li>Past<li>Seen<li>Next</ul>";
  // With a height of 40 the heading ends at -860, above the window, so the first entry in view is
  // taken: the one at 30, since -100 begins too high.
  const tops = [-900, -100, 30, 80];
  list.querySelectorAll("h1, li").forEach((part, index) => {
    part.getBoundingClientRect = at(tops[index] ?? 0);
  });
  find("main")?.replaceChildren(list);
  await settled();
  expect(document.activeElement?.textContent).toBe("Seen");
});

test("whoever takes an entry out of a list goes on at the next one, at the end at the one before", async () => {
  (find("main") as HTMLElement).innerHTML =
    "<h1>Visits</h1><ul><li>First<li><button>Second</button><li><button>Third</button></ul>";
  find("button")?.focus();
  for (const next of ["Third", "First"]) {
    document.activeElement?.closest("li")?.remove();
    await settled();
    expect(document.activeElement?.textContent).toBe(next);
  }
});

test("whoever comes back to a list goes on at the entry that they had opened, and later where they are", async () => {
  const list = `<h1>Visits</h1><ul><li id="res-1"><button>First</button><li id="res-2"><a href="#2">Second</a></ul>`;
  const draw = async () => {
    (find("main") as HTMLElement).innerHTML = list;
    await settled();
    return document.activeElement?.textContent;
  };
  for (const [entry, name] of [
    ["res-1", "First"],
    ["res-2", "Second"],
  ]) {
    history.replaceState({ listPlace: { entry } }, "");
    KIV.trigger("route:action");
    expect(await draw()).toBe(name);
    // Focusing the opened entry has made the keeper forget it, so the same list drawn again leads
    // to the heading.
    expect(await draw()).toBe("Visits");
  }
  history.replaceState(null, "");
});

test("the focus waits for what is on its way, and returns to what was only covered", async () => {
  const button = find("button");
  find("main")?.classList.add("qv-hide");
  // The observer hears of added and removed nodes, not of classes, so a node has to change for the
  // hiding to be noticed.
  find("section")?.append(document.createElement("p"));
  await settled();
  button?.blur();
  expect(document.activeElement).toBe(document.body);
  find("main")?.classList.remove("qv-hide");
  find("p")?.remove();
  await settled();
  expect(document.activeElement).toBe(button);
});

test("a message is read on until its end, however often the page takes the focus on meanwhile", async () => {
  const told = (attribute: string) => {
    const ids = document.activeElement?.getAttribute(attribute)?.split(" ") ?? [];
    const parts = ids.map((id) => document.getElementById(id));
    return parts.map((part) => part?.getAttribute("aria-label") ?? part?.textContent).join(" ");
  };
  const region = document.createElement("div");
  region.innerHTML = `<div><p class="qv-message">Booked</p></div><div data-is-going><p class="qv-message">Being booked</p></div>`;
  region.id = "alert-region";
  document.body.append(region);
  for (const text of ["Visit", "The same visit"]) {
    (find("main") as HTMLElement).innerHTML = `<h1>${text}</h1>`;
    await settled();
    expect([document.activeElement?.textContent, told("aria-describedby")]).toEqual([text, "Booked"]);
  }
  // Not only after all that a list's entry holds.
  (find("main") as HTMLElement).innerHTML = `<ul><li><button>First</button><li id="next">Second</ul>`;
  find("button")?.focus();
  find("li")?.remove();
  await settled();
  expect(told("aria-labelledby")).toBe("Booked Second");
  // "Booked" has six characters and counts as being read for 2000 + 60 * 6 = 2360 milliseconds;
  // ten seconds later it is left out.
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 10_000);
  (find("main") as HTMLElement).innerHTML = "<h1>Visit</h1>";
  await settled();
  expect([document.activeElement?.textContent, told("aria-describedby")]).toEqual(["Visit", ""]);
  later.mockRestore();
});

test("whoever has left a field by themselves, or uses another part, is left alone", async () => {
  // The button is still in the page, so the change does not count as a lost focus and no timer
  // starts.
  find("button")?.blur();
  find("section")?.append("More");
  await settled();
  expect(document.activeElement).toBe(document.body);
});
