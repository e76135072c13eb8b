import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { getRequestListener } from "@hono/node-server";
import { isPortal } from "./demo/portal-clinics.ts";
import { type Clinic, createClinic } from "./kernel/clinic.ts";
import {
  applyControl,
  type ControlRequest,
  type Failure,
  getAdjustedClock,
  getUnknownControls,
  type LoggedCall,
  maintenance,
} from "./kernel/control.ts";
import { isFlagOn } from "./kernel/fields.ts";
import { createPlatformRouter } from "./router.ts";

export type { ControlRequest, Failure, LoggedCall } from "./kernel/control.ts";

export interface PlatformOptions {
  /** 0 selects any free port. */
  port: number;
  host?: string;
  /** Folder with the built app. */
  dist?: string;
  now?: () => Date;
  /**
   * Switches `varyResponse` off, for tests that only check the content of responses. Flags and empty fields of people,
   * appointments and health records still have varying forms.
   */
  skipsResponseVariants?: boolean;
  /**
   * HTTP server to use instead of a new one. It must not listen yet. Hot reload needs this, because it uses the same
   * server for its own connection.
   */
  server?: Server;
  /** Returns the HTML of the app's page for a URL. Without this function, the platform sends the built page. */
  appPage?: (url: string) => Promise<string>;
  /** Handles requests for the app's other files, such as scripts. Calls `next` to leave a request to the platform. */
  appFiles?: (request: IncomingMessage, response: ServerResponse, next: () => void) => void;
}

export interface Platform {
  port: number;
  /** URL of the server, such as "http://localhost:8080". */
  url: string;
  /** The current clinic. A reset replaces it, and so does a change of the setting `isPortal`. */
  readonly clinic: Clinic;
  /** Changes the platform like a request to `POST /_control`. */
  control(changes: ControlRequest): void;
  /** Platform calls since the start or the last reset, oldest first. Contains only the latest 2000. */
  log(): LoggedCall[];
  close(): Promise<void>;
}

/** State that the request handlers share with `startPlatform`. */
export interface PlatformState {
  clinic: Clinic;
  host: string;
  delay: number;
  failures: Failure[];
  log: LoggedCall[];
  control(changes: ControlRequest): void;
}

const createPlatformState = (host: string, realClock: () => Date): PlatformState => {
  const state: PlatformState = {
    clinic: createClinic(host, realClock),
    host,
    delay: 0,
    failures: [],
    log: [],
    control: (changes) => {
      const unknownNames = getUnknownControls(changes);
      if (unknownNames.length) throw new Error(`There is no control "${unknownNames.join('", "')}".`);
      const clock = getAdjustedClock(changes, state.clinic.now, realClock);
      const portalSetting = changes.settings?.isPortal;
      if (changes.reset) {
        state.clinic = createClinic(host, clock ?? realClock);
        state.delay = 0;
        state.failures = [];
        state.log.length = 0;
      } else if (clock) {
        state.clinic.setClock(clock);
      }
      // Replaces the clinic object by a copy, because a portal has different records. Records are stored for each
      // clinic object, so the copy starts with new records.
      if (portalSetting !== undefined && isFlagOn(portalSetting) !== isPortal(state.clinic))
        state.clinic = { ...state.clinic };
      applyControl(state.clinic, changes);
      state.delay = changes.delay ?? state.delay;
      if (changes.maintenance !== undefined) {
        state.failures = state.failures.filter((failure) => failure !== maintenance);
        if (changes.maintenance) state.failures.push(maintenance);
      }
      if (changes.fail?.length === 0) state.failures = state.failures.filter((failure) => failure === maintenance);
      state.failures.push(...(changes.fail ?? []).map((failure) => ({ ...failure })));
    },
  };
  return state;
};

/** Starts a local booking platform with a separate clinic. */
export const startPlatform = async (options: PlatformOptions): Promise<Platform> => {
  const { port, host = "localhost", now = () => new Date(), appFiles, server = createServer() } = options;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, host, resolve);
  });
  // Keeps idle connections open. Otherwise a browser repeats a call on a closed connection, and the platform books
  // twice.
  server.keepAliveTimeout = 600_000;
  const address = server.address() as AddressInfo;
  const state = createPlatformState(`${host}:${address.port}`, now);
  const handleRequest = getRequestListener(createPlatformRouter(state, options).fetch);
  server.on("request", (request, response) => {
    const page = /^\/kiv\/(index\.php)?(\?|$)/.test(request.url ?? "");
    if (appFiles && request.url?.startsWith("/kiv/") && !page) {
      appFiles(request, response, () => void handleRequest(request, response));
    } else {
      void handleRequest(request, response);
    }
  });
  return {
    port: address.port,
    url: `http://${state.host}`,
    get clinic() {
      return state.clinic;
    },
    control: state.control,
    log: () => [...state.log],
    close: () =>
      new Promise((resolve, reject) => {
        server.close((error) => (error ? reject(error) : resolve()));
        server.closeAllConnections();
      }),
  };
};
