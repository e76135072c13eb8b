import { faClipboard, faComments, faCopy, faFlask, faStethoscope, faTv } from "@fortawesome/free-solid-svg-icons";
import { firstDocumentName } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { registerIcons } from "../../../shell/icons.ts";
import { serviceName } from "../../../utilities/service-name.ts";

registerIcons({
  clipboard: faClipboard,
  "comments-alt": faComments,
  copy: faCopy,
  flask: faFlask,
  stethoscope: faStethoscope,
  tv: faTv,
});

/** By the platform's number of the kind of episode. */
const kinds = [
  { style: "appointment", icon: "stethoscope" },
  { style: "result", icon: "flask" },
  { style: "result2", icon: "copy" },
  { style: "clinic", icon: "clipboard" },
  { style: "email", icon: "comments-alt" },
  { style: "video", icon: "tv" },
] as const;

export type EpisodeKind = (typeof kinds)[number]["style"];

export const kindOf = ({ category }: EpisodeFields) => kinds[Number.parseInt(String(category), 10)];

/** The title alone where the clinic names no field. */
export const serviceOf = ({ description }: EpisodeFields): string =>
  description?.typologyTitle ? serviceName(description) : (description?.title ?? "");

/** What an episode is called in the list; one without a name of its own is known by its first document. */
export function episodeName(episode: EpisodeFields): string {
  const own = kindOf(episode)?.style === "email" ? episode.description?.resourceName : serviceOf(episode);
  return own || firstDocumentName(episode.downloads);
}
