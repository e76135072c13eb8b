/*
 * Renders a campaign card whose look comes from the campaign's own settings and whose click leads
 * into the app or out of it. Showing the card and clicking it each pass through `mark`, which
 * remembers the campaign id in local storage and reports it from the mobile app. Navigation starts
 * only after the click is marked. Links to search pages also hand their parsed criteria to
 * `leaveLink` before the page changes.
 */
import { type CSSProperties, useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { sendAppEvents } from "../../../core/requests/app-events.ts";
import { useKiv, useUiTheme } from "../../../kit/index.ts";
import { contrast, readable } from "../../../kit/theme/contrast.ts";
import { accentColor } from "../../../utilities/accent-color.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { decodeQuery, parseQueryString } from "../../../utilities/query.ts";
import { leaveLink } from "../../../visit/visit.ts";
import type { Campaign } from "../store.ts";

const marks = {
  campaignsSeen: "APP_EVENT_HOMEPAGE_CAMPAIGN_SEEN",
  campaignsClicked: "APP_EVENT_HOMEPAGE_CAMPAIGN_CLICKED",
} as const;

/** The clinic counts each campaign once a session. */
function mark(KIV: Kiv, key: keyof typeof marks, { campaigns__campaignid: campaignid }: Campaign): void {
  // Nothing is stored before the first mark, so the lookup starts from an empty record. Seen and
  // clicked campaigns have separate records.
  const known = KIV.localStorage.get(key) ?? {};
  if (known[campaignid]) return;
  KIV.localStorage.set(key, { ...known, [campaignid]: true as const });
  // Outside the mobile app the function ends here, with the mark already stored.
  if (!isMobileApp()) return;
  const { device_uuid } = KIV.MAM.getDeviceDatas(["uuid"]);
  const memberid = KIV.getLoggedUserData()?.id ?? "";
  sendAppEvents(KIV, {
    eventType: KIV.constants[marks[key]],
    device_uuid: device_uuid ?? undefined,
    memberid,
    campaignid,
  });
}

async function openElsewhere(KIV: Kiv, address: string): Promise<void> {
  if (!isMobileApp()) {
    // The `window.` prefix is needed, because a plain `open` in this module means the function
    // below that opens a campaign.
    window.open(address, "_system", "noopener");
    return;
  }
  const { browserView, inAppBrowser } = KIV.bridge;
  // Availability is known only after an asynchronous check. Without the browser view, the address
  // opens in `inAppBrowser` with its location bar turned off.
  if (!(await browserView.isAvailable())) {
    inAppBrowser.open(address, "_blank", "location=no");
    return;
  }
  const barColor = accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  // Catching the failure here matters because `open` discards the promise and could not handle a
  // rejection.
  await browserView.open(address, { barColor }).catch((failure) => KIV.log(failure));
}

function open(KIV: Kiv, campaign: Campaign): void {
  mark(KIV, "campaignsClicked", campaign);
  const { internal, target = "" } = campaign.templates__homepage_properties;
  // A campaign without `internal` is an external link, and its `target` is the address to open.
  if (!internal) {
    void openElsewhere(KIV, target);
    return;
  }
  const { page, query = "" } = internal;
  // An empty query on a search page is passed on as it is, without the `query/` prefix and without
  // a call to `leaveLink`.
  const isSearch = ["search", "availabilities"].includes(page) && !empty(query);
  if (isSearch) leaveLink(KIV, parseQueryString(decodeQuery(query)));
  KIV.changePage(page, isSearch ? `query/${query}` : query);
}

/** On a picture the text keeps the clinic's colour and gets a shade behind it; on plain ground the colour gives way. */
function cardStyle({ templates__homepage_properties: card }: Campaign, ground: string): CSSProperties {
  const title = accentColor(card.color_title) ?? "#ffffff";
  // The fallback follows the parsed title, so with neither colour set both texts start from white.
  const subtitle = accentColor(card.color_subtitle) ?? title;
  // Without a picture both colours are adjusted against the theme's primary colour, which the card
  // passes as `ground`.
  if (!card.background_image) {
    return { color: readable(title, ground), "--subtitle": readable(subtitle, ground) } as CSSProperties;
  }
  // The shade is the opposite of the text: a white title leads to 55% black, a black title to 75%
  // white.
  const shade = contrast(title, "#000000") > contrast(title, "#ffffff") ? "rgb(0 0 0 / 55%)" : "rgb(255 255 255 / 75%)";
  const picture = `url(${JSON.stringify(card.background_image)})`;
  // CSS draws the first background layer on top. The gradient has the same colour at both ends, so
  // it lies over the picture as an even shade.
  return {
    color: title,
    "--subtitle": subtitle,
    background: `linear-gradient(${shade}, ${shade}), ${picture} center / cover`,
  } as CSSProperties;
}

export function CampaignCard({ campaign }: { campaign: Campaign }) {
  const KIV = useKiv();
  const { colors } = useUiTheme();
  const { title, subtitle } = campaign.templates__homepage_properties;
  const isWide = KIV.config.isSettingOn("kivHomepageCampaignFullWidth");
  // Marking happens after the render, not during it, because it writes to storage and may send a
  // request.
  useEffect(() => mark(KIV, "campaignsSeen", campaign), [KIV, campaign]);
  return (
    <li className={isWide ? "campaign-fullWidth" : "campaign-standardWidth"}>
      <button
        type="button"
        className="qv-campaign"
        style={cardStyle(campaign, colors.primary)}
        onClick={() => open(KIV, campaign)}
      >
        <span className="qv-campaign__title">{title}</span>
        <span className="qv-campaign__subtitle">{subtitle}</span>
      </button>
    </li>
  );
}
