import '../message-item/chat-item.ts';
import { insertStyles } from './styles.ts';

insertStyles();
