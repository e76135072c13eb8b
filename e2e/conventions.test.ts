import { expect, test } from "vitest";
import type { Convention } from "../platform/kernel/conventions.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

interface ConventionTest {
  /** What users can still do on a platform that does not offer the convention. */
  title: string;
  run(): Promise<void>;
}

/** One test for each convention. It runs on a platform that offers all conventions except this one. */
const conventionTests: Record<Convention, ConventionTest> = {
  appointmentDocuments: {
    title: "a patient adds a document to an appointment, and the patient and the doctor see how many there are",
    async run() {
      const letter = { name: "letter.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
      const page = await app.open("#reservations", phone);
      await app.signIn(page);
      const appointment = page.getByRole("article").filter({ hasText: /Follow-up visit.*Anna Rinaldi/s });
      await appointment.click();
      await page.locator("input[type=file]").setInputFiles(letter);
      await page.getByRole("dialog").getByRole("checkbox").click();
      await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
      await page.getByText("letter.pdf").waitFor();
      expect(await page.getByText("could not be loaded").count()).toBe(0);
      await page.reload();
      await page.getByText("This appointment has one document").waitFor();

      const resid = /print\/(\d+)/.exec(page.url())?.[1];
      const doctorPage = await app.open("#login", desktop);
      await app.signIn(doctorPage, "doctor");
      await doctorPage.evaluate((id) => window.location.assign(`#agenda/${id}/summary`), resid);
      await doctorPage.getByText("This appointment has one document").waitFor();
    },
  },
  privacyAcceptance: {
    title: "a patient accepts a new privacy policy once after each sign-in",
    async run() {
      const minDate = Math.floor(app.platform.clinic.now().getTime() / 1000) - 60;
      app.platform.control({ settings: { keepPrivacyUpToDate: { enabled: 1, minDate } } });
      const page = await app.open("#reservations", phone);
      for (const _signIn of ["first", "second"]) {
        await app.signIn(page);
        await page.getByRole("checkbox").click();
        await page.getByRole("button", { name: "Accept and continue" }).click();
        await page.getByRole("article").first().waitFor();
        await page.reload();
        await page.getByRole("article").first().waitFor();
        app.platform.control({ advance: 9 * 3600 });
        await page.reload();
      }
    },
  },
  partialUserUpdates: {
    title: "a patient and the front desk change an address",
    async run() {
      const openForm = async (userName: string, route: string) => {
        const page = await app.open("#login", desktop);
        await app.signIn(page, userName);
        await page.evaluate((hash) => window.location.assign(hash), route);
        return page;
      };
      for (const page of [
        await openForm("patient", "#profile/details"),
        await openForm("operator", "#profile/admin/profile/1012"),
      ]) {
        await page.getByLabel("Street").fill("Via Cappello");
        await page.getByRole("button", { name: "Save", exact: true }).click();
        await page.getByText(/ha(ve|s) been saved/).waitFor();
      }
    },
  },
  repeatedIdentityData: {
    title: "a user from an identity provider reloads the page and corrects a phone number",
    async run() {
      const page = await app.open("", phone);
      await page.goto(`${app.platform.url}/demo/identity`);
      await page.getByRole("button", { name: "Go on as somebody new" }).click();
      const firstName = page.getByLabel("First name");
      await firstName.waitFor();
      await page.reload();
      await expect.poll(() => firstName.inputValue()).toBe("Sara");
      const phoneNumber = page.getByLabel("Mobile number");
      await phoneNumber.fill("+393205557799");
      await page.getByLabel("Email address").fill("sara.zanetti@demo.example");
      await page.getByRole("checkbox").first().check();
      const errors = { phone: "This number does not exist." };
      const refusal = { result: "ERROR", exception: "VELQUIN_VALIDATION_ERROR", msg: "Please check.", return: errors };
      app.platform.control({ fail: [{ match: "spid/users", answer: refusal }] });
      const registerButton = page.getByRole("button", { name: "Create an account" });
      await registerButton.click();
      await page.getByText(errors.phone).waitFor();
      await phoneNumber.fill("+393205557798");
      await registerButton.click();
      await page.waitForURL(/#search/);
    },
  },
  sessionLimits: {
    title: "a patient stays signed in while using the app, and is signed out after half an hour without input",
    async run() {
      app.platform.control({ sessionLimits: { idle: 0, absolute: 0 } });
      const page = await app.open("#reservations", phone);
      await app.signIn(page);
      const appointment = page.getByRole("article").first();
      await appointment.waitFor();
      for (let times = 0; times < 3; times++) {
        await app.advanceTime(20 * 60);
        await page.keyboard.press("Shift");
      }
      expect(await appointment.count()).toBe(1);
      await app.advanceTime(29.6 * 60);
      // Waits for the response, because the half hour begins with it.
      const keepButton = page.getByRole("button", { name: "Keep me signed in" });
      await Promise.all([page.waitForResponse(/\/sessions\?/), keepButton.click()]);
      await keepButton.waitFor({ state: "detached" });
      await app.advanceTime(20 * 60);
      expect(await appointment.count()).toBe(1);
      await app.advanceTime(11 * 60);
      await page.locator("input[type=password]").waitFor();
    },
  },
  accessTokens: {
    title: "a patient, staff and a doctor see a message instead of a document, a clinic's page or a calendar",
    async run() {
      const [button, url] = ["My invoice", `${app.platform.url}/demo/outside-record?from=app`];
      const reservationCustomButton = { enabled: 1, url, label: button };
      app.platform.control({ settings: { reservationCustomButton, reservationCustomButtonForceVisibility: 1 } });
      const page = await app.open("#reservations/print/7003", phone);
      await app.signIn(page);
      await page.getByRole("button", { name: button }).click();
      await page.getByText("Something went wrong").waitFor();

      const staffPage = await app.open("#login", desktop);
      await app.signIn(staffPage, "operator");
      await staffPage.evaluate(() => window.location.assign("#patients/print/7003"));
      await staffPage.getByText(button).click();
      await staffPage.getByText("Something went wrong").waitFor();

      const doctorPage = await app.open("#login", desktop);
      await app.signIn(doctorPage, "doctor");
      await doctorPage.evaluate(() => window.location.assign("#profile/details"));
      await doctorPage.getByRole("button", { name: /^GCal/ }).click();
      await doctorPage.getByText("Something went wrong").waitFor();
      const pages = [page, staffPage, doctorPage];
      expect(pages.filter((openPage) => openPage.url().includes("#login"))).toEqual([]);
    },
  },
  formPosts: {
    title: "a visitor opens a test result with its password, sends it by email, and writes to the clinic",
    async run() {
      const page = await app.open("?result_code=TT-4821&user_idnumber=RNLNNA84D52L781X#downloads", phone);
      const clickButton = (name: string) => page.getByRole("button", { name, exact: true }).click();
      await clickButton("Search");
      await page.getByLabel("Password", { exact: true }).fill("quercia-99");
      await clickButton("Show my results");
      await page.getByText("This password is not right").waitFor();
      await page.getByLabel("Password", { exact: true }).fill("quercia-27");
      await clickButton("Show my results");
      await clickButton("Send by email");
      await page.getByLabel("Email address").fill("practice@family-doctor.org");
      await clickButton("Send");
      await page.getByText("The email is on its way.").waitFor();

      await page.evaluate(() => window.location.assign("#contactus"));
      await page.getByLabel("Your message").fill("I cannot find my bill.");
      await page.getByRole("button", { name: /^Reason/ }).click();
      await page.getByText("A bill", { exact: true }).click();
      await page.getByLabel("Name").fill("Rosa Marin");
      await clickButton("Send");
      await page.getByRole("heading", { name: /We have your message/ }).waitFor();
    },
  },
  slotLocks: {
    title: "a patient chooses a free time and books it",
    async run() {
      const page = await app.open("#login", phone);
      await app.signIn(page);
      await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
      await getByTestId(page, "availabilities-slot-btn").filter({ visible: true }).first().click();
      await getByTestId(page, "summary-book-btn").click();
      await page.waitForURL(/#reservations/);
    },
  },
};

const testCases = Object.entries(conventionTests).map(([name, { title, run }]) => [name, title, run] as const);

test.each(testCases)("without the convention %s, %s", async (convention, _, run) => {
  app.platform.control({ conventions: { [convention]: false } });
  await run();
});

test.each([
  ["a 404 page", { status: 404, answer: "<h1>Not Found</h1>" }],
  ["an error", { answer: { result: "ERROR", msg: "Unknown request" } }],
  ["an exception", { answer: { result: "EXCEPTION", exception: "VELQUIN_UNKNOWN_REQUEST", msg: "Unknown request" } }],
])(
  "if the platform refuses unknown requests with %s, a patient accepts a new privacy policy and sees how many documents an appointment has",
  async (_, refusal) => {
    const { clinic } = app.platform;
    const letter = { downloadid: "1", filename: "letter.pdf", type: "3", content: "", custom_field: "" };
    appointments(clinic).get("7003")?.documents.push(letter);
    const minDate = Math.floor(clinic.now().getTime() / 1000) - 60;
    const unknownRequests = ["PUT users/1001/_privacy", "GET reservations/7003/downloads"];
    app.platform.control({
      settings: { keepPrivacyUpToDate: { enabled: 1, minDate } },
      fail: unknownRequests.map((match) => ({ match, times: 0, ...refusal })),
    });
    const page = await app.open("#reservations/print/7003", phone);
    await app.signIn(page);
    await page.getByRole("checkbox").click();
    await page.getByRole("button", { name: "Accept and continue" }).click();
    await page.getByText("This appointment has one document").waitFor();
  },
);
