// Simulates the card fields. Each is in a separate frame, whose look is loaded from the provider.
(() => {
  // Resolved while the script first runs, because document.currentScript is null afterwards. The
  // style sheet is looked for next to this script.
  const stylesUrl = new URL("card-field.css", document.currentScript.src);

  // Spaces between digits are not counted. After a 4, fifteen more digits make 16, and two or
  // three further ones make 18 or 19, so 17 digits are incomplete. A number that begins otherwise
  // needs 12 to 19 digits.
  const tests = {
    // The number of a Visa card begins with 4 and has 16, 18 or 19 digits.
    number: { complete: /^(4 ?(\d ?){15}((\d ?){2,3})?|[^4](\d ?){11,18})$/, possible: /^[\d ]{0,24}$/ },
    expirationDate: { complete: /^(0[1-9]|1[0-2]) ?\/ ?(20)?\d\d$/, possible: /^[\d /]{0,9}$/ },
    cvv: { complete: /^\d{3,4}$/, possible: /^\d{0,4}$/ },
  };
  const labels = { number: "Card number", expirationDate: "Expiry date", cvv: "Security code" };

  const createFrame = (name, { selector }) => {
    const container = document.querySelector(selector);
    if (!container) throw new Error(`There is no place for the field ${name}.`);
    // A place takes one frame at a time. To create the fields again, the old frames must first be
    // removed, as teardown does.
    if (container.querySelector("iframe")) throw new Error(`The place for the field ${name} already has a frame.`);
    const frame = document.createElement("iframe");
    frame.title = labels[name];
    frame.style.cssText = "border:0;width:100%;height:100%;display:block";
    container.append(frame);
    return frame;
  };

  const create = async ({ client, styles = {}, fields }) => {
    const listeners = {};
    const inputs = {};
    // Holds the last focus event per field. A field that was never entered has no entry and counts
    // as not focused.
    const focused = {};
    // The same text can give different states. "4000" is potentially valid while the field has
    // focus, but not after it is left; an empty field stays potentially valid in both cases.
    const stateOf = (name) => {
      const { value } = inputs[name];
      const isValid = tests[name].complete.test(value);
      return {
        isValid,
        // An incomplete value is potentially valid until the field is left.
        isPotentiallyValid: focused[name] ? tests[name].possible.test(value) : isValid || !value,
        isEmpty: !value,
        isFocused: Boolean(focused[name]),
        container: document.querySelector(fields[name].selector),
      };
    };
    const getState = () => ({ fields: Object.fromEntries(Object.keys(fields).map((name) => [name, stateOf(name)])) });
    const emit = (event, name) => listeners[event]?.({ emittedBy: name, ...getState() });
    const reportedValidity = {};
    /** Reports typed text only if it has changed the validity, and nothing when the field is left. */
    const reportValidity = (name) => {
      const { isValid, isPotentiallyValid } = stateOf(name);
      const validity = `${isValid} ${isPotentiallyValid}`;
      // An untouched field counts as "false true", the state of an empty one. Typing "4000"
      // therefore reports nothing, and the digit that completes the number changes the state to
      // "true true" and reports it.
      if (validity !== (reportedValidity[name] ?? "false true")) emit("validityChange", name);
      reportedValidity[name] = validity;
    };

    // The frames are created before the first await. A second call for the same places fails at
    // once, even while the first is still loading its styles.
    const frames = Object.entries(fields).map(([name, field]) => [name, createFrame(name, field)]);
    // If the frames do not load, they stay in the page.
    const response = await fetch(stylesUrl);
    if (!response.ok) throw new Error("The card fields did not load.");
    const frameStyles = await response.text();

    // Runs only after the styles have arrived, so an input never appears without them. Until then
    // the frames are empty and the caller has no object to work with.
    for (const [name, frame] of frames) {
      const container = frame.parentElement;
      const page = frame.contentDocument;
      page.documentElement.lang = "en";
      page.title = labels[name];
      page.head.append(Object.assign(page.createElement("style"), { textContent: frameStyles }));
      const input = page.createElement("input");
      input.setAttribute("aria-label", labels[name]);
      input.inputMode = "numeric";
      input.placeholder = fields[name].placeholder ?? "";
      // These properties are set on the input itself, so the page's own look takes precedence over
      // ordinary rules in the loaded style sheet.
      for (const [property, value] of Object.entries(styles.input ?? {})) input.style.setProperty(property, value);
      page.body.append(input);
      input.addEventListener("input", () => reportValidity(name));
      const changeFocus = ({ type }) => {
        // The focus is recorded before the event is emitted, because the state sent with it
        // depends on that record. On blur, listeners thus already see an incomplete value as not
        // potentially valid.
        focused[name] = type === "focus";
        container.classList.toggle("braintree-hosted-fields-focused", focused[name]);
        emit(type, name);
      };
      input.addEventListener("focus", changeFocus);
      input.addEventListener("blur", changeFocus);
      inputs[name] = input;
    }
    return {
      on: (event, listener) => {
        listeners[event] = listener;
      },
      getState,
      // Requests go through the client that was given to create, so that client must offer a
      // request method. An error in the answer rejects the promise.
      tokenize: async () => {
        const number = inputs.number.value;
        const answer = await client.request("cards", { number, expiry: inputs.expirationDate.value });
        if (answer.error) throw new Error(answer.error);
        const bin = number.replace(/\D/g, "").slice(0, 6);
        return { nonce: answer.token, details: { bin, cardType: answer.card_type, lastFour: answer.last_four } };
      },
      clear: (name) => {
        inputs[name].value = "";
        // Setting a value from code fires no input event, so the change has to be reported here.
        // Clearing a complete number goes from "true true" to "false true" and is reported;
        // clearing an untouched field is not.
        reportValidity(name);
      },
      setAttribute: ({ field, attribute, value }) => inputs[field].setAttribute(attribute, value),
      teardown: async () => {
        // Removes the frames that this call created and leaves other content of the containers
        // alone, after which the places can be used again.
        for (const [, frame] of frames) frame.remove();
      },
    };
  };
  window.braintree = { ...window.braintree, hostedFields: { create } };
})();
