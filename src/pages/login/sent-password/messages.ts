import type { SignInParameters } from "../sign-in/context.ts";

/** What is said above the sign-in form about a new password that the platform has sent, or will not send yet. */
export function shownBlocks({ status, media, attempt }: SignInParameters): string[] {
  const number = Number(attempt || 0);
  if (status === "duplicates") return [];
  if (status === "waiting") {
    if (number <= 1) return ["forgot-first-waiting-attempt"];
    return number === 2 ? ["forgot-second-waiting-attempt"] : [];
  }
  if (media === "email") return [number === 3 ? "forgot-third-attempt" : "forgot-email-attempt"];
  if (media !== "sms") return [];
  if (number === 1) {
    return status === "register"
      ? ["forgot-first-attempt-registration", "forgot-first-attempt"]
      : ["forgot-first-attempt"];
  }
  return number === 2 ? ["forgot-second-attempt"] : [];
}
