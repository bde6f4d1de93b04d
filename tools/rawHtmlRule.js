/**
 * The linter's rule for text that becomes HTML: it goes through one component, which says what may come
 * there. Scripts that write HTML themselves say on the line why it is safe.
 */
import { readFileSync } from 'node:fs';

const HOME = 'components/common/RenderedHtml.svelte';
/** The drawing of the start-up page is our own, and paints before any component. */
const OWN_DRAWING = 'app/layouts/BootScene.svelte';

const MESSAGE = `HTML goes onto the page through #${HOME} alone`;

const rawHtml = {
  create(context) {
    const file = context.filename.replaceAll('\\', '/');
    const isChecked =
      file.endsWith('.svelte') && !file.endsWith(HOME) && !file.endsWith(OWN_DRAWING);
    return {
      Program(node) {
        if (isChecked && readFileSync(context.filename, 'utf8').includes('{@html '))
          context.report({ node, message: MESSAGE });
      },
      AssignmentExpression({ left }) {
        if (
          left.type === 'MemberExpression' &&
          /^(inner|outer)HTML$/.test(left.property.name ?? '')
        )
          context.report({ node: left, message: MESSAGE });
      },
    };
  },
};

export default { meta: { name: 'safety' }, rules: { 'raw-html': rawHtml } };
