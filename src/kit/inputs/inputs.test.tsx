/*
 * Tests the input components through the page as a user or screen reader meets them: elements are
 * found by role and name, and callbacks are checked by their full list of calls. Comparing the
 * whole list also proves that nothing was called too often or for a rejected input. Small helpers
 * do the typing and the lookups, and the page is emptied after each test, because lookups for a
 * single element fail when two match.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { UiConsentCheckbox } from "../clinic/consent-checkbox.tsx";
import { UiNoteField } from "../clinic/note-field.tsx";
import { UiCheckbox } from "./checkbox.tsx";
import { UiFormField } from "./form-field.tsx";
import { UiOptionList } from "./option-list.tsx";
import { UiSelectField } from "./select-field.tsx";
import { UiTextArea } from "./text-area.tsx";
import { UiTextInput } from "./text-input.tsx";

afterEach(cleanup);

/**
 * Replaces the whole text in one event, as pasting over it would, rather than key by key.
 */
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
const getButton = (name: string | RegExp) => screen.getByRole("button", { name });
const getValue = (field: HTMLElement) => (field as HTMLInputElement).value;

// Each row holds the test's name, the props, the initial text, the typed text and the accepted
// text. `undefined` as the last entry means that the edit is rejected; an empty text there is an
// accepted value.
test.each<[string, Partial<Parameters<typeof UiTextInput>[0]>, string, string, string | undefined]>([
  ["rejects letters in a number", { type: "number" }, "12", "12a", undefined],
  ["accepts an empty text for a number", { type: "number" }, "12", "", ""],
  ["removes the spaces from a copied number", { type: "number", charsLimit: 8 }, "", "4002 8831", "40028831"],
  ["removes the spaces from a copied code", { type: "code", charsLimit: 6 }, "", "AU 22 05", "AU2205"],
  ["rejects a text that is too long", { charsLimit: "5" }, "12345", "123456", undefined],
  ["accepts a text of any length if there is no limit", {}, "12345", "1234 56", "1234 56"],
])("the text input %s", (_, props, initialText, typedText, acceptedText) => {
  const onChange = vi.fn();
  render(<UiTextInput value={initialText} onChange={onChange} {...props} />);
  const field = screen.getByRole("textbox");
  type(field, typedText);
  // A rejected edit leaves the initial text in place. `??` matters here, since `||` would treat
  // the accepted empty text as a rejection.
  expect(getValue(field)).toBe(acceptedText ?? initialText);
  expect(onChange.mock.calls).toEqual(acceptedText === undefined ? [] : [[acceptedText]]);
  // A browser applies `maxlength` before the spaces are removed: "4002 8831" has 9 characters and
  // would be cut to "4002 883", losing a digit that fits the limit of 8.
  if (props.type) expect(field.hasAttribute("maxlength")).toBe(false);
});

test("the text input shows the caller's new value, and calls keySubmit on Enter", () => {
  const submit = vi.fn();
  const { rerender } = render(<UiTextInput value="a" keySubmit={submit} />);
  const field = screen.getByRole("textbox");
  type(field, "typed");
  // A new value from the caller replaces what was typed in the meantime.
  rerender(<UiTextInput value="b" keySubmit={submit} />);
  expect(getValue(field)).toBe("b");
  type(field, "bc");
  fireEvent.keyUp(field, { key: "x" });
  fireEvent.keyUp(field, { key: "Enter" });
  // One call proves that the "x" key submits nothing, and its argument is the text typed last, not
  // the caller's "b".
  expect(submit.mock.calls).toEqual([["bc"]]);
});

test("screen readers get an input's title, description and error", () => {
  render(
    <UiFormField title="Family name" description="As <b>on your card</b><img src=x onerror=alert(1)>" isRequired>
      <UiTextInput error="Missing" isRequired />
    </UiFormField>,
  );
  // A pattern is used because the star of a required field may be part of the name.
  const field = screen.getByRole("textbox", { name: /Family name/ });
  const descriptions = field
    .getAttribute("aria-describedby")
    ?.split(" ")
    .map((id) => document.getElementById(id));
  // The order counts: the error is read out before the description. The bold words keep their
  // text, while the image leaves none.
  expect(descriptions?.map((element) => element?.textContent)).toEqual(["Missing", "As on your card"]);
  expect(document.querySelector("[onerror]")).toBeNull();
});

test("the text area accepts up to 1,000 characters", () => {
  const onChange = vi.fn();
  render(<UiTextArea onChange={onChange} />);
  const field = screen.getByRole("textbox");
  type(field, "x".repeat(1000));
  // One character too many rejects the whole edit instead of cutting it, so the field keeps 1,000
  // characters and `onChange` has only the first call.
  type(field, "x".repeat(1001));
  expect(getValue(field)).toHaveLength(1000);
  expect(onChange).toHaveBeenCalledTimes(1);
});

