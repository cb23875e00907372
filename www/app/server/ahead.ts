import { nullFunc } from '../core/namespace.ts';

type Question = () => Promise<unknown>;

const answers = new Map<Question, Promise<unknown>>();

/** Sends the independent requests of a start in parallel, so that a slow line delays the start only once. */
export function askAhead(questions: readonly Question[]): void {
  answers.clear();
  for (const question of questions) {
    const answer = question();
    answer.catch(nullFunc);
    answers.set(question, answer);
  }
}

/** Gives the first caller the prefetched answer, if there is one. All others ask the server anew. */
export function answerTo<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  const answer = answers.get(question) as Promise<Answer> | undefined;
  answers.delete(question);
  return answer ?? question();
}

/** Call this when the server has told of a change: the prefetched answers may be stale. */
export function forgetAnswers(): void {
  answers.clear();
}
