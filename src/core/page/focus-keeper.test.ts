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

const settled = () => new Promise((resolve) => setTimeout(resolve, 250));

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
  find("main")?.replaceChildren(document.createElement("h1"));
  await settled();
  expect(document.activeElement).toBe(find("h1"));
});

test("the next Tab does not lead away from a list that stands where it was left", async () => {
  const at = (top: number) => () => new DOMRect(0, top, 100, 40);
  const list = document.createElement("div");
  list.innerHTML = "<h1>Visits</h1><ul><li>Past<li>Seen<li>Next</ul>";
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
  const list = `<h1>Visits</h1><ul><li id="res-1"><button>First</button><li id="res-2"><button>Second</button></ul>`;
  const draw = async () => {
    (find("main") as HTMLElement).innerHTML = list;
    await settled();
    return document.activeElement?.textContent;
  };
  history.replaceState({ listPlace: { entry: "res-2" } }, "");
  KIV.trigger("route:action");
  expect(await draw()).toBe("Second");
  expect(await draw()).toBe("Visits");
  history.replaceState(null, "");
});

test("the focus waits for what is on its way, and returns to what was only covered", async () => {
  const button = find("button");
  find("main")?.classList.add("qv-hide");
  find("section")?.append(document.createElement("p"));
  await settled();
  button?.blur();
  expect(document.activeElement).toBe(document.body);
  find("main")?.classList.remove("qv-hide");
  find("p")?.remove();
  await settled();
  expect(document.activeElement).toBe(button);
});

test("what takes the focus right after a message is described by it, once", async () => {
  const region = document.createElement("div");
  region.innerHTML = `<p class="qv-message">Cancelled</p>`;
  region.id = "alert-region";
  document.body.append(region);
  find("#list")?.replaceChildren();
  await settled();
  const described = find("#list")?.getAttribute("aria-describedby");
  expect(document.getElementById(String(described))?.textContent).toBe("Cancelled");
  find("#list")?.remove();
  await settled();
  expect(find("h2")?.hasAttribute("aria-describedby")).toBe(false);
});

test("whoever has left a field by themselves, or uses another part, is left alone", async () => {
  find("button")?.blur();
  find("section")?.append("More");
  await settled();
  expect(document.activeElement).toBe(document.body);
});
