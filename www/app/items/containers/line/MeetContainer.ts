import { LineContainer } from './LineContainer.ts';

export declare class MeetContainer extends LineContainer {}
