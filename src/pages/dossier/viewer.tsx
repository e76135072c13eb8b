/*
 * Shows a document of the record in the viewer once withEpisodes has supplied the episodes to a
 * callback. Two checks come first, for an unknown document and for one that is not open, and each
 * ends in navigation instead of a viewer.
 */
import type { Kiv } from "../../core/kiv.ts";
import { aboutDocument } from "../../health-record/document.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { DocumentViewer } from "../../health-record/viewer/index.tsx";
import { kitView } from "../../kit/kit-view.tsx";
import { type DossierApp, goBack, leadTo, routes } from "./app.ts";
import { findDocument, leaveUnknownDocument } from "./document/document.ts";
import { rowState } from "./episode/documents.ts";
import { withEpisodes } from "./record.ts";

export function showViewer(KIV: Kiv, app: DossierApp, userid: string, downloadid: string): void {
  const show = (episodes: EpisodeFields[]) => {
    const found = findDocument(episodes, downloadid);
    if (!found) {
      leaveUnknownDocument(KIV, userid);
      return;
    }
    const { document } = found;
    // This check needs the found document, so it has to follow the one for an unknown id.
    if (rowState(document) !== "open") {
      leadTo(KIV, routes.document(userid, downloadid));
      return;
    }
    const viewer = (
      <DocumentViewer
        downloadid={document.downloadid}
        type={document.type}
        title={aboutDocument(document)}
        token={app.state.token}
        onToken={(token) => {
          // Keeps the token in the shared app state, which outlives this viewer.
          app.state.token = token;
        }}
        onBack={() => goBack(KIV, routes.document(userid, downloadid))}
        hasZoomButtons={!KIV.config.isDesktop()}
      />
    );
    KIV.mainRegion.show(kitView(KIV, viewer), "never ages");
  };
  withEpisodes(KIV, app, userid, show);
}
