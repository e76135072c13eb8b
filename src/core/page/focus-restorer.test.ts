/*
 * Runs the focus restorer against a small page and checks which element has the focus once the
 * page has settled. The restorer works from events: a focusin saves the used element with its
 * ancestors, a route:action can mark the focus as lost, and added or removed nodes start its timer
 * if the saved element has gone. Because one restorer serves all tests, the button focused before
 * each test also replaces the position saved by the test before.
 */
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { startFocusRestorer } from "./focus-restorer.ts";

const findElement = (selector: string) => document.querySelector<HTMLElement>(selector);

document.body.innerHTML = `<div id="main-wrapper-content-region"><a href="#patients"></a><main id="main-region" tabindex="-1"></main></div>`;
const KIV = fakeKiv({});
// Needs both regions in the document, and would otherwise return without adding a listener.
startFocusRestorer(KIV);

beforeEach(() => {
  // The restorer gives the focus back to a saved element only while document.hasFocus() is true,
  // so the answer is fixed here.
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const notes = "<section id=notes><h2>Notes</h2><div id=list><button>Note</button></div></section>";
  (findElement("main") as HTMLElement).innerHTML = `<h1>Visit</h1>${notes}`;
  findElement("button")?.focus();
});

// Removes the page and waits, because the restorer's timer must not fire after the end of the tests.
afterAll(async () => {
  document.body.replaceChildren();
  await waitForFocus();
});

const waitForFocus = () => new Promise((resolve) => setTimeout(resolve, 250));

