// Simulates the check of a card by the bank. The bank's question to the card holder needs another script, songbird.js.
(() => {
  const questionScriptUrl = new URL("songbird.js", document.currentScript.src).href;

  const loadQuestionScript = () =>
    new Promise((resolve) => {
      const script = Object.assign(document.createElement("script"), { src: questionScriptUrl });
      script.addEventListener("load", resolve);
      // Reports no error if the script is blocked. Most cards are accepted without a question.
      script.addEventListener("error", resolve);
      document.head.append(script);
    });

  const create = async ({ client, version }) => {
    if (String(version) !== "2") throw new Error("Only version 2 is offered.");
    const questionScript = loadQuestionScript();
    let cancel = () => {};
    return {
      verifyCard: async ({ amount, nonce, bin, onLookupComplete }) => {
        if (!(Number(amount) > 0)) throw new Error("There is no amount.");
        if (!nonce || !bin) throw new Error("There is no card.");
        await questionScript;
        const card = await client.request("confirmations", { token: nonce });
        await new Promise((next, reject) => {
          cancel = reject;
          onLookupComplete({ requiresUserAuthentication: Boolean(card.question) }, next);
        });
        if (!card.question) return { nonce: card.token ?? nonce, liabilityShifted: Boolean(card.token) };
        // Waits forever for the holder's response if the script for the question is missing.
        const code = await (window.Cardinal?.askHolder() ?? new Promise(() => {}));
        const answer = await client.request("confirmations", { token: card.token, code });
        return { nonce: answer.token ?? nonce, liabilityShifted: Boolean(answer.token) };
      },
      cancelVerifyCard: async () => cancel(new Error("The check was cancelled.")),
      teardown: async () => {},
    };
  };
  window.braintree = { ...window.braintree, threeDSecure: { create } };
})();
