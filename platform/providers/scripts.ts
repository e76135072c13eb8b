const createScriptGetter = (host: string) => (name: string) => ({ src: `http://${host}/providers/scripts/${name}` });

/** Script of the service through which staff call patients. */
export const getVoiceCallScript = (host: string) => createScriptGetter(host)("voice-call.js");

/** Script that imitates the maps service. The app uses this script when it has no API key for the real service. */
export const getMapsScript = (host: string) => createScriptGetter(host)("google-maps.js");

/** Scripts of the prescription services, with credentials that only the local imitations accept. */
export const getPrescriptionScripts = (host: string) => {
  const getScript = createScriptGetter(host);
  const createCredentials = (clientId: string) => ({ clientId, clientSecret: "00000000-0000-4000-8000-000000000000" });
  return {
    memed: getScript("memed.js"),
    osigu: { ...getScript("osigu.js"), ...createCredentials("demo-clinic") },
    "osigu-sandbox": { ...getScript("osigu.js"), ...createCredentials("demo-sandbox") },
  };
};
/** Scripts of the payment providers, imitated by this server. */
export const getPaymentScripts = (host: string) => {
  const getScript = createScriptGetter(host);
  return {
    braintree: getScript("braintree/"),
    "braintree-paypal": getScript("paypal.js"),
    paymill: getScript("paymill.js"),
    adyen: getScript("adyen.js"),
    "adyen-styles": getScript("adyen.css"),
    ppplus: getScript("ppplus.js"),
    conekta: getScript("conekta.js"),
  };
};
