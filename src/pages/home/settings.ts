import type { CSSProperties } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { type Flag, isFlagOn, type NumericValue } from "../../core/platform-data.ts";
import { getReadableColor } from "../../kit/theme/contrast.ts";
import { parseAccentColor } from "../../utilities/accent-color.ts";

export interface HomeSettings {
  /** Settings of each widget, by its kind. */
  widgets?: Record<string, { position?: NumericValue; enabled?: NumericValue }>;
  logo_alignment?: string;
  greeting_message_color?: string;
  widget_titles_color?: string;
  links_color?: string;
  selected_background?: string;
  solid_background?: string;
  linear_gradient_background?: string;
  image_url_background?: string;
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivHomeConfigs: HomeSettings;
    /** Image URL. If it is missing, `mobileLogo` is used. */
    homeLogo: string;
    mobileLogo: string;
    kivHomepageCampaignFullWidth: Flag;
    kiv_buttonBckgnd: string;
    typeOfCarousel: NumericValue;
    firstTimeUserCarouselImages: string[];
    firstAccessLatestVersionCarouselImages: string[];
  }
}

export const getHomeSettings = (KIV: Kiv): HomeSettings => KIV.config.getInstanceConfig("kivHomeConfigs") ?? {};

type Sortable = Record<string, unknown>;

/**
 * Creates a compare function for `sort`, which orders records by one property without converting the values. Records
 * whose values cannot be compared count as equal.
 */
export const sortByProperty =
  (property: string, direction: "asc" | "desc" = "asc") =>
  (first: Sortable, second: Sortable): number => {
    const [a, b] = [first[property] as number, second[property] as number];
    const order = Number(a > b) - Number(a < b);
    return direction === "desc" ? -order : order;
  };

const PERSONAL_WIDGET_KINDS = ["next_appointments", "new_dossier_document_available"];

/**
 * Returns the kinds of the widgets that the clinic has enabled, in the order of their positions. Leaves out personal
 * widgets for visitors.
 */
export function getVisibleWidgetKinds(KIV: Kiv): string[] {
  return Object.entries(getHomeSettings(KIV).widgets ?? {})
    .map(([kind, widget]) => ({ kind, ...widget, position: Number(widget.position) }))
    .sort(sortByProperty("position"))
    .filter(({ enabled }) => isFlagOn(enabled))
    .map(({ kind }) => kind)
    .filter((kind) => KIV.isLoggedIn() || !PERSONAL_WIDGET_KINDS.includes(kind));
}

const CARD_BACKGROUND_COLOR = "#ffffff";

/** Returns the clinic's text colour, changed until it is readable on the widgets' white cards. */
const getReadableCardTextColor = (setting?: string) => {
  const color = parseAccentColor(setting);
  return color && getReadableColor(color, CARD_BACKGROUND_COLOR);
};

export function getHomeStyle(settings: HomeSettings): CSSProperties {
  const { selected_background, image_url_background, linear_gradient_background } = settings;
  const solidColor =
    selected_background === "solid_background" ? parseAccentColor(settings.solid_background) : undefined;
  const greetingColor = parseAccentColor(settings.greeting_message_color);
  const backgrounds: Record<string, CSSProperties | undefined> = {
    solid_background: { background: solidColor },
    linear_gradient_background: { background: linear_gradient_background },
    image_url_background: image_url_background
      ? { background: `url(${JSON.stringify(image_url_background)}) center / cover` }
      : undefined,
  };
  return {
    ...backgrounds[selected_background ?? ""],
    "--home-greeting": greetingColor && solidColor ? getReadableColor(greetingColor, solidColor) : greetingColor,
    "--home-title": getReadableCardTextColor(settings.widget_titles_color),
    "--home-link": getReadableCardTextColor(settings.links_color),
  } as CSSProperties;
}
