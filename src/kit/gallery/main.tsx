/*
 * Renders the gallery page: a list of links and below it each section, inside the kit's theme. The
 * sections are collected by file pattern at build time, and the page is rendered once the phrases
 * are loaded.
 */
import type { ComponentType } from "react";
import { createRoot } from "react-dom/client";
import { fakeKiv } from "../../core/testing.ts";
import { extendPhrases, loadPhrases } from "../../translations/translator.ts";
import { createThemeBuilder, UiGlobalStyles, UiThemeProvider } from "../index.ts";
import "./gallery.css";

/** A file in `sections/`, or a page's `gallery.tsx`, which shows components in their states. */
interface SectionModule {
  /**
   * Serves as heading, React key, element id and link target, so it must be unique among the
   * sections.
   */
  title: string;
  default: ComponentType;
}

/**
 * `eager` imports the modules at once, so their components can be rendered without waiting.
 */
const sections = Object.values(
  import.meta.glob<SectionModule>(["./sections/*.tsx", "../../pages/**/gallery.tsx"], { eager: true }),
);

// `?accent=8a1538` shows the kit in a clinic's accent colour.
const accentColor = new URLSearchParams(location.search).get("accent");
const KIV = fakeKiv({
  config: {
    // Gives null if the address has no `accent` parameter, whatever setting is asked for.
    getInstanceConfig: () => accentColor,
    isInIFrame: () => false,
    isOldLauncher: () => false,
    isNewLauncher: () => false,
  },
});

// Rendering waits for this line, so the first render already has the phrases. If loading fails,
// nothing is rendered.
extendPhrases(await loadPhrases({}));

const galleryElement = document.getElementById("gallery");
if (galleryElement) {
  createRoot(galleryElement).render(
    <UiThemeProvider theme={createThemeBuilder(KIV)()}>
      <UiGlobalStyles />
      <header className="gallery-header">
        <h1>Component gallery</h1>
        <nav aria-label="Sections">
          {sections.map(({ title }) => (
            <a key={title} href={`#${title}`}>
              {title}
            </a>
          ))}
        </nav>
      </header>
      <main className="gallery-main">
        {sections.map(({ title, default: Section }) => (
          <section key={title} id={title}>
            <h2>{title}</h2>
            <Section />
          </section>
        ))}
      </main>
    </UiThemeProvider>,
  );
}
