// Takes the boot scene away once the application stands behind it.
(function () {
  try {
    var root = document.documentElement;
    var layer = document.querySelector('.tn-preboot');
    var path = location.pathname;

    if (/^\/dialogue\//.test(path)) layer.setAttribute('data-variant', 'dialogue');
    if (/^\/(exam|homework|practice)(\/|$)/.test(path)) layer.setAttribute('data-variant', 'exam');

    var hideOnceBooted = function () {
      if (!root.hasAttribute('data-tn-booted')) return false;
      // Out of the layout after its fade, so that its animations stop painting.
      setTimeout(function () {
        layer.style.display = 'none';
      }, 400);
      return true;
    };

    if (!hideOnceBooted()) {
      var observer = new MutationObserver(function () {
        if (hideOnceBooted()) observer.disconnect();
      });
      observer.observe(root, { attributes: true, attributeFilter: ['data-tn-booted'] });
    }

    // A client that failed to start must not hide behind the scene for ever.
    setTimeout(function () {
      root.setAttribute('data-tn-booted', '1');
    }, 15000);
  } catch (error) {
    // The scene is ornament: it never stops the start.
  }
})();