test("an existing note can be emptied, but a new note cannot be empty", () => {
  const onSubmit = vi.fn();
  const { unmount } = render(<UiNoteField title="Note" onSubmit={onSubmit} />);
  fireEvent.click(getButton(/Note/));
  fireEvent.click(getButton("Insert"));
  expect(onSubmit).not.toHaveBeenCalled();
  // Both halves look for a button named "Note", so the first field has to go before the second is
  // rendered.
  unmount();

  render(<UiNoteField title="Note" value="old" onSubmit={onSubmit} />);
  fireEvent.click(getButton(/Note/));
  type(screen.getByRole("textbox"), "");
  fireEvent.click(getButton("Insert"));
  // The mock is shared by both halves, so this single call also confirms that the new, empty note
  // sent nothing.
  expect(onSubmit.mock.calls).toEqual([[""]]);
});

/**
 * Two options share a label and two have values that differ only in type, so matching by label or
 * by loose comparison would make the tests below fail.
 */
const doctorOptions = [
  { label: "Dr Conti", value: 1 },
  { label: "Dr Rossi", value: "1" },
  { label: "Dr Conti", value: 3 },
];
/**
 * `queryAllByRole` gives an empty list where `getAllByRole` would throw.
 */
const getOptionNames = () => screen.queryAllByRole("option").map((option) => option.textContent);

test("the select field filters its options, calls onSelect, and shows all options when it is opened again", () => {
  const onSelect = vi.fn();
  render(<UiSelectField title="Doctor" options={doctorOptions} onSelect={onSelect} />);
  fireEvent.click(getButton(/Doctor/));
  type(screen.getByRole("textbox"), "ROSS");
  expect(getOptionNames()).toEqual(["Dr Rossi"]);
  type(screen.getByRole("textbox"), "nobody");
  expect(screen.queryByText("No Results")).not.toBeNull();
  type(screen.getByRole("textbox"), "conti");
  // The filtered list holds the two "Dr Conti" rows, so index 1 is the third of all options, with
  // value 3.
  fireEvent.click(screen.getAllByRole("option")[1] as HTMLElement);
  expect(onSelect.mock.calls).toEqual([[doctorOptions[2]]]);

  fireEvent.click(screen.getByText("Select").closest("button") as HTMLElement);
  const selectedStates = screen.getAllByRole("option").map((option) => option.getAttribute("aria-selected"));
  // All three options are back, and only the chosen "Dr Conti" is selected, not the first one with
  // the same label.
  expect(selectedStates).toEqual(["false", "false", "true"]);
});

test("fields show the initial value that the caller passes", () => {
  render(<UiSelectField title="Doctor" options={doctorOptions} value="1" />);
  render(<UiConsentCheckbox text="I read the notice" checked />);
  // The text "1" has to pick Dr Rossi; the number 1 would be Dr Conti.
  expect(getButton(/Doctor Dr Rossi/)).toBeTruthy();
  expect(screen.getByRole("checkbox", { checked: true })).toBeTruthy();
});

test("the option list distinguishes numbers from texts, and calls onSelect even for the selected option", () => {
  const onSelect = vi.fn();
  const onSelectFamily = vi.fn();
  render(
    <UiOptionList
      options={doctorOptions}
      selected={{ label: "", value: "1" }}
      onSelect={onSelect}
      onClick={onSelectFamily}
    />,
  );
  expect(screen.getByRole("option", { selected: true }).textContent).toBe("Dr Rossi");
  fireEvent.click(screen.getByRole("option", { selected: true }));
  fireEvent.click(getButton("Family Select User"));
  // The row was already selected, yet the click is reported. The family button has its own
  // callback and adds nothing to this list.
  expect(onSelect.mock.calls).toEqual([[doctorOptions[1]]]);
  expect(onSelectFamily).toHaveBeenCalledTimes(1);
});

test("a click on the checkbox passes its value to onClick, and a click on its text does nothing", () => {
  const onClick = vi.fn();
  const renderCheckbox = (disabled: boolean) => (
    <UiCheckbox value={{ id: 7 }} onClick={onClick} disabled={disabled}>
      I agree
    </UiCheckbox>
  );
  const { rerender } = render(renderCheckbox(false));
  fireEvent.click(screen.getByText("I agree"));
  fireEvent.click(screen.getByRole("checkbox", { name: "I agree" }));
  rerender(renderCheckbox(true));
  fireEvent.click(screen.getByRole("checkbox"));
  // Three clicks, but one call: neither the text nor the disabled box calls `onClick`.
  expect(onClick.mock.calls).toEqual([[{ id: 7 }]]);
});

test("opening the consent's document does not check the checkbox", () => {
  const onCheck = vi.fn();
  render(<UiConsentCheckbox text="I read the" placeholder="notice" dialogContent="<p>Words</p>" onCheck={onCheck} />);
  fireEvent.click(screen.getByText("I read the"));
  fireEvent.click(getButton("notice"));
  expect(screen.queryByText("Words")).not.toBeNull();
  fireEvent.click(getButton("Close"));
  // The only call comes from the click on the text. Opening and closing the document adds none,
  // although its button stands beside that text.
  expect(onCheck.mock.calls).toEqual([[true]]);
});
