/*
 * Renders the gallery page for toggles, date and code inputs, passwords, async selects, surveys,
 * uploads and the classic inputs. Samples that need an answer from outside get a simulated one:
 * timers stand for loading and uploading, and a small page inside a data URL plays the survey. The
 * password rules and the calendar are components of their own because each needs its own state.
 * Toggles and the confirm dialog share state between several controls, so using one of them also
 * affects the others.
 */
import { useState } from "react";
import { getMonthsArray, getWeekDaysAbbreviatedArray } from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../calendar/datepicker.ts";
import {
  ClickableInputField,
  NumericTextField,
  RadioButton,
  SimpleButton,
  TextField,
} from "../../classic-inputs/classic-inputs.tsx";
import { UiDocumentUpload } from "../../clinic/document-upload.tsx";
import {
  type PasswordRule,
  UiAsyncSelect,
  UiButton,
  UiChangeField,
  UiCodeInput,
  UiConfirmDialog,
  UiDateInput,
  UiDatePicker,
  UiFormField,
  type UiOption,
  UiPasswordRulesInput,
  UiSurveyField,
  UiText,
  UiToggle,
} from "../../index.ts";
import { Example } from "../example.tsx";
import { galleryKiv } from "../gallery-kiv.ts";

export const title = "More inputs";

const reasons: UiOption[] = ["I am better", "I found another date", "The way is too long"].map((label, value) => ({
  label,
  value,
}));
/**
 * Values count from 0 and labels from 1, so the default towns[41] used below appears as "Town
 * number 42".
 */
const towns: UiOption[] = Array.from({ length: 5000 }, (_, value) => ({ label: `Town number ${value + 1}`, value }));
/**
 * A whole HTML page that talks to the window around it through postMessage. It sends stopLoading
 * after 500 ms, and surveyCompleted with the response 7 when its button is pressed. The encoding
 * keeps the quotes, spaces and angle brackets of the markup intact inside the URL.
 */
const survey = `data:text/html,${encodeURIComponent(
  "<body style='font:16px sans-serif;padding:0 24px'><h1>How do you feel?</h1><button onclick='parent.postMessage({surveyCompleted:1,respData:7},\"*\")'>Well</button><script>setTimeout(()=>parent.postMessage({stopLoading:1},'*'),500)</script>",
)}`;

/**
 * Computes the state of each rule again on every change and passes the results down, so the rules
 * themselves live here and not in the input.
 */
function Password() {
  const [password, setPassword] = useState("");
  // An empty password gives "INIT" for every rule, so nothing counts as an error before typing.
  // "abc1" then gives "ERROR" for the length and "OK" for the digit, and "abcdefg1", with 8
  // characters, gives "OK" for both.
  const check = (isMet: boolean): PasswordRule["check"] => (!password ? "INIT" : isMet ? "OK" : "ERROR");
  return (
    <UiPasswordRulesInput
      rules={[
        { label: "8 characters or more", check: check(password.length > 7) },
        { label: "a digit", check: check(/\d/.test(password)) },
      ]}
      onChange={setPassword}
      resetRules={() => setPassword("")}
    />
  );
}

/** Shows `Datepicker`, which is not a React component and renders itself into an element. */
function Calendar() {
  // Empty until a day is chosen; the text below then falls back to "Nothing chosen".
  const [chosen, setChosen] = useState("");
  // This ref callback is a new function on each render, so React calls the old one with null and
  // the new one with the element every time.
  const draw = (element: HTMLElement | null) => {
    // Skips the null call and an element that is already filled. Without the second check,
    // choosing a day would re-render this component and start another calendar.
    if (!element || element.firstChild) return;
    Datepicker({
      months: getMonthsArray(galleryKiv),
      weekDays: getWeekDaysAbbreviatedArray(galleryKiv),
      active: true,
      outerBackground: false,
      minDate: new Date(new Date().setHours(0, 0, 0, 0)),
      // The calendar is created once and keeps this first callback. That works because React's
      // state setter stays the same across renders. The text looks like "Mon Mar 03 2031".
      onDaySelect: (day) => setChosen(day.toDateString()),
    });
  };
  // The div has no children in React's view, so a re-render leaves the calendar's own elements in
  // place.
  return (
    <>
      <div ref={draw} data-qv-calendar="" />
      <UiText color="text_light">{chosen || "Nothing chosen"}</UiText>
    </>
  );
}

