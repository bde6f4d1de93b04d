/*
 * Checks the rules of `markAnswer` with tables of right and given answers, and that long texts
 * don't slow them down. `verdictOn` turns each mark into one word, which the tables compare. The
 * first table gives the answers alone, the second adds the question's wording, and the third adds
 * options, which leads through `markChoice` instead of straight to `markText`. No model takes
 * part, so "teacher" shows where the rules alone don't settle a mark.
 */
import { expect, test } from 'vitest';
import { markAnswer } from './marking.ts';

/**
 * The right answer comes first and the student's second; swapping them can change the verdict.
 */
type Row = [answer: string, given: string, verdict: 'right' | 'wrong' | 'teacher'];

/**
 * Pending comes before the share, so a "teacher" row doesn't test the guessed share. A share
 * between 0 and 1 that isn't pending comes back as a number, matches no verdict and fails the row.
 */
const verdictOn = (answer: string, given: string, options?: string[], question = '') => {
  const { share, pending } = markAnswer({ question, options, answer, given });
  return pending ? 'teacher' : share === 1 ? 'right' : share === 0 ? 'wrong' : share;
};

// Many rows come in pairs that differ in one detail, to show where certainty ends. For ACD, the
// answer AC has two of three letters and waits for a teacher. BADC isn't in alphabetical order, so
// its order counts and ABCD isn't accepted as the same set. A blank answer is wrong before
// anything is compared, and an empty key leaves every answer pending except a blank one.
test.each<Row>([
  // Mathematics
  ['$\\frac{1}{2}$', '1/2', 'right'],
  ['$\\frac{1}{2}$', '12', 'wrong'],
  ['$\\dfrac12$', '0.5', 'right'],
  ['$\\frac{1}{3}$', '三分之一', 'right'],
  ['$\\frac{1}{3}$', '0.33', 'teacher'],
  ['$1\\frac{1}{2}$', '1.5', 'right'],
  ['$\\sqrt{2}$', '√2', 'right'],
  ['$2\\sqrt{2}$', '√8', 'teacher'],
  ['$x=3$', '3', 'right'],
  ['6×4=24', '24', 'teacher'],
  ['6×4=24', '8×3=24', 'teacher'],
  ['6×4=24', '6×4=25', 'wrong'],
  ['x=3', 'y=3', 'teacher'],
  ['$x_1=3, x_2=-1$', '3, -1', 'right'],
  ['$x=3$ 或 $x=-1$', '-1或3', 'right'],
  ['±3', '3', 'teacher'],
  ['1969', 'In 1969', 'teacher'],
  ['$-4$', '4', 'wrong'],
  ['-4', '－4', 'right'],
  ['1,000', '1000', 'right'],
  ['50%', '0.5', 'right'],
  ['20%', '20', 'teacher'],
  ['3个', '三个', 'right'],
  ['8', '2^3', 'teacher'],
  ['$(x+1)(x-1)$', '(x-1)(x+1)', 'right'],
  ['$(x+1)(x-1)$', 'x²-1', 'teacher'],
  ['$2x+1$', '2(x+1)', 'wrong'],
  ['$2x+1$', '2X + 1', 'teacher'],
  ['$x>3$', 'x≥3', 'wrong'],
  ['(3, 5)', '(5, 3)', 'wrong'],
  ['1:2', '4:8', 'right'],
  ['4:15', '8:30', 'wrong'],
  ['$x_1=0,\\ x_2=5$', '5', 'teacher'],
  ['$x_1=0,\\ x_2=5$', 'x1=5，x2=0', 'right'],
  ['2', '2或3', 'teacher'],
  ['2', '2分之1', 'wrong'],
  ['3', '3以上', 'teacher'],
  ['10', '10万', 'wrong'],
  ['150000000', '一亿五千万', 'right'],
  ['1.5', '1½', 'teacher'],
  ['3.×2', '2×3.', 'teacher'],
  ['√√4<<3', '√√3<<4', 'teacher'],
  ['$a^2-b^2$', 'a2-b2', 'teacher'],
  ['$\\frac{3}{4}$', '6/8', 'teacher'],
  ['$6\\pi$', '18.84', 'teacher'],
  ['{1, 2, 3}', '{3, 1, 2}', 'right'],
  ['0；800', '0，800', 'right'],
  ['3……2', '3...2', 'right'],
  ['3……2', '32', 'teacher'],
  // Physics and chemistry
  ['2 N', '2', 'right'],
  ['$10\\ \\text{N}$', '10N', 'right'],
  ['10 N', '10 kg', 'wrong'],
  ['9.8', '九点八', 'right'],
  ['9.8 N/kg', '9.8 m/s²', 'teacher'],
  ['1 m', '100 cm', 'teacher'],
  ['84 m²', '84平方米', 'right'],
  ['$2\\times10^{-4}\\ \\text{m}^3$', '2×10^-4 m^3', 'right'],
  ['$2\\times10^{-4}$', '0.0002', 'right'],
  ['(1) $6\\ \\text{N}$；(2) $4\\ \\text{N}$。', '6N，4N', 'right'],
  ['(1) $6\\ \\text{N}$；(2) $4\\ \\text{N}$。', '（1）6 N （2）5 N', 'teacher'],
  ['CO', 'Co', 'wrong'],
  ['NaCl', 'NACL', 'teacher'],
  ['CO₂', 'CO2', 'right'],
  ['CO₂', 'H2O', 'wrong'],
  ['Cu', 'CU', 'teacher'],
  ['Fe²⁺', 'Fe3+', 'wrong'],
  ['$p_1>p_2$', 'p1>p2', 'right'],
  ['$2.5\\times10^3$', '2.5x10^3', 'right'],
  ['$2.5\\times10^3$', '2.5×103', 'teacher'],
  ['20℃', '20度', 'teacher'],
  ['aa', 'Aa', 'teacher'],
  // Chinese and English
  ['增大', '变大', 'teacher'],
  ['下沉', '会沉下去', 'teacher'],
  ['不变', '变', 'wrong'],
  ['漂浮，等于', '漂浮 等于', 'right'],
  ['正确', '√', 'right'],
  ['×', '√', 'wrong'],
  ['×', '错', 'right'],
  ['D', 'b', 'wrong'],
  ['ACD', 'd, a, c', 'right'],
  ['ACD', 'AC', 'teacher'],
  ['BADC', 'ABCD', 'teacher'],
  ['①③②④', '①②③④', 'teacher'],
  ['②', '③', 'wrong'],
  ['①增大 ②减小', '增大；减小', 'right'],
  ['has written', ' Has  written. ', 'right'],
  ["it's", 'its', 'teacher'],
  ['Beijing', 'beijing', 'teacher'],
  ['eat', 'tea', 'teacher'],
  ['bad', 'dab', 'teacher'],
  ['', '随便', 'teacher'],
  ['B', ' ', 'wrong'],
])('%s answered with %s: %s', (answer, given, verdict) =>
  expect(verdictOn(answer, given)).toBe(verdict),
);

