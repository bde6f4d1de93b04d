import { expect, test } from 'vitest';
import { writtenFormula } from '#wrongbook/export/writtenFormula.ts';

test.each([
  [String.raw`F_{\text{浮}}=\rho_{\text{水}}gV_{\text{排}}`, 'F浮=ρ水gV排'],
  [String.raw`s_{\text{甲}}^2=0.8`, 's甲²=0.8'],
  [String.raw`\dfrac34`, '3/4'],
  [String.raw`g=10\,\mathrm{N}/\,\mathrm{kg}`, 'g=10 N/kg'],
  [String.raw`\frac{F_{\text{浮}}}{\rho_{\text{水}}g}`, 'F浮/(ρ水g)'],
  [String.raw`\frac{45\,\mathrm{N}}{3}=15\,\mathrm{N}`, '(45 N)/3=15 N'],
  [String.raw`\frac{\text{路程}}{\text{时间}}`, '路程/时间'],
  [String.raw`\frac{-b+\sqrt{b^2-4ac}}{2a}`, '(-b+√(b²-4ac))/(2a)'],
  [String.raw`\frac{\sqrt{3}}{2}+\sqrt{2}x`, '√3/2+√(2)x'],
  // Each of these would be another number without its blank or brackets.
  [String.raw`2\frac34`, '2 3/4'],
  [String.raw`\frac12mv^2`, '(1/2)mv²'],
  [String.raw`\frac{\frac{a}{b}}{c}`, '(a/b)/c'],
  [String.raw`\frac{a}{\frac{b}{c}}`, 'a/(b/c)'],
  [String.raw`\frac{x^{2}}{10^{-3}}\rho\mathrm{g}`, '(x²/10⁻³)ρg'],
  [String.raw`\bar v=\bar{x}`, 'v\u0304=x\u0304'],
  [String.raw`\angle A=45^{\circ}`, '∠A=45°'],
  [String.raw`4.2\,\mathrm{J/(kg\cdot{}^\circ C)}`, '4.2 J/(kg·°C)'],
  [
    String.raw`2\mathrm{Mg}+\mathrm{O_2}\xrightarrow{\text{点燃}}2\mathrm{MgO}`,
    '2Mg+O₂ —点燃→ 2MgO',
  ],
  [String.raw`f(x)/(2)`, 'f(x)/2'],
  [String.raw`x^{\frac12}+2^{n+1}+a_{n}`, 'x^(1/2)+2^(n+1)+a_n'],
  [String.raw`(a+b)(c)/(d`, '(a+b)(c)/(d'],
])('%s is written %s', (tex, written) => {
  expect(writtenFormula(tex)).toBe(written);
});
