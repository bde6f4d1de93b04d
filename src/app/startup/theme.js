// The first frame already has the chosen theme.
(function () {
  var prefersDark = window.matchMedia('(prefers-color-scheme: dark)');

  function storedChoice() {
    try {
      var legacy = localStorage.getItem('theme');
      if (legacy !== null) {
        if (!localStorage.getItem('tn.theme')) localStorage.setItem('tn.theme', legacy);
        localStorage.removeItem('theme');
      }
      var choice = localStorage.getItem('tn.theme') || 'system';
      // Other names are those of themes that are no longer offered. All of them were dark.
      if (['light', 'dark', 'system'].indexOf(choice) < 0) choice = 'dark';
      localStorage.setItem('tn.theme', choice);
      return choice;
    } catch (error) {
      return 'system';
    }
  }

  function apply(dark) {
    var classes = document.documentElement.classList;
    classes.add(dark ? 'dark' : 'light');
    classes.remove(dark ? 'light' : 'dark');
    document
      .querySelector('meta[name="theme-color"]')
      .setAttribute('content', dark ? '#171717' : '#ffffff');
  }

  var choice = storedChoice();
  apply(choice === 'system' ? prefersDark.matches : choice === 'dark');

  // Old web views know only this form.
  prefersDark.addListener(function () {
    if (storedChoice() === 'system') apply(prefersDark.matches);
  });
})();
