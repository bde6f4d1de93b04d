import { globSync } from 'node:fs';
import { dirname, posix, resolve } from 'node:path';
import type { Plugin, Rolldown } from 'vite';
import { PASSED_ON } from '../src/app/startup/builtFiles.ts';

/**
 * What is needed together travels together: one file for each stage of a visit. A stage begins with these
 * modules and holds all that they import, except what an earlier one has already. The other pages follow:
 * a few files hold what they have in common (`DAILY`), and each page has one of its own. Whatever is loaded on
 * first use and isn't named here gets files of its own.
 */
const STAGES = {
  /** Runs before the rest loads: that reads what the start-up page has told this. */
  start: [
    'node_modules/@sveltejs/kit/src/runtime/client/payload.js',
    '\0vite/preload-helper.js',
    '\0rolldown/runtime.js',
  ],
  /** On every page. */
  root: ['src/routes/+layout.svelte', 'src/routes/+layout.ts', 'src/routes/+error.svelte'],
  access: ['src/routes/access/+page.svelte'],
  toast: ['src/components/common/ToastHost.svelte'],
  /** Around every page of a signed-in person. */
  frame: ['src/routes/(app)/+layout.svelte', 'src/routes/(app)/+layout.ts'],
  /** What a chat shares with the desk and with other pages of chats. */
  talk: [],
  chat: [
    'src/routes/(app)/+page.svelte',
    'src/chat/Chat.svelte',
    'src/composer/MessageInput.svelte',
  ],
  /** Around the pages of a wide window. */
  desk: ['src/app/layouts/WindowToolbar.svelte', 'src/conversations/frame/SidebarColumn.svelte'],
  /** Titles and other lines that may hold formulas. */
  lines: ['src/content/InlineRun.svelte', 'src/content/MarkdownInlineTokens.svelte'],
  messages: ['src/chat/messages/MessageList.svelte', 'src/content/Markdown.svelte'],
};
type Stage = keyof typeof STAGES;

/**
 * As many kB of code, not compressed, may each of these files have. A tenth of that is room for what is to come: what
 * more is in them is a mistake.
 */
const LARGEST: Record<string, number> = {
  root: 235,
  access: 30,
  frame: 200,
  talk: 100,
  chat: 85,
  lines: 98,
  messages: 127,
  pages: 49,
};

/** Visitors load these and nothing of the later stages: what they share with those belongs to the root. */
const FOR_VISITORS: Stage[] = ['access', 'toast'];

/** What pages have in common: people who open these subjects every day load no more of it than they need. */
const DAILY = {
  pages: ['classroom', 'exam', 'wrongbook'],
  moments: ['community'],
};

/** Subjects whose pages show chats, or files and models as a chat shows them. */
const OF_CHATS = ['dialogue', 'share', 'studio', 'lab', 'control'];

type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

const ROOT = resolve(import.meta.dirname, '..');
const fullId = (id: string) => (id.startsWith('\0') ? id : resolve(ROOT, id));

function neededBy(beginnings: string[], graph: Graph) {
  const needed = new Set(beginnings.map(fullId));
  for (const id of needed)
    for (const next of graph.getModuleInfo(id)?.importedIds ?? []) needed.add(next);
  return needed;
}

const routes = (pattern: string) =>
  globSync(`src/routes/${pattern}`, { cwd: ROOT }).filter(
    (file) => !Object.values(STAGES).flat().includes(file),
  );

/** All other pages with what stands around them, by the subject that their address begins with. */
const PAGES = routes('**/+page.svelte').map((page) => {
  const layouts = routes('*/**/+layout.{svelte,ts}').filter((layout) =>
    page.startsWith(`${dirname(layout)}/`),
  );
  return {
    parts: [page, page.replace('.svelte', '.ts'), ...layouts],
    subject: page.match(/routes\/(?:\(app\)\/)?([\w-]+)/)?.[1] ?? '',
  };
});

