// Browsers of former years get their own build. It writes the rest of this page in place of what follows.
(function () {
  if (Promise.withResolvers && URL.canParse) return;
  ['tooOld', 'page'].forEach(function (name) {
    document.write('<script src="/_tarnis/former/' + name + '.js"></' + 'script>');
  });
})();
