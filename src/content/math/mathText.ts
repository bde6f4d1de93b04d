import { decodeMarkdownEntities } from '#content/htmlText.ts';

const SYMBOLS = new Map(
  (
    'alpha α, beta β, gamma γ, delta δ, Delta Δ, epsilon ε, theta θ, lambda λ, mu μ, pi π, ' +
    'Sigma Σ, sigma σ, phi φ, Phi Φ, psi ψ, omega ω, Omega Ω, infty ∞, cdot ·, times ×, div ÷, ' +
    'pm ±, mp ∓, le ≤, leq ≤, ge ≥, geq ≥, neq ≠, approx ≈, equiv ≡, to →, rightarrow →, ' +
    'leftarrow ←, Rightarrow ⇒, therefore ∴, forall ∀, in ∈, notin ∉, partial ∂, nabla ∇, sum ∑, ' +
    'prod ∏, int ∫, eta η, zeta ζ, xi ξ, rho ρ, tau τ, nu ν, chi χ, varphi φ, varepsilon ε, ' +
    'Gamma Γ, Theta Θ, Lambda Λ, Psi Ψ, ne ≠, leqslant ≤, geqslant ≥, sim ∼, cong ≅, ldots …, ' +
    'cdots …, dots …, because ∵, exists ∃, cup ∪, cap ∩, subset ⊂, subseteq ⊆, supset ⊃, ' +
    'emptyset ∅, varnothing ∅, triangle △, angle ∠, perp ⊥, parallel ∥, circ °, degree °, ' +
    'Leftrightarrow ⇔, leftrightarrow ↔, uparrow ↑, downarrow ↓, oint ∮, celsius ℃, odot ⊙, ' +
    'prime ′, cdotp ·, lt <, gt >, backsim ∽, mid |, lvert |, rvert |, implies ⇒, iff ⇔'
  )
    .split(', ')
    .map((entry) => entry.split(' ') as [string, string]),
);

const WRAPPERS = [
  [/^\$\$([\s\S]*)\$\$$/, 4],
  [/^\$([\s\S]*)\$$/, 2],
  [/^\\\[([\s\S]*)\\\]$/, 4],
  [/^\\\(([\s\S]*)\\\)$/, 4],
] as const;

/** One sign needs no braces: \frac12, \sqrt\pi. An index may have its own: \frac{x_{1}}{2}. */
const ARGUMENT = String.raw`\s*(\\?\{(?:[^{}]|[_^]\{[^{}]*\})*\}|\\(?!d?frac|tfrac|sqrt)[a-zA-Z]+|[\p{L}\d])`;
const FRACTION = new RegExp(String.raw`\\(?:frac|dfrac|tfrac)${ARGUMENT}${ARGUMENT}`, 'gu');
const ROOT = new RegExp(String.raw`\\sqrt\s*(?:\[([^\]]*)\])?${ARGUMENT}`, 'gu');
const readArgument = (written: string) =>
  normalizeMarkdownMathText(written.replace(/^\\?\{([^]*)\}$/, '$1'));

/** From the inside out: a root may stand in a fraction, and a fraction under a root. */
function writeFractions(text: string) {
  for (let pass = 0; pass < 12; pass++) {
    const next = text
      .replace(
        ROOT,
        (_, index: string | undefined, inside: string) =>
          `${index ? `root[${normalizeMarkdownMathText(index)}]` : '√'}(${readArgument(inside)})`,
      )
      .replace(
        FRACTION,
        (_, above: string, below: string) => `(${readArgument(above)})/(${readArgument(below)})`,
      );
    if (next === text) break;
    text = next;
  }
  return text;
}

const INSIDE = String.raw`((?:[^{}]|\{[^{}]*\})*)`;
/** A kind of blank: keeps a command apart from the words that come to stand behind it, \perp\overline{CD}. */
const SEAM = '\u200a';
/** Commands that only say how something looks: \boxed{42}, \mathrm{C_6H_{12}O_6}. */
const LOOKS = new RegExp(
  String.raw`(?<=(\\[a-zA-Z]+)?)\\(?:text(?:bf|it|rm)?|math(?:rm|bf|it|sf|bb|cal)|boldsymbol|operatorname|ce|pu|boxed|vec|hat|bar|overline|underline|overrightarrow)\s*\{${INSIDE}\}`,
  'g',
);
const withoutLooks = (text: string): string =>
  text.replace(
    LOOKS,
    (_, before: string | undefined, inside: string) => (before ? SEAM : '') + withoutLooks(inside),
  );

/** An arrow of a reaction, with its conditions. */
const ARROW = new RegExp(String.raw`\\x(right|left)arrow\s*(?:\[[^\]]*\])?\{${INSIDE}\}`, 'g');

/** A formula as one readable line, for titles, previews and files that show no formulas. */
export function normalizeMarkdownMathText(tex: string | null | undefined): string {
  let text = decodeMarkdownEntities(tex).trim();
  for (const [wrapper, least] of WRAPPERS)
    if (text.length >= least) text = text.replace(wrapper, (_, inside: string) => inside);

  text = text.replace(
    /\\begin\{([a-zA-Z*]+)\}(?:(?<=\{array\})\s*\{[^{}]*\})?([\s\S]*?)\\end\{\1\}/g,
    (_, _name, body: string) => body,
  );
  return withoutLooks(writeFractions(withoutLooks(text)))
    .replace(ARROW, (_, way: string) => (way === 'right' ? '→' : '←'))
    .replace(/\\(?:displaystyle|scriptstyle|textstyle|qquad|quad)/g, '')
    .replace(/\\(?:left|right)(?![a-zA-Z])\.?/g, '')
    .replace(/\\\\/g, ' ')
    .replace(/\\([{}%_#&])/g, '$1')
    .replace(/\\!/g, '')
    .replace(/\\[,;: ]/g, ' ')
    .replace(/\^\s*(?:\{\s*)?(\\(?:circ|prime))(?![a-zA-Z])(?:\s*\})?/g, '$1')
    .replace(
      /\\([a-zA-Z]+)(\u200a?)/g,
      (_, name: string, seam: string) => SYMBOLS.get(name) ?? name + seam,
    )
    .replace(/\s+/g, ' ')
    .replace(/(?<=[△∠]) /g, '')
    .replace(/\( /g, '(')
    .replace(/ \)/g, ')')
    .trim();
}
