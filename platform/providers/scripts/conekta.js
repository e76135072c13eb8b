// Simulates a card form in a frame, which returns a token for the card.
const home = new URL(import.meta.url).origin;

/**
 * Card looks the texts up by config.locale. With a locale other than en or es, the lookup gives
 * undefined and Card throws before it puts a frame in the page.
 */
const words = {
  en: { title: "Your card", number: "Card number", name: "Name on the card", pay: "Pay" },
  es: { title: "Su tarjeta", number: "Número de tarjeta", name: "Nombre en la tarjeta", pay: "Pagar" },
};

const Card = ({ config, callbacks, allowTokenization }) => {
  const text = words[config.locale];
  const frame = document.createElement("iframe");
  frame.title = text.title;
  frame.style.cssText = "border:0;width:100%;height:100%;background:#fff";
  document.querySelector(config.targetIFrame).replaceChildren(frame);
  // The frame has a document only once it is attached to the page, so this read must come after
  // replaceChildren.
  const page = frame.contentDocument;
  page.documentElement.lang = config.locale;
  page.body.style.cssText = "font:1rem/1.6 system-ui;margin:0;padding:1rem";
  page.body.innerHTML = `<style>form{display:grid;gap:1rem}label{display:grid}input,button{font:inherit;min-height:2.75rem}</style>
    <form><h1>${text.title}</h1><label>${text.number}<input name="number" inputmode="numeric" required></label>
    <label>${text.name}<input name="holder" required></label><button>${text.pay}</button></form>`;
  page.querySelector("form").addEventListener("submit", async (event) => {
    event.preventDefault();
    const { number, holder } = Object.fromEntries(new FormData(event.target));
    try {
      // This check waits for the submit and stands inside the try block, so the form appears even
      // without a key and the caller learns of it through onCreateTokenError. Errors from the
      // request, the answer and the success callback end there too.
      if (!allowTokenization || !config.publicKey) throw new Error("This form has no key.");
      const response = await fetch(`${home}/providers/cards`, {
        method: "POST",
        body: JSON.stringify({ number, holder }),
      });
      const answer = await response.json();
      if (answer.error) throw new Error(answer.error);
      callbacks.onCreateTokenSucceeded({ id: answer.token });
    } catch (error) {
      callbacks.onCreateTokenError(error);
    }
  });
  // Runs before Card returns, when the form is already in the frame.
  callbacks.onGetInfoSuccess({});
};

window.ConektaCheckoutComponents = { Card };
