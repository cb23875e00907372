/** The texts for each picture. The order counts: where one text is a part of another, the first in this list wins. */
const PICTURES: Readonly<Record<string, readonly string[]>> = {
  angel: ['(a)'],
  angry: [':-@', ':@'],
  bigsmile: [':-D', ':D'],
  confused: [':-S', ':S'],
  crying: [":'-(", ":'("],
  devil: ['(6)'],
  embarassed: [':-$'],
  eyesrolling: ['8-)', '8)'],
  sad: [':-(', ':('],
  sarcasm: ['^o)'],
  smile: [':-)', ':)'],
  suprised: [':-O', ':O'],
  thumbsdown: ['(n)'],
  thumbsup: ['(y)'],
  tongue: [':-P', ':P'],
  wink: [';-)', ';)'],
  yawn: ['|-)', '|)'],
  cool: ['B-)', 'B)'],
};

/** The texts that chats show as pictures. */
export const ChatEmoticons: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(PICTURES).flatMap(([name, texts]) =>
    texts.map((text) => [text, `resources/images/emoticons/emoticon_${name}.png`]),
  ),
);
