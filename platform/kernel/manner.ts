import type { Fields } from "./fields.ts";

/**
 * The contract lets a flag arrive as a number or a text, and be null or missing when it is off; what is empty may be
 * null. Which one it is depends on the record, so that each of them is met and nothing changes from run to run.
 */
const manners = ["numbers", "texts", "missing", "null"] as const;

type Manner = (typeof manners)[number];

const mannerOf = (id: string): Manner => manners[Number(id) % manners.length] ?? "numbers";

const words = (names: string) => names.split(/\s+/).filter(Boolean);

interface Names {
  /** 0, 1 and further numbers that mean something; 0 is off. */
  flags: string;
  /** May be missing when there is nothing to say. */
  optional: string;
}

export const inItsManner = ({ flags, optional }: Names) => {
  const [isFlag, isOptional] = [new Set(words(flags)), new Set(words(optional))];
  return (id: string, record: Fields): Fields => {
    const manner = mannerOf(id);
    const changed = ([name, value]: [string, unknown]): [string, unknown][] => {
      const isOff = isFlag.has(name) && value === 0;
      const isBlank = value === "" || value === null || value === undefined;
      if (manner === "texts" && isFlag.has(name) && value !== null) return [[name, String(value)]];
      if (manner === "missing" && (isOff || (isBlank && isOptional.has(name)))) return [];
      if (manner === "null" && (isOff || isBlank)) return [[name, null]];
      return [[name, value]];
    };
    return Object.fromEntries(Object.entries(record).flatMap(changed));
  };
};
