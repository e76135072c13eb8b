import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { getRequestListener } from "@hono/node-server";
import { createApp } from "./app.ts";
import { isPortal } from "./demo/members.ts";
import { type Clinic, createClinic } from "./kernel/clinic.ts";
import {
  applyToClinic,
  type Control,
  clockAfter,
  type Failure,
  type LoggedCall,
  maintenance,
  unknownControls,
} from "./kernel/control.ts";
import { flag } from "./kernel/fields.ts";

export type { Control, Failure, LoggedCall } from "./kernel/control.ts";

export interface PlatformOptions {
  /** 0 takes any free port. */
  port: number;
  host?: string;
  /** Folder with the built app. */
  dist?: string;
  now?: () => Date;
  /** Numbers, flags and lists in one form each, for tests of what an answer says and not of how it is written. */
  plain?: boolean;
  /** An unused server to listen with, for whoever has to hear of its connections too. */
  server?: Server;
  /** Makes the app's page from the request, in place of the built one. */
  appPage?: (url: string) => Promise<string>;
  /** Sees requests for the app's files first and calls `next` for those that are not its own. */
  appFiles?: (request: IncomingMessage, response: ServerResponse, next: () => void) => void;
}

export interface Platform {
  port: number;
  /** "http://localhost:8080" */
  url: string;
  /** The clinic as it is now; a reset puts another one in its place. */
  readonly clinic: Clinic;
  /** The same orders as `POST /_control`. */
  control(order: Control): void;
  /** Platform calls received since the start or the last reset, oldest first. */
  log(): LoggedCall[];
  close(): Promise<void>;
}

/** What the request handlers share with the server's owner. */
export interface PlatformState {
  clinic: Clinic;
  host: string;
  delay: number;
  failures: Failure[];
  log: LoggedCall[];
  control(order: Control): void;
}

const createState = (host: string, real: () => Date): PlatformState => {
  const state: PlatformState = {
    clinic: createClinic(host, real),
    host,
    delay: 0,
    failures: [],
    log: [],
    control: (order) => {
      const unknown = unknownControls(order);
      if (unknown.length) throw new Error(`There is no control "${unknown.join('", "')}".`);
      const clock = clockAfter(order, state.clinic.now, real);
      const portal = order.settings?.isPortal;
      if (order.reset) {
        state.clinic = createClinic(host, clock ?? real);
        state.delay = 0;
        state.failures = [];
        state.log.length = 0;
      } else if (clock) {
        state.clinic.setClock(clock);
      }
      // A portal's records are others, with names of their own.
      if (portal !== undefined && flag(portal) !== isPortal(state.clinic)) state.clinic = { ...state.clinic };
      applyToClinic(state.clinic, order);
      state.delay = order.delay ?? state.delay;
      if (order.maintenance !== undefined) {
        state.failures = state.failures.filter((failure) => failure !== maintenance);
        if (order.maintenance) state.failures.push(maintenance);
      }
      if (order.fail?.length === 0) state.failures = state.failures.filter((failure) => failure === maintenance);
      state.failures.push(...(order.fail ?? []).map((failure) => ({ ...failure })));
    },
  };
  return state;
};

/** Starts the stand-in for the booking platform. Each one has a clinic of its own. */
export const startPlatform = async (options: PlatformOptions): Promise<Platform> => {
  const { port, host = "localhost", now = () => new Date(), appFiles, server = createServer() } = options;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, host, resolve);
  });
  // A browser sends a call again when its connection is closed under it; the platform would then act twice.
  server.keepAliveTimeout = 600_000;
  const address = server.address() as AddressInfo;
  const state = createState(`${host}:${address.port}`, now);
  const answer = getRequestListener(createApp(state, options).fetch);
  server.on("request", (request, response) => {
    const page = /^\/kiv\/(index\.php)?(\?|$)/.test(request.url ?? "");
    if (appFiles && request.url?.startsWith("/kiv/") && !page) {
      appFiles(request, response, () => void answer(request, response));
    } else {
      void answer(request, response);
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
