/*
 * Decides by length and keywords, without a model, whether a question and its answer look like
 * explained schoolwork. Collapsed blocks are removed from both texts first, so reasoning can't
 * count as an explanation.
 */
import { messageContentText } from '#chat/record/messageText.ts';
import { stripDetailsBlocks } from '#chat/record/textPreparation.ts';
import type { ChatMessage } from '#chat/types.ts';

const SHORTEST_ANSWER = 40;
/**
 * Matches inside longer words too. Without the `g` flag, `test` keeps no position between calls.
 */
const ASKED =
  /题|作业|试卷|答案|解法|解析|步骤|错|为什么|怎么算|证明|函数|方程|几何|分数|考试|question|homework|answer|wrong|mistake|solve|explain|quiz|exam/i;
const EXPLAINED =
  /答案|正确|解法|解析|步骤|因为|所以|应该|错在|关键|answer|solution|correct|because|therefore|mistake/i;

type Said = Pick<ChatMessage, 'content' | 'files'>;
const textOf = ({ content }: Said) => stripDetailsBlocks(messageContentText(content)).trim();

/** Whether a school question has been explained, so that it may belong among the mistakes. */
export function isStudyExchange(question: Said, answer: Said): boolean {
  const [asked, explained] = [textOf(question), textOf(answer)];
  // Files of whatever kind stand in for the words of a question.
  const hasFiles = Boolean(question.files?.length);
  return (
    explained.length >= SHORTEST_ANSWER &&
    (hasFiles || ASKED.test(asked)) &&
    EXPLAINED.test(explained)
  );
}
