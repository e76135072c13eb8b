/*
 * Serves the campaigns of the home page, the mark for new documents and the support form. The
 * handlers store nothing: campaigns are built on each request, and a support message is checked
 * and then only acknowledged.
 */
import { type Endpoint, formEndpoints, rest } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";

/**
 * The SVG has to be encoded, because a plain # in its colours would end the data URL and start a
 * fragment.
 */
const campaignImageUrl = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 144" preserveAspectRatio="xMidYMid slice"><rect width="240" height="144" fill="#f2c88f"/><circle cx="180" cy="44" r="26" fill="#fff3d6"/><path d="M0 144q60-70 130-40t110-30v70z" fill="#7fa88a"/></svg>',
)}`;

/**
 * targetFields come last so that they replace the defaults. The first campaign sets internal and
 * keeps the empty target, the second does the reverse.
 */
const campaign = (id: string, title: string, subtitle: string, targetFields: Record<string, unknown>) => ({
  campaigns__campaignid: id,
  templates__homepage_properties: {
    title,
    subtitle,
    color_title: "ffffff",
    color_subtitle: "ffffff",
    background_image: "",
    target: "",
    internal: null,
    ...targetFields,
  },
});

export const homeAndContactEndpoints: Endpoint[] = [
  rest("GET", "homepagecampaigns", "anyone", {}, ({ clinic }) =>
    ok({
      results: [
        campaign("1", "Skin check", "Fifteen minutes for your moles, before the summer", {
          background_image: campaignImageUrl,
          internal: { page: "search", query: "activityid=301" },
        }),
        campaign("2", "Eat well, sleep well", "Advice from our doctors", { target: `http://${clinic.host}/demo/blog` }),
      ],
    }),
  ),

  // Returns whether the patient has new documents. Only the demo patient Anna (1001) has some, until she opens her
  // health record.
  rest("GET", "downloads.new", "signedIn", {}, ({ person }) => ok(person.id === "1001" && !person.dossier_last_access)),

  ...formEndpoints(
    "send_support_mail",
    "name email phone message support_reason additionalInfo1 areaid areaTitle",
    ({ data }) => {
      // Trimming first means that a name or message of spaces only is refused like an empty one.
      if (!toText(data.name).trim() || !toText(data.message).trim())
        throw refusal("Please tell us your name and a message.");
      // Simulates a clinic that cannot send mail, so that the app shows its error message.
      if (toText(data.message).includes("mail is down")) throw refusal("", "VELQUIN_SENDING_MESSAGE_ERROR");
      return ok();
    },
  ),
];
