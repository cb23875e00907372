/*
 * Holds the help articles as plain data and serves each of them as a small HTML page. An article's
 * title is also its key: the helper builds `uri` from the bucket and the title, and the server
 * compares the requested path with the same two parts. Titles must therefore differ, as the first
 * match wins. `openTicket` hands the same list to the assist service.
 */
import type { Article } from '../../cloud/assist.ts';
import type { Server } from '../../front/front.ts';

const bucket = 'dravix-help';

/**
 * The keywords are split at single spaces, so a double space would add an empty keyword.
 */
const article = (title: string, keywords: string, answer: string, ...snippets: string[]): Article => ({
  title,
  uri: `gs://${bucket}/${title}.html`,
  keywords: keywords.split(' '),
  answer,
  snippets,
});

export const articles = [
  article(
    'Reset a forgotten password',
    'password forgot reset',
    'Choose <b>Forgot password</b> when you sign in, and we will mail you a link.',
    'On the sign-in page, choose <b>Forgot password</b> and enter your email address.',
    'The link in our mail works for 30 minutes.',
  ),
  article(
    'Unlock your account',
    'password locked',
    'A locked account opens again by itself after 15 minutes.',
    'Five wrong passwords lock an account for <b>15 minutes</b>.',
  ),
  article(
    'Choose a strong password',
    'password strong',
    'A password has at least twelve characters.',
    'Four unrelated words are easy to remember and hard to guess.',
  ),
  article(
    'Change your voicemail PIN',
    'password voicemail pin',
    'The PIN is under <b>Settings</b>, <b>Voicemail</b>.',
    'Your mailbox has a PIN of its own, which is not your password.',
  ),
  article(
    'Sign in on a new phone',
    'password phone',
    'Your administrator can send you a new deployment code.',
    'A phone needs no password: enter the deployment code from your welcome mail.',
  ),
  article(
    'Find an invoice',
    'invoice bill',
    'Invoices are sent on the first working day of the month.',
    'All invoices of the last two years are under <b>Account</b>, <b>Billing</b>.',
  ),
  article(
    'Set up a headset',
    'headset hear',
    'Choose the headset under <b>Settings</b>, <b>Audio</b>.',
    'Plug the headset in before the call, and allow the browser to use the microphone.',
  ),
];

/** The server from which the articles are downloaded. */
export const articlesServer: Server = {
  name: 'articles',
  resolve({ path }) {
    // A path may arrive with its spaces encoded or not, so `/dravix-help/Find%20an%20invoice.html`
    // and the form with plain spaces both match.
    const found = articles.find(({ title }) =>
      [title, encodeURIComponent(title)].some((name) => path === `/${bucket}/${name}.html`),
    );
    if (!found) return undefined;
    // The snippets go in unescaped because their `<b>` tags are meant as markup.
    const body = `<!doctype html><title>${found.title}</title><h1>${found.title}</h1><p>${found.snippets.join('<p>')}`;
    return {
      name: 'article',
      run: () => ({ headers: { 'Content-Type': 'text/html; charset=utf-8' }, body }),
    };
  },
};
