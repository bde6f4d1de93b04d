/** Parts of characters that have a number of their own, each before the character that looks the same. */
const TWINS =
  '⺂乛⺃乚⺅亻⺉刂⺏尣⺐尢⺒巳⺓幺⺔彑⺖忄⺘扌⺙攵⺛旡⺟母⺠民⺡氵⺢氺⺣灬⺤爫⺦丬⺨犭⺭礻⺯糹⺰纟⺱罓⺲罒⺸羋⺹耂⺺肀⺾艹⻁虎⻂衤⻃覀⻄西⻅见⻆角⻈讠⻉贝⻋车⻌辶⻐钅⻑長⻒镸⻓长⻔门⻖阝⻘青⻙韦⻚页⻛风⻜飞⻝食⻟飠⻠饣⻢马⻥鱼⻦鸟⻨麦⻩黄⻪黾⻬齐⻮齿⻰龙⻳龟⻣骨⻤鬼⻭歯⻯竜⻱亀';
const characters = new Map(TWINS.match(/../g)!.map(([radical, character]) => [radical, character]));

/**
 * What a PDF shows, in the characters that people type and search. Some programs print 黄 as the radical ⻩ and
 * 力 as ⼒, join ﬁ into one letter, and take the dots of their lists from typefaces with signs of their own.
 */
export const asTyped = (text: string): string =>
  text
    .replace(
      /[\u2e80-\u2fdf\ufb00-\ufb06]/g,
      (printed) => characters.get(printed) ?? printed.normalize('NFKC'),
    )
    .replace(/^[\ue000-\ue0ff\uf06c-\uf0ff]|[\ue00a\ue00c\uf095\uf0a7\uf0b7]/gm, '•');