// The same answers can get another verdict through the question. ACBD has all the letters of ABCD
// and would be right as a set, but a question that asks for an order makes places count: two of
// four match, so a teacher decides. A unit in the question lets 12厘米 stand for a bare 12.
test.each<[question: string, ...Row]>([
  ['底边上的高是 ____ cm。', '12', '12厘米', 'right'],
  ['底边上的高是 ____ cm。', '12', '12 m', 'teacher'],
  ['密度是 ____ $\\text{kg/m}^3$。', '750', '750 kg/m³', 'right'],
  ['压强是 ____ Pa。', '15000', '15 kPa', 'teacher'],
  ['把下列句子排成顺序正确的一段。', 'ABCD', 'ACBD', 'teacher'],
  ['用科学记数法表示 320000', '3.2×10⁵', '32×10⁴', 'teacher'],
  ['用科学记数法表示 320000', '3.2×10⁵', '3.2*10^5', 'right'],
  ['化简比 6:8', '3:4', '6:8', 'teacher'],
  ['分解质因数 12', '2×2×3', '12', 'teacher'],
  ['What fraction is 0.6?', '3/5', '0.6', 'teacher'],
  ['40500读作____', '四万零五百', '40500', 'teacher'],
  ['40500读作____', '四万零五百', '四万五百', 'teacher'],
  ['小明写作文用了两节课，一共____节', '2', '两', 'right'],
  ['320000改写成用“万”作单位的数是____万', '32万', '32', 'right'],
  ['320000改写成用“万”作单位的数是____万', '32万', '320000', 'wrong'],
  ['1.5亿用科学记数法表示为____', '1.5×10⁸', '1.5亿', 'teacher'],
  ['解方程 x²-5x+6=0', 'x=2或x=3', '2,3', 'right'],
  ['把 60 分解质因数', '2×2×3×5', '2x2x3x5', 'right'],
  ['把 2×2×2 写成幂的形式', '2³', '8', 'teacher'],
])('%s: for %s, %s is %s', (question, answer, given, verdict) =>
  expect(verdictOn(answer, given, [], question)).toBe(verdict),
);

