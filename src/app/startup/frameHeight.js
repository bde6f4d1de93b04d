// Embedded documents call this by name to show themselves in full height.
window.resizeIframe = function (frame) {
  frame.style.height = frame.contentWindow.document.documentElement.scrollHeight + 'px';
};
