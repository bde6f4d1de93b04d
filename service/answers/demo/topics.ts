export type Language = 'zh' | 'en';

/** What the demo model can really teach. */
export interface Lesson {
  title: string;
  idea: string;
  points: string[];
  example: string;
  trap: string;
  /** Questions with their answers. */
  practice: [string, string][];
}

export interface Topic {
  words: RegExp;
  subject: Record<Language, string>;
  formula?: string;
  zh: Lesson;
  en: Lesson;
}

export const topics: Topic[] = [
  {
    words: /光合作用|photosynthesis/i,
    subject: { zh: '生物', en: 'Biology' },
    formula: String.raw`6\,\mathrm{CO_2} + 6\,\mathrm{H_2O} \xrightarrow{h\nu} \mathrm{C_6H_{12}O_6} + 6\,\mathrm{O_2}`,
    zh: {
      title: '光合作用',
      idea: '绿色植物用光能把二氧化碳和水变成糖，同时放出氧气。',
      points: [
        '**在哪里**：叶肉细胞的叶绿体里。',
        '**要什么**：光、二氧化碳和水。',
        '**得什么**：储存能量的糖，还有氧气。',
      ],
      example: '给水草灯光照射，叶片上会冒出小气泡，那就是氧气。',
      trap: '植物不是“白天光合、晚上呼吸”。呼吸作用一直在进行，光合作用才需要光。',
      practice: [
        [
          '把一盆绿植放进黑暗的柜子里两天，叶片中的淀粉会怎样变化？',
          '减少。没有光就不能合成，呼吸却仍在消耗。',
        ],
        ['为什么大棚里有时要补充二氧化碳？', '二氧化碳是原料，浓度适当提高，光合作用更快。'],
        ['放出的氧气来自水还是二氧化碳？', '来自水。'],
      ],
    },
    en: {
      title: 'Photosynthesis',
      idea: 'Green plants use light to turn carbon dioxide and water into sugar, and give off oxygen.',
      points: [
        '**Where:** in the chloroplasts of leaf cells.',
        '**What goes in:** light, carbon dioxide and water.',
        '**What comes out:** sugar, which stores the energy, and oxygen.',
      ],
      example:
        'Shine a lamp on pondweed and small bubbles rise from its leaves. That is the oxygen.',
      trap: 'Plants do not swap breathing for photosynthesis at night. They respire all the time; only photosynthesis needs light.',
      practice: [
        [
          'A plant stands in a dark cupboard for two days. What happens to the starch in its leaves?',
          'It drops: nothing new is made without light, while respiration goes on.',
        ],
        [
          'Why do some greenhouses add carbon dioxide?',
          'It is a raw material, so a little more of it speeds the process up.',
        ],
        ['Does the oxygen come from the water or from the carbon dioxide?', 'From the water.'],
      ],
    },
  },
  {
    words: /勾股|pythagor/i,
    subject: { zh: '数学', en: 'Maths' },
    formula: 'a^2 + b^2 = c^2',
    zh: {
      title: '勾股定理',
      idea: '直角三角形里，两条直角边的平方和等于斜边的平方。',
      points: [
        '先找直角，它对着的那条边才是斜边 $c$。',
        '求斜边用加法，求直角边用减法：$a^2 = c^2 - b^2$。',
        '反过来也成立：三边满足这个关系，就有一个直角。',
      ],
      example: '直角边是 $6$ 和 $8$，斜边就是 $\\sqrt{36+64}=10$。',
      trap: '不是所有三角形都能用。没有直角，就先作高，造出直角三角形。',
      practice: [
        ['直角边为 $5$ 和 $12$，斜边是多少？', '$\\sqrt{25+144}=13$'],
        ['斜边为 $17$，一条直角边为 $8$，另一条是多少？', '$\\sqrt{289-64}=15$'],
        ['三边为 $7$、$24$、$25$ 的三角形是直角三角形吗？', '是，$49+576=625$。'],
      ],
    },
    en: {
      title: 'The Pythagorean theorem',
      idea: 'In a right triangle, the squares of the two short sides add up to the square of the longest side.',
      points: [
        'Find the right angle first. The side opposite it is the hypotenuse $c$.',
        'Add to find the hypotenuse, subtract to find a short side: $a^2 = c^2 - b^2$.',
        'It works backwards too: sides that fit the rule enclose a right angle.',
      ],
      example: 'With short sides $6$ and $8$, the hypotenuse is $\\sqrt{36+64}=10$.',
      trap: 'It only holds for right triangles. If there is no right angle, draw a height and make one.',
      practice: [
        ['The short sides are $5$ and $12$. How long is the hypotenuse?', '$\\sqrt{25+144}=13$'],
        ['The hypotenuse is $17$ and one side is $8$. Find the other.', '$\\sqrt{289-64}=15$'],
        ['Is a triangle with sides $7$, $24$ and $25$ right-angled?', 'Yes: $49+576=625$.'],
      ],
    },
  },
  {
    words: /二次方程|求根公式|quadratic/i,
    subject: { zh: '数学', en: 'Maths' },
    formula: String.raw`x = \frac{-b \pm \sqrt{b^2 - 4ac}}{2a}`,
    zh: {
      title: '一元二次方程',
      idea: '先把方程整理成 $ax^2+bx+c=0$，再看能不能分解；不能分解就用求根公式。',
      points: [
        '判别式 $\\Delta=b^2-4ac$ 告诉你有几个实数根。',
        '$\\Delta>0$ 有两个，$\\Delta=0$ 有一个，$\\Delta<0$ 没有。',
        '解出来以后代回原方程检查。',
      ],
      example: '$x^2-5x+6=0$ 可以写成 $(x-2)(x-3)=0$，所以 $x=2$ 或 $x=3$。',
      trap: '两边同时除以 $x$ 会丢掉 $x=0$ 这个根。移项、提公因式更稳妥。',
      practice: [
        ['解方程 $x^2-7x+12=0$。', '$x=3$ 或 $x=4$'],
        ['$x^2+4x+4=0$ 有几个不同的实数根？', '一个，$x=-2$。'],
        ['$2x^2=6x$ 的解是什么？', '$x=0$ 或 $x=3$'],
      ],
    },
    en: {
      title: 'Quadratic equations',
      idea: 'Bring the equation into the form $ax^2+bx+c=0$ and try to factor it. If that fails, use the formula.',
      points: [
        'The discriminant $\\Delta=b^2-4ac$ tells how many real roots there are.',
        '$\\Delta>0$ gives two, $\\Delta=0$ one, $\\Delta<0$ none.',
        'Put every solution back into the first equation to check it.',
      ],
      example: '$x^2-5x+6=0$ is $(x-2)(x-3)=0$, so $x=2$ or $x=3$.',
      trap: 'Dividing both sides by $x$ loses the root $x=0$. Move everything to one side and factor instead.',
      practice: [
        ['Solve $x^2-7x+12=0$.', '$x=3$ or $x=4$'],
        ['How many different real roots has $x^2+4x+4=0$?', 'One, $x=-2$.'],
        ['Solve $2x^2=6x$.', '$x=0$ or $x=3$'],
      ],
    },
  },
  {
    words: /分数|通分|fractions?\b/i,
    subject: { zh: '数学', en: 'Maths' },
    formula: String.raw`\frac{1}{2} + \frac{1}{3} = \frac{3}{6} + \frac{2}{6} = \frac{5}{6}`,
    zh: {
      title: '分数加减法',
      idea: '分母相同，份的大小才相同，才能直接相加减。',
      points: ['先通分：找两个分母的最小公倍数。', '分子相加减，分母不变。', '最后约分。'],
      example: '半块饼加三分之一块饼：都切成六份，就是三份加两份，共六分之五。',
      trap: '分子加分子、分母加分母是不对的：$\\frac12+\\frac12$ 不会等于 $\\frac24$。',
      practice: [
        ['$\\frac{3}{4}-\\frac{1}{6}$ 等于多少？', '$\\frac{9}{12}-\\frac{2}{12}=\\frac{7}{12}$'],
        [
          '$\\frac{2}{5}$ 和 $\\frac{3}{8}$ 哪个大？',
          '$\\frac{16}{40}>\\frac{15}{40}$，所以 $\\frac25$ 大。',
        ],
        ['一根绳子用去 $\\frac13$，又用去 $\\frac14$，还剩多少？', '$\\frac{5}{12}$'],
      ],
    },
    en: {
      title: 'Adding fractions',
      idea: 'Only pieces of the same size can be counted together, so the denominators must match first.',
      points: [
        'Find the least common multiple of the denominators.',
        'Add or subtract the numerators and leave the denominator alone.',
        'Simplify at the end.',
      ],
      example:
        'Half a cake and a third of a cake: cut both into sixths, and you have three plus two, five sixths.',
      trap: 'Adding tops and bottoms does not work: $\\frac12+\\frac12$ is not $\\frac24$.',
      practice: [
        ['What is $\\frac{3}{4}-\\frac{1}{6}$?', '$\\frac{9}{12}-\\frac{2}{12}=\\frac{7}{12}$'],
        [
          'Which is larger, $\\frac{2}{5}$ or $\\frac{3}{8}$?',
          '$\\frac{16}{40}>\\frac{15}{40}$, so $\\frac25$.',
        ],
        [
          'A rope loses $\\frac13$ and then $\\frac14$ of its length. How much is left?',
          '$\\frac{5}{12}$',
        ],
      ],
    },
  },
  {
    words: /牛顿|合力|加速度|newton|acceleration/i,
    subject: { zh: '物理', en: 'Physics' },
    formula: 'F = ma',
    zh: {
      title: '牛顿第二定律',
      idea: '物体的加速度和它受到的合力成正比，和质量成反比。',
      points: [
        '先画受力图，再求合力，不要漏掉摩擦力。',
        '加速度的方向和合力的方向相同。',
        '合力为零时，速度不变，而不是速度为零。',
      ],
      example:
        '用 $10\\,\\mathrm{N}$ 的合力推 $2\\,\\mathrm{kg}$ 的箱子，加速度是 $5\\,\\mathrm{m/s^2}$。',
      trap: '力不是维持运动的原因。冰面上的冰壶没人推，也会继续滑。',
      practice: [
        [
          '$3\\,\\mathrm{kg}$ 的物体受 $12\\,\\mathrm{N}$ 合力，加速度多大？',
          '$4\\,\\mathrm{m/s^2}$',
        ],
        ['质量加倍、合力不变，加速度怎样变化？', '变为原来的一半。'],
        ['匀速上升的电梯里，拉力和重力哪个大？', '一样大，合力为零。'],
      ],
    },
    en: {
      title: "Newton's second law",
      idea: 'An object speeds up in proportion to the net force on it, and less so the heavier it is.',
      points: [
        'Draw the forces first, friction included, then add them up.',
        'The acceleration points the same way as the net force.',
        'No net force means constant speed, not zero speed.',
      ],
      example:
        'A net force of $10\\,\\mathrm{N}$ on a $2\\,\\mathrm{kg}$ box gives $5\\,\\mathrm{m/s^2}$.',
      trap: 'Motion needs no force to go on. A curling stone keeps sliding after the push has ended.',
      practice: [
        [
          '$12\\,\\mathrm{N}$ act on $3\\,\\mathrm{kg}$. What is the acceleration?',
          '$4\\,\\mathrm{m/s^2}$',
        ],
        ['The mass doubles and the force stays. What happens to the acceleration?', 'It halves.'],
        [
          'A lift rises at constant speed. Which is larger, the pull of the cable or its weight?',
          'They are equal; the net force is zero.',
        ],
      ],
    },
  },
  {
    words: /浮力|阿基米德|buoyan|archimedes/i,
    subject: { zh: '物理', en: 'Physics' },
    formula: String.raw`F = \rho\, g\, V`,
    zh: {
      title: '浮力',
      idea: '浸在液体里的物体受到向上的力，大小等于它排开的液体的重力。',
      points: [
        '看的是排开的体积，不是物体的总体积。',
        '浮力和物体的重力比大小，就知道它上浮还是下沉。',
        '漂浮时，浮力等于重力。',
      ],
      example: '同一块橡皮泥，团成球会沉，捏成小船会浮，因为小船排开的水更多。',
      trap: '浸没以后再往深处走，浮力不会变大，因为排开的体积没有变。',
      practice: [
        [
          '体积 $200\\,\\mathrm{cm^3}$ 的石块浸没在水中，浮力多大？（$g$ 取 $10$）',
          '$2\\,\\mathrm{N}$',
        ],
        ['轮船从江里驶入大海，会上浮还是下沉一些？', '上浮一些，海水密度更大。'],
        ['木块漂在水面，重 $5\\,\\mathrm{N}$，浮力多大？', '$5\\,\\mathrm{N}$'],
      ],
    },
    en: {
      title: 'Buoyancy',
      idea: 'A body in a liquid is pushed up by a force equal to the weight of the liquid it pushes aside.',
      points: [
        'What counts is the volume pushed aside, not the whole volume of the body.',
        'Compare the push with the weight to see whether it rises or sinks.',
        'For a floating body the two are equal.',
      ],
      example:
        'A ball of clay sinks. Shaped into a boat, the same clay floats, because it pushes more water aside.',
      trap: 'Going deeper does not increase the push: once covered, the body displaces no more water.',
      practice: [
        [
          'A stone of $200\\,\\mathrm{cm^3}$ lies under water. How large is the push? (Take $g=10$.)',
          '$2\\,\\mathrm{N}$',
        ],
        [
          'A ship leaves the river for the sea. Does it ride higher or lower?',
          'Higher: sea water is denser.',
        ],
        [
          'A wooden block weighing $5\\,\\mathrm{N}$ floats. How large is the push?',
          '$5\\,\\mathrm{N}$',
        ],
      ],
    },
  },
  {
    words: /丝绸之路|张骞|silk road/i,
    subject: { zh: '历史', en: 'History' },
    zh: {
      title: '丝绸之路',
      idea: '从汉代开始连接中国和中亚、西亚、欧洲的贸易与文化通道。',
      points: [
        '张骞出使西域，打通了联络的道路。',
        '丝绸、瓷器西去，葡萄、胡萝卜、佛教东来。',
        '除了陆路，还有从泉州、广州出发的海上丝绸之路。',
      ],
      example: '敦煌莫高窟的壁画里，中原、印度和波斯的风格画在同一面墙上。',
      trap: '它不是一条固定的路，而是许多条路线织成的网。',
      practice: [
        ['汉武帝最初为什么派张骞出使西域？', '联络大月氏，共同对付匈奴。'],
        ['举一种沿丝绸之路传入中国的作物。', '葡萄、石榴、胡萝卜、核桃都可以。'],
        [
          '海上丝绸之路为什么在宋元时期兴盛？',
          '航海和造船技术进步，指南针得到使用，陆路又常受战乱影响。',
        ],
      ],
    },
    en: {
      title: 'The Silk Road',
      idea: 'A web of routes that has carried goods and ideas between China, Central Asia and Europe since the Han dynasty.',
      points: [
        "Zhang Qian's journeys opened the way to the west.",
        'Silk and porcelain went west; grapes, carrots and Buddhism came east.',
        'A sea route joined it, starting from Quanzhou and Guangzhou.',
      ],
      example: 'In the caves of Dunhuang, Chinese, Indian and Persian styles share one wall.',
      trap: 'It was never a single road, but a net of many.',
      practice: [
        [
          'Why did Emperor Wu first send Zhang Qian west?',
          'To win the Yuezhi as allies against the Xiongnu.',
        ],
        [
          'Name a crop that reached China along the road.',
          'Grapes, pomegranates, carrots or walnuts.',
        ],
        [
          'Why did the sea route flourish under the Song and Yuan?',
          'Better ships and the compass, while wars often closed the way by land.',
        ],
      ],
    },
  },
  {
    words: /现在完成时|完成时态|present perfect/i,
    subject: { zh: '英语', en: 'English' },
    formula: String.raw`\text{have / has} + \text{past participle}`,
    zh: {
      title: '现在完成时',
      idea: '动作发生在过去，但说话人关心的是它对现在的影响。',
      points: [
        '结构是 have / has 加过去分词。',
        '常和 already、yet、ever、since、for 一起出现。',
        '有具体的过去时间（yesterday、in 2020）时用一般过去时。',
      ],
      example: '*I have lost my key.* 重点是“现在进不了门”，不是“什么时候丢的”。',
      trap: '不能说 *I have seen him yesterday*，要说 *I saw him yesterday*。',
      practice: [
        ['She ___ (live) here since 2019.', 'has lived'],
        ['___ you ever ___ (eat) durian?', 'Have … eaten'],
        ['He ___ (finish) his homework an hour ago.', 'finished，因为有具体的过去时间。'],
      ],
    },
    en: {
      title: 'The present perfect',
      idea: 'Something happened in the past, and what matters is what it means now.',
      points: [
        'Use have or has with the past participle.',
        'It often comes with already, yet, ever, since and for.',
        'With a finished time such as yesterday or in 2020, use the simple past.',
      ],
      example: '*I have lost my key* tells you that I cannot get in now, not when I lost it.',
      trap: '*I have seen him yesterday* is wrong; say *I saw him yesterday*.',
      practice: [
        ['She ___ (live) here since 2019.', 'has lived'],
        ['___ you ever ___ (eat) durian?', 'Have … eaten'],
        ['He ___ (finish) his homework an hour ago.', 'finished, because the time is over.'],
      ],
    },
  },
];

/** Sums have no language: they count as Chinese, like the client's default. */
export const languageOf = (text: string): Language =>
  /\p{Script=Han}/u.test(text) || !/[a-z]{2}/i.test(text) ? 'zh' : 'en';

export const topicIn = (text: string) => topics.find(({ words }) => words.test(text));

/** What the conversation has come to. */
export const latestTopicIn = (asked: string[]) => asked.map(topicIn).findLast(Boolean);
