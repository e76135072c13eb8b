/** Texts that may be needed before the phrase files have arrived, or when they cannot arrive at all. */
export const startPhrases: Record<string, string> = {
  "KIV App Device Offline On Start Message":
    "The app needs an internet connection to start. Please connect and try again.",
  "KIV App Device Offline On Start Title": "You are offline",
  "Kiv not allowed": "This is not possible at the moment. Please try again later, or call your clinic.",
  "Network Down": "You are offline. Please check your internet connection and try again.",
  "Something Went Wrong": "Something went wrong. Please try again, or call your clinic.",
  "Try now": "Try again",
  Retry: "Try again",
};
