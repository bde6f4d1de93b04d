// Runs before all else in a browser of former years, and must be read by any: plain old syntax throughout.
(function () {
  var box;

  function show(texts, canTryAgain) {
    if (box) box.parentNode.removeChild(box);
    box = document.createElement('div');
    box.setAttribute('role', 'alert');
    box.style.cssText =
      'position:fixed;top:0;right:0;bottom:0;left:0;z-index:2147483001;padding:30% 24px;text-align:center;font:18px/1.7 sans-serif;color:#141b17;background:#fdfefd';
    texts.forEach(function (text) {
      var line = box.appendChild(document.createElement('p'));
      line.style.margin = '0 0 16px';
      line.textContent = text;
    });
    if (canTryAgain) {
      var button = box.appendChild(document.createElement('button'));
      button.style.cssText =
        'padding:10px 24px;border:0;border-radius:8px;font:inherit;color:#fff;background:#0a7540';
      button.textContent = '重试 / Try again';
      button.onclick = function () {
        location.reload();
      };
    }
    document.documentElement.appendChild(box);
  }

  var missing = '';
  // Ten minutes.
  var looks = 40;

  /** On a new service the client of such browsers comes a little later. Nothing else is worth waiting for. */
  function look(hasWaited) {
    var request = new XMLHttpRequest();
    request.onloadend = function () {
      if (request.status === 200 && hasWaited) return location.reload();
      if (request.status === 404 && looks--) {
        show([
          'Tarnis 正在为这台设备做准备，几分钟后会自动打开。',
          'Tarnis is getting ready for this device, and opens by itself in a few minutes.',
        ]);
        return setTimeout(look, 15000, true);
      }
      show(
        [
          'Tarnis 没有打开。请检查网络后重试，也可以换一台设备。',
          'Tarnis did not open. Check your connection and try again, or use another device.',
        ],
        true,
      );
    };
    request.open('HEAD', missing);
    request.send();
  }

  function tell(event) {
    // What else goes wrong follows from it.
    if (missing) return;
    if (/former\/page\.js/.test(event.target.src)) {
      missing = event.target.src;
      return look();
    }
    var error = String(event.error || event.reason || event.message);
    // Code that cannot be read, or names what isn't there: the client has no chance to start.
    if (!/(Syntax|Reference)Error/.test(error)) return;
    if (document.documentElement.getAttribute('data-tn-booted')) return;
    show([
      '这个浏览器太旧，打不开 Tarnis。请更新浏览器或系统，也可以换一台设备。',
      'This browser is too old for Tarnis. Please update it or its system, or use another device.',
    ]);
  }
  // Files that don't load are heard of on the way down alone.
  window.addEventListener('error', tell, true);
  window.addEventListener('unhandledrejection', tell);
})();
