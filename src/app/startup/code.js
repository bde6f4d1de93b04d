// What the first page needs beside the code of all pages: its own, and the texts in the language that the client
// is going to choose. What shows messages comes after all that, where there are any; a new chat asks for it once
// one can type.
(function () {
  function preload(file) {
    var link = document.createElement('link');
    var isStyle = /css$/.test(file);
    link.rel = isStyle ? 'preload' : 'modulepreload';
    if (isStyle) {
      link.as = 'style';
      // As the bundler asks for it: the browser would load it twice otherwise.
      link.crossOrigin = '';
    }
    link.href = '%folder%' + file;
    document.head.appendChild(link);
  }

  try {
    var path = location.pathname.replace(/\/*$/, '/');
    '%pages%'.split('|').some(function (page) {
      var files = page.split(' ');
      if (!new RegExp('^/' + files.shift() + '$').test(path)) return false;
      files.forEach(preload);
      return true;
    });

    var wanted = /[?&]lang=([^&]*)/.exec(location.search);
    var locale =
      (wanted && wanted[1]) || localStorage.getItem('tn.locale') || navigator.languages[0];
    var isEnglish = /^en/i.test(locale);
    var isChat = /^\/(dialogue\/.*)?$/.test(path);
    preload(isEnglish ? '%chats.en-US%' : '%chats.zh-CN%');
    if (!isChat) preload(isEnglish ? '%others.en-US%' : '%others.zh-CN%');

    // The layout of a wide window: see `app/viewportMode.ts`.
    if (window.innerWidth >= 768) '%desk%'.split(' ').forEach(preload);

    if (!isChat || path === '/') return;
    window.addEventListener('load', function () {
      '%messages%'.split(' ').forEach(preload);
    });
  } catch (error) {
    // The client asks for everything itself.
  }
})();
