// Simulates the bank's dialog, which asks for a code for some cards. Its container stays in the page.
window.Cardinal = {
  askHolder: () =>
    new Promise((resolve) => {
      const dialog = document.createElement("dialog");
      dialog.innerHTML = `<form method="dialog"><h2>Your bank</h2><label>Code that we have sent you<br>
        <input name="code" inputmode="numeric" autocomplete="one-time-code"></label>
        <p><button value="ok">Confirm</button> <button value="">Cancel</button></p></form>`;
      dialog.addEventListener("close", () => {
        const code = dialog.returnValue ? dialog.querySelector("input").value : "";
        dialog.remove();
        resolve(code);
      });
      const id = "Cardinal-ElementContainer";
      const container = document.getElementById(id) ?? Object.assign(document.createElement("div"), { id });
      document.body.append(container);
      container.append(dialog);
      dialog.showModal();
    }),
};
