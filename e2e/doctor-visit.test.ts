/*
 * Drives a doctor's work on an appointment in a real browser: notes, video visits, prescriptions,
 * cancellations, follow-ups and the agenda around them. The tests act on the page by the roles and
 * texts that a user meets, and reach behind it into the platform's store to change an appointment
 * or to check what became of it. Both sides meet in one demo appointment: openVisit shows it on a
 * page, videoVisit hands out the stored object. A change in the store reaches an open page when
 * its next refresh comes round, so tests change data first, then move the time on, then wait for
 * the text. The expected names, dates and hours belong to the demo data and hold only as long as
 * that stays the same.
 */
import { expect, test } from "vitest";
import { payment, pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

/**
 * Shared by the tests below. The platform behind it is looked up inside the tests and helpers, at
 * the time they run, and not while this module loads.
 */
const app = journeys();

/** Of the demo: a patient who waits for the doctor in front of the camera. */
const videoVisit = () => {
  // What comes back is the object in the store, not a copy: a test that assigns to it changes the
  // appointment for the platform too, and reading it later gives the present state. Call this
  // before changing meeting_status, because the search goes by that value.
  const visit = [...appointments(app.platform.clinic).values()].find(({ meeting_status }) => meeting_status === 3);
  // Stops at the cause if the demo data changes; otherwise a test would fail later on a property
  // of undefined. It also rules undefined out of the return type.
  if (!visit) throw new Error("Nobody waits for a video visit");
  return visit;
};

const openVisit = async (viewport?: typeof phone) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page, "doctor");
  // A click needs exactly one match, so the day's list may hold only one entry with this text.
  await page.getByText("Video consultation").click();
  // Callers may use the visit's page at once, because the heading has been waited for here.
  await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  return page;
};

test("a doctor's note outlasts a lost connection and a reload, and the video visit is closed", async () => {
  const visit = videoVisit();
  const page = await openVisit();
  await page.getByText("The patient is waiting for you").waitFor();
  await page.getByRole("button", { name: "Note from the patient" }).click();
  await page.getByRole("dialog").getByText("The rash has come back").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Close" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });

  // The handler below reads this variable at each request, so the connection can be cut and
  // restored by assignment, without registering the route again.
  let isAway = false;
  // Writing and reading fail separately: a POST is aborted throughout, while a GET goes through as
  // long as isAway is false. That lets the page refresh once with the note half written, before
  // reading fails as well.
  await page.route(/observations/, (route) =>
    isAway || route.request().method() === "POST" ? route.abort() : route.fallback(),
  );
  await page.getByRole("button", { name: "Add note" }).click();
  await page.getByRole("textbox", { name: "Note on this appointment" }).fill("Contact eczema.\nCream twice a day.");
  // The page looks at the waiting room every half minute.
  const refreshed = page.waitForResponse(/observations/);
  // 31 seconds is just past the half minute. The wait for the response was set up before this,
  // since a response that came earlier would be missed.
  await app.pass(31);
  await refreshed;
  // With reading cut off as well, the page can neither save the note nor look up whether it
  // arrived, which is the state that the next message is about.
  isAway = true;
  await page.getByRole("button", { name: "Save", exact: true }).click();
  // Nobody is told that a note is not saved as long as it may be.
  await page.getByRole("dialog").getByText("We do not know yet if your change to the notes has been saved").waitFor();
  // Reading works again while the POST still fails, so the page can find out that the note is not
  // there and may say so.
  isAway = false;
  await page.getByText("Your note has not been saved").waitFor();
  await expectNoBarriers(page);

  // Lets the second attempt to save get through. The reload comes before it, so the text has to
  // come from somewhere that outlives the page's memory.
  await page.unroute(/observations/);
  await page.reload();
  await page.getByRole("button", { name: "Continue your unsaved note" }).click();
  expect(await page.getByRole("textbox").inputValue()).toBe("Contact eczema.\nCream twice a day.");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The line break in the note counts as a space in a button's accessible name, hence one line
  // here and two in the text box above.
  await page.getByRole("button", { name: "Contact eczema. Cream twice a day." }).waitFor();
  await page.getByRole("button", { name: "Add note" }).waitFor();

  // The wait for the new window starts before the click and is awaited after it. Awaiting it here
  // would hang, as nothing has opened a window yet.
  const opening = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Start video visit" }).click();
  await (await opening).getByText("Here the doctor would meet the patient.").waitFor();
  // Notes are written during the meeting, and the question waits, also over a reload.
  await page.getByRole("button", { name: "Answer later" }).click();
  await page.reload();
  await page.getByRole("button", { name: "Enter how the video visit ended" }).click();
  await page.getByText("The video visit took place").click();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // Polls, because the store changes on the platform's side and not in step with the window
  // closing.
  await expect.poll(() => visit.is_pending).toBe(pending.completed);
});

