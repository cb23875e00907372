// What the assist service writes, checked once. Any member of its conversation could have written it.
import { build } from '../../../app/core/build.ts';
import { recordsIn } from '../helpers/records.ts';
import { fieldsOf, parse, textOf } from '../message-item/content/bodies.ts';
import { absolute } from '../message-item/content/links.ts';

export type Kind = 'article' | 'faq';

/** A suggestion message's body. */
export interface SuggestionMetadata {
  parentMessageId: string;
  /** HTML. */
  content: string;
  suggestionMetaData: { type: Kind; total: number; recommended: boolean }[];
  attachmentId: string;
  gcpProjectId: string;
}

export interface Answer {
  /** A path; feedback names its last part. */
  answerRecord: string;
  recommended: boolean;
}

/** Title and snippets are HTML, like a FAQ's answer. */
export interface ArticleAnswer extends Answer {
  title: string;
  uri: string;
  snippetsList: string[];
}

export interface FaqAnswer extends Answer {
  answer: string;
}

export interface Results {
  article: ArticleAnswer[];
  faq: FaqAnswer[];
}

/** Throws for a text that is no JSON record. */
export function metadataOf(text: string): SuggestionMetadata {
  const body = JSON.parse(text);
  if (!body || typeof body !== 'object') throw new TypeError('The body is no record');
  return {
    parentMessageId: textOf(body.parentMessageId),
    content: textOf(body.content),
    attachmentId: textOf(body.attachmentId),
    gcpProjectId: textOf(body.gcpProjectId),
    suggestionMetaData: recordsIn<any>(body.suggestionMetaData)
      .filter(({ type }) => type === 'article' || type === 'faq')
      .map(({ type, total, recommended }) => ({
        type,
        total: Number(total) || 0,
        recommended: Boolean(recommended),
      })),
  };
}

/** Of each kind the last list counts. A text that is no JSON has no answers. */
export function resultsOf(text: string): Results {
  const results = recordsIn<any>(fieldsOf(parse(text)).humanAgentSuggestionResultsList as object[]);
  const lastList = (listOf: (result: any) => unknown) =>
    recordsIn<any>(results.map(listOf).findLast(Array.isArray));
  const common = (given: any): Answer => ({
    answerRecord: textOf(given.answerRecord),
    recommended: Boolean(given.recommended),
  });
  return {
    article: lastList((result) => result.suggestArticlesResponse?.articleAnswersList).map((given) => ({
      ...common(given),
      title: textOf(given.title),
      uri: textOf(given.uri),
      snippetsList: [given.snippetsList].flat().filter(textOf),
    })),
    faq: lastList((result) => result.suggestFaqAnswersResponse?.faqAnswersList).map((given) => ({
      ...common(given),
      answer: textOf(given.answer),
    })),
  };
}

/** Where an article is read. Nothing for what isn't a web page's address. */
export function articleAddress(uri: string, base = build.settings.storageDownloadBase): string | undefined {
  const address = uri.replaceAll(' ', '%20').replace(/^gs:\/\//, () => base);
  return absolute(address, 'http:', 'https:') && address;
}
