import { faClipboard, faComments, faCopy, faFlask, faStethoscope, faTv } from "@fortawesome/free-solid-svg-icons";
import { getFirstDocumentName } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import { getServiceName } from "../../../utilities/service-name.ts";

registerIcons({
  clipboard: faClipboard,
  "comments-alt": faComments,
  copy: faCopy,
  flask: faFlask,
  stethoscope: faStethoscope,
  tv: faTv,
});

/** Kinds of episodes. The index is the platform's `category`. */
const episodeKinds = [
  { style: "appointment", icon: "stethoscope" },
  { style: "result", icon: "flask" },
  { style: "result2", icon: "copy" },
  { style: "clinic", icon: "clipboard" },
  { style: "email", icon: "comments-alt" },
  { style: "video", icon: "tv" },
] as const;

export type EpisodeKind = (typeof episodeKinds)[number]["style"];

export const getEpisodeKind = ({ category }: EpisodeFields) => episodeKinds[Number.parseInt(String(category), 10)];

/** Returns the medical field and the service, or only the title if the episode has no medical field. */
export const getServiceTitle = ({ description }: EpisodeFields): string =>
  description?.typologyTitle ? getServiceName(description) : (description?.title ?? "");

/** Returns the name that the list shows. An episode without a name gets the name of its first document. */
export function getEpisodeName(episode: EpisodeFields): string {
  const ownName =
    getEpisodeKind(episode)?.style === "email" ? episode.description?.resourceName : getServiceTitle(episode);
  return ownName || getFirstDocumentName(episode.downloads);
}
