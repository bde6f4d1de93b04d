// The page keeps its scale: pinching and double taps would tear the frame apart on a phone.
(function () {
  var lastTouchEnd = -Infinity;

  function prevent(event) {
    if (event.cancelable) event.preventDefault();
  }

  function listen(name, handle) {
    document.addEventListener(name, handle, { passive: false });
  }

  listen('gesturestart', prevent);
  listen('gesturechange', prevent);
  listen('gestureend', prevent);

  listen('touchmove', function (event) {
    if (event.touches.length > 1) prevent(event);
  });

  listen('touchend', function (event) {
    var now = Date.now();
    if (now - lastTouchEnd < 300) prevent(event);
    lastTouchEnd = now;
  });

  listen('wheel', function (event) {
    if (event.ctrlKey || event.metaKey) prevent(event);
  });

  document.addEventListener('keydown', function (event) {
    var zooms = '+-=_0'.indexOf(event.key) >= 0;
    if ((event.ctrlKey || event.metaKey) && !event.altKey && zooms) prevent(event);
  });
})();
