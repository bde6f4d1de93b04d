/*
 * Fills one service with two knowledge bases, of 2,000 and 20 passages, and times the same
 * question against both. It calls the search directly, so neither a browser nor the network plays
 * a part. The passages differ only in their number, which leaves the amount of text as the
 * difference between the bases.
 */
import { createService } from '../../service/app.ts';
import { passagesAbout } from '../../service/base/passages.ts';
import { type Figure, median } from './figure.ts';

const QUESTION = '为什么黄河的含沙量这么大？和第七节说的黄土高原有关吗？';

/** How long a question takes in a large knowledge base beside a small one. */
export async function* passageFigures(): AsyncGenerator<Figure> {
  const { platform, close } = await createService();
  const [large, small] = [2000, 20].map((count) => {
    const id = `base-${count}`;
    platform.store.together(() => {
      for (let place = 0; place < count; place += 1) {
        const text = `第 ${place} 节：黄河流经黄土高原。${'水土保持减少了含沙量。'.repeat(40)}`;
        platform.passages.put({
          id: `${id}/${place}`,
          base_id: id,
          file_id: 'f',
          page: null,
          text,
        });
      }
    });
    const times = { created_at: 0, updated_at: 0 };
    const about = { owner: 'o', name: id, description: '', access_control: null, is_read: true };
    return platform.knowledgeBases.put({ id, file_ids: [], ...about, ...times });
  });
  const timeOf = (base: typeof large) => {
    const start = performance.now();
    passagesAbout(platform, base, QUESTION);
    return performance.now() - start;
  };
  try {
    // The first question takes the texts in.
    for (const base of [large, small]) timeOf(base);
    // Each pair is timed back to back, so that a disturbance tends to reach both halves of a
    // ratio.
    const times = Array.from({ length: 50 }, () => [timeOf(large), timeOf(small)]);
    // The large base holds a hundred times as much but may take only 30 times as long: 15 ms
    // beside 0.5 ms is just within the limit.
    const ratio = median(times.map(([long, short]) => long / short));
    yield { name: 'a question over 2,000 passages beside 20', ratio, limit: 30 };
    const longest = median(times.map(([long]) => long));
    yield { name: 'the same beside its 50 ms', ratio: longest / 50, limit: 1 };
  } finally {
    await close();
  }
}
