// What the assist service writes, checked once. Any member of its conversation could have written it.
import { build } from '../../../app/core/build.ts';
import {
  fieldsOf,
  parse,
  parseRecord,
  recordsOf,
  textOf,
  type Fields,
} from '../message-item/content/bodies.ts';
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
  const body = parseRecord(text);
  return {
    parentMessageId: textOf(body.parentMessageId),
    content: textOf(body.content),
    attachmentId: textOf(body.attachmentId),
    gcpProjectId: textOf(body.gcpProjectId),
    suggestionMetaData: recordsOf(body.suggestionMetaData).flatMap(({ type, total, recommended }) =>
      type === 'article' || type === 'faq'
        ? { type, total: Number(total) || 0, recommended: Boolean(recommended) }
        : [],
    ),
  };
}

/** Reads the answers. Of each kind, the last list counts. A text that is no JSON has none. */
export function resultsOf(text: string): Results {
  const results = recordsOf(fieldsOf(parse(text)).humanAgentSuggestionResultsList);
  const lastList = (response: string, list: string) =>
    recordsOf(results.map((result) => fieldsOf(result[response])[list]).findLast(Array.isArray));
  const common = (given: Fields): Answer => ({
    answerRecord: textOf(given.answerRecord),
    recommended: Boolean(given.recommended),
  });
  return {
    article: lastList('suggestArticlesResponse', 'articleAnswersList').map((given) => ({
      ...common(given),
      title: textOf(given.title),
      uri: textOf(given.uri),
      snippetsList: [given.snippetsList].flat().map(textOf).filter(Boolean),
    })),
    faq: lastList('suggestFaqAnswersResponse', 'faqAnswersList').map((given) => ({
      ...common(given),
      answer: textOf(given.answer),
    })),
  };
}

/** The address at which an article is read. Undefined for what isn't a web page's. */
export function articleAddress(uri: string, base = build.settings.storageDownloadBase): string | undefined {
  const address = uri.replaceAll(' ', '%20').replace(/^gs:\/\//, () => base);
  return absolute(address, 'http:', 'https:') && address;
}
