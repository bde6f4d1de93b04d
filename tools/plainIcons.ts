import { readFile } from 'node:fs/promises';
import type { Plugin } from 'vite';

const ICON = /@lucide\/svelte\/dist\/icons\/[\w-]+\.svelte$/;
const DATA = /__iconData = (\{.*\});$/m;

type Node = [tag: string, attributes: Record<string, string>];

/**
 * An icon as the drawing that it is. Lucide's components put theirs together piece by piece each time one
 * appears, and a page shows dozens.
 */
export function drawIcon(component: string) {
  const { size, node } = JSON.parse(DATA.exec(component)![1]) as { size: number; node: Node[] };
  const shapes = node.map(([tag, attributes]) => {
    const pairs = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`);
    return `<${tag}${pairs.join('')} />`;
  });
  return `<script>
    let { size = ${size}, color = 'currentColor', strokeWidth = 2, ...others } = $props();
  </script>
  <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" width={size} height={size}
    fill="none" stroke={color} stroke-width={strokeWidth} stroke-linecap="round" stroke-linejoin="round"
    aria-hidden={others['aria-label'] ? undefined : 'true'} {...others}>${shapes.join('')}</svg>`;
}

export function plainIcons(): Plugin {
  return {
    name: 'tarnis-plain-icons',
    async load(id) {
      if (ICON.test(id)) return drawIcon(await readFile(id, 'utf8'));
    },
  };
}
