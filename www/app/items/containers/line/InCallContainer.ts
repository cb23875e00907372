import { LineContainer } from './LineContainer.ts';

export declare class InCallContainer extends LineContainer {}
