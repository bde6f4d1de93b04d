/*
 * Checks that turns are shared out between people, first on Turns alone and then through a running
 * service. The first test records who starts when and how many run at once. The second lets one
 * pupil flood the service with autosaves while the rest of the class hands in, and compares how
 * far the flood had got by then.
 */
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { expect, test } from 'vitest';
import { Turns } from './base/turns.ts';
import type { Json } from './base/http.ts';
import { API, startService } from './testService.ts';

test('people alternate, however much one of them wants', async () => {
  const turns = new Turns({ atOnce: 2 });
  const order: string[] = [];
  let most = 0;
  let running = 0;
  const work = async (whose: string) => {
    // Resolves to a function that gives the turn back; unless it is called, those still waiting
    // never get theirs.
    const end = await turns.take(whose);
    order.push(whose);
    most = Math.max(most, ++running);
    // Holds the turn for one pass of the event loop. Without it each piece of work would finish
    // before the next began, and most would stay at 1.
    await new Promise(setImmediate);
    running -= 1;
    end();
  };
  await Promise.all([...'aaaaaaabc'].map(work));
  // Although b and c ask after seven a's, both are among the first five to start. All nine run,
  // two at once and never three.
  expect([order.slice(0, 5).toSorted().join(''), order.length, most]).toEqual(['aaabc', 9, 2]);
});

test('in the last minute of an exam a pupil who loops waits for nobody but themselves', async () => {
  const { address, platform, signIn, as } = await startService();
  const exam = platform.exams.get('exam-buoyancy')!;
  // ends_at is in seconds, hence the division.
  platform.exams.change(exam.id, { settings: { ends_at: Date.now() / 1000 + 60 } });
  platform.examAttempts.deleteAll({ exam_id: exam.id });
  const class_id = 'yunshan-8-3';
  const pupils = platform.memberships.all({ class_id, role: 'student', status: 'active' });
  const attempts = await Promise.all(
    pupils.map(async ({ user_id }) => {
      const token = await signIn(user_id);
      const pupil = as(token);
      const { id } = await pupil.read<Json>('POST', `/learning/exams/${exam.id}/attempts`);
      return { pupil, token, path: `/learning/exams/${exam.id}/attempts/${id}` };
    }),
  );
  // The character takes three bytes in UTF-8, so each autosave carries about 15,000 bytes for
  // every question.
  const answers = Object.fromEntries(exam.questions.map(({ id }) => [id, '长'.repeat(5000)]));

  const [{ token, path }, ...others] = attempts;
  // From a thread of its own, as from another computer.
  const loop = new Worker(LOOP, {
    eval: true,
    workerData: {
      url: `${address}${API}${path}/autosave`,
      token,
      body: JSON.stringify({ answers }),
    },
  });
  let looped = 0;
  loop.on('message', () => (looped += 1));
  // Waits for the first answer, so that the flood is under way before anybody hands in.
  await once(loop, 'message');
  const handedIn = await Promise.all(
    others.map(({ pupil, path: own }) => pupil.read('POST', `${own}/submit`, { answers: {} })),
  );
  // Taken when the last pupil has been answered. Fewer than 100 of the 200 autosaves by then means
  // that the others did not queue behind them.
  const meanwhile = looped;
  expect(new Set(handedIn.map(({ status }) => status))).toEqual(new Set(['submitted']));
  // The thread ends once its requests have settled; 200 messages then show that each autosave got
  // an answer too.
  await once(loop, 'exit');
  expect([meanwhile < 100, looped]).toEqual([true, 200]);
});

/**
 * Run as a CommonJS script, hence require. The loop does not await its fetches, so all 200
 * requests are started at once.
 */
const LOOP = `
  const { parentPort, workerData: { url, token, body } } = require('node:worker_threads');
  const headers = { Authorization: 'Bearer ' + token };
  for (let left = 200; left > 0; left -= 1)
    fetch(url, { method: 'POST', headers, body }).then((answer) => parentPort.postMessage(answer.status));
`;
