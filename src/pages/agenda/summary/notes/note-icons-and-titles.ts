/*
 * Chooses the icon class and the dialog title of a note by its owner. Importing the module also
 * registers the icons, under the names that follow `qv-icon-` in the classes.
 */
import { faNotesMedical, faStethoscope, faUser } from "@fortawesome/free-solid-svg-icons";
import { constants } from "../../../../core/constants.ts";
import { registerIcons } from "../../../../shell/icon-classes.ts";
import { t } from "../../../../translations/translator.ts";
import type { ResourceNote } from "../note.ts";

registerIcons({ stethoscope: faStethoscope, "notes-medical": faNotesMedical, user: faUser });

export const NOTE_ICON_CLASSES: Record<number, string> = {
  [constants.NOTE_OWNER_RESOURCE]: "qv-icon-stethoscope",
  [constants.NOTE_OWNER_OPERATOR]: "qv-icon-notes-medical",
  [constants.NOTE_OWNER_PATIENT]: "qv-icon-user",
};

export function getNoteTitle(note?: ResourceNote): string {
  if (note?.owner === constants.NOTE_OWNER_OPERATOR) return t("KIV Summary Operator Note");
  if (note?.owner === constants.NOTE_OWNER_PATIENT) return t("KIV Summary Patient Note");
  // Covers the doctor's own notes as well as a new note, which has no owner yet.
  return t("KIV Note Dialog Title");
}
