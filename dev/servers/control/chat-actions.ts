import { endRoom, roomsOf, roomWith, tell, textOf, write, writeEarly } from '../company/chat.ts';
import type { Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { Refusal } from '../front/messages.ts';

/** `to` names one person, or several with commas between them. */
interface Between {
  from: string;
  to: string;
}

/** The actions for the company's chat. */
export function chatActions(company: Company, personOf: (name: string) => Person) {
  const between =
    <Options extends Between>(act: (author: Person, readers: Person[], options: Options) => void) =>
    (options: Options): void => {
      const [author, readers] = [
        personOf(options.from),
        options.to.split(',').map((name) => personOf(name.trim())),
      ];
      try {
        act(author, readers, options);
      } catch (error) {
        throw new Refusal(409, (error as Error).message);
      }
    };

  return {
    /** Has a colleague write a message. With `count`, sends that many numbered ones at once. */
    write: between<Between & { text: string; count?: number }>((author, readers, { text, count = 1 }) => {
      for (let number = 1; number <= count; number++) {
        write(company, author, readers, count > 1 ? `${text} ${number}` : text);
      }
    }),
    /** Makes a group whose first text arrives before the names of its members. */
    writeEarly: between<Between & { text: string }>((author, readers, { text }) =>
      writeEarly(company, author, readers, text),
    ),
    sendFileLink: between((author, readers) => {
      const room = roomWith(company, author, readers);
      const link = { ...textOf(room, author, ''), url: 'https://uc.test/files/report.pdf' };
      for (const reader of readers) tell(company, reader, 'chatFileLinkMessage', link);
    }),
    endRoom: between((author, readers) => {
      for (const room of roomsOf(company, [author, ...readers])) endRoom(company, room);
    }),
    /** Loses this many of the clients' next texts. */
    swallowTexts({ count = 1 }: { count?: number } = {}): void {
      company.textsToSwallow = count;
    },
  };
}
