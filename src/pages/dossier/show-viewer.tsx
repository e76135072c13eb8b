/*
 * Opens one document of a user's record in the viewer. showWithEpisodes receives a callback that
 * looks up the document in the episodes, turns away one that is missing or not open, and puts the
 * viewer into the main region.
 */
import type { Kiv } from "../../core/kiv.ts";
import { getDocumentName } from "../../health-record/document.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { DocumentViewer } from "../../health-record/viewer/index.tsx";
import { createKitView } from "../../kit/create-kit-view.tsx";
import { findDocumentWithEpisode, redirectFromMissingDocument } from "./document/show-document.ts";
import { type DossierApp, goBack, redirectTo, routeBuilders } from "./dossier-app.ts";
import { getDocumentState } from "./episode/document-rows.ts";
import { showWithEpisodes } from "./fetch-record.ts";

export function showDocumentViewer(KIV: Kiv, app: DossierApp, userid: string, downloadid: string): void {
  const show = (episodes: EpisodeFields[]) => {
    const found = findDocumentWithEpisode(episodes, downloadid);
    if (!found) {
      redirectFromMissingDocument(KIV, userid);
      return;
    }
    const { document } = found;
    // A document in another state leads to its own page, the same place where the viewer's back
    // action points.
    if (getDocumentState(document) !== "open") {
      redirectTo(KIV, routeBuilders.document(userid, downloadid));
      return;
    }
    const viewer = (
      <DocumentViewer
        downloadid={document.downloadid}
        type={document.type}
        title={getDocumentName(document)}
        token={app.state.token}
        onToken={(token) => {
          // A viewer opened later starts from app.state.token, so a replaced token has to be
          // written back there.
          app.state.token = token;
        }}
        onBack={() => goBack(KIV, routeBuilders.document(userid, downloadid))}
        hasZoomButtons={!KIV.config.isDesktop()}
      />
    );
    KIV.mainRegion.show(createKitView(KIV, viewer), "never ages");
  };
  showWithEpisodes(KIV, app, userid, show);
}
