// The page keeps its scale: pinching and double taps would tear the frame apart on a phone.
(function () {
  var lastTap = { time: -Infinity, x: 0, y: 0 };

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
    var finger = event.changedTouches[0];
    var tap = { time: Date.now(), x: finger.clientX, y: finger.clientY };
    // Two answers marked one after the other are no double tap, however quick.
    var isElsewhere = Math.abs(tap.x - lastTap.x) > 30 || Math.abs(tap.y - lastTap.y) > 30;
    if (tap.time - lastTap.time < 300 && !isElsewhere) prevent(event);
    lastTap = tap;
  });

  listen('wheel', function (event) {
    if (event.ctrlKey || event.metaKey) prevent(event);
  });

  document.addEventListener('keydown', function (event) {
    var zooms = '+-=_0'.indexOf(event.key) >= 0;
    if ((event.ctrlKey || event.metaKey) && !event.altKey && zooms) prevent(event);
  });
})();
