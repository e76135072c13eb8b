import Backbone from "backbone";

/**
 * Stores one handler for each command or request. `execute` throws if there is no handler, because that is a
 * programming error.
 */
export class HandlerRegistry<Names extends object> {
  private readonly handlers = new Map<keyof Names, (...args: unknown[]) => unknown>();

  setHandler<Name extends keyof Names>(name: Name, handler: Names[Name]): void {
    this.handlers.set(name, handler as (...args: unknown[]) => unknown);
  }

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

export type EventHandler<Names, Name extends keyof Names> = (
  ...args: Names[Name] extends unknown[] ? Names[Name] : never
) => void;

/**
 * Backbone's events with typed names and arguments. Views should use `listenTo`, which stops when the view is
 * destroyed.
 */
export interface Events<Names extends object> {
  on<Name extends keyof Names>(name: Name, handler: EventHandler<Names, Name>): this;
  once<Name extends keyof Names>(name: Name, handler: EventHandler<Names, Name>): this;
  off<Name extends keyof Names>(name: Name, handler: EventHandler<Names, Name>): this;
  trigger<Name extends keyof Names>(name: Name, ...args: Parameters<EventHandler<Names, Name>>): this;
}

export const createEvents = <Names extends object>() => ({ ...Backbone.Events }) as unknown as Events<Names>;
