// Earlier releases kept the client in a service worker. This one clears up after them and leaves.
self.addEventListener('install', function () {
  self.skipWaiting();
});

function clearCaches() {
  return caches.keys().then(function (names) {
    return Promise.all(
      names.map(function (name) {
        return caches.delete(name);
      }),
    );
  });
}

function reloadWindows() {
  return self.clients.matchAll({ type: 'window' }).then(function (windows) {
    return Promise.all(
      windows.map(function (page) {
        return page.navigate(page.url).catch(function () {});
      }),
    );
  });
}

self.addEventListener('activate', function (event) {
  event.waitUntil(
    clearCaches()
      .catch(function () {})
      .then(function () {
        return self.registration.unregister();
      })
      .then(reloadWindows),
  );
});
