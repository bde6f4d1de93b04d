// The texts load beside the code, in the language that the client is going to choose.
(function () {
  try {
    var wanted = /[?&]lang=([^&]*)/.exec(location.search);
    var locale =
      (wanted && wanted[1]) || localStorage.getItem('tn.locale') || navigator.languages[0];
    var link = document.createElement('link');
    link.rel = 'modulepreload';
    link.href = /^en/i.test(locale) ? '%texts.en-US%' : '%texts.zh-CN%';
    document.head.appendChild(link);
  } catch (error) {
    // The client asks for them itself.
  }
})();
