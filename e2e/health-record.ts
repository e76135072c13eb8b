import type { Page } from "playwright-core";
import { desktop, phone } from "./setup.ts";

/** Routes, texts and steps that differ between the classic and the newer health record of a patient. */
export interface HealthRecordPageObject {
  query: string;
  /** The part after the person's id in the route of the episode list. */
  episodeListRoute: string;
  getEpisodeRoute(id: string): string;
  /**
   * Routes to which the back button leads from Anna's document, in this order. Each is the part after the person's id.
   */
  backRoutes: string[];
  textsByRoute: Record<string, string>;
  acceptTerms(page: Page): Promise<void>;
  /** Enters a wrong report or ID number, waits for the message, and then enters the right number. */
  enterWrongThenRightNumber(page: Page): Promise<void>;
  openResult(page: Page): Promise<void>;
  requestDocument(page: Page): Promise<void>;
  startPayment(page: Page): Promise<void>;
  passcode: string;
  /** Opens the form that creates a link to the document. */
  openLinkForm(page: Page): Promise<void>;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const waitForMismatchAlert = (page: Page) => page.getByText("This does not match what we know").waitFor();

export const classicRecordPageObject: HealthRecordPageObject = {
  query: "",
  episodeListRoute: "/timeline",
  getEpisodeRoute: (id) => `/episodes/${id}`,
  backRoutes: ["/documents/9201", "/episodes/8302", "/timeline"],
  textsByRoute: {
    "/timeline": "Cholesterol test",
    "/timeline/tag/Lungs": "Chest X-ray",
    "/episodes/8304": "Copy of your file",
    "/documents/9201": "All values are as they should be.",
    "/documents/9201/viewer": "Page 1 of 1",
    "/sendByEmail/9201": "Who should get it?",
  },
  async acceptTerms(page) {
    await page.getByLabel(/I have read the terms/).check();
    await button(page, "Accept").click();
  },
  async enterWrongThenRightNumber(page) {
    await page.getByLabel("Report number").fill("9201");
    await page.getByLabel("ID number").fill("wrong");
    await button(page, "Continue").click();
    await waitForMismatchAlert(page);
    await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
    await button(page, "Continue").click();
  },
  async openResult(page) {
    await page.getByText("Cholesterol test").click();
    await page.getByText("Cholesterol test result").click();
  },
  async requestDocument(page) {
    await button(page, "Request document").click();
    await page.getByText("You have requested this document").waitFor();
  },
  startPayment: (page) => button(page, /^Pay to open/).click(),
  passcode: "2468",
  async openLinkForm(page) {
    await page.getByRole("link", { name: "Share" }).click();
    await page.getByRole("tab", { name: "By link" }).click();
  },
};

export const newerRecordPageObject: HealthRecordPageObject = {
  query: "?enableNewDossier=1",
  episodeListRoute: "",
  getEpisodeRoute: (id) => `/episode/${id}`,
  backRoutes: ["/documents/9201", ""],
  textsByRoute: {
    "": "Cholesterol test",
    "/episode/8304": "Copy of your file",
    "/tag/Lungs/documents/9201": "Send this document to another doctor",
    "/documents/9205/viewer": "Download",
  },
  async acceptTerms(page) {
    await button(page, "Read the terms").click();
    await button(page, "Accept").click();
  },
  async enterWrongThenRightNumber(page) {
    await page.getByLabel("Report number").fill("1");
    await button(page, "Continue").click();
    await waitForMismatchAlert(page);
    await page.getByLabel("Report number").fill("9201");
    await button(page, "Continue").click();
  },
  openResult: (page) => page.getByText("Cholesterol test").click(),
  async requestDocument(page) {
    await page.getByText("Copy of your file").click();
    await button(page, "Request document").click();
    await button(page, /^Requested on/).waitFor();
    await page.goBack();
  },
  async startPayment(page) {
    await page.getByText("Sleep report").click();
    await button(page, /^Pay €/).click();
  },
  passcode: "246813",
  openLinkForm: (page) => button(page, "Create a link").click(),
};

export const healthRecordPageObjects: [name: string, pageObject: HealthRecordPageObject][] = [
  ["the classic record", classicRecordPageObject],
  ["the newer record", newerRecordPageObject],
];

/** Both versions of the health record on a phone and on a desktop, for `test.each`. */
export const versionsAndViewports = healthRecordPageObjects.flatMap(
  ([name, pageObject]): [string, HealthRecordPageObject, typeof phone][] => [
    [`${name} on a phone`, pageObject, phone],
    [`${name} on a desktop`, pageObject, desktop],
  ],
);
