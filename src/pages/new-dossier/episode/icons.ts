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

/** By kind: appointment, result, result of another kind, clinic, e-mail, video. */
export const episodeIcons: IconDefinition[] = [
  faStethoscope,
  faFlask,
  faFileMedical,
  faHospital,
  faCommentMedical,
  faVideo,
];

export const episodeIcon = ({ category }: Episode): IconDefinition =>
  episodeIcons[Number.parseInt(String(category), 10)] ?? faFileMedical;