interface Page {
  subject: string;
  needs: Set<string>;
}

/** Where most of a file's code comes from: `bits-ui 210, src/conversations 110`. */
function largestParts(modules: Rolldown.OutputChunk['modules']) {
  const sizes = new Map<string, number>();
  for (const [id, { renderedLength }] of Object.entries(modules)) {
    const [part] = id.match(/(?<=.*node_modules\/)(?:@[^/]+\/)?[^/]+|src\/[^/]+/) ?? ['other code'];
    sizes.set(part, (sizes.get(part) ?? 0) + renderedLength / 1000);
  }
  return largest(sizes, 12);
}

const largest = (sizes: Map<string, number>, count: number) =>
  [...sizes]
    .toSorted(([, one], [, other]) => other - one)
    .slice(0, count)
    .map(([name, size]) => `${name} ${size.toFixed(0)}`)
    .join(', ');

/** `import("../nodes/2.js")`, where that file only passes on what `../chunks/frame.js` has, asks for the latter at once. */
function skipPassedOn(bundle: Rolldown.OutputBundle) {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
  const passing = new Map<string, { from: string; names: string }>();
  for (const { fileName, code } of chunks) {
    const [, names, from] = PASSED_ON.exec(code) ?? [];
    if (names)
      passing.set(fileName, {
        from: posix.join(posix.dirname(fileName), from),
        names: names.replace(
          /(\w+|\$[\w$]*)( as (\w+))?/g,
          (_, own, _as, name) => `${name ?? own}:file.${own}`,
        ),
      });
  }
  for (const chunk of chunks)
    chunk.code = chunk.code.replace(/\bimport\(([`"'])([^`"']+)\1\)/g, (whole, _quote, file) => {
      const folder = posix.dirname(chunk.fileName);
      const found = passing.get(posix.join(folder, file));
      if (!found) return whole;
      const path = posix.relative(folder, found.from);
      return `import("${path.startsWith('.') ? path : `./${path}`}").then(file=>({${found.names}}))`;
    });
}

/** Packages that no stage names are split by what is used of them, not by what they import. */
const isPackage = (id: string) => /node_modules\/(?!svelte\/|@lucide\/)/.test(id);

export function chunks(): Plugin {
  const stages = Object.keys(STAGES) as Stage[];
  const isEarly = (stage: Stage) => stages.indexOf(stage) <= stages.indexOf('frame');
  let needs: Map<Stage, Set<string>> | undefined;
  let pages: Page[] = [];

  function read(graph: Graph) {
    needs = new Map(stages.map((stage) => [stage, neededBy(STAGES[stage], graph)]));
    pages = PAGES.map(({ subject, parts }) => ({ subject, needs: neededBy(parts, graph) }));
    return needs;
  }

  function stageOf(id: string, graph: Graph): Stage | undefined {
    needs ??= read(graph);
    const [first, ...others] = stages.filter((stage) => needs?.get(stage)?.has(id));
    if (!first) return undefined;
    const users = usersOf(id);
    if (!isEarly(first)) {
      // The desk needs no chat, and a phone's chat no desk.
      const isChosen = others.length && needs.get('desk')?.has(id);
      if (isChosen) return homeOf(id);
      // Nor does a page need all of a stage for one part of it.
      const beginnings = STAGES[first].map(fullId);
      if (users.some((page) => !beginnings.some((part) => page.needs.has(part)))) return homeOf(id);
    }
    // One stylesheet for the first page: what is its own is small.
    const isShared = others.length || users.length || (first === 'access' && id.endsWith('.css'));
    return FOR_VISITORS.includes(first) && isShared ? 'root' : first;
  }

  /** Where a part goes that a later stage shares with others. */
  const homeOf = (id: string) =>
    subjectsOf(id).every((subject) => OF_CHATS.includes(subject)) ? 'talk' : 'frame';

  const usersOf = (id: string) => pages.filter((page) => page.needs.has(id));
  const subjectsOf = (id: string) => [...new Set(usersOf(id).map(({ subject }) => subject))];

  /** What a stage holds only because the pages of one subject need it: `/notes 81`. */
  function broughtBy(stage: Stage, modules: Rolldown.OutputChunk['modules']) {
    const sizes = new Map<string, number>();
    for (const [id, { renderedLength }] of Object.entries(modules)) {
      const [subject, ...others] = subjectsOf(id).filter((one) => !OF_CHATS.includes(one));
      if (!subject || others.length || needs?.get(stage)?.has(id)) continue;
      sizes.set(`/${subject}`, (sizes.get(`/${subject}`) ?? 0) + renderedLength / 1000);
    }
    return largest(sizes, 3);
  }

  /** What many pages show, or a small part of some, when it brings nothing else along. */
  function isCommon(id: string, graph: Graph) {
    const isSmall = (part: string) => (graph.getModuleInfo(part)?.code?.length ?? 0) < 3600;
    return [...neededBy([id], graph)].every((part) => {
      const stage = stageOf(part, graph);
      if (stage) return isEarly(stage);
      const isOften = subjectsOf(part).length > 2 || (usersOf(part).length > 1 && isSmall(part));
      return isOften || isPackage(part);
    });
  }

  /** The first of the daily files whose subjects need it. */
  const commonHomeOf = (id: string) =>
    Object.entries(DAILY).find(([, daily]) =>
      subjectsOf(id).some((subject) => daily.includes(subject)),
    )?.[0] ?? 'others';
  const commonIn = (home: string) => (id: string, graph: Graph) =>
    isCommon(id, graph) && commonHomeOf(id) === home ? home : null;

  /** After the stages: what pages have in common, what a subject's pages share, and what is a page's own. */
  const later: Record<string, (id: string, graph: Graph) => string | null> = {
    pages: commonIn('pages'),
    moments: commonIn('moments'),
    others: commonIn('others'),
    subject: (id) => (usersOf(id).length > 1 ? subjectsOf(id).join('-') : null),
    page(id) {
      const [page] = usersOf(id);
      return page ? `${page.subject}-${pages.indexOf(page)}` : null;
    },
  };

  // A file takes along what its modules import: the earlier ones choose first.
  const groups = [
    ...stages.map((stage) => ({
      debugName: stage as string,
      name: (id: string, graph: Graph) => (stageOf(id, graph) === stage ? stage : null),
    })),
    ...Object.entries(later).map(([debugName, nameOf]) => ({
      debugName,
      name: (id: string, graph: Graph) =>
        stageOf(id, graph) || isPackage(id) ? null : nameOf(id, graph),
    })),
  ].map((group, place, { length }) => ({ ...group, priority: length - place }));

  return {
    name: 'tarnis-chunks',
    apply: 'build',
    configEnvironment: (name) =>
      name === 'client'
        ? { build: { rolldownOptions: { output: { codeSplitting: { groups } } } } }
        : undefined,
    generateBundle: {
      // The bundler then notes what each import needs.
      order: 'pre',
      handler(_options, bundle) {
        if (this.environment.name !== 'client') return;
        skipPassedOn(bundle);
        // In the words of former years everything is longer.
        if (process.env.TARNIS_FORMER) return;
        for (const file of Object.values(bundle)) {
          const most = file.type === 'chunk' && LARGEST[file.name];
          if (!most || file.code.length < most * 1000) continue;
          const size = (file.code.length / 1000).toFixed(0);
          const pages = broughtBy(file.name as Stage, file.modules);
          this.warn(
            `Many pages wait for "${file.name}", which has grown to ${size} kB (at most ${most}). ` +
              `What they don't show at once loads with import(). In it: ${largestParts(file.modules)}.` +
              (pages && ` Brought by the pages of one subject alone: ${pages}.`),
          );
        }
      },
    },
  };
}
