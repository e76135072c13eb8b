/*
 * Checks behaviour of the kit's components that is easily lost in a change: what appears for odd
 * input, which clicks count, when callbacks run and where the focus goes. Components are rendered
 * into the shared document and found by role, text or `data-e2eid`. Tests that depend on pauses
 * fake the timers and move the clock themselves, so after each test the rendered trees are removed
 * and real timers come back.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { UiButton } from "./actions/button.tsx";
import { UiAreaMapCard } from "./clinic/area-map-card.tsx";
import { UiBookButton } from "./clinic/book-button.tsx";
import { UiReservationCard } from "./clinic/reservation-card.tsx";
import { splitByMatch } from "./display/highlight-text.tsx";
import { UiIcon } from "./display/icon.tsx";
import type { UiIconName } from "./display/icons.ts";
import { UiText } from "./display/text.tsx";
import { UiSearchBox, UiSearchResultItem } from "./inputs/search-box.tsx";
import { type DropdownStateProps, withClickOutside } from "./with-click-outside.tsx";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const click = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const findByE2eId = (id: string) => document.querySelector<HTMLElement>(`[data-e2eid="${id}"]`);

// `toString` is inherited by ordinary objects, so a plain look-up by name would find a function
// there; like the empty name, it must not produce an icon.
test("an unknown icon name renders an empty element", () => {
  const { container } = render(
    <>
      <UiIcon name="" />
      <UiIcon name={"toString" as UiIconName} />
    </>,
  );
  expect(container.querySelector("svg")).toBeNull();
});

test("UiText removes scripts from markup", () => {
  // The script address has to go, while the link and its text remain.
  const markup = { dangerouslySetInnerHTML: '<a href="javascript:alert(1)">Go</a>' };
  render(<UiText e2eid="line" icon={{ name: "TagLight" }} {...markup} />);
  expect(findByE2eId("line")?.innerHTML).toBe("<a>Go</a>");
  expect(findByE2eId("line-icon")).not.toBeNull();
  // Text without markup takes the same property and must still appear when the element is
  // clickable; `getByText` throws if it does not.
  const plainText = { dangerouslySetInnerHTML: "A plain text that can be tapped" };
  render(<UiText onClick={() => {}} {...plainText} />);
  screen.getByText(plainText.dangerouslySetInnerHTML);
});

test("a map that cannot be loaded is replaced by a message", () => {
  // jsdom does no layout and reports a width of 0, so a width is supplied; it returns as the first
  // number in the size `343x250`.
  vi.spyOn(HTMLElement.prototype, "offsetWidth", "get").mockReturnValue(343);
  render(<UiAreaMapCard areaName="Centre" apiKey="K" lat="45" lng="9" showMap />);
  const mapImage = document.querySelector("img");
  expect(new URL(mapImage?.src ?? "").searchParams.get("size")).toBe("343x250");
  // The image is never really loaded, so its failure is triggered by hand. The button for opening
  // the map then goes too, while the area's name stays.
  if (mapImage) fireEvent.error(mapImage);
  expect(screen.queryByRole("button", { name: "KIV Open Map" })).toBeNull();
  screen.getByText("Maps Not Available");
  screen.getByText("Centre");
});

test("a loading or disabled button ignores clicks", () => {
  const onClick = vi.fn();
  render(
    <>
      <UiButton loading onClick={onClick}>
        Working
      </UiButton>
      <UiButton disabled onClick={onClick}>
        Off
      </UiButton>
      <UiButton onClick={onClick}>On</UiButton>
    </>,
  );
  // Three clicks, of which only the one on the enabled button may arrive.
  for (const name of ["Working", "Off", "On"]) click(name);
  expect(onClick).toHaveBeenCalledTimes(1);
});

test("a click on an action of a reservation card does not open the appointment", () => {
  const [onClick, onCancel] = [vi.fn(), vi.fn()];
  const tags = ["APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN", "APPOINTMENT_TAG_REMOTE"];
  render(<UiReservationCard data={{ activity: "Visit", typology: "Skin", tags, onClick, onCancel }} />);
  // The button lies inside the clickable card, so its click must not also count as one on the
  // card.
  click("Cancel Reservation");
  expect(onClick).not.toHaveBeenCalled();
  // The card does react to a click on its own text, which shows that the count of zero above was
  // not due to a handler that never runs.
  fireEvent.click(screen.getByText("Skin - Visit"));
  expect(onClick).toHaveBeenCalledTimes(1);
  expect(onCancel).toHaveBeenCalledTimes(1);
  expect(screen.queryByText("Paid - Checkin Status Checkedin")).not.toBeNull();
});

const buttonTexts = { title: "To pay", description: "80", firstStepButtonTitle: "Book", secondStepButtonTitle: "Pay" };

// Only the way to close differs: a Cancel button on a desktop, a tap on the shade beside the sheet
// on a phone.
test.each([
  ["desktop", false, () => click("Cancel")],
  ["phone", true, () => fireEvent.click(document.querySelector(".ui-book-sheet__shade") as Element)],
])(
  "the booking button on a %s books once, after a confirmation that ignores double taps",
  (_, isPhone, closeDialog) => {
    vi.useFakeTimers();
    // Stands in for the media queries: on the phone each one matches except those about
    // `max-height`, on the desktop none does.
    const matches = (query: string) => isPhone && !query.includes("max-height");
    vi.stubGlobal("matchMedia", (query: string) => ({
      matches: matches(query),
      addEventListener() {},
      removeEventListener() {},
    }));
    const onClick = vi.fn();
    // The first validation fails, so the first click on Book must not open the dialog.
    const validate = vi.fn().mockReturnValue(false);
    render(<UiBookButton data={buttonTexts} onClick={onClick} validate={validate} />);
    click("Book");
    expect(findByE2eId("summary-book-dialog-proceed")).toBeNull();
    validate.mockReturnValue(true);
    click("Book");
    // Comes right after opening, like the second half of a double tap, and is ignored; after 600
    // ms the same action closes the dialog without booking.
    closeDialog();
    expect(findByE2eId("summary-book-dialog-proceed")).not.toBeNull();
    vi.advanceTimersByTime(600);
    closeDialog();
    expect(onClick).not.toHaveBeenCalled();
    fireEvent.click(findByE2eId("summary-book-btn") as HTMLElement);
    // The dialog has just opened again, so this tap is ignored too; the one after the pause books.
    click("Pay");
    expect(onClick).not.toHaveBeenCalled();
    vi.advanceTimersByTime(600);
    click("Pay");
    expect(onClick).toHaveBeenCalledTimes(1);
    // Once for each of the three clicks that ask for the dialog, including the refused one; Pay
    // does not validate again.
    expect(validate).toHaveBeenCalledTimes(3);
  },
);

test("the search box searches after a pause and from three letters on, and a selected result closes the list", () => {
  vi.useFakeTimers();
  const [onSearch, onSelect] = [vi.fn(), vi.fn()];
  const Search = withClickOutside(UiSearchBox);
  const renderSearchBox = (names: string[]) => (
    <Search onSearch={onSearch}>
      {names.map((name) => (
        <UiSearchResultItem key={name} firstRow={name} memberid={`id of ${name}`} onClick={onSelect} />
      ))}
    </Search>
  );
  const { rerender } = render(renderSearchBox([]));
  // The clock moves inside `act`, so that React has applied what the timers trigger before the
  // next step.
  const type = (value: string, pauseMs: number) => {
    fireEvent.change(screen.getByRole("textbox"), { target: { value } });
    act(() => vi.advanceTimersByTime(pauseMs));
  };
  // Two letters are too few even after a second, and "Ann" is replaced 1 ms before its pause of
  // 400 ms is over. "Anna" is searched, and so is the emptied box, although it has fewer than
  // three letters.
  type("An", 1000);
  type("Ann", 399);
  type("Anna", 400);
  type("", 400);
  expect(onSearch.mock.calls).toEqual([["Anna"], [""]]);

  type("Anna", 400);
  // The page supplies the results as children, so they are passed in here by rendering again.
  rerender(renderSearchBox(["Anna", "Hanna"]));
  click("Anna");
  expect(onSelect.mock.calls).toEqual([["id of Anna"]]);
  expect(screen.queryByRole("button")).toBeNull();
});

// Matches ignore case but keep the text's own spelling, neighbouring matches stay separate parts,
// and the dot in "1.5" is literal, so "125" is not marked. A blank search marks nothing, and an
// empty text has no parts.
test.each([
  ["Anna and ANNA", "anna", ["+Anna", "- and ", "+ANNA"]],
  ["nana", "na", ["+na", "+na"]],
  ["1.5 or 125", "1.5", ["+1.5", "- or 125"]],
  ["Anna", " ", ["-Anna"]],
  ["", "a", []],
])("a search in %j for %j marks each match with a plus: %j", (text, searchText, expected) => {
  expect(splitByMatch(text, searchText).map((part) => (part.found ? "+" : "-") + part.text)).toEqual(expected);
});

// A Cancel button stands before the one that opens the menu, so giving the focus to the first
// button would be noticed.
test("Escape returns the focus to the button that opened the menu, not to the first button", () => {
  const Menu = withClickOutside(({ open, onClick, hocRef }: DropdownStateProps) => (
    <div ref={hocRef}>
      <button type="button">Cancel</button>
      <button type="button" aria-expanded={open} onClick={onClick}>
        More
      </button>
      {open && <button type="button">Entry</button>}
    </div>
  ));
  render(<Menu />);
  click("More");
  // The focused entry vanishes when the menu closes, so the focus has to be put somewhere
  // deliberately.
  screen.getByRole("button", { name: "Entry" }).focus();
  fireEvent.keyDown(document, { key: "Escape" });
  expect(document.activeElement?.textContent).toBe("More");
});
