import type { MarkedExtension } from 'marked';

/** No phonetics, which stand between slashes: "[ship]: /ʃɪp/". */
const ADDRESS = /^<?(?:[a-z][a-z\d+.-]*:\/\/|mailto:|tel:|www\.|\.{0,2}\/\S*[^\s/]$)/i;

/** "[答案]: B" and the text of a footnote look like the address of a link, and would be gone. */
export const definitions: MarkedExtension['tokenizer'] = {
  def(source) {
    const [, label, address] = this.rules.block.def.exec(source) ?? [];
    return label && (label.startsWith('^') || !ADDRESS.test(address)) ? undefined : false;
  },
};
