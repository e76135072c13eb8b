import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { startFocusRestorer } from "./focus-restorer.ts";

const find = (selector: string) => document.querySelector<HTMLElement>(selector);

document.body.innerHTML = `<div id="main-wrapper-content-region"><a href="#patients"></a><main id="main-region" tabindex="-1"></main></div>`;
const KIV = fakeKiv({});
startFocusRestorer(KIV);

beforeEach(() => {
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const notes = "<section id=notes><h2>Notes</h2><div id=list><button>Note</button></div></section>";
  (find("main") as HTMLElement).innerHTML = `<h1>Visit</h1>${notes}`;
  find("button")?.focus();
});

// Otherwise the observer would treat the end of the test as one more change.
afterAll(async () => {
  document.body.replaceChildren();
  await waitForFocus();
});

const waitForFocus = () => new Promise((resolve) => setTimeout(resolve, 250));

test.each<[string, () => void, string]>([
  ["a list was drawn again", () => find("#list")?.replaceChildren(), "#list"],
  ["a section was drawn again", () => find("#list")?.remove(), "h2"],
  ["a page change", () => find("main")?.replaceChildren(document.createElement("h1")), "h1"],
  [
    "a page change from the menu",
    () => {
      find("a")?.focus();
      KIV.trigger("route:action");
      find("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  [
    "a page change from a menu that has closed",
    () => {
      find("a")?.focus();
      find("a")?.blur();
      KIV.trigger("route:action");
      find("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  ["a change to a page without a heading", () => find("main")?.replaceChildren("Text"), "main"],
])("restores the focus after %s", async (_, changePage, expected) => {
  changePage();
  await waitForFocus();
  expect(document.activeElement).toBe(find(expected));
});

test("moves the focus to the page after a redirect", async () => {
  find("main")?.replaceChildren("Confirmed");
  await waitForFocus();
  find("main")?.replaceChildren(document.createElement("h1"));
  await waitForFocus();
  expect(document.activeElement).toBe(find("h1"));
});

test("focuses the first visible item of a list whose scroll position was restored", async () => {
  const createRectAt = (top: number) => () => new DOMRect(0, top, 100, 40);
  const list = document.createElement("div");
  list.innerHTML = "<h1>Visits</h1><ul><li>Past<li>Seen<li>Next</ul>";
  const topPositions = [-900, -100, 30, 80];
  list.querySelectorAll("h1, li").forEach((element, index) => {
    element.getBoundingClientRect = createRectAt(topPositions[index] ?? 0);
  });
  find("main")?.replaceChildren(list);
  await waitForFocus();
  expect(document.activeElement?.textContent).toBe("Seen");
});

test("focuses the next item after the focused one was removed, or the previous one at the end of the list", async () => {
  (find("main") as HTMLElement).innerHTML =
    "<h1>Visits</h1><ul><li>First<li><button>Second</button><li><button>Third</button></ul>";
  find("button")?.focus();
  for (const next of ["Third", "First"]) {
    document.activeElement?.closest("li")?.remove();
    await waitForFocus();
    expect(document.activeElement?.textContent).toBe(next);
  }
});

test("focuses the opened item after a return to the list, and the heading after the next change", async () => {
  const list = `<h1>Visits</h1><ul><li id="res-1"><button>First</button><li id="res-2"><a href="#2">Second</a></ul>`;
  const redrawPage = async () => {
    (find("main") as HTMLElement).innerHTML = list;
    await waitForFocus();
    return document.activeElement?.textContent;
  };
  for (const [itemId, name] of [
    ["res-1", "First"],
    ["res-2", "Second"],
  ]) {
    history.replaceState({ listPosition: { openedItemId: itemId } }, "");
    KIV.trigger("route:action");
    expect(await redrawPage()).toBe(name);
    expect(await redrawPage()).toBe("Visits");
  }
  history.replaceState(null, "");
});

test("returns the focus to a button when the page is uncovered", async () => {
  const button = find("button");
  find("main")?.classList.add("qv-hide");
  find("section")?.append(document.createElement("p"));
  await waitForFocus();
  button?.blur();
  expect(document.activeElement).toBe(document.body);
  find("main")?.classList.remove("qv-hide");
  find("p")?.remove();
  await waitForFocus();
  expect(document.activeElement).toBe(button);
});

test("repeats an interrupted message in the description of the newly focused element", async () => {
  const getSpokenText = (attribute: string) => {
    const ids = document.activeElement?.getAttribute(attribute)?.split(" ") ?? [];
    const elements = ids.map((id) => document.getElementById(id));
    return elements.map((part) => part?.getAttribute("aria-label") ?? part?.textContent).join(" ");
  };
  const region = document.createElement("div");
  region.innerHTML = `<div><p class="qv-message">Booked</p></div><div data-is-going><p class="qv-message">Being booked</p></div>`;
  region.id = "alert-region";
  document.body.append(region);
  for (const text of ["Visit", "The same visit"]) {
    (find("main") as HTMLElement).innerHTML = `<h1>${text}</h1>`;
    await waitForFocus();
    expect([document.activeElement?.textContent, getSpokenText("aria-describedby")]).toEqual([text, "Booked"]);
  }
  // In a list item the message must be read before the content, not only after it.
  (find("main") as HTMLElement).innerHTML = `<ul><li><button>First</button><li id="next">Second</ul>`;
  find("button")?.focus();
  find("li")?.remove();
  await waitForFocus();
  expect(getSpokenText("aria-labelledby")).toBe("Booked Second");
  const laterNow = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 10_000);
  (find("main") as HTMLElement).innerHTML = "<h1>Visit</h1>";
  await waitForFocus();
  expect([document.activeElement?.textContent, getSpokenText("aria-describedby")]).toEqual(["Visit", ""]);
  laterNow.mockRestore();
});

test("does not move the focus if the user has left the field", async () => {
  find("button")?.blur();
  find("section")?.append("More");
  await waitForFocus();
  expect(document.activeElement).toBe(document.body);
});