export default function MoreInputs() {
  // Drives all four toggles, two of them inverted, so pressing any one flips them all.
  const [on, setOn] = useState(true);
  // Holds the formatted text, not a date. The en-GB format matches the placeholder: 4 March 2031
  // becomes "04/03/2031".
  const [day, setDay] = useState("");
  const [code, setCode] = useState("");
  // Set by the change field and by the button; confirming and cancelling both just close the
  // dialog.
  const [asking, setAsking] = useState(false);
  // Stays empty until the third select asks for options, then receives the reasons after 800 ms.
  const [loaded, setLoaded] = useState<UiOption[]>([]);
  // Position of the chosen button: 0 is "Morning" and 1 is "Afternoon".
  const [radio, setRadio] = useState(0);
  return (
    <>
      <Example name="UiToggle">
        <UiToggle enabled={on} onClick={() => setOn(!on)} label="Only upcoming appointments" />
        <UiToggle
          enabled={!on}
          onClick={() => setOn(!on)}
          label="Show cancelled appointments"
          subLabel="They stay in the list for a year."
        />
        <UiToggle size="small" gap="micro" enabled={on} onClick={() => setOn(!on)} label="Small" />
        <UiToggle size="small" enabled={!on} onClick={() => setOn(!on)} aria-label="Small, without a text" />
      </Example>
      <Example name="UiDateInput, UiDatePicker">
        <UiFormField title="Date of birth">
          <UiDateInput placeholder="dd/mm/yyyy" />
        </UiFormField>
        <UiDateInput placeholder="mm/yyyy" pattern={["m", "Y"]} size="big" error="Please check the month." />
        <UiDatePicker
          label="Last visit"
          value={day}
          placeholder="dd/mm/yyyy"
          onChange={(chosen) => setDay(chosen.toLocaleDateString("en-GB"))}
        />
        <UiDatePicker label="Closed" disabled onChange={() => {}} />
        <UiDatePicker label="With an error" error onChange={() => {}} />
      </Example>
      <Example name="UiCodeInput">
        <UiCodeInput onChange={setCode} />
        <UiText color="text_light">Typed: {code}</UiText>
      </Example>
      <Example name="UiPasswordRulesInput">
        <Password />
      </Example>
      <Example name="UiAsyncSelect">
        <UiFormField title="Why do you cancel?">
          <UiAsyncSelect options={reasons} />
        </UiFormField>
        <UiAsyncSelect label="Town (5,000 entries)" options={towns} defaultValue={towns[41]} />
        <UiAsyncSelect
          placeholder="Loads when you open it"
          options={loaded}
          loadOptions={() => setTimeout(() => setLoaded(reasons), 800)}
        />
        <UiAsyncSelect placeholder="Cannot be opened" isDisabled />
      </Example>
      <Example name="UiSurveyField, UiDocumentUpload">
        <UiSurveyField title="Before your visit" description="It takes <b>two minutes</b>." isRequired src={survey} />
        <UiDocumentUpload
          title="Referral"
          description="A photo of the letter is enough."
          label="Referral"
          isAdmin={false}
          policy="<p>We keep your documents for as long as the law asks.</p>"
          uploadDoc={() => new Promise((done) => setTimeout(done, 800))}
        />
      </Example>
      <Example name="UiChangeField, UiConfirmDialog">
        <UiChangeField onClick={() => setAsking(true)}>+39 333 123 4567</UiChangeField>
        <UiChangeField disabled>A very long e-mail address that does not fit@example.org</UiChangeField>
        <UiButton type="light" onClick={() => setAsking(true)}>
          Ask a question
        </UiButton>
        <UiConfirmDialog
          open={asking}
          label="Do you want to try again?"
          onConfirm={() => setAsking(false)}
          onCancel={() => setAsking(false)}
        />
      </Example>
      <Example name="Datepicker, without the component framework">
        <Calendar />
      </Example>
      <Example name="Inputs in the look of the classic pages">
        <NumericTextField placeholder="Phone" onlyNumbers charsLimit={10} required />
        <NumericTextField placeholder="With an error" _value="12" error />
        <TextField placeholder="Your message" required />
        <ClickableInputField placeholder="Expires on" readOnly />
        {["Morning", "Afternoon"].map((content, at) => (
          <RadioButton key={content} content={content} checked={radio === at} onChange={() => setRadio(at)} />
        ))}
        <SimpleButton text="Send" />
      </Example>
    </>
  );
}
