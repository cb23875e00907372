/** Where an earlier text is part of a later one, the earlier wins: the order counts. */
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
