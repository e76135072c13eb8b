import type { CSSProperties } from "react";
import { type Digits, type Flag, isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { readable } from "../../kit/theme/contrast.ts";
import { accentColor } from "../../utilities/accent-color.ts";

export interface HomeSettings {
  /** By kind. */
  widgets?: Record<string, { position?: Digits; enabled?: Digits }>;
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
    /** Address of an image, as is `mobileLogo`, which stands in for it. */
    homeLogo: string;
    mobileLogo: string;
    kivHomepageCampaignFullWidth: Flag;
    kiv_buttonBckgnd: string;
    typeOfCarousel: Digits;
    firstTimeUserCarouselImages: string[];
    firstAccessLatestVersionCarouselImages: string[];
  }
}

export const homeSettings = (KIV: Kiv): HomeSettings => KIV.config.getInstanceConfig("kivHomeConfigs") ?? {};

type Sortable = Record<string, unknown>;

/** Compares values as they are stored; records without a comparable value count as equal. */
export const sortByProperty =
  (property: string, way: "asc" | "desc" = "asc") =>
  (one: Sortable, other: Sortable): number => {
    const [a, b] = [one[property] as number, other[property] as number];
    const order = Number(a > b) - Number(a < b);
    return way === "desc" ? -order : order;
  };

const PERSONAL = ["next_appointments", "new_dossier_document_available"];

/** The kinds of widgets that this person sees, in their order. */
export function shownWidgets(KIV: Kiv): string[] {
  return Object.entries(homeSettings(KIV).widgets ?? {})
    .map(([kind, widget]) => ({ kind, ...widget, position: Number(widget.position) }))
    .sort(sortByProperty("position"))
    .filter(({ enabled }) => isOn(enabled))
    .map(({ kind }) => kind)
    .filter((kind) => KIV.isLoggedIn() || !PERSONAL.includes(kind));
}

const SURFACE = "#ffffff";

/** Widgets stand on white cards, on which every colour of the clinic must be readable. */
const onCard = (setting?: string) => {
  const color = accentColor(setting);
  return color && readable(color, SURFACE);
};

export function homeStyle(settings: HomeSettings): CSSProperties {
  const { selected_background, image_url_background, linear_gradient_background } = settings;
  const solid = selected_background === "solid_background" ? accentColor(settings.solid_background) : undefined;
  const greeting = accentColor(settings.greeting_message_color);
  const backgrounds: Record<string, CSSProperties | undefined> = {
    solid_background: { background: solid },
    linear_gradient_background: { background: linear_gradient_background },
    image_url_background: image_url_background
      ? { background: `url(${JSON.stringify(image_url_background)}) center / cover` }
      : undefined,
  };
  return {
    ...backgrounds[selected_background ?? ""],
    "--home-greeting": greeting && solid ? readable(greeting, solid) : greeting,
    "--home-title": onCard(settings.widget_titles_color),
    "--home-link": onCard(settings.links_color),
  } as CSSProperties;
}