// An option's own text goes before its letter. Among A, C and D the key B matches no text, so it
// means the second option, which is C; the given C is found by its text, and both are the same
// place. With the key AC for 1, 2 and 3, choosing 3 hits one of two wanted options and is pending,
// while 2 hits none and is wrong.
test.each<[options: string[], ...Row]>([
  [['2x+1', '2(x+1)'], '2(x+1)', '2x+1', 'wrong'],
  [['2x+1', '2(x+1)'], 'B', '2(x+1)', 'right'],
  [['its', "it's"], "it's", 'its', 'wrong'],
  [['$a-b^2$', '$(a-b)^2$'], '(a-b)²', '$(a-b)^2$', 'right'],
  [['beijing', 'Beijing'], 'Beijing', 'beijing', 'wrong'],
  [['Yes he is.', 'Yes, he is.'], 'yes, he is', 'Yes he is.', 'wrong'],
  [['True', 'False'], 'F', 'False', 'right'],
  [['正确', '错误'], '对', '错误', 'wrong'],
  [['正确', '错误'], 'B', '错误', 'right'],
  [['A', 'C', 'D'], 'B', 'C', 'right'],
  [['A. 3', 'B. 4'], '4', 'B. 4', 'right'],
  [['A. 3', 'B. 4'], 'B', 'A. 3', 'wrong'],
  [['0.4 N', '4 N'], '0.4 N', '4 N', 'wrong'],
  [['0.4 N', '4 N'], 'A', '0.4 N', 'right'],
  [['3:4', '4:3'], '3:4', '3:4', 'right'],
  [['上浮', '下沉'], '下沉', 'b', 'right'],
  [['$\\frac12$', '$\\frac13$'], '1/2', '$\\frac12$', 'right'],
  [['12 cm', '12 m'], '12cm', '12 m', 'wrong'],
  [['①②', '①③'], '① ③', '①②', 'wrong'],
  [['1', '2', '3'], 'AC', '3', 'teacher'],
  [['1', '2', '3'], 'AC', '2', 'wrong'],
  [['上浮', '下沉'], '悬浮', '下沉', 'teacher'],
])('of %j, %s chosen as %s: %s', (options, answer, given, verdict) =>
  expect(verdictOn(answer, given, options)).toBe(verdict),
);

test('long answers of a whole class hold nobody up', () => {
  // Twenty characters a thousand times make 20,000, the length at which the given texts are cut.
  const answer = '漂浮时浮力等于重力，3 + 4 = 7；'.repeat(1000);
  // The number in front makes each text differ from the key, so a plain comparison can't settle it
  // at once.
  const given = Array.from({ length: 30 }, (_, at) =>
    `${at}${answer.toLowerCase()}(((`.slice(0, 20_000),
  );
  // Of this thread alone: others may keep the machine busy.
  const before = process.threadCpuUsage();
  for (const text of given) markAnswer({ question: '', answer, given: text });
  // The long texts are over `LONGEST_LIST` and skip the splitting into blanks. These 200 signs are
  // under its 300.
  markAnswer({ question: '', answer: '±'.repeat(200), given: '1' });
  // The usage is in microseconds, so this allows 1.5 seconds of computing for all calls together.
  expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(1500);
});
