// What the oldest phones' web views lack. Runs before any module; plain old syntax throughout.
(function () {
  var scope = typeof self !== 'undefined' ? self : window;

  function attempt(step) {
    try {
      step();
    } catch (error) {
      // A page without this one shim still has a chance to start.
    }
  }

  // Not enumerable, so that a for...in loop over an array doesn't meet the added methods.
  function define(target, name, value) {
    Object.defineProperty(target, name, {
      value: value,
      writable: true,
      configurable: true,
      enumerable: false,
    });
  }

  // What the browser already has stays. The look at the target comes before the guarded step, so a
  // target that may be missing needs an attempt around the whole call.
  function add(target, name, value) {
    if (target[name]) return;
    attempt(function () {
      define(target, name, value);
    });
  }

  if (typeof globalThis === 'undefined') {
    try {
      define(scope, 'globalThis', scope);
    } catch (error) {
      scope.globalThis = scope;
    }
  }

  // The shell's native side calls this object before its own script has filled it in.
  attempt(function () {
    var handlers = scope.webkit && scope.webkit.messageHandlers;
    // Goes on only where one of the shell's two bridges exists; an ordinary browser gets no
    // Capacitor object.
    if (!scope.androidBridge && !(handlers && handlers.bridge)) return;
    var shell = (scope.Capacitor = scope.Capacitor || { Plugins: {} });
    // A triggerEvent that is already there wins.
    if (shell.triggerEvent) return;
    shell.triggerEvent = function (name, target, data) {
      var receiver =
        target === 'document'
          ? document
          : target === 'window'
            ? window
            : document.querySelector(target);
      if (!receiver) return false;
      var event = document.createEvent('Event');
      event.initEvent(name, false, false);
      // The data lie directly on the event, not under detail: { url: 'x' } is read as event.url.
      Object.keys(data || {}).forEach(function (key) {
        event[key] = data[key];
      });
      return receiver.dispatchEvent(event);
    };
  });

  // A timer stands in for the microtask, so the callback runs after promise callbacks that are
  // already waiting.
  add(scope, 'queueMicrotask', function (callback) {
    setTimeout(callback, 0);
  });

  // The router keeps fetch and calls it without the window, which old web views refuse.
  attempt(function () {
    // Kept before the replacement, or the wrapper would end up calling itself.
    var platformFetch = scope.fetch;
    if (!platformFetch) return;
    try {
      Object.defineProperty(scope, 'fetch', {
        value: function () {
          return platformFetch.apply(scope, arguments);
        },
        writable: true,
        enumerable: true,
        configurable: true,
      });
    } catch (error) {
      scope.fetch = platformFetch.bind(scope);
    }
  });

  // Also missing wherever the page comes over plain http, as in a school's own network.
  attempt(function () {
    // Without scope.crypto this call throws before add's own guard begins; the outer attempt
    // catches that.
    add(scope.crypto, 'randomUUID', function () {
      var bytes = scope.crypto.getRandomValues(new Uint8Array(16));
      // Marks a version 4 UUID: the upper half of byte 6 becomes 4, so ff turns into 4f. The next
      // line sets the variant in the two top bits of byte 8, so ff turns into bf.
      bytes[6] = (bytes[6] & 15) | 64;
      bytes[8] = (bytes[8] & 63) | 128;
      var text = Array.prototype.map
        .call(bytes, function (byte) {
          // Adding 256 keeps the leading zero: 5 becomes 105 in hex, then 05.
          return (byte + 256).toString(16).slice(1);
        })
        .join('');
      return text.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
    });
  });

  add(Object, 'hasOwn', function (target, key) {
    return Object.prototype.hasOwnProperty.call(target, key);
  });

  // Each promise is turned into one that fulfils with a record of its outcome, so Promise.all
  // waits for all of them, keeps their order and isn't ended by a rejection.
  add(Promise, 'allSettled', function (promises) {
    return Promise.all(
      Array.from(promises, function (promise) {
        return Promise.resolve(promise).then(
          function (value) {
            return { status: 'fulfilled', value: value };
          },
          function (reason) {
            return { status: 'rejected', reason: reason };
          },
        );
      }),
    );
  });

  add(Object, 'fromEntries', function (entries) {
    var result = {};
    Array.from(entries).forEach(function (entry) {
      // Defined rather than assigned, so that a key such as __proto__ becomes an ordinary property
      // of the result.
      Object.defineProperty(result, entry[0], {
        value: entry[1],
        writable: true,
        enumerable: true,
        configurable: true,
      });
    });
    return result;
  });

  function listOf(receiver) {
    if (receiver === null || receiver === undefined) throw new TypeError('No list given');
    return Object(receiver);
  }

  // Opens nested arrays down to the given depth: [1, [2, [3]]] with depth 1 gives [1, 2, [3]],
  // with depth 0 a copy.
  function flatten(list, depth) {
    var result = [];
    // forEach passes holes over.
    Array.prototype.forEach.call(list, function (item) {
      if (depth >= 1 && Array.isArray(item)) result.push.apply(result, flatten(item, depth - 1));
      else result.push(item);
    });
    return result;
  }

  add(Array.prototype, 'at', function (index) {
    var list = listOf(this);
    // Anything that isn't a number counts as 0. A negative index counts from the end: -1 in a list
    // of three reads position 2.
    var position = Math.trunc(index) || 0;
    return list[position < 0 ? list.length + position : position];
  });

  add(Array.prototype, 'flat', function (depth) {
    // Only an absent depth means 1; one that isn't a number means 0, and Infinity opens
    // everything.
    return flatten(listOf(this), depth === undefined ? 1 : Number(depth) || 0);
  });

  add(Array.prototype, 'flatMap', function (callback, thisValue) {
    var list = listOf(this);
    if (typeof callback !== 'function') throw new TypeError(callback + ' is not a function');
    return flatten(Array.prototype.map.call(list, callback, thisValue), 1);
  });

  add(String.prototype, 'replaceAll', function (pattern, replacement) {
    // A plain text is escaped first, so that "a.b" finds only a real dot and not "axb".
    if (!(pattern instanceof RegExp))
      pattern = new RegExp(String(pattern).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'g');
    else if (pattern.flags.indexOf('g') < 0)
      throw new TypeError('replaceAll needs a global pattern');
    return String(this).replace(pattern, replacement);
  });

  function blobReader(method) {
    return function () {
      // Kept here because the functions below have a this of their own.
      var blob = this;
      return new Promise(function (resolve, reject) {
        var reader = new FileReader();
        reader.onload = function () {
          resolve(reader.result);
        };
        reader.onerror = function () {
          reject(reader.error || new Error('Unable to read Blob'));
        };
        reader.onabort = function () {
          reject(new Error('Blob read aborted'));
        };
        reader[method](blob);
      });
    };
  }

  attempt(function () {
    add(Blob.prototype, 'text', blobReader('readAsText'));
    add(Blob.prototype, 'arrayBuffer', blobReader('readAsArrayBuffer'));
  });
})();