test("a doctor on a phone leaves a prescription, adds a file and cancels a visit, and each window names the patient", async () => {
  // Set before the page is opened, so that the page starts out with this provider.
  app.platform.control({ settings: { defaultPrescriptionProvider: "nexodata" } });
  const visit = videoVisit();
  const page = await openVisit(phone);
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Write prescription" }).click();
  const service = page.getByRole("dialog", { name: "Prescription" });
  await service.getByText("Jacopo Villa").waitFor();
  // Not below the bars at the edges.
  await service.getByRole("button", { name: "Close" }).click();
  // A file made in memory, with no more than the first bytes of a PDF, so the test needs no file
  // on disk.
  const scan = { name: "scan.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
  // Sets the file on the input directly; no file chooser of the system opens, which a test could
  // not operate.
  await page.locator("input[type=file]").setInputFiles(scan);
  await page.getByRole("dialog").getByText("Jacopo Villa").waitFor();
  // The file is not confirmed: what counts here is whose name the window shows. It has to be gone
  // before the next button can be clicked.
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "More actions" }).click();
  await hook(page, "summary-cancel").click();
  await page.getByRole("dialog").getByText("Jacopo Villa").waitFor();
  // So late, the platform keeps what was paid.
  await page.getByRole("dialog").getByText("If the clinic cancels, the clinic decides about a refund.").waitFor();
  await hook(page, "summary-cancel-confirm").click();
  await page.getByText(/^Jacopo Villa.*: The appointment is cancelled\.$/).waitFor();
  // Read once, without polling, since the message about the cancellation has been waited for. The
  // visit is cancelled and its payment stays as it was.
  expect(visit.payment_status).toBe(payment.verified);
});

