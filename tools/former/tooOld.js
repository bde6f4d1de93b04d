// Runs before all else in a browser of former years, and must be read by any: plain old syntax throughout.
(function () {
  function tell(event) {
    var root = document.documentElement;
    var error = String(event.error || event.reason || event.message);
    // Code that cannot be read, or names what isn't there: the client has no chance to start.
    if (!/(Syntax|Reference)Error/.test(error) || root.getAttribute('data-tn-booted')) return;
    window.removeEventListener('error', tell);
    window.removeEventListener('unhandledrejection', tell);
    var box = document.createElement('div');
    box.setAttribute('role', 'alert');
    box.style.cssText =
      'position:fixed;top:0;right:0;bottom:0;left:0;z-index:2147483001;padding:30% 24px;text-align:center;font:18px/1.7 sans-serif;color:#141b17;background:#fdfefd';
    [
      '这个浏览器太旧，打不开 Tarnis。请更新浏览器或系统，也可以换一台设备。',
      'This browser is too old for Tarnis. Please update it or its system, or use another device.',
    ].forEach(function (text) {
      var line = box.appendChild(document.createElement('p'));
      line.style.margin = '0 0 16px';
      line.textContent = text;
    });
    root.appendChild(box);
  }
  window.addEventListener('error', tell);
  window.addEventListener('unhandledrejection', tell);
})();
