/*
 * Answers small requests around the home and contact pages: a fixed pair of campaigns, a flag for
 * new downloads and the support form. The handlers share no state and save nothing; the support
 * form only checks its input and confirms.
 */
import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";

/**
 * `where` is spread last so that it replaces the blank defaults: the first campaign sets
 * `internal` to a search page, the second sets `target` to a web address.
 */
const campaign = (id: string, title: string, subtitle: string, where: Record<string, unknown>) => ({
  campaigns__campaignid: id,
  templates__homepage_properties: {
    title,
    subtitle,
    color_title: "ffffff",
    color_subtitle: "ffffff",
    background_image: "",
    target: "",
    internal: null,
    ...where,
  },
});

/** What the home page and the contact page ask. */
export const patientServices: Endpoint[] = [
  rest("GET", "homepagecampaigns", "anyone", {}, ({ clinic }) =>
    ok({
      results: [
        campaign("1", "Skin check", "Fifteen minutes for your moles, before the summer", {
          internal: { page: "search", query: "activityid=301" },
        }),
        campaign("2", "Eat well, sleep well", "Advice from our doctors", { target: `http://${clinic.host}/demo/blog` }),
      ],
    }),
  ),

  // Until the patient has looked into the health record.
  rest("GET", "downloads.new", "signedIn", {}, ({ person }) => ok(person.id === "1001" && !person.dossier_last_access)),

  fn(
    "GET POST",
    "send_support_mail",
    "anyone",
    { accepts: "name email phone message support_reason additionalInfo1 areaid areaTitle" },
    ({ data }) => {
      // Trimming makes a name or message of nothing but spaces count as missing.
      if (!text(data.name).trim() || !text(data.message).trim())
        throw refusal("Please tell us your name and a message.");
      // For trying out a clinic whose mail does not work.
      if (text(data.message).includes("mail is down")) throw refusal("", "VELQUIN_SENDING_MESSAGE_ERROR");
      return ok();
    },
  ),
];
