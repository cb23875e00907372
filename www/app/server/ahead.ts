import { nullFunc } from '../core/namespace.ts';

type Question = () => Promise<unknown>;

const answers = new Map<Question, Promise<unknown>>();

/**
 * Sends at once all the questions that a start otherwise asks one after another. On a slow line, each would wait
 * for an answer that has nothing to do with it.
 */
export function askAhead(questions: readonly Question[]): void {
  answers.clear();
  for (const question of questions) {
    const answer = question();
    answer.catch(nullFunc);
    answers.set(question, answer);
  }
}

/** Gives the first caller the answer that was asked for ahead, if there is one. All others ask the server anew. */
export function answerTo<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  const answer = answers.get(question) as Promise<Answer> | undefined;
  answers.delete(question);
  return answer ?? question();
}

/** Call this when the server has told of a change: the answers may be out of date. */
export function forgetAnswers(): void {
  answers.clear();
}
