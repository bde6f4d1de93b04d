/** Texts that are hard to set, for the gallery, the browser tests and the bench. */

export const answer = String.raw`$a = -2$ 确实能让式子成立，但它不满足你分类时的前提，所以要舍去。答案是 $a = 2$。

### 先看对称轴

把函数配方：

$$f(x) = (x - a)^2 + 3 - a^2$$

抛物线开口向上，对称轴是 $x = a$。最小值在哪里取得，取决于 $a$ 落在区间 $[1, 3]$ 的左边、里面还是右边。[1]

### 分三种情况讨论

| 前提 | 最小值 | 解出 | 检验 |
|---|---|---|---|
| $a < 1$ | $f(1) = 4 - 2a$ | $a = \frac{5}{2}$ | 不在前提内，舍去 |
| $1 \le a \le 3$ | $f(a) = 3 - a^2$ | $a = \pm 2$ | **只留 $a = 2$** |
| $|a - 5| < 2$ | $f(3) = 12 - 6a$ | $a = \frac{13}{6}$ | 不在前提内，舍去 |

### 用代码验证

把 $a = -2$ 和 $a = 2$ 分别代回原函数，算一遍区间上的最小值：

${'```'}python
from sympy import symbols, solve, minimum, Interval

x, a = symbols('x a', real=True)
f = x**2 - 2*a*x + 3

for value in solve(3 - a**2 + 1, a):
    low = minimum(f.subs(a, value), x, Interval(1, 3))
    print(value, low)   # -2 得 8，2 得 -1
${'```'}

### 错在哪里

解出 $\pm 2$ 之后，还要把每个值放回前提里看一眼。讲义把这一步叫作“回头检验”，丢分的同学大多也漏在这里。[2][3]`;

export const sources = [
  '必修第一册 第三章 函数的概念与性质.pdf',
  'https://www.example.com/quadratics?page=2',
  '二次函数专题讲义.docx',
];

export const samples: Record<string, string> = {
  'Prices and formulas': String.raw`练习册 $5-$10 一本，套装 $18/套，两套 $30；若每本 $x$ 元，则 $3x + 2 \le 30$。
A notebook is $5/month and $10/year, while $x^2$ stays $x^2$ and US$5 is a price.

\frac{1}{2} + \frac{1}{3} = \frac{5}{6}.

行内也有 \(e^{i\pi} + 1 = 0\)，水是 \ce{H2O}，反应写作 \ce{2H2 + O2 -> 2H2O}，速度是 \pu{3.0e8 m/s}。

\begin{align*}
\sin^2\theta + \cos^2\theta &= 1 \\
\tan\theta &= \frac{\sin\theta}{\cos\theta}
\end{align*}`,

  'Lists, tasks and quotes': String.raw`1. 先通分
   - 找最小公倍数
     - 分解质因数
     - 取最高次幂
   - 再扩分子
2. 再相加
3. 最后约分

- [x] 读题
- [ ] 列式：设甲每天做 $x$ 个
- [ ] 检验单位

> 数学是科学的女王，数论是数学的女王。
>
> —— 高斯

> [!NOTE]
> 分母为零时没有意义。

> [!TIP]
> 先化简，再求值。

> [!WARNING]
> 移项要变号。`,

  'Marks within a line': String.raw`**重点**、*强调*、~~删去~~、5~10 道题、**“引号里的重点”**也行，${'`'}a &lt; b ${'`'} 和 ${'`'}<b>${'`'} 是代码。脚注[^1]，提到 <@M:gpt|模型> 与 <#topic|话题>，链接 [讲义](https://example.com/a_(b))，[本站的对话](/dialogue/42)，来源[1][2][3]。

Mixed 中文 and English, with HTML <b>tags</b> that show their text, and a line<br>break.`,

  'Folded text': String.raw`<details type="reasoning" done="true" duration="12">
<summary>Thought for 12 seconds</summary>
> 题目要求**最小值**，先配方。
>
> 对称轴 $x = a$，要分类。
</details>

<details>
<summary>看提示 <b>不是标签</b></summary>

把 $x = 1$ 代入，再比较两端：

- 左端 $f(1)$
- 右端 $f(3)$
</details>

<details type="reasoning" done="false">
<summary>Thinking...</summary>
还在想
</details>`,

  Drawings: String.raw`${'```'}mermaid
flowchart LR
  A[读题] --> B{有没有参数}
  B -->|有| C[分类讨论]
  B -->|没有| D[直接求解]
  C --> E[回头检验]
${'```'}

${'```'}vega-lite
{
  "$schema": "https://vega.github.io/schema/vega-lite/v6.json",
  "width": 420, "height": 180,
  "data": {"values": [{"周": "1", "错题": 14}, {"周": "2", "错题": 9}, {"周": "3", "错题": 11}, {"周": "4", "错题": 5}]},
  "mark": "bar",
  "encoding": {"x": {"field": "周", "type": "ordinal"}, "y": {"field": "错题", "type": "quantitative"}}
}
${'```'}

一张画不出来的图，下面是它的代码：

${'```'}mermaid
flowchart LR
  A --> --> B
${'```'}`,

  'What strangers write': String.raw`[点我](javascript:alert(1)) · [这里](https://user:secret@example.com) · ![图](data:image/svg+xml;base64,PHN2Zz4=)

<script>document.title = 'owned'</script>

<img src="x" onerror="document.title = 'owned'">

<iframe src="https://example.com"></iframe>

<p onclick="alert(1)">一段带事件的文字</p>

<svg onload="alert(1)"><a href="javascript:alert(1)">x</a></svg>`,
};

const CODE_LINE = (line: number) =>
  line % 12 === 0
    ? `\ndef step_${line}(values: list[int]) -> int:\n    """Adds what lies above ${line}."""`
    : `    total_${line} = sum(value for value in values if value > ${line})  # 第 ${line} 行`;

export function longCode(length: number): string {
  let code = '';
  for (let line = 0; code.length < length; line++) code += `${CODE_LINE(line)}\n`;
  return code;
}

const PROSE =
  '抛物线开口向上时，顶点是最低点；区间不含顶点，就要比较两端。Read the question twice, then **mark** what is given and what is asked. ';

/** Prose with a heading now and then; every paragraph is another one. */
export function longProse(length: number): string {
  let text = '';
  for (let part = 1; text.length < length; part++)
    text += `${part % 8 === 1 ? `## 第 ${part} 节\n\n` : ''}（${part}）${PROSE.repeat(1 + (part % 3))}\n\n`;
  return text;
}

/** Prose with a formula in every 500 characters, no two alike. */
export function longMath(length: number): string {
  let text = '';
  for (let part = 1; text.length < length; part++) {
    const formula =
      part % 4 === 0
        ? String.raw`

$$\int_0^{${part}} \frac{x^2 + ${part}}{\sqrt{x + 1}}\,dx = \sum_{k=1}^{${part}} a_k$$`
        : `因此 $x_{${part}} = \\frac{${part}}{${part + 1}}$。`;
    text += `（${part}）${PROSE.repeat(4)}${formula}\n\n`;
  }
  return text;
}

export const veryLong = `${longProse(7500)}\n\`\`\`python\n${longCode(15000)}\`\`\`\n\n${longMath(7500)}`;
