import { empty } from "../../utilities/emptiness.ts";

export interface Priority {
  key: string;
  label: string;
}

/** A clinic's own priorities: "U#Urgent|B#Brief". Whole numbers come first, and equal keys stand together. */
export function priorityChoices(setting: unknown): Priority[] {
  const text = String(setting ?? "");
  if (empty(text) || !/[|#]/.test(text)) return [];
  const groups: Record<string, Priority[]> = {};
  for (const piece of text.split("|")) {
    const [key = "", label] = piece.split("#");
    groups[key] = [...(groups[key] ?? []), { key, label: empty(label) ? key : String(label) }];
  }
  return Object.values(groups).flat();
}
