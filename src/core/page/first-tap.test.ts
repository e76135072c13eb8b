/*
 * Sends made-up pointer and click events through the window listeners and records which clicks
 * still reach an element. The listeners are installed once and remember the last tap from one test
 * to the next, so the tests' times rise from 1000 to 15,200, with a wide gap before each new case.
 */
import { expect, test } from "vitest";
import { keepFirstTap } from "./first-tap.ts";

keepFirstTap();

const page =
  '<button id="menu" aria-expanded="false"></button><button id="next"></button><input id="box" type="checkbox">';

function tap(element: HTMLElement | undefined, clientX: number, at: number, detail: number): void {
  for (const kind of detail ? ["pointerdown", "click"] : ["click"]) {
    const event = new MouseEvent(kind, { bubbles: true, cancelable: true, clientX, detail });
    // timeStamp is read-only, so the event gets a property of its own that hides it.
    Object.defineProperty(event, "timeStamp", { value: at });
    element?.dispatchEvent(event);
  }
}

/** Taps at these places and moments, and answers which of them the element has heard. */
function heard(id: string, taps: [x: number, at: number, detail?: number][]): number[] {
  document.body.innerHTML = page;
  const element = document.getElementById(id) as HTMLElement;
  const meant: number[] = [];
  taps.forEach(([clientX, at, detail = 1], index) => {
    element.onclick = () => meant.push(index);
    tap(element, clientX, at, detail);
  });
  return meant;
}

// In the first row the third tap is measured from the second, 300 before it, not from the first. A
// dropped tap is stored as one on a switch too, so a run of taps stays dropped.
test.each([
  [
    "a trembling finger opens a menu once",
    "menu",
    [
      [100, 1000],
      [108, 1200],
      [104, 1500],
    ],
    [0],
  ],
  [
    "whoever has looked at it closes it",
    "menu",
    [
      [100, 3000],
      [100, 3700],
    ],
    [0, 1],
  ],
  [
    "another row is another tap",
    "menu",
    [
      [100, 5000],
      [145, 5200],
    ],
    [0, 1],
  ],
  [
    "a key ticks and clears as fast as one types",
    "box",
    [
      [100, 7000],
      [0, 7100, 0],
      [0, 7200, 0],
    ],
    [0, 1, 2],
  ],
  [
    "a button that is pressed again and again hears it each time",
    "next",
    [
      [100, 9000],
      [100, 9200],
    ],
    [0, 1],
  ],
] satisfies [string, string, [number, number, number?][], number[]][])("%s", (_, id, taps, meant) => {
  expect(heard(id, taps)).toEqual(meant);
});

test("a box stays ticked", () => {
  expect(
    heard("box", [
      [100, 11_000],
      [100, 11_200],
    ]),
  ).toEqual([0]);
  // Cancelling the second click puts the tick back; stopping its propagation alone would leave the
  // box cleared.
  expect((document.getElementById("box") as HTMLInputElement).checked).toBe(true);
});

test("a double click that chooses from a list presses nothing that the list has covered", () => {
  document.body.innerHTML = '<div role="option"></div><button></button>';
  const [entry, button] = document.body.children as unknown as HTMLElement[];
  const pressed: number[] = [];
  if (button) button.onclick = ({ detail }) => pressed.push(detail);
  tap(entry, 100, 13_000, 1);
  tap(button, 100, 13_200, 2);
  expect(pressed).toEqual([]);
  tap(entry, 100, 15_000, 1);
  // The same place and the same 200 milliseconds as above, but a count of 1 marks a new click,
  // which the button hears.
  tap(button, 100, 15_200, 1);
  expect(pressed).toEqual([1]);
});
