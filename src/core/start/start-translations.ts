/** Texts that may be needed before the translation files are loaded, or if they cannot be loaded. */
export const START_TRANSLATIONS: Record<string, string> = {
  "Device Not Secure":
    "The protection of this device has been switched off, so your health data would not be safe here. Please use another device, or call your clinic%{phone}.",
  "Kiv not allowed": "This is not possible right now. Please try again, or call the clinic%{phone}.",
  "Mobile App Do Upgrade": "Update the app",
  "Network Down": "You are offline. Check your connection and try again.",
  "Service Not Reachable":
    "The clinic cannot be reached online right now. Check your connection and try again in a moment.",
  "Start Slow": "This is taking longer than usual. We are still trying.",
  "Something Went Wrong": "Something went wrong. Please try again, or call your clinic%{phone}.",
  "Try now": "Try again now",
  "Search Again": "Search again",
  Close: "Close",
};
