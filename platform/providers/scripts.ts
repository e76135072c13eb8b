const scriptOn = (host: string) => (name: string) => ({ src: `http://${host}/providers/scripts/${name}` });

/** The client with which staff call patients. */
export const voiceCallScript = (host: string) => scriptOn(host)("voice-call.js");

/** The maps service, for an app without a key of the real one. */
export const mapsScript = (host: string) => scriptOn(host)("google-maps.js");

/** Where the app finds the prescription services' scripts, with an access that opens only the ones played here. */
export const prescriptionScripts = (host: string) => {
  const script = scriptOn(host);
  const access = (clientId: string) => ({ clientId, clientSecret: "00000000-0000-4000-8000-000000000000" });
  return {
    memed: script("memed.js"),
    osigu: { ...script("osigu.js"), ...access("demo-clinic") },
    "osigu-sandbox": { ...script("osigu.js"), ...access("demo-sandbox") },
  };
};
/** Where the app finds the payment providers' scripts. They are played from here. */
export const paymentScripts = (host: string) => {
  const address = scriptOn(host);
  return {
    braintree: address("braintree.js"),
    "braintree-paypal": address("paypal.js"),
    paymill: address("paymill.js"),
    adyen: address("adyen.js"),
    "adyen-styles": address("adyen.css"),
    ppplus: address("ppplus.js"),
    conekta: address("conekta.js"),
  };
};
