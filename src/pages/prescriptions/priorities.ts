import { empty } from "../../utilities/emptiness.ts";

export interface Priority {
  key: string;
  label: string;
}

/**
 * Parses the clinic's priorities, for example "U#Urgent|B#Brief". Sorts entries whose keys are whole numbers to the
 * start, and puts entries with the same key next to each other.
 */
export function parsePriorities(setting: unknown): Priority[] {
  const text = String(setting ?? "");
  if (empty(text) || !/[|#]/.test(text)) return [];
  const groups: Record<string, Priority[]> = {};
  for (const entry of text.split("|")) {
    const [key = "", label] = entry.split("#");
    groups[key] = [...(groups[key] ?? []), { key, label: empty(label) ? key : String(label) }];
  }
  return Object.values(groups).flat();
}
