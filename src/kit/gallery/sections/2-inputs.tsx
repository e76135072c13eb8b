/*
 * Renders the gallery page for text inputs, selects, consent boxes, checkboxes and the option
 * list. Most samples have fixed properties that hold them in one look, such as an error, a
 * disabled state or an empty list. Three samples are live: a checkbox, a note and a person, each
 * with its own state that goes in as a property and comes back through a callback.
 */
import { useState } from "react";
import {
  UiCheckbox,
  UiConsentCheckbox,
  UiFormField,
  UiNoteField,
  type UiOption,
  UiOptionList,
  UiSelectField,
  UiTextArea,
  UiTextInput,
} from "../../index.ts";
import { Example } from "../example.tsx";

export const title = "Inputs";

/**
 * Serves both the select field and the option list. The first entry is the initial selection
 * below, so the list must not become empty.
 */
const family: UiOption[] = [
  { label: "Ana Rossi", value: 1 },
  { label: "Marco Rossi", value: 2 },
  { label: "Giulia Rossi", value: 3 },
];
/**
 * Labels count from 1 and values from 0: value 0 is "Town number 1" and value 4999 is "Town number
 * 5000". Built once when the module loads, so each render passes the same array and does not
 * create 5000 objects again.
 */
const towns: UiOption[] = Array.from({ length: 5000 }, (_, value) => ({ label: `Town number ${value + 1}`, value }));
const privacy = "<p>We keep your documents for as long as the law asks, and show them to your doctors only.</p>";

export default function Inputs() {
  const [checked, setChecked] = useState(true);
  // Holds a whole option object from the family list, not just its value, because the option list
  // takes and returns options.
  const [person, setPerson] = useState(family[0]);
  // Changes when the note field submits, since setNote is passed as onSubmit. The submitted text
  // then returns to the field as its value.
  const [note, setNote] = useState("");
  // Some samples show bad input on purpose. The insurance number holds "12ab" next to its "Digits
  // only" error, and the province select has no options at all, so neither is a pattern to copy
  // into a real form.
  return (
    <>
      <Example name="UiTextInput">
        <UiFormField title="Family name" isRequired>
          <UiTextInput placeholder="As on your card" isRequired />
        </UiFormField>
        <UiFormField title="Insurance number" description="You find it on the <em>front</em> of your card.">
          <UiTextInput
            placeholder="10 digits"
            type="number"
            charsLimit={10}
            value="12ab"
            error="Digits only, please."
          />
        </UiFormField>
        <UiTextInput placeholder="Search for a doctor" icon="MagnifyingGlassLight" size="big" />
        <UiTextInput placeholder="Small" size="small" />
        <UiTextInput label="Clinic" value="Cannot be changed" disabled />
      </Example>
      <Example name="UiTextArea, UiNoteField">
        <UiFormField title="Reason for your visit">
          <UiTextArea placeholder="A few words are enough" />
        </UiFormField>
        <UiNoteField
          title="Note for the clinic"
          description="The doctor reads it before your visit."
          placeholder="Your note"
          value={note}
          onSubmit={setNote}
          isRequired
        />
        <UiNoteField title="Allergies" value="Penicillin, hazelnuts and some kinds of plaster" error="Too long ago." />
      </Example>
      <Example name="UiSelectField, UiConsentCheckbox">
        <UiFormField title="How did you hear of us?">
          <UiSelectField title="How did you hear of us?" options={family} showFilter={false} />
        </UiFormField>
        <UiSelectField title="Place of birth (5,000 entries)" options={towns} />
        <UiSelectField title="Province" options={[]} error="Choose your province." />
        <UiConsentCheckbox text="I have read the" placeholder="privacy notice" dialogContent={privacy} />
        <UiConsentCheckbox
          text="I accept the"
          placeholder="terms of use"
          type="link"
          error="Please accept the terms."
        />
      </Example>
      <Example name="UiCheckbox">
        <UiCheckbox checked={checked} onClick={() => setChecked(!checked)}>
          Remind me the day before
        </UiCheckbox>
        <UiCheckbox type="round" checked>
          Round
        </UiCheckbox>
        <UiCheckbox checked disabled>
          Cannot be changed
        </UiCheckbox>
        <UiCheckbox error="Tick this box to go on.">With an error</UiCheckbox>
      </Example>
      <Example name="UiOptionList">
        <UiOptionList
          label="Who is it for?"
          options={family}
          selected={person}
          onSelect={setPerson}
          onClick={() => {}}
        />
      </Example>
    </>
  );
}
