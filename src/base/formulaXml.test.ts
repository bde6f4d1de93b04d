/*
 * Checks the TeX of whole formulas, four built from Word's elements and one from the MathML of
 * pages.
 */
import { expect, test } from 'vitest';
import { texOf } from '#base/formulaXml.ts';

/**
 * Carries settings for the formula and for the text, so each example that uses it also shows that
 * these add nothing to the result.
 */
const run = (text: string) =>
  `<m:r><m:rPr><m:sty m:val="p"/></m:rPr><w:rPr><w:b/></w:rPr><m:t>${text}</m:t></m:r>`;
const part = (name: string, text: string) => `<m:${name}>${run(text)}</m:${name}>`;

// In the second example the empty closing sign has to become `\right.`, because TeX wants a
// partner for each `\left`, and the `&` that only aligns disappears. In the third, the slanted 𝑖
// becomes a plain i, and the single n needs no brackets, while `i=1` does.
test.each([
  [
    `<m:f><m:num>${run('-b±')}<m:rad><m:deg/><m:e><m:sSup>${part('e', 'b')}${part('sup', '2')}</m:sSup>${run('-4ac')}</m:e></m:rad></m:num>${part('den', '2a')}</m:f>`,
    '\\frac{-b±\\sqrt{b^2-4ac}}{2a}',
  ],
  [
    `<m:d><m:dPr><m:begChr m:val="{"/><m:endChr m:val=""/></m:dPr><m:e><m:eqArr>${part('e', 'x&amp;=1')}${part('e', 'y&amp;&lt;3')}</m:eqArr></m:e></m:d>`,
    '\\left\\{ \\begin{matrix} x=1 \\\\ y<3 \\end{matrix} \\right.',
  ],
  [
    `<m:nary><m:naryPr><m:chr m:val="∑"/></m:naryPr>${part('sub', 'i=1')}${part('sup', 'n')}${part('e', '𝑖')}</m:nary>`,
    '∑_{i=1}^n i',
  ],
  [
    `<m:func>${part('fName', 'sin')}${part('e', 'α')}</m:func>${run('（锐角）')}`,
    '\\sin α\\text{（锐角）}',
  ],
  [
    '<math><mover><mrow><mi>A</mi><mi>B</mi></mrow><mo>→</mo></mover><mo>=</mo><msubsup><mi>x</mi><mn>1</mn><mn>10</mn></msubsup><mo>−</mo><mroot><mn>8</mn><mn>3</mn></mroot></math>',
    '\\overrightarrow{AB}=x_1^{10}-\\sqrt[3]{8}',
  ],
])('%s is %s', (xml, tex) => {
  expect(texOf(xml)).toBe(tex);
});
