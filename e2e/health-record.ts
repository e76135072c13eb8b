import type { Page } from "playwright-core";
import { desktop, phone } from "./journey.ts";

/** What differs for a patient between the two front ends of the health record. */
export interface FrontEnd {
  query: string;
  /** Routes below the person's own. */
  list: string;
  episode(id: string): string;
  /** Where "back" leads from an open document of Anna's, step by step. */
  wayBack: string[];
  pages: Record<string, string>;
  acceptTerms(page: Page): Promise<void>;
  /** First with a mistake. */
  proveIdentity(page: Page): Promise<void>;
  chooseResult(page: Page): Promise<void>;
  askForDocument(page: Page): Promise<void>;
  startPayment(page: Page): Promise<void>;
  passcode: string;
  /** Opens the form for a link. */
  shareByLink(page: Page): Promise<void>;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const mismatch = (page: Page) => page.getByText("This does not match what we know").waitFor();

export const classic: FrontEnd = {
  query: "",
  list: "/timeline",
  episode: (id) => `/episodes/${id}`,
  wayBack: ["/documents/9201", "/episodes/8302", "/timeline"],
  pages: {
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
  async proveIdentity(page) {
    await page.getByLabel("Report number").fill("9201");
    await page.getByLabel("ID number").fill("wrong");
    await button(page, "Continue").click();
    await mismatch(page);
    await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
    await button(page, "Continue").click();
  },
  async chooseResult(page) {
    await page.getByText("Cholesterol test").click();
    await page.getByText("Cholesterol test result").click();
  },
  async askForDocument(page) {
    await button(page, "Request document").click();
    await page.getByText("You have requested this document").waitFor();
  },
  startPayment: (page) => button(page, /^Pay to open/).click(),
  passcode: "2468",
  async shareByLink(page) {
    await page.getByRole("link", { name: "Share" }).click();
    await page.getByRole("tab", { name: "By link" }).click();
  },
};

export const newer: FrontEnd = {
  query: "?enableNewDossier=1",
  list: "",
  episode: (id) => `/episode/${id}`,
  wayBack: ["/documents/9201", ""],
  pages: {
    "": "Cholesterol test",
    "/episode/8304": "Copy of your file",
    "/tag/Lungs/documents/9201": "Send this document to another doctor",
    "/documents/9205/viewer": "Download",
  },
  async acceptTerms(page) {
    await button(page, "Read the terms").click();
    await button(page, "Accept").click();
  },
  async proveIdentity(page) {
    await page.getByLabel("Report number").fill("1");
    await button(page, "Continue").click();
    await mismatch(page);
    await page.getByLabel("Report number").fill("9201");
    await button(page, "Continue").click();
  },
  chooseResult: (page) => page.getByText("Cholesterol test").click(),
  async askForDocument(page) {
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
  shareByLink: (page) => button(page, "Create a link").click(),
};

export const frontEnds: [name: string, front: FrontEnd][] = [
  ["the classic record", classic],
  ["the newer record", newer],
];

/** For `test.each`: both front ends on both kinds of screen. */
export const everywhere = frontEnds.flatMap(([name, front]): [string, FrontEnd, typeof phone][] => [
  [`${name} on a phone`, front, phone],
  [`${name} on a desktop`, front, desktop],
]);
