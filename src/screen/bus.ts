/**
 * One handler a name. A command or a request that nobody handles is a fault of the program, so it is raised
 * instead of being lost.
 */
export class Handlers<Names extends object> {
  private readonly handlers = new Map<keyof Names, (...args: unknown[]) => unknown>();

  /**
   * A second handler for the same name replaces the first.
   */
  setHandler<Name extends keyof Names>(name: Name, handler: Names[Name]): void {
    this.handlers.set(name, handler as (...args: unknown[]) => unknown);
  }

  /**
   * Handlers under names that are not listed stay as they are.
   */
  setHandlers(handlers: Partial<Names>): void {
    for (const name of Object.keys(handlers) as (keyof Names)[]) {
      this.setHandler(name, handlers[name] as Names[keyof Names]);
    }
  }

  removeHandler(name: keyof Names): void {
    this.handlers.delete(name);
  }

  hasHandler(name: keyof Names): boolean {
    return this.handlers.has(name);
  }

  execute<Name extends keyof Names>(
    name: Name,
    ...args: Names[Name] extends (...args: infer Arguments) => unknown ? Arguments : never
  ): Names[Name] extends (...args: never[]) => infer Result ? Result : never {
    const handler = this.handlers.get(name);
    if (!handler) throw new Error(`Nothing handles "${String(name)}"`);
    return handler(...args) as never;
  }
}

type EventArguments<Names, Name extends keyof Names> = Names[Name] extends unknown[] ? Names[Name] : never;
type Listener = { handler: (...args: unknown[]) => void; owner: unknown };

/** Events with typed arguments. Listeners can be taken off by handler or by the object that owns them. */
export class Events<Names extends object> {
  private readonly listeners = new Map<keyof Names, Listener[]>();

  on<Name extends keyof Names>(
    name: Name,
    handler: (...args: EventArguments<Names, Name>) => void,
    owner?: unknown,
  ): this {
    const listeners = this.listeners.get(name) ?? [];
    // Builds a new array instead of extending the old one, so that a `trigger` under way keeps to
    // the list it began with. A listener added meanwhile is first called by the next event.
    this.listeners.set(name, [...listeners, { handler: handler as Listener["handler"], owner }]);
    return this;
  }

  once<Name extends keyof Names>(
    name: Name,
    handler: (...args: EventArguments<Names, Name>) => void,
    owner?: unknown,
  ): this {
    const once = (...args: EventArguments<Names, Name>) => {
      // Taken off before the handler runs, so that an event of the same name triggered by the
      // handler does not call it again.
      this.off(name, once);
      handler(...args);
    };
    return this.on(name, once, owner);
  }

  /**
   * Takes off the listeners that match every argument given; an omitted argument matches anything.
   * `off(undefined, undefined, view)` clears that owner from all names, `off("saved")` clears one
   * name, and `off()` clears everything.
   */
  off<Name extends keyof Names>(name?: Name, handler?: unknown, owner?: unknown): this {
    const names = name === undefined ? [...this.listeners.keys()] : [name];
    for (const each of names) {
      const kept = (this.listeners.get(each) ?? []).filter(
        (listener) =>
          (handler !== undefined && listener.handler !== handler) || (owner !== undefined && listener.owner !== owner),
      );
      this.listeners.set(each, kept);
    }
    return this;
  }

  trigger<Name extends keyof Names>(name: Name, ...args: EventArguments<Names, Name>): this {
    // Runs the listeners synchronously in the order in which they were added. One that throws
    // stops the rest, and the error reaches the caller.
    for (const listener of this.listeners.get(name) ?? []) listener.handler(...args);
    return this;
  }
}
