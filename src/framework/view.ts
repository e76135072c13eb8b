import Backbone from "backbone";
import type { EventHandler, Events } from "./events.ts";
import { loadRightTemplate, type Template } from "./templates.ts";

/** Called with the event and the element that the selector has matched. */
export type ViewEventHandler = (event: Event, target: HTMLElement) => unknown;

/** Handlers by event and selector: "click .save". An event without a selector is handled on the view's own element. */
export type ViewEvents = Record<string, ViewEventHandler>;

/** Event handlers and callbacks that several views share. A view lists its behaviors in `behaviorNames`. */
export interface Behavior {
  events?: ViewEvents;
  onCreate?(): void;
  onRender?(): void;
  onShow?(): void;
  onDestroy?(): void;
}

export type BehaviorFactory = (view: View) => Behavior;

/** Functions that create behaviors, by the behavior's name. They are registered when the app is created. */
export const behaviorFactories: Record<string, BehaviorFactory> = {};

// These events do not bubble, so their listeners must use the capture phase.
const NON_BUBBLING_EVENTS = new Set(["focus", "blur", "load", "error", "scroll", "toggle", "mouseenter", "mouseleave"]);

/**
 * A part of the page that is rendered from a template. Subclasses set `template`, return its data from `data()`, and
 * their event handlers from `events()`, such as `{ "click .close": () => this.destroy() }`.
 *
 * A region shows the view, and destroys it when it shows another one.
 */
export class View {
  readonly el: HTMLElement;
  isDestroyed = false;
  isShown = false;

  /** A registered template's name, which may have a variant for the phone layout, or the template itself. */
  template: string | Template | undefined;
  /** Set by views that are shown instead of a page: while the page is loading, or after loading has failed. */
  placeholderKind?: "loading" | "failed";
  behaviorNames: string[] = [];

  private activeBehaviors: Behavior[] | undefined;
  private readonly eventBus = Object.assign({}, Backbone.Events);

  constructor(options: { el?: HTMLElement; tagName?: string; className?: string } = {}) {
    this.el = options.el ?? document.createElement(options.tagName ?? "div");
    if (options.className) this.el.className = options.className;
  }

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
    if (!this.activeBehaviors) this.createBehaviors();
    const template = typeof this.template === "string" ? loadRightTemplate(this.template) : this.template;
    if (typeof this.template === "string" && !template) throw new Error(`No template is called "${this.template}"`);
    if (template) this.el.innerHTML = template(this.data());
    for (const behavior of this.activeBehaviors ?? []) behavior.onRender?.();
    this.onRender();
    return this;
  }

  /** The region calls this when the view is in the page. */
  show(): void {
    this.isShown = true;
    for (const behavior of this.activeBehaviors ?? []) behavior.onShow?.();
    this.onShow();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    for (const behavior of this.activeBehaviors ?? []) behavior.onDestroy?.();
    this.onDestroy();
    this.trigger("destroy");
    this.eventBus.stopListening();
    this.eventBus.off();
    this.el.remove();
  }

  find<Found extends HTMLElement = HTMLElement>(selector: string): Found | null {
    return this.el.querySelector<Found>(selector);
  }

  findAll<Found extends HTMLElement = HTMLElement>(selector: string): Found[] {
    return [...this.el.querySelectorAll<Found>(selector)];
  }

  on(name: string, handler: (...args: never[]) => void): this {
    this.eventBus.on(name, handler as (...args: unknown[]) => void);
    return this;
  }

  off(name?: string): this {
    this.eventBus.off(name);
    return this;
  }

  trigger(name: string, ...args: unknown[]): this {
    this.eventBus.trigger(name, ...args);
    return this;
  }

  /** Listens to events of another object, such as the app or a list, until this view is destroyed. */
  listenTo<Names extends object, Name extends keyof Names>(
    source: Events<Names>,
    name: Name,
    handler: EventHandler<Names, Name>,
  ): this;
  listenTo(source: { stopListening(): unknown }, name: string, handler: (...args: never[]) => void): this;
  listenTo(source: unknown, name: string, handler: (...args: never[]) => void): this {
    this.eventBus.listenTo(source, name, handler as (...args: unknown[]) => void);
    return this;
  }

  private createBehaviors(): void {
    this.activeBehaviors = this.behaviorNames.map((name) => {
      const factory = behaviorFactories[name];
      if (!factory) throw new Error(`No behaviour is called "${name}"`);
      return factory(this);
    });
    for (const behavior of this.activeBehaviors) behavior.onCreate?.();
    for (const behavior of this.activeBehaviors) this.listenToElementEvents(behavior.events ?? {});
    this.listenToElementEvents(this.events());
  }

  private listenToElementEvents(events: ViewEvents): void {
    for (const [key, handler] of Object.entries(events)) {
      const [, name = "", selector = ""] = /^(\S+)\s*(.*)$/.exec(key) ?? [];
      this.el.addEventListener(
        name,
        (event) => {
          const target = selector ? this.findMatchingAncestor(event.target, selector) : this.el;
          if (target) handler(event, target);
        },
        NON_BUBBLING_EVENTS.has(name),
      );
    }
  }

  private findMatchingAncestor(start: EventTarget | null, selector: string): HTMLElement | undefined {
    const matchingElement = start instanceof Element ? start.closest<HTMLElement>(selector) : null;
    return matchingElement && this.el.contains(matchingElement) ? matchingElement : undefined;
  }
}
