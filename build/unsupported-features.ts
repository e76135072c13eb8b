import compat, {
  type CompatStatement,
  type Identifier,
  type SimpleSupportStatement,
} from "@mdn/browser-compat-data" with { type: "json" };
import { oldestBrowsers } from "./oldest-browsers.ts";

export interface ObjectMember {
  owner: string;
  name: string;
  /**
   * True for a member of the object itself, such as `AbortSignal.timeout`, and false for a member of its instances.
   * Always false for JavaScript's built-in objects, because the data does not mark their static members.
   */
  isStatic: boolean;
}

const isStandardSupport = (statement: SimpleSupportStatement) =>
  !statement.flags && !statement.prefix && !statement.alternative_name;

function isUnsupported({ support }: CompatStatement): boolean {
  return Object.entries(oldestBrowsers).some(([browser, oldestVersion]) => {
    const firstVersion = [support[browser as "chrome"] ?? []].flat().find(isStandardSupport)?.version_added;
    return (
      !firstVersion || firstVersion === "preview" || Number.parseFloat(firstVersion.replace("≤", "")) > oldestVersion
    );
  });
}

/** Objects and members that one of the oldest supported browsers lacks. */
export const unsupportedObjects = new Set<string>();
export const unsupportedMembers: ObjectMember[] = [];
/** Names of members that at least one object has in all supported browsers. */
export const supportedMemberNames = new Set<string>();

function addFeatures(owner: string, { __compat: ownSupport, ...members }: Identifier): void {
  if (ownSupport && isUnsupported(ownSupport)) unsupportedObjects.add(owner);
  for (const [key, member] of Object.entries(members as Record<string, Identifier>)) {
    const name = key.replace(/_static$/, "");
    if (!member.__compat || key === owner || !/^\w+$/.test(name)) continue;
    if (isUnsupported(member.__compat)) unsupportedMembers.push({ owner, name, isStatic: name !== key });
    else supportedMemberNames.add(name);
  }
}

const featuresByObject: Record<string, Identifier> = { ...compat.api, ...compat.javascript.builtins };
for (const [name, members] of Object.entries(featuresByObject)) addFeatures(name, members);
