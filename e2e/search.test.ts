import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { callBackRequests } from "../platform/resources/requests-to-clinic.ts";
import { expectNoBarriers, journeys, phone, sizes, workPerText } from "./journey.ts";

const run = journeys();

const list = (page: Page, question: RegExp) => page.getByRole("main").getByRole("button", { name: question });
const questions = {
  pays: /^How will you pay/,
  service: /^Which service/,
  place: /^Which place/,
  doctor: /^Which doctor/,
};

async function choose(page: Page, question: RegExp, ...entries: string[]): Promise<void> {
  await list(page, question).click();
  for (const name of entries) await page.getByRole("option", { name, exact: true }).click();
}

/** The criteria that the address carries. */
function criteria(page: Page): Record<string, string> {
  const query = decodeURIComponent(page.url().split("/query/")[1] ?? "").replaceAll("{PERCENT}", "%");
  return Object.fromEntries(new URLSearchParams(query));
}

const search = (page: Page) => page.getByRole("button", { name: "See available times" });

test.each(sizes)("on %s a patient searches step by step, and reload and back keep the choices", async (_, viewport) => {
  const page = await run.open("#search", viewport);
  await list(page, questions.service).waitFor();
  expect(await search(page).isVisible()).toBe(false);
  await expectNoBarriers(page);

  await list(page, questions.service).click();
  await expectNoBarriers(page);
  await page.getByRole("option", { name: "Cardiology" }).click();
  await page.getByRole("option", { name: /Cardiology visit$/ }).click();
  await choose(page, questions.place, "Tre Tigli Centro - Verona");
  await choose(page, questions.doctor, "Dr. Paolo Ferrante");
  await page.getByRole("button", { name: /^From which day/ }).click();
  // The calendar opens above the way on, and covers none of it.
  const lastDay = page.getByRole("button", { name: "28 February 2026" });
  const room = async () => {
    const [day, button] = await Promise.all([lastDay.boundingBox(), search(page).boundingBox()]);
    return day && button ? button.y - day.y - day.height : Number.NaN;
  };
  await expect.poll(room).toBeGreaterThan(0);
  await page.getByRole("button", { name: "Next month" }).click();
  await page.getByRole("button", { name: /^15 / }).click();
  await list(page, /^What time of day/).click();
  await page.getByRole("option", { name: "Morning" }).click();
  await expect.poll(() => criteria(page).maxTime).toBe("780");
  await expectNoBarriers(page);

  const chosen = { activityid: "201", areaid: "1", resourceid: "302", typologyTitle: "Cardiology", minTime: "540" };
  expect(criteria(page)).toMatchObject(chosen);
  expect(criteria(page).start_date).toMatch(/^15\//);

  const isShown = async () => {
    await list(page, /Dr\. Paolo Ferrante$/).waitFor();
    await list(page, /Cardiology visit$/).waitFor();
    await list(page, /15\/\d\d\/\d{4}$/).waitFor();
    await list(page, /Morning$|09:00 - 10:00$/).waitFor();
    expect(criteria(page)).toMatchObject(chosen);
  };
  await page.reload();
  await isShown();
  await search(page).click();
  await page.waitForURL(/#availabilities\/query\//);
  expect(criteria(page)).toMatchObject(chosen);
  await page.goBack();
  await isShown();
  // Another way to pay asks for the service anew, and leaves the rest as it was chosen.
  await choose(page, questions.pays, "Salus Mutua");
  await choose(page, questions.service, "Cardiology", "Cardiology visit");
  await isShown();
});

test("whoever pays in a way that leaves the doctor to the clinic reads that the chosen one is lost", async () => {
  const page = await run.open("#search", phone);
  const service = ["General medicine", "General check-up"];
  await choose(page, questions.service, ...service);
  await choose(page, questions.doctor, "Dr. Elena Marchetti");
  await choose(page, questions.pays, "Regional health service");
  await choose(page, questions.service, ...service);
  const lost = page.getByText("“Dr. Elena Marchetti” does not fit your other answers.");
  await lost.waitFor();
  await page.reload();
  await lost.waitFor();
  await choose(page, questions.pays, "I pay myself");
  await lost.waitFor({ state: "detached" });
  await choose(page, questions.service, ...service);
  await list(page, questions.doctor).filter({ hasText: "Dr. Elena Marchetti" }).waitFor();
});

test("an address is searched as it was typed, or the page says that it cannot be found", async () => {
  const page = await run.open("#search", phone);
  await choose(page, questions.service, "Cardiology", "Cardiology visit");
  await choose(page, questions.place, "Search near an address");
  const address = page.getByRole("textbox", { name: "Near which address?" });
  await address.fill("Nowhere");
  await address.press("Tab");
  await page.getByText(/^This address was not found/).waitFor();
  expect(await search(page).isVisible()).toBe(false);
  await expectNoBarriers(page);
  await address.fill("Piazza dei Signori");
  // Some phones leave the focus in the box.
  await search(page).dispatchEvent("click");
  await page.getByText("Distances are measured from Piazza dei Signori, 36100 Vicenza, Italy.").waitFor();
});

test("in large letters the way on stays inside its card on a phone", async () => {
  const page = await run.open("#search", phone);
  await page.addStyleTag({ content: "html { font-size: 24px; }" });
  await choose(page, questions.service, "Eye care", "Visual field test");
  const left = async (part: Locator) => Math.round((await part.boundingBox())?.x ?? Number.NaN);
  await search(page).waitFor();
  // The lists that follow the service may still be on their way, and cover the page meanwhile.
  await expect.poll(() => left(list(page, questions.service))).toBeGreaterThan(0);
  const edge = await left(list(page, questions.service));
  await expect.poll(() => left(search(page))).toBe(edge);
});

test("what leaves no choice is chosen, and the doctor's remark is there to read", async () => {
  const page = await run.open("#search");
  await choose(page, questions.service, "Eye care", "Visual field test");
  await page.getByText("Dr. Tomás Herrera").waitFor();
  await expect.poll(() => criteria(page).resourceid).toBe("307");
  expect(await list(page, questions.doctor).count()).toBe(0);

  await list(page, questions.service).click();
  await page.getByRole("option", { name: "Back to all services" }).click();
  await page.getByRole("option", { name: "Dermatology" }).click();
  await page.getByRole("option", { name: /Mole check$/ }).click();
  await choose(page, questions.doctor, "Dr. Sofia Lindqvist");
  await page.getByText("Please remove make-up").waitFor();
});

test("services are found by their other names, and a notice says how to prepare", async () => {
  const page = await run.open("#search");
  await list(page, questions.service).click();
  const box = page.getByRole("combobox", { name: "Which service?" });
  await box.pressSequentially("nothing of this kind");
  await page.getByText("Nothing found. Try another word.").waitFor();
  await box.fill("blood sam");
  await expect.poll(() => page.getByRole("option").allInnerTexts()).toEqual(["Blood test\nBlood sample"]);
  await page.keyboard.press("Enter");
  const dialog = page.getByRole("dialog").filter({ hasText: "Come fasting" });
  await dialog.getByRole("button", { name: "Close" }).click();
  await search(page).waitFor();
  expect(criteria(page).activityid).toBe("801");

  // It does not pay for physiotherapy, which the clinic offers.
  await choose(page, questions.pays, "Fondo Adige");
  await list(page, questions.service).click();
  await box.fill("physio");
  await page.getByText("Nothing found with “Fondo Adige”.").waitFor();
});

test("a service that can only be requested offers that, also after signing in", async () => {
  const page = await run.open("#search");
  await choose(page, questions.service, "Dermatology", "Removal of a skin lesion");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).waitFor();
  expect(await search(page).isVisible()).toBe(false);
  expect(await list(page, questions.place).count()).toBe(0);
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await run.signIn(page);
  await page.waitForURL(/#search\/activity\/thanks$/);
  await page.getByRole("button", { name: "Send the request" }).waitFor();
  // The clinic knows her insurance: the price for whoever has none is not hers.
  expect(await page.getByText("€").count()).toBe(0);
  await page.getByText("Change search").click();
  await list(page, /Removal of a skin lesion$/).waitFor();

  await page.evaluate(() => location.assign("#search/query/activityid%3D303%26insuranceid%3D1"));
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await page.getByText("€").waitFor();
});

test("a service that wants a document with its request gets both", async () => {
  const services = catalogue(run.platform.clinic).activities;
  services.find(({ activityid }) => activityid === "303")?.questions.splice(0, 2, "custom_3");
  const page = await run.open("#search", phone);
  await choose(page, questions.service, "Dermatology", "Removal of a skin lesion");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await run.signIn(page);
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByRole("button", { name: "Send the request" }).click();
  await page.getByText("Your request has been sent").waitFor();
  expect([...callBackRequests(run.platform.clinic).values()]).toMatchObject([{ activityid: "303", custom_3: "1" }]);
});

/** As some insurances want it, the request goes out without another page. */
function sendRequestsAtOnce(): void {
  for (const insurance of catalogue(run.platform.clinic).insurances) insurance.hasSummary = false;
}

test("at a kiosk nobody asks for what somebody else has left", async () => {
  sendRequestsAtOnce();
  const page = await run.open("?kiosk=7#search", phone);
  // The one who was here before wanted it.
  await choose(page, questions.pays, "Previdenza Nord");
  await choose(page, questions.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await run.signIn(page);
  const send = page.getByRole("button", { name: "Send the request" });
  await send.waitFor();
  const requests = () => run.platform.log().filter(({ call }) => call.includes("_apprequest"));
  expect(requests()).toEqual([]);
  await send.click();
  await expect.poll(() => requests().length).toBe(1);
});

test("a request that has waited for the sign-in is told of, also when the page is loaded anew meanwhile", async () => {
  sendRequestsAtOnce();
  const page = await run.open("#search");
  await choose(page, questions.pays, "Previdenza Nord");
  await choose(page, questions.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await page.route(/_apprequest/, () => {});
  const isSent = page.waitForRequest(/_apprequest/);
  await run.signIn(page);
  await isSent;
  await page.reload();
  await page
    .getByText(
      /^Anna Rinaldi, General medicine: Follow-up visit: .*We do not know if your request has reached the clinic/,
    )
    .waitFor();
});

test("an insurance that takes requests only gets one for the child whom it is about", async () => {
  const page = await run.open("#search", phone);
  await choose(page, questions.pays, "Previdenza Nord");
  await choose(page, questions.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await run.signIn(page);
  await page.getByRole("radio", { name: /^Leo/ }).click();
  await page.getByRole("button", { name: "Send the request" }).click();
  await page.getByText("Leo Rinaldi, General medicine: Follow-up visit: Your request has been sent").waitFor();
  expect([...callBackRequests(run.platform.clinic).values()]).toMatchObject([{ requested_for_userid: "1002" }]);
});

test("an insurance that takes requests only gets one, also when the first attempt fails", async () => {
  sendRequestsAtOnce();
  const page = await run.open("#search");
  await choose(page, questions.pays, "Previdenza Nord");
  await choose(page, questions.service, "General medicine", "Follow-up visit");
  await page.getByText("Previdenza Nord confirms each visit first").waitFor();
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  run.platform.control({ fail: [{ match: "_apprequest" }] });
  await run.signIn(page);
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await page.getByText("Anna Rinaldi, General medicine: Follow-up visit: Your request has been sent").waitFor();
  await page.goBack();
  await page.reload();
  await list(page, questions.service).waitFor();
  const requests = run.platform.log().filter(({ call }) => call.includes("_apprequest"));
  expect(requests).toHaveLength(2);
  expect(requests[1]).toMatchObject({ call: "POST activities/102/_apprequest", result: "OK" });
});

test("a slow list shows that something is happening, and one that fails leaves a way on", async () => {
  const page = await run.open("#search");
  await list(page, questions.service).waitFor();
  run.platform.control({ delay: 1500 });
  await choose(page, questions.service, "Cardiology", "Electrocardiogram");
  await page.getByRole("status", { name: /^Loading/ }).waitFor({ state: "attached" });
  await list(page, questions.place).waitFor();

  run.platform.control({ delay: 0, fail: [{ match: "GET areas" }] });
  await choose(page, questions.service, "Cardiology visit");
  await page.getByText("This list could not be loaded. Your answers are still here.").waitFor();
  await page.getByRole("button", { name: "Try again" }).click();
  await list(page, /Cardiology visit$/).waitFor();
  await list(page, questions.place).waitFor();
  await search(page).waitFor();
});

test("clinics whose search begins with the service, the place or the doctor", async () => {
  const service = ["Cardiology", "Electrocardiogram"];
  // The doctor below has one kind of service only, so that its services are listed at once.
  const ways = {
    activity: [[questions.service, ...service]],
    area: [
      [questions.pays, "I pay myself"],
      [questions.place, "Tre Tigli Borgo - Verona"],
      [questions.service, ...service],
    ],
    resource: [
      [questions.doctor, "Dr. Paolo Ferrante"],
      [questions.service, "Electrocardiogram"],
      [questions.place, "Tre Tigli Borgo - Verona"],
    ],
  } as const;
  for (const entry of ["activity", "area", "resource"] as const) {
    run.platform.control({ searchBy: entry });
    const page = await run.open("#search");
    for (const [question, ...entries] of ways[entry]) {
      await list(page, question).waitFor();
      expect(await search(page).isVisible()).toBe(false);
      await choose(page, question, ...entries);
    }
    await search(page).waitFor();
    expect(page.url()).toContain(`#search/${entry}/query/`);
    await search(page).click();
    await page.waitForURL(/#availabilities\/query\//);
  }
});

test.each([
  ["a doctor", "?resourceid=302"],
  ["a kind of service", "?typologyid=20"],
])("with a link to %s the first of several appointments can be searched by itself", async (_, link) => {
  run.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
  const page = await run.open(`${link}#search`);
  await list(page, questions.service).click();
  const kind = page.getByRole("option", { name: "Cardiology", exact: true });
  await page.getByRole("option").first().waitFor();
  if (await kind.count()) await kind.click();
  await page.getByRole("option", { name: "Electrocardiogram", exact: true }).click();
  await choose(page, questions.place, "Tre Tigli Centro - Verona");
  await page
    .getByRole("button", { name: /^Add (another|this) appointment$/ })
    .filter({ visible: true })
    .click();
  await list(page, /^Which other service/).waitFor();
  await search(page).click();
  await page.getByRole("heading", { name: "Electrocardiogram" }).waitFor();
});

test("of several appointments those that were added are searched, and no other", async () => {
  run.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
  const page = await run.open("#search");
  const other = /^Which other service/;
  const add = page.getByRole("button", { name: /^Add (another|this) appointment$/ }).filter({ visible: true });
  // It takes place nowhere that others could share.
  await choose(page, questions.service, "General medicine", "Video consultation");
  await search(page).waitFor();
  expect(await add.count()).toBe(0);
  await choose(page, questions.service, "Back to all services", "Cardiology", "Electrocardiogram");
  await choose(page, questions.place, "Tre Tigli Borgo - Verona");
  await add.click();

  // Whoever wants no other is led to the times of this one, and may still change her mind.
  await list(page, other).waitFor();
  await search(page).click();
  await page.getByRole("heading", { name: "Electrocardiogram" }).waitFor();
  await page.goBack();
  await list(page, /Electrocardiogram$/).waitFor();
  expect(criteria(page)).toMatchObject({ activityid: "202", areaid: "2" });
  await add.click();

  await list(page, other).click();
  await page.getByRole("combobox", { name: "Which other service?" }).fill("ECG");
  await page.getByText("Nothing found. Try another word.").waitFor();
  await page.keyboard.press("Escape");
  await choose(page, other, "Cardiology", "Cardiology visit");
  await add.click();
  await add.click();
  await choose(page, other, "Cardiology", "Cardiology visit with electrocardiogram");
  await add.waitFor();
  await page.reload();
  await list(page, /with electrocardiogram$/).waitFor();
  await page.getByRole("button", { name: "Clear" }).click();
  await expect.poll(() => criteria(page).activityid).toBe("");
  await page.reload();
  await search(page).click();
  await page.getByText("Total time").first().waitFor();
  const [sent] = run.platform.log().filter(({ call }) => call === "POST availabilities");
  expect(sent?.body?.match(/"activityid":"\d+"/g)).toEqual(['"activityid":"202"', '"activityid":"201"']);

  // This page asks for the insurance once, for all of them.
  await page.getByRole("button", { name: "Choose", exact: true }).first().click();
  await run.signIn(page);
  await page.getByText("If you no longer have it, please start a new search.").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "Search again" }).click();
  await page.getByRole("button", { name: "Start over" }).click();
  await list(page, questions.pays).waitFor();
});

test("where the province is asked for, what follows fits it, and every answer can be given anew", async () => {
  run.platform.control({ start: { template: "province" } });
  const page = await run.open("#search");
  const province = /^Which province/;
  const expectOffered = async (question: RegExp, names: unknown) => {
    await list(page, question).click();
    await expect.poll(() => page.getByRole("option").allInnerTexts()).toEqual(names);
    await page.keyboard.press("Escape");
  };
  await choose(page, province, "Verona");
  await choose(page, questions.service, "General medicine", "Video consultation");
  // There is no place to choose, but the province has led here.
  await search(page).waitFor();
  expect(await list(page, questions.place).count()).toBe(0);
  await choose(page, province, "Padova");
  await choose(page, questions.pays, "Previdenza Nord");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).waitFor();
  await choose(page, questions.pays, "Cassa Veneta");
  await list(page, /Video consultation$/).waitFor();
  await search(page).waitFor();
  await choose(page, questions.service, "Back to all services", "Cardiology", "Cardiology visit");
  await list(page, questions.doctor).waitFor();
  // Those who work in Padova.
  await expectOffered(questions.doctor, ["Any doctor", "Dr. Elena Marchetti", "Dr. Luca Moretti"]);

  await search(page).click();
  await page.getByRole("button", { name: "Change search" }).click();
  await list(page, /Cardiology visit$/).waitFor();
  await expectOffered(province, ["Verona", "Padova"]);
  await expectOffered(questions.service, expect.arrayContaining(["Cardiology visit"]));
});

test("two thousand services follow the typing without a pause, on a slow phone too", async () => {
  run.platform.control({ services: 2000 });
  const page = await run.open("#search", phone);
  await list(page, questions.service).click();
  const letters = ["vis", "visi", "visit", "vis", "car", "card", "e", "exa"];
  const each = await workPerText(page, page.getByRole("combobox", { name: "Which service?" }), letters);
  // A slow phone has a quarter of this processor; the rest is for what a busy machine adds.
  expect(each).toBeLessThan(50);
});

test("titles in a shared link are text", async () => {
  const markup = encodeURIComponent("<img src=x onerror=\"document.title='broken into'\">");
  const query = `activityid=201&activityTitle=${markup}&areaid=1&areaTitle=${markup}&typologyTitle=${markup}`;
  const page = await run.open(`#search/activity/query/${encodeURIComponent(query.replaceAll("%", "{PERCENT}"))}`);
  await list(page, /Cardiology visit$/).waitFor();
  expect(await page.title()).not.toBe("broken into");
  expect(await page.locator("img[src=x]").count()).toBe(0);
});
