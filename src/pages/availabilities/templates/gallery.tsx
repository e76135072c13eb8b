/*
 * Shows the templates with example data in the component gallery. While the module loads, it waits
 * for the translations and registers the template helpers with a fake `KIV`, so both are in place
 * before the first render. The page component goes through the names of the examples, and a layout
 * effect then fills a shadow root for each with markup and copies of the page's styles.
 */
import { useLayoutEffect, useRef } from "react";
import { registerTemplateHelpers } from "../../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { loadRightTemplate } from "../../../framework/templates.ts";
import { Example } from "../../../kit/gallery/example.tsx";
import baseStyles from "../../../styles/base.css?inline";
import { loadPageTranslations } from "../../../translations/translator.ts";
import { createTemplateExamples } from "./examples.ts";
import "./index.ts";

export const title = "Templates for clinics' own views";

const exampleSettings: Record<string, unknown> = {
  disableReservationsNotes: 0,
  showDoctorReviews: 1,
  showResourceLangs: 0,
  title: "Tre Tigli",
};

await loadPageTranslations("availabilities");

/**
 * `:root` matches nothing inside a shadow root, so the base styles have to apply to `:host`
 * instead.
 */
const styles = `${baseStyles.replace(":root", ":host")}
  .qv-dialog { position: static; max-width: 100%; }
  .qv-deprecated-loader, .multipleresource { display: none; }`;

const isMobile = () => window.innerWidth < 699;

registerTemplateHelpers(
  fakeKiv({
    config: {
      get: () => "clinic.example",
      getCurrencySymbol: () => "€ ",
      getInstanceConfig: (name: string) => exampleSettings[name],
      getKivImageBaseUrl: () => "",
      isDesktop: () => !isMobile(),
      isMobile,
    },
    TM: { isMenuPageVisibileForUserRole: () => true },
    isAdminLoggedIn: () => false,
    isFromKEZ111: () => false,
    isOneTimeUser: () => false,
  }),
);

/** Renders each template in its own shadow root, because several templates use the same ids. */
function RenderedTemplate({ name }: { name: string }) {
  const container = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const renderTemplate = loadRightTemplate(name);
    if (!container.current || !renderTemplate) return;
    // An element accepts `attachShadow` only once, so a repeated effect has to reuse the root.
    const root = container.current.shadowRoot ?? container.current.attachShadow({ mode: "open" });
    const markup = renderTemplate(createTemplateExamples(isMobile())[name]);
    // The HTML parser drops table rows that are outside a table, so a bare row gets one.
    root.innerHTML = markup.trim().startsWith("<tr>") ? `<table class="qv-slots__table">${markup}</table>` : markup;
    // Styles of the page do not reach into a shadow root, so it needs its own copies.
    for (const style of document.querySelectorAll("style, link[rel=stylesheet]")) root.prepend(style.cloneNode(true));
    root.prepend(Object.assign(document.createElement("style"), { textContent: styles }));
    for (const dialog of root.querySelectorAll("dialog")) dialog.open = true;
    for (const hidden of root.querySelectorAll(".js-availabilities-row")) hidden.classList.remove("qv-hide");
  }, [name]);
  return <div ref={container} />;
}

export default function TemplateGallery() {
  // Skips names without a template for this screen, and desktop rows on a narrow one.
  return Object.keys(createTemplateExamples(isMobile())).map((name) =>
    loadRightTemplate(name) && !(isMobile() && name.endsWith("-desktop")) ? (
      <div className="gallery-wide" key={name}>
        <Example name={name}>
          <RenderedTemplate name={name} />
        </Example>
      </div>
    ) : null,
  );
}
