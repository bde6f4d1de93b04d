// The client's first questions to the service, asked while its code is still on the way. `send` takes the answers.
(function () {
  try {
    var token = (localStorage.getItem('tarnis.session.v1') || '').trim();
    var asked = (window.tarnisAsked = { answers: {} });
    var headers = { 'Content-Type': 'application/json' };
    var questions = ['/system/v1/bootstrap'];
    if (token) {
      headers.Authorization = asked.authorization = 'Bearer ' + token;
      questions.push('/platform/v2/identity/me');
    }
    // A chat shows itself whole, or not at all.
    if (token && /^\/(dialogue\/.*)?$/.test(location.pathname))
      questions.push(
        '/platform/v2/people/user/settings',
        '/platform/v2/assistants/catalog?',
        '/platform/v2/runtime-settings/banners',
      );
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
