// The first frame already has the layout of a phone or of a desktop.
(function () {
  try {
    var classes = document.documentElement.classList;
    var phone = window.innerWidth < 768;
    classes.add(phone ? 'wx-mobile-mode' : 'tn-desktop-mode');
    classes.remove(phone ? 'tn-desktop-mode' : 'wx-mobile-mode');
  } catch (error) {
    // The application decides again once it runs.
  }
})();
