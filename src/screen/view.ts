import Backbone from "backbone";
import type { Events, Handler } from "./bus.ts";
import { loadRightTemplate, type Template } from "./templates.ts";

/** What a delegated event hands over: the event and the element that the selector matched. */
export type ViewEventHandler = (event: Event, target: HTMLElement) => unknown;

/** "click .save" → handler; an event name alone listens on the view's own element. */
export type ViewEvents = Record<string, ViewEventHandler>;

/** Markup-driven behaviour that several views share. It acts only inside the view that lists it. */
export interface Behavior {
  events?: ViewEvents;
  onCreate?(): void;
  onRender?(): void;
  onShow?(): void;
  onDestroy?(): void;
}

export type BehaviorFactory = (view: View) => Behavior;

/** Behaviours by name, filled once when the app is put together. */
export const behaviors: Record<string, BehaviorFactory> = {};

// Focus and load events do not bubble, so their delegated listeners have to catch them on the way down.
const notBubbling = new Set(["focus", "blur", "load", "error", "scroll", "toggle", "mouseenter", "mouseleave"]);

/**
 * A piece of the screen drawn from a template. Subclasses name the template, give its data and list their events:
 *
 *     class Greeting extends View {
 *       override template = "greeting";
 *       override data() { return { name: "Ana" }; }
 *       override events() { return { "click .close": () => this.destroy() }; }
 *     }
 *
 * A region shows it, and destroys it when another view takes its place.
 */
export class View {
  readonly el: HTMLElement;
  isDestroyed = false;
  isShown = false;

  /** Name in the template registry, where the phone layout may have a variant, or a template itself. */
  template: string | Template | undefined;
  /** Set by a view that only holds a page's place. */
  standsFor?: "a page to come" | "a page that failed";
  /** Names in `behaviors`. */
  behaviors: string[] = [];

  private active: Behavior[] | undefined;
  private readonly bus = Object.assign({}, Backbone.Events);

  constructor(options: { el?: HTMLElement; tagName?: string; className?: string } = {}) {
    this.el = options.el ?? document.createElement(options.tagName ?? "div");
    if (options.className) this.el.className = options.className;
  }

  /** What the template draws. */
  data(): unknown {
    return {};
  }

  events(): ViewEvents {
    return {};
  }

  onRender(): void {}
  onShow(): void {}
  onDestroy(): void {}

  render(): this {
    if (!this.active) this.start();
    const template = typeof this.template === "string" ? loadRightTemplate(this.template) : this.template;
    if (typeof this.template === "string" && !template) throw new Error(`No template is called "${this.template}"`);
    if (template) this.el.innerHTML = template(this.data());
    for (const behavior of this.active ?? []) behavior.onRender?.();
    this.onRender();
    return this;
  }

  /** Called by the region once the view stands in the page. */
  show(): void {
    this.isShown = true;
    for (const behavior of this.active ?? []) behavior.onShow?.();
    this.onShow();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    for (const behavior of this.active ?? []) behavior.onDestroy?.();
    this.onDestroy();
    this.trigger("destroy");
    this.bus.stopListening();
    this.bus.off();
    this.el.remove();
  }

  /** The first element inside the view that matches. */
  find<Found extends HTMLElement = HTMLElement>(selector: string): Found | null {
    return this.el.querySelector<Found>(selector);
  }

  findAll<Found extends HTMLElement = HTMLElement>(selector: string): Found[] {
    return [...this.el.querySelectorAll<Found>(selector)];
  }

  /** Events of this view for whoever made it. */
  on(name: string, handler: (...args: never[]) => void): this {
    this.bus.on(name, handler as (...args: unknown[]) => void);
    return this;
  }

  off(name?: string): this {
    this.bus.off(name);
    return this;
  }

  trigger(name: string, ...args: unknown[]): this {
    this.bus.trigger(name, ...args);
    return this;
  }

  /** Listens to the app, a record or a list until the view is destroyed. */
  listenTo<Names extends object, Name extends keyof Names>(
    source: Events<Names>,
    name: Name,
    handler: Handler<Names, Name>,
  ): this;
  listenTo(source: { stopListening(): unknown }, name: string, handler: (...args: never[]) => void): this;
  listenTo(source: unknown, name: string, handler: (...args: never[]) => void): this {
    this.bus.listenTo(source, name, handler as (...args: unknown[]) => void);
    return this;
  }

  private start(): void {
    this.active = this.behaviors.map((name) => {
      const factory = behaviors[name];
      if (!factory) throw new Error(`No behaviour is called "${name}"`);
      return factory(this);
    });
    for (const behavior of this.active) behavior.onCreate?.();
    for (const behavior of this.active) this.delegate(behavior.events ?? {});
    this.delegate(this.events());
  }

  private delegate(events: ViewEvents): void {
    for (const [key, handler] of Object.entries(events)) {
      const [, name = "", selector = ""] = /^(\S+)\s*(.*)$/.exec(key) ?? [];
      this.el.addEventListener(
        name,
        (event) => {
          const target = selector ? this.matching(event.target, selector) : this.el;
          if (target) handler(event, target);
        },
        notBubbling.has(name),
      );
    }
  }

  private matching(start: EventTarget | null, selector: string): HTMLElement | undefined {
    const found = start instanceof Element ? start.closest<HTMLElement>(selector) : null;
    return found && this.el.contains(found) ? found : undefined;
  }
}