test("a prescription that was printed stands among the files; a service that is missing is told, and its window ends with the session", async () => {
  // The failure is meant for the first attempt: the test counts on the second click on the same
  // button getting through. The idle limit of 3000 seconds is there for the end of the test, where
  // 3600 pass.
  app.platform.control({
    settings: { defaultPrescriptionProvider: "memed" },
    sessionLimits: { idle: 3000 },
    fail: [{ match: "GET providers/scripts/memed.js" }],
  });
  const page = await openVisit();
  // A locator is looked up anew at each use, so this one serves for three clicks although the page
  // changes in between.
  const write = page.getByRole("button", { name: "Write prescription" });
  await write.click();
  await page.getByText("The prescription service does not answer").waitFor();
  await write.click();
  const service = page.getByRole("dialog", { name: "Prescription" });
  await service.getByText("Prescription for Jacopo Villa").waitFor();
  await service.getByRole("button", { name: "Print" }).click();
  await service.getByRole("button", { name: "Close" }).click();
  await page.getByText("prescription-501.txt").waitFor();

  // The service's own window must not stay over the sign-in.
  await write.click();
  await service.waitFor();
  await app.pass(3600);
  await page.waitForURL(/#login/);
  await page.getByText("You were signed out because the app was not used").waitFor();
  // Checked after the sign-in page has appeared, because the window could still be there on top of
  // it.
  await service.waitFor({ state: "detached" });
});

test("a note that was left unsaved waits for its doctor; a colleague corrects it, and writes one that prints whole", async () => {
  // Shorter than the 3600 seconds that pass below, so that the session ends with the note still
  // unsaved.
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await openVisit();
  await page.getByRole("button", { name: "Add note" }).click();
  await page.getByRole("textbox", { name: "Note on this appointment" }).fill("Insulin 10 units");
  // Closing the window would take it along.
  const question = page.waitForEvent("dialog");
  // Without runBeforeUnload, close() would shut the page without asking. With it, the page's own
  // handler runs and close() does not wait for the outcome, so the dialog is awaited separately.
  await page.close({ runBeforeUnload: true });
  expect((await question).type()).toBe("beforeunload");
  // Dismissing means staying: the page remains open and the test goes on with it.
  await (await question).dismiss();
  // Closes the note's window without saving, so from here the text exists only as an unsaved note.
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();

  await app.pass(3600);
  await page.waitForURL(/#login/);
  // Whoever sits down there next reads that something waits, and nothing of what it is.
  await page.getByText("left something unsaved here. If that was you, sign in by Sunday 8 February, ").waitFor();
  await expectNoBarriers(page);
  // The question is expected on the sign-in page too, as the note still waits there although
  // nobody is signed in.
  const askedAgain = page.waitForEvent("dialog");
  await page.close({ runBeforeUnload: true });
  await (await askedAgain).dismiss();

  // What she was writing has waited for her, and signing out herself would take it away.
  await app.signIn(page, "doctor");
  await page.getByRole("button", { name: "Back to the agenda" }).click();
  // Narrows the list to the visit at 10:25, so that the mark has to stand on the right row.
  await hook(page, "agenda-appointment").filter({ hasText: "10:25" }).getByText("Note not saved").waitFor();
  // The second time the appointment's page is open already.
  for (const isHere of [false, true]) {
    // In the first round the doctor is on the agenda, and opening the note has to lead to the
    // visit. In the second she is there already, and the note has to open in place.
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
    await page.getByRole("dialog").getByText("Your note about a patient has not been saved yet").waitFor();
    await expectNoBarriers(page);
    await page.getByRole("button", { name: "Open the note" }).click();
    const note = page.getByRole("textbox", { name: "Note on this appointment" });
    // Polls, because the box may be there before its text is.
    await expect.poll(() => note.inputValue()).toBe("Insulin 10 units");
    // The first round closes the note so that the menu can be reached again; the second leaves it
    // open for the Save that follows.
    if (!isHere) await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  }
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();

  // The platform names no author: a colleague corrects it as well, and writes his own beside it.
  const colleague = await app.open(`#${new URL(page.url()).hash.slice(1)}`);
  // The page was opened at the address of the visit, and signing in leads on to it, without a way
  // through the agenda.
  await app.signIn(colleague, "head-doctor");
  await colleague.getByRole("button", { name: /^Insulin 10 units/ }).click();
  await colleague.getByRole("dialog").getByText("Jacopo Villa (18/05/1993), Wed 4 February, 10:25").waitFor();
  await colleague.getByRole("button", { name: "Edit the note" }).click();
  // The keyboard types into whatever has the focus, so the text box must have it first. The typed
  // words are also expected at the end of the note: "Insulin 10 units" becomes "Insulin 10 units a
  // day".
  await colleague.locator("textarea:focus").waitFor();
  await colleague.keyboard.type(" a day");
  // She has it open meanwhile, and neither reads nor corrects what it said before.
  await page.getByRole("button", { name: /^Insulin 10 units/ }).click();
  // Saved after the doctor has opened the same note, so her window holds the old text until the
  // refresh that the 31 seconds bring.
  await colleague.getByRole("button", { name: "Save", exact: true }).click();
  await colleague.getByRole("button", { name: /^Insulin 10 units a day/ }).waitFor();
  await app.pass(31);
  await page.getByRole("dialog").getByText("Insulin 10 units a day").waitFor();
  await page.getByRole("button", { name: "Edit the note" }).click();
  expect(await page.getByRole("textbox", { name: "Note on this appointment" }).inputValue()).toBe(
    "Insulin 10 units a day",
  );
  await colleague.getByRole("button", { name: "Add note" }).click();
  // Sixty lines, meant to be more than the window shows at once; a short note would fit and prove
  // nothing about printing.
  await colleague.getByRole("textbox", { name: "Note on this appointment" }).fill("Agreed\n".repeat(60));
  await colleague.getByRole("button", { name: "Save", exact: true }).click();
  await colleague.getByRole("button", { name: /^Agreed/ }).waitFor();
  await colleague.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();

  // On paper it is whole, and alone.
  await colleague.getByRole("button", { name: /^Agreed/ }).click();
  const note = colleague.getByRole("dialog", { name: "Note on this appointment" });
  await note.waitFor();
  await colleague.emulateMedia({ media: "print" });
  // Measures the element around the note: the height of its content less the height that it shows.
  // A content of 1500 in a box of 700 would give 800 cut off; 0 means that nothing is.
  const cutOff = () => note.locator("..").evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
  await expect.poll(cutOff).toBe(0);
  // A search by role passes over what is hidden from assistive technology. With includeHidden, a
  // heading that is hidden in that way but still painted would be found and fail the test.
  expect(await colleague.getByRole("heading", { name: "Notes", exact: true, includeHidden: true }).isVisible()).toBe(
    false,
  );
});

test("an agenda of own appointments says who has others with colleagues, and shows them", async () => {
  const colleague = await app.open("#agenda");
  await app.signIn(colleague, "head-doctor");
  // Whom he looks up has appointments with others only, and he can show them there.
  await colleague.getByRole("status").getByText("Wednesday 4 February: No appointments of your own.").waitFor();
  await colleague.getByPlaceholder("Find a patient").fill("Leo Rin");
  // Picks the patient among the suggestions by the date of birth at the start of the text.
  await colleague.getByText(/^03\/09\/2016/).click();
  await colleague.getByText("No appointments of your own. To see your colleagues’ appointments").waitFor();
  await colleague.getByRole("button", { name: "Settings" }).click();
  // The switch is on at first: this click shows the colleagues' appointments as well, and the one
  // further down goes back to his own.
  await colleague.getByRole("switch", { name: "Only my own appointments" }).click();
  await hook(colleague, "agenda-appointment").first().waitFor();
  const [leos] = [...appointments(app.platform.clinic).values()].filter(({ userid }) => userid === "1002");
  // Gives one appointment to the head doctor, so that his own list is no longer empty. If the
  // patient had none, the change would go to a throwaway object and the count at the end would
  // fail.
  Object.assign(leos ?? {}, { resourceid: "302" });
  await app.pass(31);
  await colleague.getByRole("switch", { name: "Only my own appointments" }).click();
  await colleague.getByText(/with (a colleague|colleagues) (is|are) not shown/).waitFor();
  // count() does not wait, so the sentence above is awaited first. The one row is the appointment
  // that was handed over.
  expect(await hook(colleague, "agenda-appointment").count()).toBe(1);
});

test("two doctors at one computer each find the note that they were writing, and nothing of the other's", async () => {
  const page = await openVisit();
  // Kept while the visit is open, because a later sign-in may lead elsewhere.
  const route = new URL(page.url()).hash;
  // Once a listener is there, it must answer each dialog or the page stays blocked. Accepting lets
  // the page go when it asks about unsaved text.
  page.on("dialog", (question) => question.accept());
  const openAgain = async (who: string) => {
    await app.signIn(page, who);
    // Waits until the sign-in is through; a change of address before that could be overtaken by
    // it.
    await hook(page, "logged-user-menu").waitFor();
    // The function runs in the browser and cannot see the test's variables, so the address is
    // handed over as an argument. As only the part after # changes, the page is not loaded anew.
    await page.evaluate((hash) => location.assign(hash), route);
    await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  };
  const text = page.getByRole("textbox", { name: "Note on this appointment" });
  const write = async (words: string) => {
    await page.getByRole("button", { name: "Add note" }).click();
    await text.fill(words);
    // Nine hours end the session, so the words stay behind unsaved. The second doctor's note comes
    // nine hours after the first, and the same deadline is expected for both.
    await app.pass(9 * 3600);
    await page
      .getByText("left something unsaved here. If that was you, sign in by Sunday 8 February, 9:00 to continue.")
      .waitFor();
  };
  const readOn = async () => {
    await page.getByRole("button", { name: "Continue your unsaved note" }).click();
    return text.inputValue();
  };
  // Does not wait for the sign-in page, because with an unsaved note a question comes first. The
  // callers wait for what they expect.
  const signOut = async () => {
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
  };

  // The notes overlap on purpose: the second is left while the first still waits, so each doctor
  // signs in with both on the computer.
  await write("Insulin 10 units");
  await openAgain("head-doctor");
  await write("Metformin");
  await openAgain("doctor");
  expect(await readOn()).toBe("Insulin 10 units");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.getByRole("button", { name: /^Insulin 10 units/ }).waitFor();
  await signOut();
  // Her own note is saved, so what is still announced here is the head doctor's.
  await page.getByText("left something unsaved here").waitFor();

  // Whoever signs out here takes along what is theirs, and is asked before.
  await openAgain("head-doctor");
  expect(await readOn()).toBe("Metformin");
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  await signOut();
  await page.getByRole("dialog").getByRole("button", { name: "Sign out" }).click();
  await page.waitForURL(/#login/);
  await page.getByLabel(/^Email or mobile/).waitFor();
  // The sign-in form is awaited before this, since a count of 0 would also come from a page that
  // is not drawn yet.
  expect(await page.getByText("left something unsaved here").count()).toBe(0);
  // Spreading copies the entries of both storages into a plain object, so one search covers
  // whatever was stored under whatever key.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain("Metformin");
});

test("a doctor sees that the patient waits, also on a page that was opened hours before, and the next day's list", async () => {
  // With 0 for both limits the session is expected to outlast the hours that pass here; a sign-in
  // in between would load the page afresh and hide a stale one.
  app.platform.control({ sessionLimits: { idle: 0, absolute: 0 } });
  const visit = videoVisit();
  // Moves the visit from 10:25 to 13:25 and takes the patient out of the waiting room. After the
  // three hours below, the visit is as near as it was before, but the page is old.
  Object.assign(visit, { meeting_status: 0, start: visit.start + 3 * 3600, end: visit.end + 3 * 3600 });
  const page = await openVisit();
  await app.pass(3 * 3600);
  await page.getByText("The patient is not in the waiting room yet").waitFor();
  // The patient joins through the platform and not through the page, which learns of it, of the
  // new file and of the new address at the one refresh below.
  await fetch(`${app.platform.url}/demo/meeting/${visit.resid}/join`);
  const picture = { downloadid: "90001", filename: "rash.jpg", type: "3", content: "data:,", custom_field: "" };
  visit.documents.push(picture);
  app.platform.control({ people: { [visit.userid]: { email: "jacopo@new.example" } } });
  await app.pass(31);
  await page.getByText("The patient is waiting for you").waitFor();
  await page.getByText("rash.jpg").waitFor();
  await page.getByRole("button", { name: "Send link to join" }).click();
  expect(await page.getByLabel("Send to").inputValue()).toBe("jacopo@new.example");
  await page.getByRole("button", { name: "Cancel", exact: true }).click();

  const backToList = page.getByRole("button", { name: "Back to the agenda" });
  await backToList.click();
  await page.getByText("Marta Gallo").click();
  await page.getByRole("button", { name: "Add a document" }).waitFor();
  // Finds the visit that is open by its place in the address. The slashes matter: without them, a
  // resid of 12 would also be found in /312/.
  const onSite = [...appointments(app.platform.clinic).values()].find(({ resid }) => page.url().includes(`/${resid}/`));
  onSite?.documents.push({ ...picture, filename: "blood test.pdf" });
  await app.pass(31);
  await page.getByText("blood test.pdf").waitFor();

  await backToList.click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
  // The front desk books somebody who stands at the door.
  const { clinic } = app.platform;
  // Counted in seconds on the clinic's clock: the visit begins in 3 minutes and lasts 20.
  const start = clinic.wall() + 180;
  // The later properties win over the copied ones, so this is a new appointment for another
  // patient with the remaining details of the video visit.
  const booked = { ...visit, resid: clinic.newId(), userid: "1002", start, end: start + 1200 };
  appointments(clinic).set(booked.resid, booked);
  await app.pass(31);
  await page.getByText("Leo Rinaldi").waitFor();
  // Twenty hours lead past midnight. Nothing is clicked before the next heading, so the list has
  // to move on to Thursday by itself.
  await app.lookAway(page, 20 * 3600);
  await page.getByRole("heading", { name: /^Thursday 5 February/ }).waitFor();
});

test("a visit that is moved says so, and the note on one that a colleague has taken over can be copied", async () => {
  const visit = videoVisit();
  const page = await openVisit(phone);
  // Closes the window without saving: the note has to be an unsaved one for the rest of the test.
  const write = async (text: string) => {
    await page.getByRole("button", { name: "Add note" }).click();
    await page.getByRole("textbox", { name: "Note on this appointment" }).fill(text);
    await page.getByRole("button", { name: "Close" }).click();
    await page.getByRole("dialog").waitFor({ state: "detached" });
  };
  await write("Contact eczema.");
  await page.getByRole("button", { name: "Start video visit" }).click();
  const outcome = page.getByRole("dialog").getByText("The patient did not come");
  await outcome.waitFor();
  const day = 86_400;
  // Moves start and end alike by a day in seconds, so the visit keeps its length and its hour.
  Object.assign(visit, { start: visit.start + day, end: visit.end + day });
  await app.pass(31);
  await page.getByText(/has been moved. It is now on Thu 5 February/).waitFor();
  // Tomorrow's visit is not missed.
  await outcome.waitFor({ state: "detached" });
  // Counted after the question has gone, so neither the window nor the button that leads back to
  // it is left.
  expect(await page.getByRole("button", { name: "Enter how the video visit ended" }).count()).toBe(0);
  // From here the visit is no longer this doctor's, while her unsaved note still belongs to it.
  visit.resourceid = "302";
  await app.pass(31);
  await page.getByText("A colleague may have it now").waitFor();

  await page.goBack();
  await page.getByRole("button", { name: "Menu" }).click();
  await hook(page, "logout-button").click();
  // The visit is out of her reach now, so the text is shown for copying or deleting and cannot be
  // saved there.
  await page.getByRole("button", { name: "Open the note" }).click();
  await page.getByText("Contact eczema.").waitFor();
  await page.getByText(/^Jacopo Villa/).waitFor();
  await expectNoBarriers(page);
  // Granted before the click, as the browser may otherwise refuse to let the page write to the
  // clipboard.
  await page.context().grantPermissions(["clipboard-write"]);
  await page.getByRole("button", { name: "Copy the text" }).click();
  await page.getByText("The text is copied.").waitFor();
  await page.getByRole("button", { name: "Delete the note" }).click();
  // The button that asks and the one that confirms have the same name; looking inside the dialog
  // picks the second.
  await page.getByRole("dialog").getByRole("button", { name: "Delete the note" }).click();
  await page.getByText("Contact eczema.").waitFor({ state: "detached" });
});

test("a doctor who cancels reads what becomes of the patient's other visits", async () => {
  const { clinic } = app.platform;
  const visit = videoVisit();
  const page = await openVisit();
  const hour = 3600;
  // Books a copy of the visit one hour later under a new id. What is passed in comes last and wins
  // over the copied values.
  const other = (more: object) => {
    const resid = clinic.newId();
    const [start, end] = [visit.start + hour, visit.end + hour];
    appointments(clinic).set(resid, { ...visit, resid, start, end, meeting_status: 0, ...more });
  };
  // Set before the copies are made, which therefore inherit it. That is why the second call below
  // clears bundle_setid: it should count as waiting for this visit's time, not as part of the
  // series.
  visit.bundle_setid = "S9";
  other({ bundle_setid: "S9" });
  other({ bundle_setid: "", replaceable_resid: visit.resid });
  // The other appointments were added after the page was opened, so the question cannot rest on
  // what was loaded at first.
  await hook(page, "summary-cancel").click();
  const question = page.getByRole("dialog");
  await question.getByText("the others stay booked").waitFor();
  await question.getByText("The patient still has the earlier time").waitFor();
  await expectNoBarriers(page);
  await hook(page, "summary-cancel-confirm").click();
  await expect.poll(() => visit.is_pending).toBe(pending.cancelledByClinic);
  await question.waitFor({ state: "detached" });
  await page.getByText("The patient still has the earlier time").waitFor();
});

test("on a phone the way back from a visit leads to the day, not to the follow-up that was booked from it", async () => {
  const page = await openVisit(phone);
  const back = page.getByRole("button", { name: "Appointments" }).first();
  const visit = videoVisit();
  await page.getByRole("button", { name: "New appointment" }).click();
  await page.waitForURL(/#search/);
  // The date is written day first: 02/03/2026 is 2 March, the Monday that the booking shows.
  const wanted = `activityid=102&resourceid=301&userid=${visit.userid}&start_date=02/03/2026`;
  // The query is itself one part of the address, so its slashes and ampersands are encoded:
  // 02/03/2026 travels as 02%2F03%2F2026 and does not split the route.
  await page.evaluate((query) => window.location.assign(`#availabilities/query/${encodeURIComponent(query)}`), wanted);
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").click();
  await hook(page, "back-to-visit").click();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  // The page's own button goes to the day, whereas the browser's way back, tried next, still
  // passes through the visit, the follow-up and the finished booking in that order.
  await back.click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();

  // Behind the follow-up stands the booking, which is over.
  await page.goBack();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  await page.goBack();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  await page.goBack();
  await page.getByText(/^Jacopo Villa \(18.05.1993\): The appointment is booked\.$/).waitFor();
});

test("a doctor who has booked a follow-up visit comes back to today's patients", async () => {
  const page = await openVisit();
  const visit = videoVisit();
  await page.getByRole("button", { name: "New appointment" }).click();
  await page.waitForURL(/#search/);
  const wanted = `activityid=102&resourceid=301&userid=${visit.userid}&start_date=02/03/2026`;
  await page.evaluate((query) => window.location.assign(`#availabilities/query/${encodeURIComponent(query)}`), wanted);
  await page.getByRole("heading", { name: "Monday 2 March" }).waitFor();
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  // The patient is still in the room, and the note belongs to today's visit.
  await page.getByRole("button", { name: "Back to the appointment of Jacopo Villa, Wed 4 February, 10:25" }).click();
  await page.getByText("Wednesday 4 February, 10:25").waitFor();
  // Notes are written on the phone, too.
  await page.getByRole("button", { name: "Call now" }).click();
  await page.getByText("The line is busy").waitFor();
  await page.getByRole("button", { name: "Add note" }).click();
  // Clicked while the note's window is open, so the controls of the call have to stay within reach
  // there. The first call finds the line busy and this one is answered.
  await page.getByRole("button", { name: "Call again" }).click();
  await page.getByText("On the phone with Jacopo Villa").waitFor();
  await page.getByRole("button", { name: "Hang up" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();
  // The browser's way back still leads to the follow-up, as the doctor came from there; the agenda
  // button then has to show today and not 2 March.
  await page.goBack();
  await page.getByText("Monday 2 March, 09:00").waitFor();
  await page.getByRole("button", { name: "Back to the agenda" }).click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
  await page.getByRole("button", { name: "The day after" }).click();
  await page
    .getByRole("status")
    .getByText(/^Thursday 5 February: /)
    .waitFor();
  await page.getByRole("button", { name: "The day before" }).click();
  await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();

  // The list that she prints has everybody on it, wherever the page was scrolled to.
  await page.setViewportSize({ width: 1280, height: 500 });
  await page.emulateMedia({ media: "print" });
  const patient = hook(page, "agenda-appointment").first();
  await patient.evaluate((row) => window.scrollTo(0, row.getBoundingClientRect().top));
  await expect.poll(() => isSeen(patient)).toBe(true);
});

// Runs once for each size: the first value goes into the title, the second is the viewport.
test.each(sizes)(
  "on %s a doctor who goes through a past day comes back to the patient who was opened",
  async (_, viewport) => {
    const visit = videoVisit();
    const day = 86_400;
    const { clinic } = app.platform;
    // Fills the day before with 25 visits five minutes apart, from 10:25 to the last at 12:25, so
    // that the last row lies far down the list.
    for (let number = 0; number < 25; number++) {
      const start = visit.start - day + number * 300;
      // Gets a documents array of its own; the spread alone would share the one of the original
      // visit.
      const earlier = { ...visit, resid: clinic.newId(), start, end: start + 300, documents: [] };
      appointments(clinic).set(earlier.resid, earlier);
    }
    const page = await app.open("#agenda", viewport);
    await app.signIn(page, "doctor");
    await page.getByRole("heading", { name: /^Wednesday 4 February/ }).waitFor();
    await page.getByRole("button", { name: "The day before" }).click();
    await page.getByRole("heading", { name: /^Tuesday 3 February/ }).waitFor();
    // Looked up again after the way back, so it stands for the last row of the list as drawn then.
    const last = hook(page, "agenda-appointment").last();
    await last.click();
    await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
    // Compares the object itself, so sizes has to contain the very phone that is imported here,
    // not an equal copy.
    await page.getByRole("button", { name: viewport === phone ? "Appointments" : "Back to the agenda" }).click();
    await page.getByRole("heading", { name: /^Tuesday 3 February/ }).waitFor();
    // The row must be in view again without the test scrolling to it.
    await expect.poll(() => isSeen(last)).toBe(true);
  },
);

test("nobody is let into a video visit that was cancelled meanwhile, and the next morning begins with its own patients", async () => {
  app.platform.control({ settings: { enableKivSummonPatientButton: 1 } });
  const visit = videoVisit();
  const patient = await app.open(`#reservations/print/${visit.resid}`, phone);
  await app.signIn(patient, "jacopo.villa");
  const page = await openVisit();
  // Takes the page as an argument, because patient and doctor have a button of the same name on
  // two separate pages.
  const start = (whose: typeof page) => whose.getByRole("button", { name: "Start video visit" });
  await start(patient).waitFor();
  const callIn = page.getByRole("button", { name: "Call patient in" });
  await callIn.waitFor();
  // Somebody whose line fails is let in.
  await patient.route(/reservations\/\d+/, (route) => route.abort());
  const opening = patient.context().waitForEvent("page");
  await start(patient).click();
  await (await opening).getByText("Here the video visit with your doctor would begin.").waitFor();
  // From here the patient's page can ask about the appointment again, which the refusal below
  // depends on.
  await patient.unroute(/reservations\/\d+/);

  // No time is passed after this, so both pages still offer the button, and the click itself has
  // to find out about the cancellation.
  visit.is_pending = pending.cancelledByClinic;
  for (const whose of [patient, page]) {
    await start(whose).click();
    await whose.getByText("This appointment has already been cancelled.").waitFor();
    await start(whose).waitFor({ state: "detached" });
  }
  // Two for the patient: the page and the meeting window from the first, successful start. The
  // refused click has added none, and the doctor still has her one page.
  expect(patient.context().pages()).toHaveLength(2);
  expect(page.context().pages()).toHaveLength(1);
  expect(await callIn.count()).toBe(0);

  await app.pass(20 * 3600);
  await page.waitForURL(/#login/);
  await app.signIn(page, "doctor");
  // Signing in returns her to the visit that was open when the session ended; the agenda behind it
  // must nevertheless begin with the new day.
  await page.getByRole("heading", { name: "Jacopo Villa" }).waitFor();
  await page.getByRole("button", { name: "Back to the agenda" }).click();
  await page.getByRole("heading", { name: /^Thursday 5 February/ }).waitFor();
});
