import { RETURN_ROUTE_KEYS } from "../navigation/return-route.ts";
import type { Id } from "../platform-data.ts";
import { type Drafts, getDraftsKeptAfterSignIn } from "./drafts.ts";
import { KeyValueStore, type StorageModel } from "./key-value-store.ts";
import {
  type MemoryOnlyValues,
  valuesKeptForNextUser,
  valuesUntilNextBooking,
  valuesUntilSessionEnd,
  valuesUntilSignIn,
  type WindowValues,
} from "./stored-values.ts";

type PartialWindowValues = Partial<WindowValues>;

/** The values of one user or visitor in this window. */
interface OwnedValues {
  /** Empty for a visitor. */
  owner: string;
  values: PartialWindowValues;
}

export interface Sections {
  current: OwnedValues;
  /**
   * The values of a user who may return: the user's session has expired, or a link has signed in another user in this
   * window.
   */
  expired: OwnedValues | undefined;
  /** Free texts that a user has neither saved nor sent. They are kept while other users are signed in. */
  [freeTexts: `freeTexts-${string}`]: OwnedValues;
}

export const toOwnerId = (userid: Id | undefined | null): string => String(userid || "");

const filterValues = (values: PartialWindowValues, shouldKeep: (name: string) => boolean): PartialWindowValues =>
  Object.fromEntries(Object.entries(values).filter(([name, value]) => value !== undefined && shouldKeep(name)));

/** Whether the visitor has begun a booking. Opening a search page does not count. */
const hasStartedBooking = ({
  deferredObject,
  foundPrescription,
  searchObjects,
  draftCriteria,
  chosenSlot,
}: PartialWindowValues) =>
  Boolean(deferredObject || foundPrescription || searchObjects?.length || chosenSlot) ||
  Object.values(draftCriteria ?? {}).some(({ userChoice }) => Object.keys(userChoice).length > 0);

const isReturnRouteKey = (name: string) => (RETURN_ROUTE_KEYS as readonly string[]).includes(name);

/**
 * Creates the record of the memory-only values. `toJSON` keeps them out of browser storage, but returns the drafts while
 * the page is hidden, because a phone may then close the page without an event.
 */
const createMemoryValues = (values: Partial<MemoryOnlyValues>): WindowValues["memory"] => ({
  ...values,
  toJSON: () => (document.visibilityState === "hidden" ? { drafts: values.drafts } : undefined),
});

/**
 * Merges the values of a visitor who signs in with the values that were kept from the user's expired session. What the
 * visitor has begun takes precedence.
 */
function mergeVisitorValues(
  expiredValues: PartialWindowValues,
  visitorValues: PartialWindowValues,
): PartialWindowValues {
  const { visitedPage, memory: { drafts: memoryDrafts, contactForm, ...otherMemoryValues } = {} } = visitorValues;
  const hasNewBooking = hasStartedBooking(visitorValues);
  const hasNewReturnRoute = hasNewBooking || Boolean(visitorValues.anchorPage);
  const mergeDrafts = (savedDrafts?: Drafts, visitorDrafts?: Drafts) => ({
    ...savedDrafts,
    ...getDraftsKeptAfterSignIn(visitorDrafts, visitedPage),
  });
  const memory = createMemoryValues({
    ...expiredValues.memory,
    ...otherMemoryValues,
    drafts: mergeDrafts(expiredValues.memory?.drafts, memoryDrafts),
    // Keeps the contact form of a visitor who signs in from the contact page, because its message may still be on the
    // way to the clinic.
    ...(contactForm && visitedPage === "contactus" && { contactForm }),
  });
  return {
    ...filterValues(
      expiredValues,
      (name) => !(hasNewBooking && name in valuesUntilNextBooking) && !(hasNewReturnRoute && isReturnRouteKey(name)),
    ),
    ...filterValues(
      visitorValues,
      (name) =>
        !(name in valuesUntilSignIn) && (hasNewBooking || !(name in valuesUntilNextBooking && name in expiredValues)),
    ),
    drafts: mergeDrafts(expiredValues.drafts, visitorValues.drafts),
    memory,
  };
}

/**
 * Returns the window's values after a change of the user. A visitor who signs in keeps the booking, and gets back the
 * values of the user's own expired session. Another user only gets the values that belong to the window. With
 * `isSessionExpired` the previous user's values are kept as `expired`, until that user returns or somebody else signs
 * in.
 */
