/*
 * Yields how much slower the lists and searches of chats become when a service stores 100,000
 * chats instead of 1,000. Both services are filled directly through their platforms, then asked
 * over HTTP with the pupils' own tickets. Each pupil has equally many chats in both, so the
 * answers are alike in size and the ratio shows what other people's chats cost. Both stay open
 * until all questions are measured.
 */
import { createChat } from '../../service/answers/chats.ts';
import { createService } from '../../service/app.ts';
import { newPerson } from '../../service/people/accounts.ts';
import { type Figure, median } from './figure.ts';

const PUPILS = 30;
const TOPICS = ['光合作用', '二次函数', '丝绸之路', '浮力', '现在完成时'];
const LISTS = '/tarnis/platform/v2/conversations/';

/** A service with so many chats. Each pupil has 30 of them, and all others have the rest. */
async function openSchool(chats: number) {
  const { platform, listen, close } = await createService({ control: true });
  const pupils = Array.from({ length: PUPILS }, () => platform.people.put(newPerson({})).id);
  // 900 chats belong to the pupils. Of 100,000 that leaves 99,100 spread over 2,000 other owners,
  // of 1,000 only 100.
  const owners = [
    ...pupils.flatMap((id) => Array.from({ length: 30 }, () => id)),
    ...Array.from({ length: chats - PUPILS * 30 }, (_, chat) => `other-${chat % 2000}`),
  ];
  platform.store.together(() => {
    for (const [place, owner] of owners.entries()) {
      // The topics take turns, so the 30 chats of each pupil hold six on each topic, and the
      // search has something to find.
      const content = `老师，请讲讲${TOPICS[place % TOPICS.length]}。`;
      const messages = { 1: { id: '1', role: 'user', content } };
      createChat(platform, owner, { title: `第 ${place} 个对话`, history: { messages } });
    }
  });
  // Texts are taken in when there is time; here nothing of that may fall into a measurement.
  for (const owner of new Set(owners)) platform.chats.all({ owner }, { words: '浮力' });

  const address = await listen();
  const tokens: string[] = [];
  for (const person of pupils) {
    const body = JSON.stringify({ person });
    const answer = await fetch(`${address}/tarnis/control/sign-in`, { method: 'POST', body });
    tokens.push((await answer.json()).session_ticket);
  }

  const ask = async (path: string, pupil = 0) => {
    const headers = { Authorization: `Bearer ${tokens[pupil]}` };
    const rows = await (await fetch(address + LISTS + path, { headers })).json();
    // An empty answer would be quick and make the ratio meaningless, so it ends the measurement
    // instead.
    if (!rows.length) throw new Error(`No chats in ${path}`);
  };
  return { ask, close };
}

type School = Awaited<ReturnType<typeof openSchool>>;

const questions: Record<string, (school: School) => Promise<unknown>> = {
  'a list of chats': ({ ask }) => ask('?page=1'),
  'a search in chats': ({ ask }) => ask(`search?text=${encodeURIComponent('浮力')}&page=1`),
  '30 lists at once': ({ ask }) =>
    Promise.all(Array.from({ length: PUPILS }, (_, pupil) => ask('?page=1', pupil))),
};

export async function* serviceFigures(): AsyncGenerator<Figure> {
  const schools = [await openSchool(100_000), await openSchool(1000)];
  try {
    for (const [name, question] of Object.entries(questions)) {
      const ratios: number[] = [];
      for (let run = 0; run < 100; run++) {
        const times: number[] = [];
        // The order matters: the large school comes first, so `times[0]` is its time. 12 ms beside
        // 10 ms gives 1.2.
        for (const school of schools) {
          const start = performance.now();
          await question(school);
          times.push(performance.now() - start);
        }
        ratios.push(times[0] / times[1]);
      }
      yield { name: `${name}, 100,000 stored beside 1,000`, ratio: median(ratios), limit: 1.5 };
    }
  } finally {
    for (const { close } of schools) await close();
  }
}
