import { getQuotedBodyLength, replyLimit } from '../../helpers/texts.ts';

interface Filling {
  /** The composer's text as it would be sent, and the part of it that is being replaced. */
  text: string;
  selected: string;
  maxInputCharacters: number;
  isReply: boolean;
}

/** As much of an addition as the limits leave room for, in whole characters. */
export function fittingPart(
  addition: string,
  { text, selected, maxInputCharacters, isReply }: Filling,
): string {
  let plainRoom = maxInputCharacters - text.length + selected.length;
  let replyRoom = isReply ? replyLimit - getQuotedBodyLength(text) + getQuotedBodyLength(selected) : Infinity;
  if (!isReply && addition.length <= plainRoom) return addition;
  let end = 0;
  // Some characters more than fit, so that the last one isn't cut in two.
  for (const { segment } of new Intl.Segmenter().segment(addition.slice(0, Math.max(0, plainRoom) + 32))) {
    plainRoom -= segment.length;
    replyRoom -= getQuotedBodyLength(segment);
    if (plainRoom < 0 || replyRoom < 0) break;
    end += segment.length;
  }
  return addition.slice(0, end);
}
