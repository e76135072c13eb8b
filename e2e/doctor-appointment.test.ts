/*
 * Checks the work of a doctor with appointments: writing notes, holding a video visit,
 * prescribing, cancelling, booking a follow-up and moving through the agenda. Most tests take the
 * waiting video appointment from the platform's store, open the same appointment in the browser,
 * and then change the stored object or move the clock to see how the page follows. The page learns
 * about such changes when it refreshes, so a change has to be followed by app.advanceTime before
 * it is expected on the screen. Several tests use a second page for a colleague or the patient,
 * and look at what one user sees of the other's actions.
 */
import { expect, test } from "vitest";
import { appointmentStatus, paymentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import {
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

/** Returns the demo appointment whose patient is waiting for the doctor in front of the camera. */
const findVideoAppointment = () => {
  const appointment = [...appointments(app.platform.clinic).values()].find(
    ({ meeting_status }) => meeting_status === 3,
  );
  if (!appointment) throw new Error("No patient is waiting for a video appointment");
  // This is the stored object itself. Tests assign to its fields to change the appointment on the
  // platform, and read the fields to see what the app has done.
  return appointment;
};

/**
 * Goes through the sign-in and the agenda as a doctor would. The heading with the patient's name
 * shows that the page of the appointment is open.
 */
const openVideoAppointment = async (viewport?: typeof phone) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page, "doctor");
  await page.getByText("Video consultation").click();
  await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  return page;
};

test("a doctor's note survives a lost connection and a reload, and the video appointment is completed", async () => {
  const appointment = findVideoAppointment();
  const page = await openVideoAppointment();
  await page.getByText("The patient is waiting for you").waitFor();
  await page.getByRole("button", { name: "Note from the patient" }).click();
  await page.getByRole("dialog").getByText("The rash has come back").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Close" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });

  // The route below reads this flag for each request, so the connection can be cut and restored
  // without a new route. Attempts to save are aborted in both states; reading the notes works
  // again as soon as the flag is false.
  let isDisconnected = false;
  await page.route(/observations/, (route) =>
    isDisconnected || route.request().method() === "POST" ? route.abort() : route.fallback(),
  );
  await page.getByRole("button", { name: "Add note" }).click();
  await page.getByRole("textbox", { name: "Note on this appointment" }).fill("Contact eczema.\nCream twice a day.");
  // The page refreshes its data every 30 seconds.
  const refreshResponse = page.waitForResponse(/observations/);
  // One second more than the interval makes the refresh due. The typed text has to survive it,
  // because the field is open while new data arrives.
  await app.advanceTime(31);
  await refreshResponse;
  // From here on the app can neither save the note nor read the list of notes to find out whether
  // it was saved, which makes the result unknown.
  isDisconnected = true;
  await page.getByRole("button", { name: "Save", exact: true }).click();
  // While the result is unknown, the page does not say that the note was not saved.
  await page.getByRole("dialog").getByText("We do not know yet if your change to the notes has been saved").waitFor();
  // Saving still fails, but the notes can be read again. The app can now see that the note is
  // missing and replace the unknown result with a definite one.
  isDisconnected = false;
  await page.getByText("Your note has not been saved").waitFor();
  await expectAccessibleWithoutOverflow(page);

  // The block has to go before the draft is continued, because the second attempt to save must
  // reach the platform.
  await page.unroute(/observations/);
  await page.reload();
  await page.getByRole("button", { name: "Continue your unsaved note" }).click();
  // The field returns the line break as typed. The button for the saved note, expected below, has
  // a space there, because line breaks count as spaces in an accessible name.
  expect(await page.getByRole("textbox").inputValue()).toBe("Contact eczema.\nCream twice a day.");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Contact eczema. Cream twice a day." }).waitFor();
  // The button offers a new note again and no longer the unsaved one, so the draft was removed
  // after it had been saved.
  await page.getByRole("button", { name: "Add note" }).waitFor();

  // The meeting opens in a new window. Waiting for it starts before the click, because the event
  // could otherwise be missed.
  const meetingPage = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Start video visit" }).click();
  await (await meetingPage).getByText("Here the doctor would meet the patient.").waitFor();
  // The question about the result of the appointment can wait, also after a reload, because doctors write notes during
  // the meeting.
  await page.getByRole("button", { name: "Answer later" }).click();
  await page.reload();
  await page.getByRole("button", { name: "Enter how the video visit ended" }).click();
  await page.getByText("The video visit took place").click();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The page closes its dialog on its own, so the result is also read from the stored appointment.
  await expect.poll(() => appointment.is_pending).toBe(appointmentStatus.completed);
});

