import { getMimeType } from 'hono/utils/mime';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';

const BUOYANCY = `# 浮力

浸在液体中的物体受到向上的浮力，大小等于它排开的液体所受的重力。

$$F_{浮} = G_{排} = \\rho_{液}\\, g\\, V_{排}$$

| 浮力与重力 | 物体 |
| --- | --- |
| $F_{浮} > G$ | 上浮 |
| $F_{浮} = G$ | 悬浮或漂浮 |
| $F_{浮} < G$ | 下沉 |

**常错的地方**：完全浸没以后，浮力与深度无关。
`;

const QUIZ = `学号,姓名,选择题,计算题,总分
080301,李子墨,36,48,84
080302,王若溪,40,52,92
080303,张一凡,28,41,69
080304,刘思远,34,50,84
`;

/** A knowledge base that everybody at the demo school may read. */
export function seedLibrary({ contents, knowledgeBases, resources }: Platform) {
  const created_at = now() - 30 * 86_400;
  const times = { created_at, updated_at: created_at };
  const files = { '浮力讲义.md': BUOYANCY, '浮力小测成绩.csv': QUIZ };
  const file_ids = Object.entries(files).map(([name, content], index) => {
    const bytes = Buffer.from(content);
    const id = `buoyancy-${index + 1}`;
    contents.put(id, bytes);
    resources.put({
      id,
      owner: 'teacher',
      filename: name,
      meta: { name, size: bytes.length, content_type: getMimeType(name) ?? 'text/plain' },
      data: { status: 'completed', content },
      ...times,
    });
    return id;
  });
  knowledgeBases.put({
    id: 'buoyancy',
    owner: 'teacher',
    name: '八年级物理：浮力',
    description: '讲义和小测成绩',
    file_ids,
    access_control: null,
    ...times,
  });
}