export function getSectionsForNextOwner(
  { current, expired }: Partial<Sections>,
  nextOwner: string,
  isSessionExpired = false,
): Partial<Sections> {
  const { owner = "", values = {} } = current ?? {};
  if (nextOwner === owner) return { current, expired };
  const remainingValues = owner ? filterValues(values, (name) => name in valuesKeptForNextUser) : values;
  if (expired?.owner === nextOwner)
    return { current: { owner: nextOwner, values: mergeVisitorValues(expired.values, remainingValues) } };
  const nextSection = { owner: nextOwner, values: owner ? remainingValues : mergeVisitorValues({}, remainingValues) };
  if (!isSessionExpired) return { current: nextSection, expired: nextOwner ? undefined : expired };
  const expiredValues = { owner, values: filterValues(values, (name) => !(name in valuesUntilSessionEnd)) };
  return { current: nextSection, expired: owner ? expiredValues : expired };
}

class MemoryOnlyStore extends KeyValueStore<MemoryOnlyValues> {
  constructor(private readonly section: KeyValueStore<WindowValues>) {
    super();
  }

  override get attributes(): Partial<MemoryOnlyValues> {
    return this.section.get("memory") ?? {};
  }
  override set attributes(values: Partial<MemoryOnlyValues>) {
    this.section.set("memory", createMemoryValues(values));
  }
}

export class UserSection extends KeyValueStore<WindowValues> {
  readonly memory = new MemoryOnlyStore(this);

  constructor(
    protected readonly record: StorageModel<Sections>,
    private readonly sectionKey: keyof Sections,
    private readonly defaultOwner = "",
  ) {
    super();
  }

  override get attributes(): PartialWindowValues {
    return this.record.get(this.sectionKey)?.values ?? {};
  }
  override set attributes(values: PartialWindowValues) {
    this.record.set(this.sectionKey, { owner: this.owner, values });
  }
  get owner(): string {
    return this.record.get(this.sectionKey)?.owner ?? this.defaultOwner;
  }
}

/** The store of one window. Reads and writes the values of the current user. */
export class WindowStore extends UserSection {
  constructor(record: StorageModel<Sections>) {
    super(record, "current");
  }

  /**
   * Finds the values of the current user, or of the user in `expired`. Returns undefined for other users. Without
   * `userid` returns the current user's values, because a visitor who has typed something may have signed in since.
   */
  findUserSection(userid: Id | undefined): UserSection | undefined {
    if (!userid || this.owner === toOwnerId(userid)) return this;
    const expiredSection = new UserSection(this.record, "expired");
    return expiredSection.owner === toOwnerId(userid) ? expiredSection : undefined;
  }

  switchOwner(nextOwner: string, isSessionExpired?: boolean): void {
    const { current, expired, ...freeTextSections } = this.record.attributes;
    this.record.attributes = {
      ...freeTextSections,
      ...getSectionsForNextOwner({ current, expired }, nextOwner, isSessionExpired),
    };
  }

  /**
   * Returns the section for free texts that the user has neither saved nor sent. Returns undefined if there is none,
   * unless `shouldCreate` is true.
   */
  getFreeTextSection(owner: string, shouldCreate = false): UserSection | undefined {
    const sectionKey = `freeTexts-${owner}` as const;
    return shouldCreate || this.record.has(sectionKey) ? new UserSection(this.record, sectionKey, owner) : undefined;
  }

  deleteFreeTexts(owner: string): void {
    this.record.unset(`freeTexts-${owner}`);
  }

  /** The id of the user whose values are kept in `expired`; empty if there is none. */
  get expiredOwner(): string {
    return this.record.get("expired")?.owner ?? "";
  }

  /** The sections of the current user, of the user in `expired`, and of all users with free texts. */
  get sections(): UserSection[] {
    const sectionKeys = Object.keys(this.record.attributes) as (keyof Sections)[];
    return sectionKeys
      .filter((sectionKey) => this.record.has(sectionKey))
      .map((sectionKey) => new UserSection(this.record, sectionKey));
  }

  /**
   * Deletes the values in `expired` unless they belong to `owner`. Call this when another window may have signed
   * somebody in or out.
   */
  deleteExpiredSectionOfOthers(owner: string): void {
    if ((this.record.get("expired")?.owner ?? owner) !== owner) this.record.unset("expired");
  }

  /** Identifies the current user, or at a kiosk the current session, because visitors there may never sign in. */
  get ownerKey(): string {
    return String(this.get("kioskSessionNumber") ?? this.owner);
  }

  /** Starts the session of the next visitor at a kiosk. */
  startKioskSession(): void {
    const turn = (this.get("kioskSessionNumber") ?? 0) + 1;
    this.record.attributes = getSectionsForNextOwner(
      { current: { owner: "anybody", values: { ...this.attributes, kioskSessionNumber: turn } } },
      "",
    );
  }
}
