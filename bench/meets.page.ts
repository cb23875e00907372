import styles from '../www/styles/app.css?inline';
import { ce, createDiv } from '../www/app/core/dom/elements.ts';
import { Locale } from '../www/app/core/locale.ts';
import { defineItems } from '../www/app/items/index.ts';
import { readStatus } from '../www/app/meet/meets/record.ts';
import { AttendeeList } from '../www/app/views/meet/participants.ts';
import { en } from '../www/lang/en.ts';

let list: AttendeeList;
let turn = 0;

export const stage = {
  open(): void {
    document.head.append(ce('style', '', styles));
    Object.assign(Locale, en);
    defineItems();
    list = new AttendeeList(createDiv(document.body, 'meet-panel'));
    stage.answer();
  },
  /** Changes the status: each time, somebody has left, somebody has come, and another one speaks. */
  answer(): void {
    turn++;
    const participants = Array.from({ length: 300 }, (_, place) => ({
      name: `Person ${place + turn}`,
      activespeaker: place === turn,
    }));
    list.show(readStatus({ _embedded: { participants } })._embedded.participants);
  },
};

Object.assign(window, { stage });
