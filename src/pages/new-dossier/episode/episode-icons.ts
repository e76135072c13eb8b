import {
  faCommentMedical,
  faFileMedical,
  faFlask,
  faHospital,
  faStethoscope,
  faVideo,
  type IconDefinition,
} from "@fortawesome/free-solid-svg-icons";
import type { Episode } from "../episodes.ts";

/** The index is the platform's category: appointment, result, other result, clinic, email, video. */
export const episodeIcons: IconDefinition[] = [
  faStethoscope,
  faFlask,
  faFileMedical,
  faHospital,
  faCommentMedical,
  faVideo,
];

export const getEpisodeIcon = ({ category }: Episode): IconDefinition =>
  episodeIcons[Number.parseInt(String(category), 10)] ?? faFileMedical;
