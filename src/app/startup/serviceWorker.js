// Replaces whatever worker an earlier release has left on the device; the new one removes itself.
(function () {
  if (!navigator.serviceWorker) return;
  window.addEventListener('load', function () {
    navigator.serviceWorker.register('/service-worker.js').catch(function () {
      // The client works without it.
    });
  });
})();
