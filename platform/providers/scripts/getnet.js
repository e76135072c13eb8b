// Simulates a checkout that opens above the page. It reads its parameters from the attributes of its script element.
(() => {
  const { dataset, src } = document.currentScript;
  const home = new URL(src).origin;
  const open = () => {
    const frame = document.createElement("iframe");
    frame.id = "getnet-checkout";
    frame.title = "Checkout";
    frame.src = `${home}/providers/getnet?order=${encodeURIComponent(dataset.getnetOrderid)}`;
    frame.style.cssText = "position:fixed;inset:0;width:100%;height:100%;border:0;background:#fff;z-index:10000";
    document.body.append(frame);
  };
  for (const button of document.getElementsByClassName(dataset.getnetButtonClass)) {
    button.addEventListener("click", open);
  }
})();
