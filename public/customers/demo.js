// The demo clinic, for trying the phone app in a browser: run by the phone shell before the app starts.
window.KIV_globals.customerConfig = {
  android: { pushNotification: { senderID: "40817263549" } },
  iphone: {},
  showSelectInstance: false,
  googleAnalytics: false,
  version: "1.1",
  schemaUrl: "clinicdemo",
  instanceConfig: {},
  appRating_iOS: "1504938271",
  appRating_Android: "com.example.clinicdemo",
  appVersion: "1.0",
};
