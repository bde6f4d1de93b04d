// The client's first questions to the service, asked while its code is still on the way. `send` takes the answers.
(function () {
  try {
    var token = (localStorage.getItem('tarnis.session.v1') || '').trim();
    var asked = (window.tarnisAsked = { answers: {} });
    var headers = { 'Content-Type': 'application/json' };
    var questions = ['/system/v1/bootstrap'];
    // Some of the answers are worded, in the language that was chosen.
    var language = localStorage.getItem('tn.locale');
    if (language) headers['Accept-Language'] = language;
    if (token) {
      headers.Authorization = asked.authorization = 'Bearer ' + token;
      questions.push('/platform/v2/identity/me');
    }
    var path = location.pathname.replace(/\/*$/, '');
    // The frame waits for the settings; public pages have none.
    if (token && !/^\/(access|community|share|download|preview|privacy|terms)(\/|$)/.test(path))
      questions.push('/platform/v2/people/user/settings');
    // A chat shows itself whole, or not at all.
    if (token && /^(\/dialogue\/.*)?$/.test(path))
      questions.push('/platform/v2/assistants/catalog?', '/platform/v2/runtime-settings/banners');
    // What these pages show before all else.
    var pages = {
      '^/classroom(/[^/]+)$': '/platform/v2/learning/classrooms',
      '^/wrongbook(/[^/]+)$': '/platform/v2/corrections',
      '^/exam()$': '/platform/v2/learning/exams',
      '^/community()$': '/platform/v2/learning/moments/bootstrap',
    };
    for (var page in pages) {
      var found = token && new RegExp(page).exec(path);
      if (found) questions.push(pages[page] + found[1]);
    }
    if (token && path === '/exam') questions.push('/platform/v2/learning/permissions/me');
    questions.forEach(function (question) {
      var address = location.origin + '/tarnis' + question;
      var answer = fetch(address, { headers: headers, credentials: 'include' });
      // Whoever takes it hears of a failure.
      answer.catch(function () {});
      asked.answers[address] = answer;
    });
  } catch (error) {
    // The client asks for everything itself.
  }
})();
