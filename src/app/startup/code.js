// What the first page needs beside its code: the texts, in the language that the client is going to choose.
// What shows messages comes after all that, where there are any; a new chat asks for it once one can type.
(function () {
  function preload(file, isStyle) {
    var link = document.createElement('link');
    link.rel = isStyle ? 'preload' : 'modulepreload';
    if (isStyle) {
      link.as = 'style';
      // As the bundler asks for it: the browser would load it twice otherwise.
      link.crossOrigin = '';
    }
    link.href = file;
    document.head.appendChild(link);
  }

  try {
    var wanted = /[?&]lang=([^&]*)/.exec(location.search);
    var locale =
      (wanted && wanted[1]) || localStorage.getItem('tn.locale') || navigator.languages[0];
    preload(/^en/i.test(locale) ? '%texts.en-US%' : '%texts.zh-CN%');

    // The layout of a wide window: see `app/viewportMode.ts`.
    if (window.innerWidth >= 768) {
      preload('%desk.code%');
      preload('%desk.style%', true);
    }

    if (!/^\/dialogue\//.test(location.pathname)) return;
    window.addEventListener('load', function () {
      preload('%messages.code%');
      preload('%messages.style%', true);
    });
  } catch (error) {
    // The client asks for everything itself.
  }
})();
