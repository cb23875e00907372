import { nullFunc } from '../core/namespace.ts';

type Question = () => Promise<unknown>;

const answers = new Map<Question, Promise<unknown>>();

/**
 * Asks at once what a start comes to step by step. On a slow line, each step would wait for an answer that has nothing
 * to do with the one before.
 */
export function askAhead(questions: readonly Question[]): void {
  answers.clear();
  for (const question of questions) {
    const answer = question();
    answer.catch(nullFunc);
    answers.set(question, answer);
  }
}

/** The answer that is there or on its way, for the first who comes for it. Everybody else asks anew. */
export function answerTo<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  const answer = answers.get(question) as Promise<Answer> | undefined;
  answers.delete(question);
  return answer ?? question();
}

/** The server has told of a change: what it said before may be out of date. */
export function forgetAnswers(): void {
  answers.clear();
}
