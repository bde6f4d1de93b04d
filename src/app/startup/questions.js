// The client's first questions to the service, asked while its code is still on the way, and later those
// of the next page, asked while the last one gives way. `send` takes the answers.
(function () {
  // What these pages show before all else.
  var pages = {
    '^/classroom(/[^/]+)$': '/platform/v2/learning/classrooms',
    '^/wrongbook(/[^/]+)$': '/platform/v2/corrections',
    '^/exam()$': '/platform/v2/learning/exams',
  };
  var asked = (window.tarnisAsked = { answers: {}, ask: ask });

  function readToken() {
    return (localStorage.getItem('tarnis.session.v1') || '').trim();
  }

  function ask(address, others) {
    var questions = others || [];
    var token = readToken();
    var headers = { 'Content-Type': 'application/json' };
    // Some of the answers are worded, in the language that was chosen.
    var language = localStorage.getItem('tn.locale');
    if (language) headers['Accept-Language'] = language;
    if (token) headers.Authorization = 'Bearer ' + token;
    for (var page in pages) {
      var found = token && new RegExp(page).exec(address.replace(/\/*$/, ''));
      if (found) questions.push(pages[page] + found[1]);
    }
    // What was asked for one person is nothing for the next.
    if (asked.authorization !== headers.Authorization) asked.answers = {};
    asked.authorization = headers.Authorization;
    questions.forEach(function (question) {
      var address = location.origin + '/tarnis' + question;
      var answer = fetch(address, { headers: headers, credentials: 'include' });
      // Whoever takes it hears of a failure.
      answer.catch(function () {});
      asked.answers[address] = answer;
    });
  }

  try {
    var first = ['/system/v1/bootstrap'];
    var path = location.pathname.replace(/\/*$/, '');
    if (readToken()) {
      first.push('/platform/v2/identity/me');
      // The frame waits for the settings; public pages have none.
      if (!/^\/(access|community|share|download|preview|privacy|terms)(\/|$)/.test(path))
        first.push('/platform/v2/people/user/settings');
      // A chat shows itself whole, or not at all.
      if (/^(\/dialogue\/.*)?$/.test(path))
        first.push('/platform/v2/assistants/catalog?', '/platform/v2/runtime-settings/banners');
      if (path === '/exam') first.push('/platform/v2/learning/permissions/me');
      // The community asks it once a session, not on each way back to it.
      if (path === '/community') first.push('/platform/v2/learning/moments/bootstrap');
    }
    ask(path, first);
  } catch (error) {
    // The client asks for everything itself.
  }
})();
