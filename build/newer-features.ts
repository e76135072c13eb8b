import compat, {
  type CompatStatement,
  type Identifier,
  type SimpleSupportStatement,
} from "@mdn/browser-compat-data" with { type: "json" };
import { oldestBrowsers } from "./oldest-browsers.ts";

export interface Member {
  owner: string;
  name: string;
  /** Of the object itself, not of what it makes. The language's own objects do not say. */
  isStatic: boolean;
}

const isFull = (one: SimpleSupportStatement) => !one.flags && !one.prefix && !one.alternative_name;

function isTooNew({ support }: CompatStatement): boolean {
  return Object.entries(oldestBrowsers).some(([browser, oldest]) => {
    const since = [support[browser as "chrome"] ?? []].flat().find(isFull)?.version_added;
    return !since || since === "preview" || Number.parseFloat(since.replace("≤", "")) > oldest;
  });
}

/** What one of the oldest supported browsers lacks of the language and the page. */
export const newerObjects = new Set<string>();
export const newerMembers: Member[] = [];
/** Names of methods that all of them have somewhere. */
export const olderNames = new Set<string>();

function learn(owner: string, { __compat: own, ...members }: Identifier): void {
  if (own && isTooNew(own)) newerObjects.add(owner);
  for (const [key, member] of Object.entries(members as Record<string, Identifier>)) {
    const name = key.replace(/_static$/, "");
    if (!member.__compat || key === owner || !/^\w+$/.test(name)) continue;
    if (isTooNew(member.__compat)) newerMembers.push({ owner, name, isStatic: name !== key });
    else olderNames.add(name);
  }
}

const known: Record<string, Identifier> = { ...compat.api, ...compat.javascript.builtins };
for (const [name, members] of Object.entries(known)) learn(name, members);
