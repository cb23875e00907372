/** What stands in the keypad's field, and before which character the next one goes. */
export interface DialText {
  readonly text: string;
  readonly caret: number;
}

export function dialText(text = ''): DialText {
  return { text, caret: text.length };
}

export function insert({ text, caret }: DialText, added: string): DialText {
  return { text: text.slice(0, caret) + added + text.slice(caret), caret: caret + added.length };
}

export function deleteBack(field: DialText): DialText {
  const { text, caret } = field;
  return caret > 0 ? { text: text.slice(0, caret - 1) + text.slice(caret), caret: caret - 1 } : field;
}

export function moveCaret({ text }: DialText, to: number): DialText {
  return { text, caret: Math.min(text.length, Math.max(0, to)) };
}

/** A key that is held gives its second character in place of the first, which it entered when it went down. */
export function replaceHeld(field: DialText, first: string, second: string): DialText {
  return insert(field.text[field.caret - 1] === first ? deleteBack(field) : field, second);
}

/** What the user has keyed in after the digits that dialled them into a meeting. */
export function afterDialIn(digits: string, dialIn = ''): string {
  const start = dialIn ? digits.indexOf(dialIn) : -1;
  return start < 0 ? digits : digits.slice(start + dialIn.length);
}
