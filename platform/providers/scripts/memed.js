// Simulates the prescription module, which opens its own window above the page.
(() => {
  // Read while the script runs, since currentScript is no longer available when the timer below
  // fires.
  const { token } = document.currentScript.dataset;
  const registry = () => {
    const handlers = {};
    return {
      add: (name, handler) => {
        // Makes a new array instead of extending the old one, so a handler added while tell is
        // running is first called the next time.
        handlers[name] = [...(handlers[name] ?? []), handler];
      },
      clear: () => {
        for (const name of Object.keys(handlers)) delete handlers[name];
      },
      tell: (name, payload) => {
        for (const handler of handlers[name] ?? []) handler(payload);
      },
    };
  };
  const name = "plataforma.prescricao";
  // Two separate registries: unbindEvents clears only the events of prescriptions, while the
  // handlers for the start and the closing of the module stay.
  const modules = registry();
  const events = registry();
  let patient = {};

  const show = () => {
    const box = document.createElement("div");
    box.id = "memed-module";
    box.setAttribute("role", "dialog");
    box.setAttribute("aria-label", "Prescription");
    box.style.cssText = "position:fixed;inset:10%;z-index:99999;background:#fff;padding:2rem;border:1px solid #56666d";
    const title = document.createElement("p");
    // Reads the patient when the window opens, so setPaciente has to be sent before show.
    title.textContent = `Prescription for ${patient.nome}, ${patient.telefone}`;
    const button = (text, run) => {
      const element = document.createElement("button");
      element.textContent = text;
      element.addEventListener("click", run);
      return element;
    };
    // Printing and deleting only tell the handlers and leave the window open. The payloads differ:
    // printing sends an object that contains the id, deleting sends the id alone.
    box.append(
      title,
      button("Print", () => events.tell("prescricaoImpressa", { prescricao: { id: 501 } })),
      button("Delete", () => events.tell("prescricaoExcluida", 501)),
      button("Close", () => {
        box.remove();
        modules.tell("core:moduleHide", { moduleName: name });
      }),
    );
    document.body.append(box);
  };

  window.MdSinapsePrescricao = { event: { add: modules.add } };
  window.MdHub = {
    command: {
      // Commands other than setPaciente are accepted without any effect.
      send: async (_module, command, data) => {
        if (command === "setPaciente") patient = data;
      },
    },
    module: { show },
    event: { add: events.add },
    server: { unbindEvents: events.clear },
  };
  // Waits, because the real module sends a request first.
  setTimeout(() => token && modules.tell("core:moduleInit", { name }), 50);
})();
