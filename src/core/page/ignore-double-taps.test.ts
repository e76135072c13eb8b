/*
 * Sends made-up taps with chosen positions and times through the listeners and checks which clicks
 * still reach the element. The listeners sit on the window and remember the last tap across tests,
 * so the times rise through the whole suite, with long gaps between cases. A new test needs later
 * times than those before it, or its first tap could count as a second one.
 */
import { expect, test } from "vitest";
import { ignoreDoubleTapsOnToggles } from "./ignore-double-taps.ts";

ignoreDoubleTapsOnToggles();

const PAGE_HTML =
  '<button id="menu" aria-expanded="false"></button><button id="next"></button><input id="box" type="checkbox">';

function tap(element: HTMLElement | undefined, clientX: number, timeStamp: number, detail: number): void {
  // A `detail` of 0 stands for a keyboard click, which has no pointer event before it. The last
  // tap's verdict then still holds, and only the `detail` check lets the click through.
  for (const kind of detail ? ["pointerdown", "click"] : ["click"]) {
    const event = new MouseEvent(kind, { bubbles: true, cancelable: true, clientX, detail });
    // An event's own time stamp is read-only, so a property on the object hides it.
    Object.defineProperty(event, "timeStamp", { value: timeStamp });
    element?.dispatchEvent(event);
  }
}

/** Taps the element at these positions and times, and returns the indexes of the taps that were not ignored. */
function getAcceptedTaps(id: string, taps: [x: number, at: number, detail?: number][]): number[] {
  document.body.innerHTML = PAGE_HTML;
  const element = document.getElementById(id) as HTMLElement;
  const acceptedTaps: number[] = [];
  taps.forEach(([clientX, timeStamp, detail = 1], index) => {
    element.onclick = () => acceptedTaps.push(index);
    tap(element, clientX, timeStamp, detail);
  });
  return acceptedTaps;
}

test.each([
  [
    "ignores the quick second and third tap on a menu",
    "menu",
    [
      [100, 1000],
      [108, 1200],
      [104, 1500],
    ],
    [0],
  ],
  [
    "accepts a later tap that closes the menu",
    "menu",
    [
      [100, 3000],
      [100, 3700],
    ],
    [0, 1],
  ],
  [
    "accepts a quick tap further away",
    "menu",
    [
      [100, 5000],
      [145, 5200],
    ],
    [0, 1],
  ],
  [
    "accepts quick clicks by the keyboard",
    "box",
    [
      [100, 7000],
      [0, 7100, 0],
      [0, 7200, 0],
    ],
    [0, 1, 2],
  ],
  [
    "accepts every tap on a button that is no toggle",
    "next",
    [
      [100, 9000],
      [100, 9200],
    ],
    [0, 1],
  ],
] satisfies [string, string, [number, number, number?][], number[]][])("%s", (_, id, taps, acceptedTaps) => {
  expect(getAcceptedTaps(id, taps)).toEqual(acceptedTaps);
});

test("a double tap leaves a checkbox ticked", () => {
  expect(
    getAcceptedTaps("box", [
      [100, 11_000],
      [100, 11_200],
    ]),
  ).toEqual([0]);
  expect((document.getElementById("box") as HTMLInputElement).checked).toBe(true);
});

test("a double click on a list option does not press the button below the list", () => {
  document.body.innerHTML = '<div role="option"></div><button></button>';
  const [listOption, button] = document.body.children as unknown as HTMLElement[];
  const clickDetails: number[] = [];
  if (button) button.onclick = ({ detail }) => clickDetails.push(detail);
  tap(listOption, 100, 13_000, 1);
  tap(button, 100, 13_200, 2);
  // The second click has `detail` 2 and follows 200 ms after the choice, so it is cancelled. With
  // `detail` 1, below, the same timing counts as a separate press and passes.
  expect(clickDetails).toEqual([]);
  tap(listOption, 100, 15_000, 1);
  tap(button, 100, 15_200, 1);
  expect(clickDetails).toEqual([1]);
});
