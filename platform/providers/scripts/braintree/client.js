// Simulates the card service's client, through which its other parts send their requests.
(() => {
  const { origin } = new URL(document.currentScript.src);
  const create = async ({ authorization }) => {
    if (!String(authorization).startsWith("client-")) throw new Error("This token opens nothing.");
    return {
      request: async (path, data) =>
        (await fetch(`${origin}/providers/${path}`, { method: "POST", body: JSON.stringify(data) })).json(),
    };
  };
  window.braintree = { ...window.braintree, client: { create } };
})();
