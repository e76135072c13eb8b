import type { Store } from "@reduxjs/toolkit";
import type { ReactNode } from "react";
import type { Kiv } from "../core/kiv.ts";
import { ReactHost } from "../framework/react-host.tsx";
import "../utilities/polyfills.ts";
import { KivProvider } from "./kiv-context.ts";
import { UiGlobalStyles } from "./theme/global-styles.tsx";
import { createThemeBuilder } from "./theme/theme-builder.ts";
import { UiThemeProvider } from "./theme/theme-context.tsx";

/** Creates a view that shows React components in a region of the page, with the clinic's theme and the page's store. */
export function createKitView(KIV: Kiv, content: ReactNode, store?: Store): ReactHost {
  return new ReactHost({
    store,
    tree: (
      <KivProvider value={KIV}>
        <UiThemeProvider theme={createThemeBuilder(KIV)()}>
          <UiGlobalStyles />
          {content}
        </UiThemeProvider>
      </KivProvider>
    ),
  });
}
