import { resolve } from 'node:path';
import type { Plugin, Rolldown } from 'vite';

/**
 * What is needed together travels together: one file for each stage of a visit. A stage begins with these
 * modules and holds all that they import, except what an earlier one has already. Whatever is loaded on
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
  root: ['src/routes/+layout.svelte', 'src/routes/+error.svelte'],
  access: ['src/routes/access/+page.svelte'],
  toast: ['src/components/common/ToastHost.svelte'],
  /** Around every page of a signed-in person. */
  frame: ['src/routes/(app)/+layout.svelte'],
  chat: ['src/routes/(app)/+page.svelte', 'src/composer/MessageInput.svelte'],
  /** Around the pages of a wide window. */
  desk: ['src/app/layouts/WindowToolbar.svelte', 'src/conversations/frame/SidebarColumn.svelte'],
  messages: ['src/chat/messages/MessageList.svelte', 'src/content/Markdown.svelte'],
};
type Stage = keyof typeof STAGES;

/** As many kB of code, not compressed, may each of the first pages' files have: what more is in them is a mistake. */
const LARGEST: Partial<Record<Stage, number>> = {
  root: 210,
  access: 45,
  frame: 275,
  chat: 115,
  messages: 235,
};

/** Visitors load these and nothing of the later stages: what they share with those belongs to the root. */
const FOR_VISITORS: Stage[] = ['access', 'toast'];

type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

function neededBy(stage: Stage, graph: Graph) {
  const needed = new Set(
    STAGES[stage].map((id) => (id.startsWith('\0') ? id : resolve(import.meta.dirname, '..', id))),
  );
  for (const id of needed)
    for (const next of graph.getModuleInfo(id)?.importedIds ?? []) needed.add(next);
  return needed;
}

/** Where most of a file's code comes from: `bits-ui 210, src/conversations 110`. */
function largestParts(modules: Rolldown.OutputChunk['modules']) {
  const sizes = new Map<string, number>();
  for (const [id, { renderedLength }] of Object.entries(modules)) {
    const [part] = id.match(/(?<=.*node_modules\/)(?:@[^/]+\/)?[^/]+|src\/[^/]+/) ?? ['other code'];
    sizes.set(part, (sizes.get(part) ?? 0) + renderedLength / 1000);
  }
  const largest = [...sizes].toSorted(([, one], [, other]) => other - one).slice(0, 12);
  return largest.map(([part, size]) => `${part} ${size.toFixed(0)}`).join(', ');
}

export function chunks(): Plugin {
  const stages = Object.keys(STAGES) as Stage[];
  let needs: Map<Stage, Set<string>> | undefined;

  function stageOf(id: string, graph: Graph): Stage | undefined {
    needs ??= new Map(stages.map((stage) => [stage, neededBy(stage, graph)]));
    const [first, ...others] = stages.filter((stage) => needs?.get(stage)?.has(id));
    // The desk needs no chat, and a phone's chat no desk.
    const isChosen = others.length && needs.get('desk')?.has(id);
    if (isChosen && (first === 'chat' || first === 'desk')) return 'frame';
    // One stylesheet for the first page: what is its own is small.
    const isShared = others.length || (first === 'access' && id.endsWith('.css'));
    return FOR_VISITORS.includes(first) && isShared ? 'root' : first;
  }

  // A file takes along what its modules import: the earlier stages choose first.
  const groups = stages.map((stage, place) => ({
    debugName: stage,
    name: (id: string, graph: Graph) => (stageOf(id, graph) === stage ? stage : null),
    priority: stages.length - place,
  }));

  return {
    name: 'tarnis-chunks',
    apply: 'build',
    configEnvironment: (name) =>
      name === 'client'
        ? { build: { rolldownOptions: { output: { codeSplitting: { groups } } } } }
        : undefined,
    generateBundle(_options, bundle) {
      // In the words of former years everything is longer.
      if (process.env.TARNIS_FORMER) return;
      for (const file of Object.values(bundle)) {
        const largest = file.type === 'chunk' && LARGEST[file.name as Stage];
        if (!largest || file.code.length < largest * 1000) continue;
        const size = (file.code.length / 1000).toFixed(0);
        this.warn(
          `The first pages wait for "${file.name}", which has grown to ${size} kB (at most ${largest}). ` +
            `What they don't show at once loads with import(). In it: ${largestParts(file.modules)}.`,
        );
      }
    },
  };
}
