import type { Store } from "@reduxjs/toolkit";
import type { ReactNode } from "react";
import type { Kiv } from "../core/kiv.ts";
import { ReactHost } from "../screen/react-host.tsx";
import "../utilities/older-browsers.ts";
import { KivProvider } from "./kiv-context.ts";
import { UiGlobalStyles } from "./theme/global-styles.tsx";
import { themeBuilder } from "./theme/theme-builder.ts";
import { UiThemeProvider } from "./theme/theme-context.tsx";

/** A view for a region that shows a page built from the kit, in the clinic's theme and with the page's store. */
export function kitView(KIV: Kiv, tree: ReactNode, store?: Store): ReactHost {
  return new ReactHost({
    store,
    tree: (
      <KivProvider value={KIV}>
        <UiThemeProvider theme={themeBuilder(KIV)()}>
          <UiGlobalStyles />
          {tree}
        </UiThemeProvider>
      </KivProvider>
    ),
  });
}
