/*
 * Checks which privacy policy page is chosen and how the consent field opens it. The first table
 * compares the URL and the external flag for combinations of clinic settings, user kind and
 * registration. The second test renders the field against a real store, in a browser and in the
 * phone app, then follows the link and the checkbox.
 */
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, expect, it, vi } from "vitest";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { KivProvider } from "../../../kit/index.ts";
import { setBookingData, setSelectedAvailabilities } from "../../../scheduling/store/index.ts";
import { getPrivacyPolicyUrl, isPrivacyPolicyExternal } from "../../../shell/privacy/index.ts";
import { makeBookingField } from "../booking-data.ts";
import { createBookingKiv, createStoreWithSlots, slot } from "../testing.ts";
import { PrivacyConsent } from "./privacy-consent.tsx";

afterEach(() => {
  cleanup();
  // The page globals outlive a test, so the flag set for the phone app would otherwise leak into
  // the next one.
  getPageGlobals().fromMobileApp = undefined;
});

/**
 * The plain settings and those with `ot_` carry different URLs, so a result shows which set was
 * used.
 */
const externalPageSettings = {
  generalPrivacyCommunicationType: "2",
  privacyUrl: "https://clinic.example/privacy",
  ot_generalPrivacyCommunicationType: 2,
  ot_userInfoPolicy: { kivPrivacy: { url: "https://clinic.example/guests" } },
};
const externalSignInMembers = { isSSOUser: () => true };
const guestPageUrl = "https://clinic.example/guest.php?service=Privacy&dbName=demo&lang=es&ignore_css=true";

// Each row holds a title, settings, KIV members, whether this is a registration, and the expected
// URL.
it.each([
  ["the clinic's own page for patients", externalPageSettings, {}, false, externalPageSettings.privacyUrl],
  [
    "the clinic's own page for one-time users",
    externalPageSettings,
    { isOneTimeUser: () => true },
    false,
    "https://clinic.example/guests",
  ],
  [
    "the clinic's own page for one-time users during their registration",
    externalPageSettings,
    {},
    true,
    "https://clinic.example/guests",
  ],
  ["the platform's page if the clinic has none", {}, {}, false, guestPageUrl],
  [
    "the platform's page after an external sign-in, even if the clinic has its own",
    externalPageSettings,
    externalSignInMembers,
    false,
    `${guestPageUrl}&ssoRegistration=true`,
  ],
  [
    "the platform's page for a registration after an external sign-in",
    {},
    externalSignInMembers,
    true,
    `${guestPageUrl}&ssoRegistration=true&otRegistration=true`,
  ],
])("the URL of the privacy policy opens %s", (_, settings, members, isRegistration, expectedUrl) => {
  // The row's members are spread last, so a row can replace the default `isSSOUser`.
  const { KIV } = createBookingKiv(settings, { isSSOUser: () => false, checkUserLanguage: () => "es", ...members });
  KIV.config.set({ accesspoint: { guest: { privacy: "https://clinic.example/guest.php?service=Privacy" } } });
  expect(getPrivacyPolicyUrl(KIV, isRegistration)).toBe(expectedUrl);
  // The flag is derived from the expected URL: `/guests` lacks "guest.php" and counts as external,
  // while `/guest.php?...` does not.
  expect(isPrivacyPolicyExternal(KIV, isRegistration)).toBe(!expectedUrl.includes("guest.php"));
});

it.each([
  ["a browser", false],
  ["the phone app", true],
])("opens the clinic's own privacy page after each click in %s", async (_, isPhoneApp) => {
  getPageGlobals().fromMobileApp = isPhoneApp;
  const openUrl = vi.fn();
  const app = createBookingKiv(
    {},
    {
      // One mock stands behind both ways of opening a page, so the same call count holds in the
      // browser and in the app.
      checkUserLanguage: () => "es",
      DM: { openURLNewTab: openUrl },
      bridge: { browserView: { isAvailable: async () => false }, inAppBrowser: { open: openUrl } },
    },
  );
  const store = createStoreWithSlots(app, slot());
  // The URL already has a query because the component appends `&lang=`.
  const privacy_url = "https://clinic.example/privacy?a=1";
  store.dispatch(setSelectedAvailabilities([slot({ privacy_url, generalPrivacyCommunicationType: "2" })]));
  // The field starts unaccepted and with an error, so the message can be seen to disappear later.
  store.dispatch(setBookingData({ privacy: makeBookingField<unknown>(false, { required: true, error: true }) }));
  render(
    <KivProvider value={app.KIV}>
      <Provider store={store}>
        <PrivacyConsent />
      </Provider>
    </KivProvider>,
  );
  // The second click proves that closing resets the open state; otherwise the link would work only
  // once. Opening may finish asynchronously, hence the wait.
  for (const clickCount of [1, 2]) {
    fireEvent.click(screen.getByRole("button", { name: "KIV Updated Privacy Policy" }));
    await waitFor(() => expect(openUrl).toHaveBeenCalledTimes(clickCount));
  }
  expect(openUrl.mock.calls[0]?.[0]).toBe(`${privacy_url}&lang=es`);
  expect(screen.queryByRole("dialog")).toBeNull();

  expect(screen.getByText("Privacy NO")).toBeTruthy();
  // The click dispatches the opposite of the current value, so `false` becomes `true`, and the
  // error goes with it.
  fireEvent.click(screen.getByRole("checkbox"));
  expect(store.getState().bookingData.privacy?.data).toBe(true);
  expect(screen.queryByText("Privacy NO")).toBeNull();
});
