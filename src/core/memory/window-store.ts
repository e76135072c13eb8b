import type { Id } from "../envelope.ts";
import { ANCHOR } from "../navigation/way-back.ts";
import { type Drafts, draftsToTakeAlong } from "./drafts.ts";
import {
  type InMemory,
  ofWindow,
  untilNextVisit,
  untilSessionEnds,
  untilSignIn,
  type WindowValues,
} from "./remembered.ts";
import { NamedValues, type StorageModel } from "./storage.ts";

type Values = Partial<WindowValues>;

/** What one person, or a visitor, has left in this window. */
interface Belongings {
  /** Empty for a visitor. */
  owner: string;
  values: Values;
}

export interface Sections {
  here: Belongings;
  /** Of a user whose session the clinic has ended, or who is still signed in while a link's user has this window. */
  awaited: Belongings | undefined;
  /** What somebody has written and neither saved nor sent: it waits for them, whoever comes meanwhile. */
  [words: `words-${string}`]: Belongings;
}

export const ownerName = (userid: Id | undefined | null): string => String(userid || "");

const only = (values: Values, isWanted: (name: string) => boolean): Values =>
  Object.fromEntries(Object.entries(values).filter(([name, value]) => value !== undefined && isWanted(name)));

/** Whether a visitor puts a visit together. Who has only looked at a page, or asked for one, does not. */
const hasBegun = ({ deferredObject, foundPrescription, searchObjects, visitAnswers, visitTime }: Values) =>
  Boolean(deferredObject || foundPrescription || searchObjects?.length || visitTime) ||
  Object.values(visitAnswers ?? {}).some(({ own }) => Object.keys(own).length > 0);

const isAnchor = (name: string) => (ANCHOR as readonly string[]).includes(name);

/** What a visitor has begun, with all else that has waited for whom they are. */
function comeBack(waiting: Values, visitors: Values): Values {
  const { visitedPage, memory: { drafts: typed, contactForm, ...inMemory } = {} } = visitors;
  const isNewVisit = hasBegun(visitors);
  const isLedOn = isNewVisit || Boolean(visitors.anchorPage);
  const join = (before?: Drafts, typed?: Drafts) => ({ ...before, ...draftsToTakeAlong(typed, visitedPage) });
  const memory = {
    ...waiting.memory,
    ...inMemory,
    drafts: join(waiting.memory?.drafts, typed),
    // A message that is on its way.
    ...(contactForm && visitedPage === "contactus" && { contactForm }),
    toJSON: () => undefined,
  };
  return {
    ...only(waiting, (name) => !(isNewVisit && name in untilNextVisit) && !(isLedOn && isAnchor(name))),
    ...only(visitors, (name) => !(name in untilSignIn) && (isNewVisit || !(name in untilNextVisit && name in waiting))),
    drafts: join(waiting.drafts, visitors.drafts),
    memory,
  };
}

/**
 * Who finds what once `next` has the window: the same person everything, a visitor who signs in what they have begun and
 * what waited for them. To anybody else goes what is the window's own. `isAwaited` keeps the values of the user before.
 */
export function passOn({ here, awaited }: Partial<Sections>, next: string, isAwaited = false): Partial<Sections> {
  const { owner = "", values = {} } = here ?? {};
  if (next === owner) return { here, awaited };
  const left = owner ? only(values, (name) => name in ofWindow) : values;
  if (awaited?.owner === next) return { here: { owner: next, values: comeBack(awaited.values, left) } };
  const arrived = { owner: next, values: owner ? left : comeBack({}, left) };
  if (!isAwaited) return { here: arrived, awaited: next ? undefined : awaited };
  const waiting = { owner, values: only(values, (name) => !(name in untilSessionEnds)) };
  return { here: arrived, awaited: owner ? waiting : awaited };
}

class Memory extends NamedValues<InMemory> {
  constructor(private readonly owned: NamedValues<WindowValues>) {
    super();
  }

  override get attributes(): Partial<InMemory> {
    return this.owned.get("memory") ?? {};
  }
  override set attributes(values: Partial<InMemory>) {
    this.owned.set("memory", { ...values, toJSON() {} });
  }
}

export class Section extends NamedValues<WindowValues> {
  /** What is written to no store. */
  readonly memory = new Memory(this);

  constructor(
    protected readonly record: StorageModel<Sections>,
    private readonly part: keyof Sections,
    private readonly writer = "",
  ) {
    super();
  }

  override get attributes(): Values {
    return this.record.get(this.part)?.values ?? {};
  }
  override set attributes(values: Values) {
    this.record.set(this.part, { owner: this.owner, values });
  }
  get owner(): string {
    return this.record.get(this.part)?.owner ?? this.writer;
  }
}

/** What one window keeps. Whoever is here reads and writes their own. */
export class WindowStore extends Section {
  constructor(record: StorageModel<Sections>) {
    super(record, "here");
  }

  /**
   * For what is to be kept for somebody whose session may have ended since: nothing once they are not waited for. A
   * visitor may have signed in.
   */
  of(userid: Id | undefined): Section | undefined {
    if (!userid || this.owner === ownerName(userid)) return this;
    const awaited = new Section(this.record, "awaited");
    return awaited.owner === ownerName(userid) ? awaited : undefined;
  }

  passOn(next: string, isAwaited?: boolean): void {
    const { here, awaited, ...words } = this.record.attributes;
    this.record.attributes = { ...words, ...passOn({ here, awaited }, next, isAwaited) };
  }

  /** What somebody has written and neither saved nor sent. */
  wordsOf(owner: string, isNew = false): Section | undefined {
    const part = `words-${owner}` as const;
    return isNew || this.record.has(part) ? new Section(this.record, part, owner) : undefined;
  }

  forgetWords(owner: string): void {
    this.record.unset(`words-${owner}`);
  }

  /** Empty when nobody is awaited. */
  get awaits(): string {
    return this.record.get("awaited")?.owner ?? "";
  }

  /** Of whoever is here, of whoever is awaited, and what others have written. */
  get sections(): Section[] {
    const parts = Object.keys(this.record.attributes) as (keyof Sections)[];
    return parts.filter((part) => this.record.has(part)).map((part) => new Section(this.record, part));
  }

  /** Another window may have seen that person sign out, or somebody else come. */
  forgetOthers(owner: string): void {
    if ((this.record.get("awaited")?.owner ?? owner) !== owner) this.record.unset("awaited");
  }

  /** Tells one person's turn from another's, also of those who never sign in at a kiosk. */
  get whose(): string {
    return String(this.get("turn") ?? this.owner);
  }

  /** At a kiosk it is the next person's turn. */
  beginTurn(): void {
    const turn = (this.get("turn") ?? 0) + 1;
    this.record.attributes = passOn({ here: { owner: "anybody", values: { ...this.attributes, turn } } }, "");
  }
}