test.each<[string, () => void, string]>([
  ["the list after its items were removed", () => findElement("#list")?.replaceChildren(), "#list"],
  ["the section's heading after the list was removed", () => findElement("#list")?.remove(), "h2"],
  [
    "the new heading after a page change",
    () => findElement("main")?.replaceChildren(document.createElement("h1")),
    "h1",
  ],
  [
    "the new heading after a choice from the menu",
    () => {
      findElement("a")?.focus();
      // The link stays in the document, so the redrawn page alone would not count as a lost focus.
      // This event sets the saved path to main and marks the focus as lost.
      KIV.trigger("route:action");
      findElement("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  [
    "the new heading after a choice from a menu that has closed",
    () => {
      findElement("a")?.focus();
      // After this the focus is on the body, so the restorer takes the link from the last
      // interaction instead.
      findElement("a")?.blur();
      KIV.trigger("route:action");
      findElement("main")?.replaceChildren(document.createElement("h1"));
    },
    "h1",
  ],
  ["the page itself if it has no heading", () => findElement("main")?.replaceChildren("Text"), "main"],
])("moves the focus to %s", async (_, changePage, expected) => {
  changePage();
  await waitForFocus();
  expect(document.activeElement).toBe(findElement(expected));
});

test("moves the focus to the new heading after a redirect", async () => {
  findElement("main")?.replaceChildren("Confirmed");
  await waitForFocus();
  findElement("main")?.replaceChildren(document.createElement("h1"));
  await waitForFocus();
  expect(document.activeElement).toBe(findElement("h1"));
});

test("focuses the first visible item of a list whose scroll position was restored", async () => {
  const createRectAt = (top: number) => () => new DOMRect(0, top, 100, 40);
  const list = document.createElement("div");
  list.innerHTML = "<h1>Visits</h1><ul><li>Past<li>Seen<li>Next</ul>";
  const topPositions = [-900, -100, 30, 80];
  list.querySelectorAll("h1, li").forEach((element, index) => {
    element.getBoundingClientRect = createRectAt(topPositions[index] ?? 0);
  });
  findElement("main")?.replaceChildren(list);
  await waitForFocus();
  expect(document.activeElement?.textContent).toBe("Seen");
});

test("focuses the next item after the focused one was removed, or the previous one at the end of the list", async () => {
  (findElement("main") as HTMLElement).innerHTML =
    "<h1>Visits</h1><ul><li>First<li><button>Second</button><li><button>Third</button></ul>";
  findElement("button")?.focus();
  // Removing Second moves the focus to its next sibling, Third. That focus event saves a new
  // sibling, and since Third is the last item, the previous one, First, is saved and gets the
  // focus in the second round.
  for (const next of ["Third", "First"]) {
    document.activeElement?.closest("li")?.remove();
    await waitForFocus();
    expect(document.activeElement?.textContent).toBe(next);
  }
});

test("focuses the opened item after a return to the list, and the heading after the next change", async () => {
  const list = `<h1>Visits</h1><ul><li id="res-1"><button>First</button><li id="res-2"><a href="#2">Second</a></ul>`;
  const redrawPage = async () => {
    (findElement("main") as HTMLElement).innerHTML = list;
    await waitForFocus();
    return document.activeElement?.textContent;
  };
  for (const [itemId, name] of [
    ["res-1", "First"],
    ["res-2", "Second"],
  ]) {
    history.replaceState({ listPosition: { openedItemId: itemId } }, "");
    // The item's id is read from the history state during this event, so the state has to be set
    // first.
    KIV.trigger("route:action");
    expect(await redrawPage()).toBe(name);
    expect(await redrawPage()).toBe("Visits");
  }
  history.replaceState(null, "");
});

test("returns the focus to a button when the hidden page is shown again", async () => {
  const button = findElement("button");
  findElement("main")?.classList.add("qv-hide");
  findElement("section")?.append(document.createElement("p"));
  await waitForFocus();
  // Does what a browser does to a hidden button when it draws. The restorer has seen the page
  // hidden and already counts the focus as lost; it gets its chance when the paragraph is removed.
  button?.blur();
  expect(document.activeElement).toBe(document.body);
  findElement("main")?.classList.remove("qv-hide");
  findElement("p")?.remove();
  await waitForFocus();
  expect(document.activeElement).toBe(button);
});

test("lets screen readers read an interrupted alert again, together with the newly focused element", async () => {
  const getSpokenText = (attribute: string) => {
    const ids = document.activeElement?.getAttribute(attribute)?.split(" ") ?? [];
    const elements = ids.map((id) => document.getElementById(id));
    return elements.map((part) => part?.getAttribute("aria-label") ?? part?.textContent).join(" ");
  };
  const region = document.createElement("div");
  region.innerHTML = `<div><p class="qv-message">Booked</p></div><div data-is-going><p class="qv-message">Being booked</p></div>`;
  region.id = "alert-region";
  document.body.append(region);
  // Both rounds hear the message, because describing the first heading restarts its reading time.
  // The one marked data-is-going is not matched by the alert selector.
  for (const text of ["Visit", "The same visit"]) {
    (findElement("main") as HTMLElement).innerHTML = `<h1>${text}</h1>`;
    await waitForFocus();
    expect([document.activeElement?.textContent, getSpokenText("aria-describedby")]).toEqual([text, "Booked"]);
  }
  // A list item gets the message as a label, because screen readers read its content before its description.
  (findElement("main") as HTMLElement).innerHTML = `<ul><li><button>First</button><li id="next">Second</ul>`;
  findElement("button")?.focus();
  findElement("li")?.remove();
  await waitForFocus();
  expect(getSpokenText("aria-labelledby")).toBe("Booked Second");
  const laterNow = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 10_000);
  (findElement("main") as HTMLElement).innerHTML = "<h1>Visit</h1>";
  await waitForFocus();
  expect([document.activeElement?.textContent, getSpokenText("aria-describedby")]).toEqual(["Visit", ""]);
  laterNow.mockRestore();
});

test("does not move the focus if the user has left the field", async () => {
  // A blur is not saved, and the saved button stays in the document, so the added text starts no
  // timer and the focus remains on the body.
  findElement("button")?.blur();
  findElement("section")?.append("More");
  await waitForFocus();
  expect(document.activeElement).toBe(document.body);
});
