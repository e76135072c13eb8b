/* Simulates the client of the voice-call service. The called patient determines how the call ends. */
(() => {
  // Final status by member ID. Other patients answer the call.
  const ends = { 1010: "failed", 1013: "unanswered", 1015: "rejected", 1016: "timeout" };
  /** Patients whose line is busy at the first attempt. */
  const busyOnce = new Set(["1012"]);
  const withoutMicrophone = "1011";

  window.KivVoiceClient = class {
    async logIn(token) {
      if (!/^demo\.[\w-]+\.call$/.test(token)) throw new Error("This token is not valid");
      // These listeners belong to one login and receive all calls placed through it.
      const joined = [];
      const watching = [];

      const place = (memberid) => {
        // Listeners get this same object each time, with its status changed, so they must copy the
        // status if they want to compare it later.
        const call = { status: "started" };
        const steps = [];
        const report = (status) => {
          call.status = status;
          for (const listener of watching) listener(call);
        };
        const later = (seconds, status, also) =>
          steps.push(
            setTimeout(() => {
              also?.();
              report(status);
            }, seconds * 1000),
          );
        // Stops the remaining timers first. Otherwise a call ended while ringing would still be
        // reported as answered after four seconds.
        const end = (status) => () => {
          steps.forEach(clearTimeout);
          report(status);
        };
        call.hangUp = end("completed");
        call.reject = end("rejected");
        const self = { setMuted: (muted) => document.dispatchEvent(new CustomEvent("demo:muted", { detail: muted })) };

        later(0.5, "started");
        // delete returns true only if the ID was still in the set, so the first attempt is busy
        // and a second one rings. The set is shared by all logins on the page.
        if (busyOnce.delete(memberid)) {
          later(1, "busy");
          return;
        }
        // Tells the joined listeners about the call before the status becomes "ringing".
        later(1, "ringing", () => {
          for (const listener of joined) listener({ self }, call);
        });
        later(4, ends[memberid] ?? "answered");
      };

      return {
        onJoined: (listener) => joined.push(listener),
        onStatus: (listener) => watching.push(listener),
        async requestCall(request) {
          const { memberid, client_ref } = JSON.parse(request);
          if (!memberid || !client_ref) throw new Error("The call names nobody");
          if (String(memberid) === withoutMicrophone) throw new DOMException("No microphone", "NotFoundError");
          // Only starts the timers, so the promise resolves before the first status is reported.
          place(String(memberid));
        },
      };
    }
  };
})();
