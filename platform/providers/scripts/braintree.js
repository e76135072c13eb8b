// Simulates the card service: card fields in separate frames, and the bank's confirmation.
(() => {
  const home = new URL(document.currentScript.src).origin;
  const send = async (path, data) =>
    (await fetch(`${home}/providers/${path}`, { method: "POST", body: JSON.stringify(data) })).json();

  // Every function calls the callback if there is one. Otherwise it returns a promise.
  const both = (promise, callback) => {
    // With a callback the caller gets no promise, so an error reaches it only as the first
    // argument, in the manner of Node callbacks.
    if (!callback) return promise;
    promise.then(
      (result) => callback(null, result),
      (error) => callback(error),
    );
  };

  // "complete" decides whether a value is valid, "possible" whether it may still become so. "4000
  // 00" is possible but not complete; "12/30" and "12 / 2030" are both complete dates, while
  // "13/30" is possible but not complete.
  const tests = {
    number: { complete: /^(\d ?){12,19}$/, possible: /^[\d ]{0,24}$/ },
    expirationDate: { complete: /^(0[1-9]|1[0-2]) ?\/ ?(20)?\d\d$/, possible: /^[\d /]{0,9}$/ },
    cvv: { complete: /^\d{3,4}$/, possible: /^\d{0,4}$/ },
  };
  const labels = { number: "Card number", expirationDate: "Expiry date", cvv: "Security code" };

  // Builds one frame per requested field and keeps its input in a closure. The returned methods
  // read those inputs directly, so the page never has to handle the text itself.
  const createFields = async ({ client, styles = {}, fields }) => {
    if (!client) throw new Error("A client is needed.");
    const listeners = {};
    const inputs = {};
    // State is computed from the current input on each request, so it cannot lag behind what was
    // typed.
    const stateOf = (name) => ({
      isValid: tests[name].complete.test(inputs[name].value),
      isPotentiallyValid: tests[name].possible.test(inputs[name].value),
      isEmpty: !inputs[name].value,
      container: document.querySelector(fields[name].selector),
    });
    const getState = () => ({ fields: Object.fromEntries(Object.keys(fields).map((name) => [name, stateOf(name)])) });
    for (const [name, { selector, placeholder = "" }] of Object.entries(fields)) {
      const container = document.querySelector(selector);
      if (!container) throw new Error(`There is no place for the field ${name}.`);
      const frame = document.createElement("iframe");
      frame.title = labels[name];
      frame.style.cssText = "border:0;width:100%;height:100%;display:block";
      container.replaceChildren(frame);
      // A frame without an address gets an empty document of the same origin as soon as it is in
      // the page. The container must therefore receive the frame before this line, and the
      // document can be filled without waiting for a load event.
      const page = frame.contentDocument;
      page.documentElement.lang = "en";
      page.title = labels[name];
      const input = page.createElement("input");
      input.setAttribute("aria-label", labels[name]);
      input.inputMode = "numeric";
      input.placeholder = placeholder;
      input.style.cssText = "border:0;outline:0;width:100%;height:100%;padding:0;background:transparent";
      for (const [property, value] of Object.entries(styles.input ?? {})) input.style.setProperty(property, value);
      page.body.style.cssText = "margin:0;height:100vh";
      page.body.append(input);
      input.addEventListener("input", () => listeners.validityChange?.({ emittedBy: name, ...getState() }));
      // One handler serves both focus and blur. The second argument of toggle sets the class
      // outright, so a repeated event cannot reverse it.
      const mark = ({ type }) => container.classList.toggle("braintree-hosted-fields-focused", type === "focus");
      input.addEventListener("focus", mark);
      input.addEventListener("blur", mark);
      inputs[name] = input;
    }
    return {
      on: (event, listener) => {
        // There is one listener per event name; a later one replaces the earlier.
        listeners[event] = listener;
      },
      getState,
      tokenize: (...given) => {
        // The callback is found by its type, so it may come first or after an options object.
        // Without one, the caller gets a promise.
        const callback = given.find((one) => typeof one === "function");
        const work = async () => {
          // The typed text may contain spaces, which are removed for the bin: "4000 0000 0000
          // 1000" gives "400000". The last four digits and the card type come from the server's
          // answer.
          const number = inputs.number.value;
          const answer = await send("cards", { number, expiry: inputs.expirationDate.value });
          // Thrown inside work, the error becomes a rejection, which "both" passes on to the
          // callback or the promise.
          if (answer.error) throw new Error(answer.error);
          return {
            nonce: answer.token,
            details: {
              bin: number.replace(/\D/g, "").slice(0, 6),
              cardType: answer.card_type,
              lastFour: answer.last_four,
            },
          };
        };
        return both(work(), callback);
      },
      clear: (name) => {
        inputs[name].value = "";
        listeners.validityChange?.({ emittedBy: name, ...getState() });
      },
      setAttribute: ({ field, attribute, value }) => inputs[field].setAttribute(attribute, value),
      teardown: async () => {
        for (const { selector } of Object.values(fields)) document.querySelector(selector)?.replaceChildren();
      },
    };
  };

  // Simulates the bank's dialog, which asks for a code for some cards.
  const askHolder = () =>
    new Promise((resolve) => {
      const dialog = document.createElement("dialog");
      dialog.innerHTML = `<form method="dialog"><h2>Your bank</h2><label>Code that we have sent you<br>
        <input name="code" inputmode="numeric" autocomplete="one-time-code"></label>
        <p><button value="ok">Confirm</button> <button value="">Cancel</button></p></form>`;
      // The close event also fires when the dialog is dismissed with the Escape key, so the
      // promise settles however the dialog ends.
      dialog.addEventListener("close", () => {
        // Cancel has an empty value, so a code that was typed before cancelling is dropped and an
        // empty string is sent on.
        const code = dialog.returnValue ? dialog.querySelector("input").value : "";
        dialog.remove();
        resolve(code);
      });
      document.body.append(dialog);
      dialog.showModal();
    });

  const createVerification = async ({ version }) => {
    if (String(version) !== "2") throw new Error("Only version 2 is offered.");
    return {
      // The check runs in two steps. The first request sends only the nonce; if the answer holds a
      // question, the holder's code goes out with the token from that answer.
      verifyCard: ({ amount, nonce, bin, onLookupComplete }, callback) => {
        const work = async () => {
          if (!(Number(amount) > 0)) throw new Error("There is no amount.");
          if (!nonce || !bin) throw new Error("There is no card.");
          const card = await send("confirmations", { token: nonce });
          // The page must call the function it receives here, otherwise the check never goes on to
          // the bank's question.
          await new Promise((next) => onLookupComplete({}, next));
          const answer = card.question
            ? await send("confirmations", { token: card.token, code: await askHolder() })
            : card;
          // Without a token in the answer the old nonce is returned and liabilityShifted is false.
          // A failed confirmation is thus a normal result and not an error, and the page has to
          // look at the flag.
          return { nonce: answer.token ?? nonce, liabilityShifted: Boolean(answer.token) };
        };
        return both(work(), callback);
      },
      teardown: async () => {},
    };
  };

  // Turns an async function into a create method that accepts a callback or returns a promise.
  // Errors thrown for bad options take the same route.
  const offer = (create) => (options, callback) => both(create(options), callback);

  window.braintree = {
    client: {
      create: offer(async ({ authorization }) => {
        if (!String(authorization).startsWith("client-")) throw new Error("This token opens nothing.");
        return { authorization };
      }),
    },
    hostedFields: { create: offer(createFields) },
    threeDSecure: { create: offer(createVerification) },
    dataCollector: { create: offer(async () => ({ deviceData: '{"device":"demo"}' })) },
    paypalCheckout: {
      create: offer(async () => ({
        createPayment: async ({ flow }) => `${flow}-demo`,
        tokenizePayment: async ({ email }) => ({
          nonce: (await send("accounts", { email })).token,
          details: { email },
        }),
      })),
    },
  };
})();
