// Simulates the collection of data about the device, with which the provider detects fraud.
window.braintree = {
  ...window.braintree,
  dataCollector: { create: async () => ({ deviceData: '{"device":"demo"}' }) },
};
