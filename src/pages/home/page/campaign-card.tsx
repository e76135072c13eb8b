/*
 * Draws one campaign as a button and handles what follows from seeing or clicking it. Rendering
 * computes the colours from the campaign and the theme, and an effect then records the campaign as
 * seen. A click is recorded first, and then leads either to a page of the app or to an external
 * address. Both records live in local storage under separate keys, so a campaign that was seen can
 * still be counted as clicked.
 */
import { type CSSProperties, useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { sendAppEvents } from "../../../core/requests/app-events.ts";
import { useKiv, useUiTheme } from "../../../kit/index.ts";
import { getContrast, getReadableColor } from "../../../kit/theme/contrast.ts";
import { clearPreviousCriteria } from "../../../scheduling/booking-draft.ts";
import { parseAccentColor } from "../../../utilities/accent-color.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { decodeQuery, parseQueryString } from "../../../utilities/query.ts";
import type { Campaign } from "../store.ts";

const CAMPAIGN_EVENTS = {
  campaignsSeen: "APP_EVENT_HOMEPAGE_CAMPAIGN_SEEN",
  campaignsClicked: "APP_EVENT_HOMEPAGE_CAMPAIGN_CLICKED",
} as const;

/** Reports that a campaign was seen or clicked, once in each session. Only the phone app sends these reports. */
function trackCampaign(
  KIV: Kiv,
  key: keyof typeof CAMPAIGN_EVENTS,
  { campaigns__campaignid: campaignid }: Campaign,
): void {
  const trackedCampaigns = KIV.localStorage.get(key) ?? {};
  if (trackedCampaigns[campaignid]) return;
  // The mark is written before the platform check, so it is kept in a desktop browser too, where
  // nothing is sent. The spread keeps the marks of other campaigns under the same key.
  KIV.localStorage.set(key, { ...trackedCampaigns, [campaignid]: true as const });
  if (!isMobileApp()) return;
  const { device_uuid } = KIV.MAM.getDeviceDatas(["uuid"]);
  // A visitor has no user data, so the report carries an empty member id.
  const memberid = KIV.getLoggedUserData()?.id ?? "";
  sendAppEvents(KIV, {
    eventType: KIV.constants[CAMPAIGN_EVENTS[key]],
    device_uuid: device_uuid ?? undefined,
    memberid,
    campaignid,
  });
}

/**
 * Chooses among three ways to open the address: a new window in a browser, the `browserView`
 * bridge in the app, or `inAppBrowser` if that bridge is not available.
 */
async function openExternalUrl(KIV: Kiv, url: string): Promise<void> {
  if (!isMobileApp()) {
    window.open(url, "_system", "noopener");
    return;
  }
  const { browserView, inAppBrowser } = KIV.bridge;
  if (!(await browserView.isAvailable())) {
    inAppBrowser.open(url, "_blank", "location=no");
    return;
  }
  const barColor = parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  // The caller does not wait for this promise, so a failed opening is caught and logged here.
  await browserView.open(url, { barColor }).catch((failure) => KIV.log(failure));
}

function openCampaign(KIV: Kiv, campaign: Campaign): void {
  trackCampaign(KIV, "campaignsClicked", campaign);
  const { internal, target = "" } = campaign.templates__homepage_properties;
  if (!internal) {
    void openExternalUrl(KIV, target);
    return;
  }
  const { page, query = "" } = internal;
  // Only these two pages take the query as search criteria, and only if it isn't empty. For
  // example, `search` with `abc` opens `query/abc`, while another page gets `abc` unchanged.
  const isSearch = ["search", "availabilities"].includes(page) && !empty(query);
  // The criteria are parsed from the decoded query, but the route below receives the query as it
  // was stored. This call has to stay ahead of the page change.
  if (isSearch) clearPreviousCriteria(KIV, parseQueryString(decodeQuery(query)));
  KIV.changePage(page, isSearch ? `query/${query}` : query);
}

/**
 * Returns the card's colours and background. On a picture, the text keeps the clinic's colour and gets a shade behind
 * it. Without a picture, the text colour is changed until it is readable.
 */
function getCardStyle({ templates__homepage_properties: card }: Campaign, backgroundColor: string): CSSProperties {
  // A title colour that can't be parsed becomes white, and a missing subtitle colour follows the
  // title.
  const title = parseAccentColor(card.color_title) ?? "#ffffff";
  const subtitle = parseAccentColor(card.color_subtitle) ?? title;
  if (!card.background_image) {
    return {
      color: getReadableColor(title, backgroundColor),
      "--subtitle": getReadableColor(subtitle, backgroundColor),
    } as CSSProperties;
  }
  // White text contrasts more with black than with white, so it gets the dark shade. Black text
  // gets the light one, and so does a colour with equal contrast.
  const shade =
    getContrast(title, "#000000") > getContrast(title, "#ffffff") ? "rgb(0 0 0 / 55%)" : "rgb(255 255 255 / 75%)";
  // The quotes and escapes from `JSON.stringify` keep a bracket or a quote in the address from
  // ending the CSS value early.
  const picture = `url(${JSON.stringify(card.background_image)})`;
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
  // The effect runs again when a refresh brings a new campaign object, but the stored mark stops a
  // second report.
  useEffect(() => trackCampaign(KIV, "campaignsSeen", campaign), [KIV, campaign]);
  return (
    <li className={isWide ? "campaign-fullWidth" : "campaign-standardWidth"}>
      <button
        type="button"
        className="qv-campaign"
        style={getCardStyle(campaign, colors.primary)}
        onClick={() => openCampaign(KIV, campaign)}
      >
        <span className="qv-campaign__title">{title}</span>
        <span className="qv-campaign__subtitle">{subtitle}</span>
      </button>
    </li>
  );
}