test("on a phone the dialogs for a prescription, a file and a cancellation name the patient", async () => {
  // The provider is set before the page opens. A later test uses another provider, whose script
  // has to be loaded first.
  app.platform.control({ settings: { defaultPrescriptionProvider: "nexodata" } });
  const appointment = findVideoAppointment();
  const page = await openVideoAppointment(phone);
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Write prescription" }).click();
  const prescriptionDialog = page.getByRole("dialog", { name: "Prescription" });
  await prescriptionDialog.getByText("Jacopo Villa").waitFor();
  // Clicking fails if one of the page's fixed bars covers the button.
  await prescriptionDialog.getByRole("button", { name: "Close" }).click();
  const scanFile = { name: "scan.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
  // Files are set on the input directly, which avoids the file chooser of the operating system.
  // Choosing a file opens a dialog, and that dialog has to name the patient before anything is
  // sent.
  await page.locator("input[type=file]").setInputFiles(scanFile);
  await page.getByRole("dialog").getByText("Jacopo Villa").waitFor();
  await page.keyboard.press("Escape");
  // On a phone the cancellation is behind this menu, whereas the desktop page in a later test
  // offers its button directly.
  await page.getByRole("button", { name: "More actions" }).click();
  await getByTestId(page, "summary-cancel").click();
  await page.getByRole("dialog").getByText("Jacopo Villa").waitFor();
  // The cancellation is so late that the platform does not refund the payment.
  await page.getByRole("dialog").getByText("If the clinic cancels, the clinic decides about a refund.").waitFor();
  await getByTestId(page, "summary-cancel-confirm").click();
  // The message begins with the patient's name, so that a doctor with several appointments can
  // tell which one was cancelled.
  await page.getByText(/^Jacopo Villa.*: The appointment is cancelled\.$/).waitFor();
  // The stored payment is still verified after the cancellation, which agrees with the sentence
  // about the refund in the dialog.
  expect(appointment.payment_status).toBe(paymentStatus.verified);
});

test("a printed prescription is listed with the files, an error of the prescription service is reported, and its window closes when the session expires", async () => {
  // The jump of 3600 seconds near the end goes beyond the idle limit set here, so the session
  // expires then. The failure has no method other than GET in its match and hits the script of the
  // provider once.
  app.platform.control({
    settings: { defaultPrescriptionProvider: "memed" },
    sessionLimits: { idle: 3000 },
    fail: [{ match: "GET providers/scripts/memed.js" }],
  });
  const page = await openVideoAppointment();
  const writeButton = page.getByRole("button", { name: "Write prescription" });
  await writeButton.click();
  await page.getByText("The prescription service does not answer").waitFor();
  // The second click has to load the script again. If the app remembered the failed attempt, the
  // service would stay unavailable until a reload.
  await writeButton.click();
  const prescriptionDialog = page.getByRole("dialog", { name: "Prescription" });
  await prescriptionDialog.getByText("Prescription for Jacopo Villa").waitFor();
  await prescriptionDialog.getByRole("button", { name: "Print" }).click();
  await prescriptionDialog.getByRole("button", { name: "Close" }).click();
  // Printing creates a file on the platform, and it has to appear in the list without a reload of
  // the page.
  await page.getByText("prescription-501.txt").waitFor();

  // The window of the prescription service must close when the session expires.
  await writeButton.click();
  await prescriptionDialog.waitFor();
  await app.advanceTime(3600);
  await page.waitForURL(/#login/);
  await page.getByText("You were signed out because the app was not used").waitFor();
  // The sign-in page alone is not enough: the window contains a patient's name and must not stay
  // open above it.
  await prescriptionDialog.waitFor({ state: "detached" });
});

test("an unsaved note is kept for its doctor, a colleague can change a note, and a long note prints completely", async () => {
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await openVideoAppointment();
  await page.getByRole("button", { name: "Add note" }).click();
  await page.getByRole("textbox", { name: "Note on this appointment" }).fill("Insulin 10 units");
  // The browser asks before closing the window, because the note would be lost.
  const leaveDialog = page.waitForEvent("dialog");
  // Playwright skips the page's own question when it closes a page, unless runBeforeUnload is set.
  await page.close({ runBeforeUnload: true });
  expect((await leaveDialog).type()).toBe("beforeunload");
  // Dismissing the question keeps the page open, so the test can go on with the same unsaved note.
  await (await leaveDialog).dismiss();
  // Closing the dialog of the note does not discard the text. It stays as a draft, which the steps
  // after the new sign-in look for.
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();

  await app.advanceTime(3600);
  await page.waitForURL(/#login/);
  // The next user reads that there is unsaved text, but not its content.
  await page.getByText("left something unsaved here. If that was you, sign in by Sunday 8 February, ").waitFor();
  await expectAccessibleWithoutOverflow(page);
  // The question has to come on the sign-in page too, because the draft of the signed-out doctor
  // still exists.
  const secondLeaveDialog = page.waitForEvent("dialog");
  await page.close({ runBeforeUnload: true });
  await (await secondLeaveDialog).dismiss();

  // The doctor finds her note after signing in. Signing out would delete it, so the app asks first.
  await app.signIn(page, "doctor");
  await page.getByRole("button", { name: "Back to appointments" }).click();
  // The agenda marks the appointment that has the draft. The row is found by its time, so a mark
  // on another appointment would not satisfy the test.
  await getByTestId(page, "agenda-appointment").filter({ hasText: "10:25" }).getByText("Note not saved").waitFor();
  // Starts to sign out twice: first from the agenda, then from the appointment's page.
  for (const isAlreadyOpen of [false, true]) {
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
    await page.getByRole("dialog").getByText("Your note about a patient has not been saved yet").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("button", { name: "Open the note" }).click();
    const noteField = page.getByRole("textbox", { name: "Note on this appointment" });
    // The field can appear before the draft is filled in, so its value is polled.
    await expect.poll(() => noteField.inputValue()).toBe("Insulin 10 units");
    if (!isAlreadyOpen) await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  }
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();

  // A colleague can change the note, because the platform stores no author. The colleague also writes another note.
  const colleaguePage = await app.open(`#${new URL(page.url()).hash.slice(1)}`);
  await app.signIn(colleaguePage, "head-doctor");
  await colleaguePage.getByRole("button", { name: /^Insulin 10 units/ }).click();
  await colleaguePage.getByRole("dialog").getByText("Jacopo Villa (18/05/1993), Wed 4 February, 10:25").waitFor();
  await colleaguePage.getByRole("button", { name: "Edit the note" }).click();
  // Typing with the keyboard goes to the element that has the focus. Without this wait the first
  // letters could be lost.
  await colleaguePage.locator("textarea:focus").waitFor();
  // Nothing places the cursor here. The result "Insulin 10 units a day" therefore also shows that
  // the field opens with the cursor at the end of the text.
  await colleaguePage.keyboard.type(" a day");
  // The doctor has the note open at the same time, and sees the changed text.
  await page.getByRole("button", { name: /^Insulin 10 units/ }).click();
  await colleaguePage.getByRole("button", { name: "Save", exact: true }).click();
  await colleaguePage.getByRole("button", { name: /^Insulin 10 units a day/ }).waitFor();
  // The doctor's open dialog learns of the colleague's change through the regular refresh, without
  // being closed.
  await app.advanceTime(31);
  await page.getByRole("dialog").getByText("Insulin 10 units a day").waitFor();
  await page.getByRole("button", { name: "Edit the note" }).click();
  // The field starts from the changed text. Starting from the old one would let the doctor undo
  // the colleague's change by saving.
  expect(await page.getByRole("textbox", { name: "Note on this appointment" }).inputValue()).toBe(
    "Insulin 10 units a day",
  );
  await colleaguePage.getByRole("button", { name: "Add note" }).click();
  // Sixty lines are meant to be longer than the dialog, so that a part of the note is out of sight
  // on the screen.
  await colleaguePage.getByRole("textbox", { name: "Note on this appointment" }).fill("Agreed\n".repeat(60));
  await colleaguePage.getByRole("button", { name: "Save", exact: true }).click();
  await colleaguePage.getByRole("button", { name: /^Agreed/ }).waitFor();
  // Both notes have to be listed, so the new note was added and did not replace the earlier one.
  await colleaguePage.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();

  // The whole note is printed, without the page around it.
  await colleaguePage.getByRole("button", { name: /^Agreed/ }).click();
  const noteDialog = colleaguePage.getByRole("dialog", { name: "Note on this appointment" });
  await noteDialog.waitFor();
  await colleaguePage.emulateMedia({ media: "print" });
  // Measures how much of the content around the dialog is cut off: a content height of 900 in a
  // box of 600 would give 300. On paper nobody can scroll, so the result has to be 0.
  const getHiddenHeight = () =>
    noteDialog.locator("..").evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
  await expect.poll(getHiddenHeight).toBe(0);
  // An open dialog can hide the rest of the page from role queries. Without includeHidden the
  // heading might not be found at all, and isVisible would return false without proving anything
  // about the print.
  expect(
    await colleaguePage.getByRole("heading", { name: "Notes", exact: true, includeHidden: true }).isVisible(),
  ).toBe(false);
});

test("an agenda that shows only the doctor's own appointments says how many others are hidden, and can show them", async () => {
  const colleaguePage = await app.open("#agenda");
  await app.signIn(colleaguePage, "head-doctor");
  // Searches for a patient who has appointments only with colleagues. A setting of the agenda shows them.
  await colleaguePage.getByRole("status").getByText("Wednesday 4 February: No appointments of your own.").waitFor();
  // A part of the name is enough for the search. The result is then picked by the date of birth,
  // which tells apart patients with similar names.
  await colleaguePage.getByPlaceholder("Find a patient").fill("Leo Rin");
  await colleaguePage.getByText(/^03\/09\/2016/).click();
  await colleaguePage.getByText("No appointments of your own. To see your colleagues’ appointments").waitFor();
  await colleaguePage.getByRole("button", { name: "Settings" }).click();
  await colleaguePage.getByRole("switch", { name: "Only my own appointments" }).click();
  await getByTestId(colleaguePage, "agenda-appointment").first().waitFor();
  const [leosAppointment] = [...appointments(app.platform.clinic).values()].filter(({ userid }) => userid === "1002");
  // Gives one of Leo's appointments to the doctor who is signed in here. The list of own
  // appointments should then have exactly one entry.
  Object.assign(leosAppointment ?? {}, { resourceid: "302" });
  // The changed appointment reaches the agenda with the next refresh, so this has to happen before
  // the filter is switched on again.
  await app.advanceTime(31);
  await colleaguePage.getByRole("switch", { name: "Only my own appointments" }).click();
  // The pattern accepts the singular and the plural, so the test does not depend on how many
  // appointments of colleagues are hidden.
  await colleaguePage.getByText(/with (a colleague|colleagues) (is|are) not shown/).waitFor();
  expect(await getByTestId(colleaguePage, "agenda-appointment").count()).toBe(1);
});

test("two doctors at one computer each find only their own unsaved note", async () => {
  const page = await openVideoAppointment();
  const appointmentRoute = new URL(page.url()).hash;
  // Pages with an unsaved note ask before they are left. Accepting lets the navigation go on, as
  // if the user had confirmed it.
  page.on("dialog", (leaveDialog) => leaveDialog.accept());
  // Goes to the appointment explicitly after the sign-in, so the helper does not depend on the
  // page that the app opens for a user. The menu shows that the sign-in is complete before the
  // route changes.
  const signInAndReopen = async (userName: string) => {
    await app.signIn(page, userName);
    await getByTestId(page, "logged-user-menu").waitFor();
    await page.evaluate((hash) => location.assign(hash), appointmentRoute);
    await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  };
  const noteField = page.getByRole("textbox", { name: "Note on this appointment" });
  // Leaves the text unsaved on purpose. The nine hours end the session, so each call finishes on
  // the sign-in page with the note kept as a draft.
  const writeNote = async (noteText: string) => {
    await page.getByRole("button", { name: "Add note" }).click();
    await noteField.fill(noteText);
    await app.advanceTime(9 * 3600);
    // The same message with the same deadline is expected after both calls, although the second
    // comes nine hours after the first.
    await page
      .getByText("left something unsaved here. If that was you, sign in by Sunday 8 February, 9:00 to continue.")
      .waitFor();
  };
  const openUnsavedNote = async () => {
    await page.getByRole("button", { name: "Continue your unsaved note" }).click();
    return noteField.inputValue();
  };
  // Stops after the click, because the next step depends on the user: without an unsaved note the
  // sign-out goes through, and with one the app asks first.
  const signOut = async () => {
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
  };

  await writeNote("Insulin 10 units");
  // The colleague opens the same appointment on the same computer while the doctor's draft exists.
  // The button there still says "Add note", so the draft of the other user is not offered.
  await signInAndReopen("head-doctor");
  await writeNote("Metformin");
  await signInAndReopen("doctor");
  // The newer draft of the colleague has neither replaced the doctor's text nor appeared in its
  // place.
  expect(await openUnsavedNote()).toBe("Insulin 10 units");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();
  await signOut();
  // The doctor has saved her note, so she is not asked anything. The message that remains is about
  // the colleague's draft, which her sign-out must leave alone.
  await page.getByText("left something unsaved here").waitFor();

  // Signing out deletes only the user's own unsaved notes, after a question.
  await signInAndReopen("head-doctor");
  expect(await openUnsavedNote()).toBe("Metformin");
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  await signOut();
  await page.getByRole("dialog").getByRole("button", { name: "Sign out" }).click();
  await page.waitForURL(/#login/);
  // count() does not wait, so the sign-in form has to be complete before the next line checks that
  // the message is gone.
  await page.getByLabel(/^Email or mobile/).waitFor();
  expect(await page.getByText("left something unsaved here").count()).toBe(0);
  // The text must be gone from the browser's storage and not just from the screen, because the
  // next user sits at the same computer.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain("Metformin");
});

test("a doctor's page refreshes for hours: it shows a waiting patient, new documents, and the next day's list", async () => {
  // With both limits at 0 the session lasts through the jumps of three and twenty hours below.
  // Otherwise the sign-in page would replace the page under test.
  app.platform.control({ sessionLimits: { idle: 0, absolute: 0 } });
  const appointment = findVideoAppointment();
  // Moves the appointment three hours later and lets the clock follow by the same three hours. The
  // appointment is then as near as at the start, but the page has been open for a long time.
  Object.assign(appointment, {
    meeting_status: 0,
    start: appointment.start + 3 * 3600,
    end: appointment.end + 3 * 3600,
  });
  const page = await openVideoAppointment();
  await app.advanceTime(3 * 3600);
  await page.getByText("The patient has not joined yet").waitFor();
  // Lets the patient join through the demo platform, without a second browser page.
  await fetch(`${app.platform.url}/demo/meeting/${appointment.resid}/join`);
  const picture = { downloadid: "90001", filename: "rash.jpg", type: "3", content: "data:,", custom_field: "" };
  appointment.documents.push(picture);
  app.platform.control({ people: { [appointment.userid]: { email: "jacopo@new.example" } } });
  // One refresh has to bring three changes at once: the patient who joined, the new document and
  // the new email address.
  await app.advanceTime(31);
  await page.getByText("The patient is waiting for you").waitFor();
  await page.getByText("rash.jpg").waitFor();
  await page.getByRole("button", { name: "Send video link" }).click();
  // The address was changed after the page had opened, so a value remembered from the start would
  // send the link to the old address.
  expect(await page.getByLabel("Send to").inputValue()).toBe("jacopo@new.example");
  await page.getByRole("button", { name: "Cancel", exact: true }).click();

  const backButton = page.getByRole("button", { name: "Back to appointments" });
  await backButton.click();
  await page.getByText("Marta Gallo").click();
  await page.getByRole("button", { name: "Add a document" }).waitFor();
  // Finds the stored appointment that belongs to the open page. The slashes on both sides prevent
  // a match with a part of a longer number, such as 12 in 123.
  const onSiteAppointment = [...appointments(app.platform.clinic).values()].find(({ resid }) =>
    page.url().includes(`/${resid}/`),
  );
  onSiteAppointment?.documents.push({ ...picture, filename: "blood test.pdf" });
  await app.advanceTime(31);
  // The same refresh also has to work for an appointment at the clinic, which has no video visit.
  await page.getByText("blood test.pdf").waitFor();

  await backButton.click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
  // The front desk books an appointment for a patient who has just arrived.
  const { clinic } = app.platform;
  // The new appointment starts three minutes from now and lasts twenty minutes, so it belongs to
  // the day on the screen.
  const start = clinic.wallSeconds() + 180;
  // Copies the video appointment and replaces what has to differ. Without a new identifier the
  // copy would overwrite the original in the store.
  const newAppointment = { ...appointment, resid: clinic.newId(), userid: "1002", start, end: start + 1200 };
  appointments(clinic).set(newAppointment.resid, newAppointment);
  await app.advanceTime(31);
  await page.getByText("Leo Rinaldi").waitFor();
  // Together with the earlier jumps this passes midnight while the page is hidden. On return the
  // list has to show the new day and not the one that was open.
  await app.hideAndReturn(page, 20 * 3600);
  await page.getByRole("heading", { name: /^Thursday 5 February/ }).waitFor();
});

test("a doctor sees that an appointment was rescheduled, and can copy the note after a colleague has taken over the appointment", async () => {
  const appointment = findVideoAppointment();
  const page = await openVideoAppointment(phone);
  // Closes the note without saving it, so the draft exists throughout the test. Waiting for the
  // dialog to go keeps it from covering the next button.
  const writeNote = async (text: string) => {
    await page.getByRole("button", { name: "Add note" }).click();
    await page.getByRole("textbox", { name: "Note on this appointment" }).fill(text);
    await page.getByRole("button", { name: "Close" }).click();
    await page.getByRole("dialog").waitFor({ state: "detached" });
  };
  await writeNote("Contact eczema.");
  await page.getByRole("button", { name: "Start video visit" }).click();
  const noShowOption = page.getByRole("dialog").getByText("The patient did not come");
  await noShowOption.waitFor();
  const daySeconds = 86_400;
  // Adds 86,400 seconds, which is one day, so Wednesday 4 February becomes Thursday 5 February at
  // the same time.
  Object.assign(appointment, { start: appointment.start + daySeconds, end: appointment.end + daySeconds });
  await app.advanceTime(31);
  await page.getByText(/has been moved. It is now on Thu 5 February/).waitFor();
  // The question about a missed appointment closes, because the appointment is now tomorrow.
  await noShowOption.waitFor({ state: "detached" });
  // The button that asks for the result has to go as well. Otherwise the doctor could mark
  // tomorrow's appointment as missed.
  expect(await page.getByRole("button", { name: "Enter how the video visit ended" }).count()).toBe(0);
  // Hands the appointment to a colleague while the doctor still has an unsaved note on it.
  appointment.resourceid = "302";
  await app.advanceTime(31);
  await page.getByText("A colleague may have it now").waitFor();

  await page.goBack();
  // On a phone the button for signing out is inside the menu, so the menu has to be opened first.
  await page.getByRole("button", { name: "Menu" }).click();
  await getByTestId(page, "logout-button").click();
  // The doctor no longer has the appointment, so the note opens as text that can be copied or
  // deleted. The patient's name next to it tells her where it belongs.
  await page.getByRole("button", { name: "Open the note" }).click();
  await page.getByText("Contact eczema.").waitFor();
  await page.getByText(/^Jacopo Villa/).waitFor();
  await expectAccessibleWithoutOverflow(page);
  // Writing to the clipboard needs a permission in the browser, and a test cannot answer the
  // browser's own question.
  await page.context().grantPermissions(["clipboard-write"]);
  await page.getByRole("button", { name: "Copy the text" }).click();
  await page.getByText("The text is copied.").waitFor();
  await page.getByRole("button", { name: "Delete the note" }).click();
  // The first click asks for confirmation, and the button with the same name inside the dialog
  // deletes the draft.
  await page.getByRole("dialog").getByRole("button", { name: "Delete the note" }).click();
  await page.getByText("Contact eczema.").waitFor({ state: "detached" });
});

test("a doctor who cancels reads what happens to the patient's other appointments", async () => {
  const { clinic } = app.platform;
  const appointment = findVideoAppointment();
  const page = await openVideoAppointment();
  const hourSeconds = 3600;
  // Adds a copy of the video appointment one hour later. The changed fields come last, so a caller
  // can replace each of the values set before them.
  const addAppointment = (changedFields: object) => {
    const resid = clinic.newId();
    const [start, end] = [appointment.start + hourSeconds, appointment.end + hourSeconds];
    appointments(clinic).set(resid, { ...appointment, resid, start, end, meeting_status: 0, ...changedFields });
  };
  // Has to be set before the copies are made, because they take over the fields of this
  // appointment. That is why the second copy clears the value again: it is to be linked by
  // "replaceable_resid" alone.
  appointment.bundle_setid = "S9";
  addAppointment({ bundle_setid: "S9" });
  addAppointment({ bundle_setid: "", replaceable_resid: appointment.resid });
  await getByTestId(page, "summary-cancel").click();
  const cancelDialog = page.getByRole("dialog");
  // Two separate facts have to be in the dialog: one about the appointments booked together, and
  // one about the earlier time that the patient still has.
  await cancelDialog.getByText("the others stay booked").waitFor();
  await cancelDialog.getByText("The patient still has the earlier time").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await getByTestId(page, "summary-cancel-confirm").click();
  await expect.poll(() => appointment.is_pending).toBe(appointmentStatus.cancelledByClinic);
  // The same sentence stands in the dialog, so the dialog has to be gone before the next line can
  // find it on the page itself.
  await cancelDialog.waitFor({ state: "detached" });
  await page.getByText("The patient still has the earlier time").waitFor();
});

test("on a phone going back from an appointment shows the day, not the follow-up that was booked from it", async () => {
  const page = await openVideoAppointment(phone);
  // Locators are evaluated when they are used, so this one can be defined here and clicked much
  // later on the same page.
  const backButton = page.getByRole("button", { name: "Appointments" }).first();
  const appointment = findVideoAppointment();
  await page.getByRole("button", { name: "New appointment" }).click();
  await page.waitForURL(/#search/);
  // The date has the day first, so 02/03/2026 is Monday 2 March. The query also names the patient,
  // so the doctor books without having to search for him.
  const slotQuery = `activityid=102&resourceid=301&userid=${appointment.userid}&start_date=02/03/2026`;
  await page.evaluate(
    (query) => window.location.assign(`#availabilities/query/${encodeURIComponent(query)}`),
    slotQuery,
  );
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  await getByTestId(page, "back-to-visit").click();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  // The app's own button leads to the day although the follow-up is the previous entry in the
  // browser's history. The steps below show that the history itself still holds that entry.
  await backButton.click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();

  // Going back shows the current appointment, then the new one, and then the finished booking.
  await page.goBack();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  await page.goBack();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  await page.goBack();
  // The dots in the pattern match any character, so the slashes in the date of birth are accepted.
  await page.getByText(/^Jacopo Villa \(18.05.1993\): The appointment is booked\.$/).waitFor();
});

test("a doctor returns to today's patients after booking a follow-up", async () => {
  const page = await openVideoAppointment();
  const appointment = findVideoAppointment();
  await page.getByRole("button", { name: "New appointment" }).click();
  await page.waitForURL(/#search/);
  const slotQuery = `activityid=102&resourceid=301&userid=${appointment.userid}&start_date=02/03/2026`;
  await page.evaluate(
    (query) => window.location.assign(`#availabilities/query/${encodeURIComponent(query)}`),
    slotQuery,
  );
  // Waits for the day of the query, so that the first slot is one of 2 March and not of a list
  // that is still changing.
  await page.getByRole("heading", { name: "Monday 2 March" }).waitFor();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  // The doctor returns to the current patient, because the note about this patient is not written yet.
  await page.getByRole("button", { name: "Back to the appointment of Jacopo Villa, Wed 4 February, 10:25" }).click();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  // The doctor can write a note during a phone call.
  await page.getByRole("button", { name: "Call now" }).click();
  await page.getByText("The line is busy").waitFor();
  await page.getByRole("button", { name: "Add note" }).click();
  // The first call fails and the second gets through, both times with the patient of the open
  // appointment. The note stays open meanwhile, so the call must not close it.
  await page.getByRole("button", { name: "Call again" }).click();
  await page.getByText("On the phone with Jacopo Villa").waitFor();
  await page.getByRole("button", { name: "Hang up" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  // Goes back to the new appointment on purpose. Its button also has to lead to the current day
  // and not to 2 March.
  await page.goBack();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  await page.getByRole("button", { name: "Back to appointments" }).click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
  // Moves one day ahead and back, to show that the agenda can still be used after the detour
  // through the booking.
  await page.getByRole("button", { name: "The day after" }).click();
  await page
    .getByRole("status")
    .getByText(/^Thursday 5 February: /)
    .waitFor();
  await page.getByRole("button", { name: "The day before" }).click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();

  // The printed list contains all patients, whatever the scroll position of the page.
  await page.setViewportSize({ width: 1280, height: 500 });
  await page.emulateMedia({ media: "print" });
  const firstAppointment = getByTestId(page, "agenda-appointment").first();
  await firstAppointment.evaluate((row) => window.scrollTo(0, row.getBoundingClientRect().top));
  // Rows outside the visible area could be missing or cut off in the print. The check is repeated,
  // because the layout may need a moment after scrolling.
  await expect.poll(() => isVisibleOnScreen(firstAppointment)).toBe(true);
});

test.each(viewports)("on %s a doctor returns to the same place in the list of a past day", async (_, viewport) => {
  const appointment = findVideoAppointment();
  const daySeconds = 86_400;
  const { clinic } = app.platform;
  // The 25 appointments begin one day earlier, five minutes apart. The last one starts 24 * 300 =
  // 7200 seconds after the first, so at 12:25 if the first is at 10:25.
  for (let index = 0; index < 25; index++) {
    const start = appointment.start - daySeconds + index * 300;
    // Gets its own empty list of documents. The copies would otherwise share the list of the
    // original appointment.
    const earlierAppointment = { ...appointment, resid: clinic.newId(), start, end: start + 300, documents: [] };
    appointments(clinic).set(earlierAppointment.resid, earlierAppointment);
  }
  const page = await app.open("#agenda", viewport);
  await app.signIn(page, "doctor");
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
  await page.getByRole("button", { name: "The day before" }).click();
  await page.getByRole("heading", { name: /^Tuesday 3 February/ }).waitFor();
  // Refers to the last row at the time of use, so after the return it is looked up again in the
  // new list.
  const lastAppointment = getByTestId(page, "agenda-appointment").last();
  await lastAppointment.click();
  await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  await page.getByRole("button", { name: viewport === phone ? "Appointments" : "Back to appointments" }).click();
  await page.getByRole("heading", { name: /^Tuesday 3 February/ }).waitFor();
  // The row was at the end of a long list. It is visible after the return only if the day and the
  // scroll position were both restored.
  await expect.poll(() => isVisibleOnScreen(lastAppointment)).toBe(true);
});

test("nobody can join a cancelled video appointment, and the next morning the doctor sees that day's patients", async () => {
  app.platform.control({ settings: { enableKivSummonPatientButton: 1 } });
  const appointment = findVideoAppointment();
  const patientPage = await app.open(`#reservations/print/${appointment.resid}`, phone);
  await app.signIn(patientPage, "jacopo.villa");
  const page = await openVideoAppointment();
  // The patient and the doctor have a button with the same name, so one helper serves both pages.
  const getStartButton = (targetPage: typeof page) => targetPage.getByRole("button", { name: "Start video visit" });
  await getStartButton(patientPage).waitFor();
  const callInButton = page.getByRole("button", { name: "Call patient in" });
  await callInButton.waitFor();
  // The patient can join although the app cannot refresh the appointment.
  await patientPage.route(/reservations\/\d+/, (route) => route.abort());
  // Waiting on the patient's own context makes sure that the window was opened from the patient's
  // page.
  const meetingPage = patientPage.context().waitForEvent("page");
  await getStartButton(patientPage).click();
  await (await meetingPage).getByText("Here the video visit with your doctor would begin.").waitFor();
  // The app must be able to read the appointment again, because the next steps expect the
  // patient's page to notice the cancellation.
  await patientPage.unroute(/reservations\/\d+/);

  // Changes the store directly, so the two pages still offer the video visit and learn of the
  // cancellation when somebody clicks.
  appointment.is_pending = appointmentStatus.cancelledByClinic;
  for (const targetPage of [patientPage, page]) {
    await getStartButton(targetPage).click();
    await targetPage.getByText("This appointment has already been cancelled.").waitFor();
    await getStartButton(targetPage).waitFor({ state: "detached" });
  }
  // The patient has the app and the meeting from before the cancellation. The doctor has the app
  // alone, so the last clicks left no further window open.
  expect(patientPage.context().pages()).toHaveLength(2);
  expect(page.context().pages()).toHaveLength(1);
  // Calling in the patient also has to be impossible now, although nobody clicked that button.
  expect(await callInButton.count()).toBe(0);

  await app.advanceTime(20 * 3600);
  await page.waitForURL(/#login/);
  await app.signIn(page, "doctor");
  // After the night the sign-in returns to the appointment that was open. Its button for going
  // back must then lead to Thursday and not to the day of that appointment.
  await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  await page.getByRole("button", { name: "Back to appointments" }).click();
  await page.getByRole("heading", { name: /^Thursday 5 February/ }).waitFor();
});
